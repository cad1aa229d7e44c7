#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>

#include "engine/object/method_entry.h"
#include "engine/object/value.h"

namespace scenix {

// The place where a function of the scripts can stand in for a method of the game's classes. While
// it is filled, every call of the method goes to the replacement, from C++ as from scripts. An
// empty slot costs a call nothing. Any thread.
class HotfixSlot {
 public:
  // Gets the arguments, the object first; gives the method's result and then its out parameters.
  // An error that leaves it reaches the method's caller.
  using Replacement = std::function<ValueList(ValueList arguments)>;

  // `thunk` is where calls go while the slot is filled. `noThrow`: the method promises not to
  // throw.
  HotfixSlot(const Class* owner, std::string_view name, const void* method, const void* thunk,
             bool noThrow) noexcept
      : owner_(owner), name_(name), entry_(method), thunk_(thunk), noThrow_(noThrow) {}
  // Enters the slot of a method in `slot` unless it is there. Null when the method's code has no
  // room for a jump.
  static HotfixSlot* Make(HotfixSlot*& slot, const Class* owner, std::string_view name,
                          const void* method, const void* thunk, bool noThrow);

  // Throws Error when the method can't be replaced.
  void Fill(std::shared_ptr<const Replacement> replacement);
  // Calls that are inside the replacement go on. With `only`: unless something else fills the slot.
  void Empty(const Replacement* only = nullptr);

  // Null when empty.
  std::shared_ptr<const Replacement> Get() const;

  // Gives a call that was led away to the replacement: the object when there is one, and the
  // arguments that the slots point to. The result is made in `result`, out parameters are set.
  // False when the method must do its work itself: the slot has been emptied since the call began,
  // or the replacement of a method that promises not to throw failed.
  struct Call {
    const FunctionType* type;
    const TypeInfo* result;  // as it is kept: the declared type may only refer to something
    Value (*receive)(void* object);
  };
  bool Replace(const Call& call, void* object, void* const* slots, void* result) const;

  // The method as it was written, whether or not the slot is filled.
  void* Original() const noexcept { return const_cast<void*>(entry_.Body()); }

  std::string_view GetName() const noexcept { return name_; }
  std::string GetFullName() const;

 private:
  void RunReplacement(const Replacement& replacement, const Call& call, void* object,
                      void* const* slots, void* result) const;

  const Class* owner_;
  std::string_view name_;
  MethodEntry entry_;
  const void* thunk_;
  bool noThrow_;
  mutable std::mutex mutex_;
  std::shared_ptr<const Replacement> replacement_;
};

// The deleter of a plain object that is lent for the length of a call: nobody may use it later.
struct LentObject {
  void operator()(void*) const noexcept {}
};

}  // namespace scenix
