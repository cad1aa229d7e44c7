#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <string_view>

#include "engine/object/method_entry.h"
#include "engine/object/type_info.h"

namespace scenix {

// The place where a function of the scripts can stand in for a method of the game's classes. While
// it is filled, every call of the method goes to the replacement, from C++ as from scripts. An
// empty slot costs a call nothing. Any thread.
class HotfixSlot {
 public:
  // Gets the object first, unless the method is static, and then the arguments. What it throws
  // reaches the method's caller, but for Gone.
  using Replacement = std::shared_ptr<const ScriptFunction>;

  // Thrown by a replacement that can no longer be called: the method does its work itself.
  struct Gone {};

  // `thunk` is where calls go while the slot is filled. `noThrow`: the method promises not to
  // throw. A failing replacement is then logged, and the method does its work itself.
  HotfixSlot(const Class* owner, std::string_view name, const void* method, const void* thunk,
             bool noThrow) noexcept
      : owner_(owner), name_(name), entry_(method), thunk_(thunk), noThrow_(noThrow) {}
  // Enters the slot of a method in `slot` unless it is there. Null when the method's code has no
  // room for a jump.
  static HotfixSlot* Make(HotfixSlot*& slot, const Class* owner, std::string_view name,
                          const void* method, const void* thunk, bool noThrow);

  // Throws Error when the method can't be replaced.
  void Fill(Replacement replacement);
  // Calls that are inside the replacement go on.
  void Empty();
  // Unless something else fills the slot.
  void Empty(const Replacement& replacement);

  // For thunks: gives a call that was led away to the replacement, with the object in the first of
  // the slots. False when the method must do its work itself.
  bool Replace(const FunctionType& type, void* const* slots, void* result) const;

  // The method as it was written, whether or not the slot is filled.
  void* Original() const noexcept { return const_cast<void*>(entry_.Body()); }

  std::string_view GetName() const noexcept { return name_; }
  std::string GetFullName() const;

 private:
  Replacement Get() const;

  const Class* owner_;
  std::string_view name_;
  MethodEntry entry_;
  const void* thunk_;
  bool noThrow_;
  mutable std::mutex mutex_;
  Replacement replacement_;
};

// The deleter of a plain object that is lent for the length of a call: nobody may use it later.
struct LentObject {
  void operator()(void*) const noexcept {}
};

}  // namespace scenix
