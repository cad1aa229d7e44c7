/*
 * Holds a callback in one of two forms and lets both be called, compared and stored alike. With
 * type_ set, callback_ contains a C++ callback that is handled through its TypeInfo; with type_
 * null, function_ shares a script function. Calls on the first go through CallWithValues, calls on
 * the second pass the Values themselves as parameters. Inside a Value, a callback travels as a
 * shared const AnyDelegate.
 */
#include <memory>
#include <utility>
#include <vector>

#include "engine/object/call_frame.h"
#include "engine/object/type_of.h"
#include "engine/object/value.h"
#include "engine/object/value_cast.h"

namespace scenix {

AnyDelegate::AnyDelegate(const TypeInfo& type, void* callback) : type_(&type) {
  // Makes a living callback in the raw storage first, so that Assign has an object to assign to;
  // the destructor ends it.
  type.create(callback_);
  type.Assign(callback_, callback);
}

AnyDelegate::AnyDelegate(std::shared_ptr<ScriptFunction> function) noexcept
    : function_(std::move(function)) {}

AnyDelegate::~AnyDelegate() {
  if (type_ != nullptr) type_->destroy(callback_);
}

std::shared_ptr<ScriptFunction> AnyDelegate::Script() const {
  return type_ == nullptr ? function_ : type_->callback->toScript(callback_);
}

double ScriptFunction::CallWithNumber(double argument, int inputs, int results) const {
  const TypeInfo& number = TypeOf<double>();
  const Parameter parameter{&number, Parameter::Way::In};
  // `inputs` must be 0 or 1, since the span covers a single Parameter.
  const auto count = static_cast<size_t>(inputs);
  void* slot = &argument;
  double result = 0;
  Call({results == 0 ? nullptr : &number, {&parameter, count}, count, false}, &slot, &result);
  return result;
}

Value AnyDelegate::Call(std::span<const Value> arguments) const {
  if (const TypeInfo* type = Type()) {
    return CallWithValues("callback", *type->callback->type, type->callback->invoke,
                          const_cast<void*>(Get()), arguments);
  }
  const TypeInfo& any = TypeOf<Value>();
  std::vector<Parameter> parameters(arguments.size(), {&any, Parameter::Way::In});
  std::vector<void*> slots;
  for (const Value& argument : arguments) slots.push_back(const_cast<Value*>(&argument));
  CallFrame frame;
  void* result = frame.Place(any);
  Script()->Call({&any, parameters, parameters.size(), false}, slots.data(), result);
  // Kept only once the call has made the Value: if it throws, the frame must not destroy raw
  // memory.
  frame.Keep();
  return std::move(*static_cast<Value*>(result));
}

bool AnyDelegate::Equals(const AnyDelegate& other) const noexcept {
  const auto script = Script();
  // Script functions are compared by identity, whichever form holds them; only callbacks without
  // one need their type's own comparison.
  if (script != nullptr) return script == other.Script();
  return Type() == other.Type() && Type()->callback->equal(Get(), other.Get());
}

namespace detail {

Value CallbackToValue(const TypeInfo& type, void* callback) {
  return std::make_shared<const AnyDelegate>(type, callback);
}

// `spare` must hold a living callback. On an exact type match the result points into the
// AnyDelegate that `value` shares, so it must not outlive that.
const void* CallbackFromValue(const TypeInfo& type, void* spare, const Value& value) {
  if (value.IsNone()) return spare;
  const auto* any = value.As<std::shared_ptr<const AnyDelegate>>();
  if (any != nullptr && (*any)->Type() == &type) return (*any)->Get();
  std::shared_ptr<ScriptFunction> script = any == nullptr ? nullptr : (*any)->Script();
  // Thrown before the destroy, so a refused value leaves `spare` intact.
  if (script == nullptr) ThrowWrongValue(type.GetName().c_str(), value);
  type.destroy(spare);
  type.callback->fromScript(spare, std::move(script));
  return spare;
}

}  // namespace detail

}  // namespace scenix
