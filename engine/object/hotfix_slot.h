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

  HotfixSlot(const Class* owner, std::string_view name, const void* method,
             const void* thunk) noexcept
      : owner_(owner), name_(name), entry_(method), thunk_(thunk) {}

  // Throws Error when the method can't be replaced.
  void Fill(std::shared_ptr<const Replacement> replacement);
  // Calls that are inside the replacement go on. With `only`: unless something else fills the slot.
  void Empty(const Replacement* only = nullptr);

  // Null when empty.
  std::shared_ptr<const Replacement> Get() const;
  // The method as it was written, whether or not the slot is filled.
  const void* Original() const noexcept { return entry_.Body(); }

  std::string_view GetName() const noexcept { return name_; }
  std::string GetFullName() const;

 private:
  const Class* owner_;
  std::string_view name_;
  MethodEntry entry_;
  const void* thunk_;
  mutable std::mutex mutex_;
  std::shared_ptr<const Replacement> replacement_;
};

// The deleter of a plain object that is lent for the length of a call: nobody may use it later.
struct LentObject {
  void operator()(void*) const noexcept {}
};

}  // namespace scenix
