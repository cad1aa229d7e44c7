#include "engine/object/hotfix_slot.h"

#include <utility>

#include "engine/base/error.h"
#include "engine/object/class.h"

namespace scenix {

void HotfixSlot::Fill(std::shared_ptr<const Replacement> replacement) {
  std::lock_guard lock(mutex_);
  // A call that is led away finds the replacement in place.
  const bool filled = replacement_ != nullptr;
  replacement_.swap(replacement);
  if (filled) return;
  try {
    entry_.Lead(thunk_);
  } catch (const Error& error) {
    replacement_ = nullptr;
    throw Error(GetFullName() + " can't be replaced: " + error.what());
  }
}

void HotfixSlot::Empty(const Replacement* only) {
  std::shared_ptr<const Replacement> dropped;  // ends after the lock
  std::lock_guard lock(mutex_);
  if (replacement_ == nullptr || (only != nullptr && replacement_.get() != only)) return;
  entry_.Restore();
  dropped = std::move(replacement_);
}

std::shared_ptr<const HotfixSlot::Replacement> HotfixSlot::Get() const {
  std::lock_guard lock(mutex_);
  return replacement_;
}

std::string HotfixSlot::GetFullName() const {
  return owner_->GetFullName() + '.' + std::string(name_);
}

}  // namespace scenix
