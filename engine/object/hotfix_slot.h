#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/object/type_info.h"

namespace scenix {

class MethodPatch;

// The place where a function of the scripts can stand in for a method of one of the game's classes.
// While it is filled, every call of the method for an object of that class, or of one derived from
// it, goes to the replacement, from C++ as from scripts. An empty slot costs a call nothing. Slots
// are there for the life of the process. Any thread.
//
// A class has a slot for each method and step that is registered for it or for a base of it, with
// the code that its objects run: its own override, or what it inherits. Of a base it has neither
// the static functions nor, when the base has nothing virtual to tell objects apart by, the
// methods.
class HotfixSlot {
 public:
  // Gets the object first, as a Value, unless the method is static, and then the arguments. What it
  // throws reaches the method's caller, but for Gone. If the method promises not to throw, it is
  // logged and the method does its work itself.
  using Replacement = std::shared_ptr<const ScriptFunction>;

  // Thrown by a replacement that can no longer be called: the method does its work itself.
  struct Gone {};

  // One for each overload; methods behind a property go by their own name.
  static std::vector<HotfixSlot*> Find(const Class& type, std::string_view method);
  // The names under which Find may have some, sorted.
  static std::vector<std::string_view> GetNames(const Class& type);

  HotfixSlot(const Class& owner, std::string_view name, MethodPatch& patch,
             std::string_view obstacle) noexcept
      : owner_(owner), name_(name), patch_(patch), obstacle_(obstacle) {}

  // Throws Error when the method can't be replaced.
  void Fill(Replacement replacement);
  // Calls that are inside the replacement go on.
  void Empty();
  // Unless something else fills the slot.
  void Empty(const Replacement& replacement);

  std::string GetFullName() const;

 private:
  const Class& owner_;
  std::string_view name_;
  MethodPatch& patch_;
  std::string_view obstacle_;  // why it can't be filled; empty when it can
};

// The deleter of a plain object that is lent for the length of a call: nobody may use it later.
struct LentObject {
  void operator()(void*) const noexcept {}
};

}  // namespace scenix
