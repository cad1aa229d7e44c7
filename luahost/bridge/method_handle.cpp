#include "luahost/bridge/method_handle.h"

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/object/call_frame.h"
#include "engine/object/register.h"

namespace Wexel {

using scenix::Value;

MethodTarget::MethodTarget(const scenix::MethodInfo& method, const Value& target) {
  if (method.isStatic) return;
  if (target.IsNone()) {
    throw scenix::NullReference(
        fmt::format("{}.{} needs an object", method.owner->GetFullName(), method.name));
  }
  const auto* object = target.As<scenix::Ref<scenix::Object>>();
  if (object != nullptr) object_ = *object;
  isObject_ = object != nullptr && method.owner->IsObject();
  if (!isObject_) {
    plain_ = scenix::SharedFrom(target, *method.owner);
    return;
  }
  if (object_ && !object_->GetClass()->IsA(*method.owner)) {
    scenix::ThrowWrongValue(method.owner->GetFullName().c_str(), target);
  }
}

const MethodHandle* MethodHandle::From(const Value& value) noexcept {
  const auto* shared = value.As<scenix::SharedObject>();
  if (shared == nullptr || shared->type != &scenix::ClassOf<MethodHandle>()) return nullptr;
  return static_cast<const MethodHandle*>(shared->object.get());
}

void MethodHandle::CheckKind(bool isFunc, size_t arguments) const {
  if (isFunc == HasResult() && arguments == CountArguments()) return;
  throw scenix::Error(fmt::format("{}.{} is no {} but {}", method_->owner->GetFullName(),
                                  method_->name, KindName(isFunc, arguments),
                                  KindName(HasResult(), CountArguments())));
}

void MethodHandle::Run(const scenix::MethodInfo& method, void* object,
                       std::initializer_list<const Value*> arguments) {
  scenix::CallFrame frame;
  const scenix::Parameter* parameter = method.type->parameters.data();
  for (const Value* argument : arguments) {
    const scenix::TypeInfo& type = *parameter++->type;
    type.fromValue(frame.Place(type), *argument);
    frame.Keep();
  }
  method.invoke(object, frame.Slots(), nullptr);
}

namespace {
const auto kMethodHandle = scenix::Register<MethodHandle>()
                               .Property<&MethodHandle::GetName>("Name")
                               .Property<&MethodHandle::GetDeclaringType>("DeclaringType");
}

}  // namespace Wexel
