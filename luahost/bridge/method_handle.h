#pragma once

#include <array>
#include <cstddef>
#include <initializer_list>
#include <memory>
#include <span>
#include <string>
#include <type_traits>

#include "engine/object/class.h"
#include "luahost/bridge/callable.h"

namespace Wexel {

// What a method runs on. Engine objects are held weakly, plain ones are kept alive.
class MethodTarget {
 public:
  // Throws Error when an instance method gets none, or an object of another class. A static method
  // needs none and ignores it.
  MethodTarget(const scenix::MethodInfo& method, const scenix::Value& target);

  // Throws NullReference when the engine object has ended.
  void* Get() const {
    void* object = object_.GetInstanceId() == 0 ? nullptr : &*object_;
    return isObject_ ? object : plain_.get();
  }

 private:
  bool isObject_ = false;  // else it is used as `plain_`, which may be an interface of `object_`
  scenix::Ref<scenix::Object> object_;
  scenix::SharedRef<void> plain_;
};

// A registered method as a value that the registry keeps and scripts hand on.
class MethodHandle {
 public:
  explicit MethodHandle(const scenix::MethodInfo& method) noexcept : method_(&method) {}

  // Null when the value is none.
  static const MethodHandle* From(const scenix::Value& value) noexcept;

  const scenix::MethodInfo& GetMethod() const noexcept { return *method_; }
  std::string GetName() const { return std::string(method_->name); }
  const scenix::Class* GetDeclaringType() const noexcept { return method_->owner; }
  size_t CountArguments() const noexcept { return method_->type->inputs; }
  bool HasResult() const noexcept {
    return method_->type->result != nullptr || method_->type->hasOutputs;
  }

  scenix::Value Invoke(const scenix::Value& target, std::span<const scenix::Value> args) const {
    return method_->Call(MethodTarget(*method_, target).Get(), args);
  }

  // The method as a callable of kind D, an Action<N> or Func<N>. Arguments convert to the declared
  // types at each call. Throws Error when the method isn't of the kind, or doesn't fit the target.
  template <class D>
  D Bind(const scenix::Value& target) const {
    return Binder<D>::Make(*this, target);
  }

 private:
  template <class D>
  struct Binder;
  template <class R, class... A>
  struct Binder<scenix::Delegate<R(A...)>> {
    static scenix::Delegate<R(A...)> Make(const MethodHandle& handle, const scenix::Value& target) {
      handle.CheckKind(!std::is_void_v<R>, sizeof...(A));
      return [method = handle.method_, on = MethodTarget(*handle.method_, target)](A... args) -> R {
        if constexpr (std::is_void_v<R>) {
          Run(*method, on.Get(), {&args...});
        } else {
          const std::array<scenix::Value, sizeof...(A)> values{args...};
          return method->Call(on.Get(), values);
        }
      };
    }
  };

  void CheckKind(bool isFunc, size_t arguments) const;
  // The short way for a method that gives nothing and gets all that it takes.
  static void Run(const scenix::MethodInfo& method, void* object,
                  std::initializer_list<const scenix::Value*> arguments);

  const scenix::MethodInfo* method_;
};

}  // namespace Wexel
