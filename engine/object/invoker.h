#pragma once

#include <cstddef>
#include <cstdint>

namespace scenix {

// Calls a function whose arguments lie in memory: each slot points to a value of the parameter's
// type. The result is made in `result`; a function that returns a reference gives the address of
// what it refers to instead and leaves `result` alone. `object` is the receiver, as Class describes
// it, or the callback itself. Values in slots may be moved from.
class Invoker {
 public:
  using Function = const void* (*)(void* object, void* const* slots, void* result);
  // The same for any code of one Convention (signature.h).
  using Caller = const void* (*)(void* object, void* const* slots, void* result, void* code);

  constexpr Invoker(std::nullptr_t = nullptr) noexcept {}
  constexpr Invoker(Function function) noexcept : function_(function) {}
  // `place` is the code's address or, for a virtual method, its offset in the object's table.
  // `toThis` leads from the receiver to the part of it that declares the method.
  Invoker(Caller caller, uintptr_t place, bool isVirtual, int32_t toThis) noexcept
      : caller_(caller), place_(place), toThis_(toThis), isVirtual_(isVirtual) {}

  const void* operator()(void* object, void* const* slots, void* result) const {
    if (caller_ == nullptr) return function_(object, slots, result);
    void* self = static_cast<char*>(object) + toThis_;
    void* code = isVirtual_ ? *reinterpret_cast<void**>(*static_cast<char**>(self) + place_)
                            : reinterpret_cast<void*>(place_);
    return caller_(self, slots, result, code);
  }
  bool operator==(std::nullptr_t) const noexcept {
    return caller_ == nullptr && function_ == nullptr;
  }

 private:
  Caller caller_ = nullptr;
  union {
    Function function_ = nullptr;
    uintptr_t place_;
  };
  int32_t toThis_ = 0;
  bool isVirtual_ = false;
};

}  // namespace scenix
