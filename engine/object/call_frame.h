#pragma once

#include <cstddef>
#include <cstring>
#include <span>

#include "engine/object/type_info.h"
#include "engine/object/value.h"

namespace scenix {

// The arguments of one call, or any few values of types known only at run time. They are made one
// by one and end with the frame, the last one first. Small ones need no allocation.
//
//   new (frame.Place(type)) int(7);
//   frame.Keep();
class CallFrame {
 public:
  CallFrame() noexcept {}
  CallFrame(const CallFrame&) = delete;
  CallFrame& operator=(const CallFrame&) = delete;
  ~CallFrame() {
    if (mustDestroy_) Clear();
  }

  // Raw memory for the next value. Throws Error when the frame is full.
  void* Place(const TypeInfo& type) {
    const size_t size = (type.size + 15) & ~size_t{15};
    if (count_ == kMost || size > sizeof memory_ - used_) [[unlikely]]
      return PlaceFar(type);
    next_ = &type;
    slots_[count_] = memory_ + used_;
    used_ += size;
    return slots_[count_];
  }
  // The value at the last place has been made: the frame owns it from now on.
  void Keep() noexcept {
    mustDestroy_ |= next_->destroy != nullptr;
    types_[count_++] = next_;
  }
  // A default value of the type at the next place.
  void* Create(const TypeInfo& type);

  void* const* Slots() const noexcept { return slots_; }
  void* operator[](size_t index) const noexcept { return slots_[index]; }
  size_t Count() const noexcept { return count_; }
  bool IsPlain() const noexcept { return !mustDestroy_; }

 private:
  static constexpr size_t kMost = FunctionType::kMostParameters + 1;  // and the result

  void* PlaceFar(const TypeInfo& type);
  void Clear() noexcept;

  size_t count_ = 0;
  size_t used_ = 0;
  bool mustDestroy_ = false;
  const TypeInfo* next_;
  void* slots_[kMost];
  const TypeInfo* types_[kMost];
  alignas(16) std::byte memory_[256];
  struct Far* far_ = nullptr;
};

// Calls a function with arguments out of Values: inputs in order, missing ones from `defaults`,
// which belong to the last inputs. Gives what it returns, followed by its out parameters: none, one
// value, or a list. Throws Error when the arguments don't fit, and passes on what the function
// throws. `name` is for messages.
Value CallWithValues(std::string_view name, const FunctionType& type, Invoker invoke, void* object,
                     std::span<const Value> arguments, std::span<const Value> defaults = {});

}  // namespace scenix
