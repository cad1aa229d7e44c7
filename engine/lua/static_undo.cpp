/*
 * Keeps two lists for the newest living StaticUndo of a thread: actions that put values back, and
 * weakly held script functions. A caller announces a change before it makes it, and only the first
 * announcement for a place counts, so what is saved is the value from before the first change.
 * TakeBack empties both lists, retires the functions that still live, and then runs the actions
 * from the last to the first. What is noted goes to the newest object alone, not to the ones
 * around it.
 */
#include "engine/lua/static_undo.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "engine/base/error.h"
#include "engine/base/log.h"
#include "engine/lua/field_lock.h"
#include "engine/lua/lua_core.h"
#include "engine/object/call_frame.h"
#include "engine/object/class.h"
#include "engine/object/typed_value.h"

namespace scenix {

namespace {

// Gives what sets a field or property to the value that it has now.
std::function<void()> Remember(const FieldInfo& field) {
  // Without an address the value can only pass through the property's own getter and setter. The
  // action refers to the FieldInfo, which must therefore outlive it.
  if (field.address == nullptr) {
    return [&field, before = field.Get(nullptr)] { field.Set(nullptr, before); };
  }
  // A std::function must be copyable, so the frame with the old value is shared between the copies
  // of the action.
  const auto before = std::make_shared<CallFrame>();
  const FieldLock lock(field, nullptr);
  CopyValue(*field.type, field.address(nullptr), before->Place(*field.type));
  before->Keep();
  return [&field, before] {
    // The lock above ended when the value had been saved; putting it back happens much later and
    // needs one of its own.
    const FieldLock lockAgain(field, nullptr);
    field.type->Assign(field.address(nullptr), (*before)[0]);
  };
}

}  // namespace

// Objects nest: the newest takes over and gives way to the outer one when it ends. They must
// therefore end in the reverse order of their making and on the same thread. Ending one takes
// nothing back, it only drops what was noted.
StaticUndo::StaticUndo() noexcept : outer_(std::exchange(current_, this)) {}

StaticUndo::~StaticUndo() {
  current_ = outer_;
}

// False both when none lives and when the place is noted already. With power at 2, setting 3 and
// then 4 notes only the 2.
bool StaticUndo::Wants(const void* place) noexcept {
  return current_ != nullptr &&
         std::ranges::find(current_->changes_, place, &Change::place) == current_->changes_.end();
}

// Uses the current object without a check, so Wants or IsNoting must have been true just before.
void StaticUndo::Note(const void* place, std::function<void()> putBack) {
  current_->changes_.push_back({place, std::move(putBack)});
}

void StaticUndo::NoteField(const FieldInfo& field) {
  // An event's listeners are functions.
  if (field.type->form == TypeInfo::Form::Event || !Wants(&field)) return;
  // Remember may run a getter, which may throw. Then nothing is noted, and the next change to the
  // same property tries again.
  try {
    Note(&field, Remember(field));
  } catch (const Error&) {
    // A property that can't be read yet has nothing to go back to.
  }
}

void StaticUndo::NoteFunction(const std::shared_ptr<LuaHeld>& function) {
  if (current_ != nullptr) current_->functions_.push_back(function);
}

void StaticUndo::TakeBack() {
  if (current_ == nullptr) return;
  // The list is swapped out before the loop, so a function noted meanwhile lands in a new list and
  // can't disturb this one.
  for (const auto& noted : std::exchange(current_->functions_, {})) {
    if (const auto function = noted.lock()) function->Retire();
  }
  std::vector<Change> changes = std::exchange(current_->changes_, {});
  // Say A and B show one variable that is 1. Setting A to 2 notes 1, setting B to 3 notes 2.
  // Backwards this restores 2 and then 1; forwards it would end at 2.
  std::ranges::reverse(changes);  // several fields may show one variable
  for (const Change& change : changes) {
    // One action that fails is logged, and the remaining ones still run.
    try {
      change.putBack();
    } catch (const std::exception& error) {
      Log::Exception(error);
    }
  }
}

}  // namespace scenix
