#include "engine/object/hotfix_slot.h"

#include <utility>

#include "engine/base/error.h"
#include "engine/base/log.h"
#include "engine/object/class.h"

namespace scenix {

HotfixSlot* HotfixSlot::Make(HotfixSlot*& slot, const Class* owner, std::string_view name,
                             const void* method, const void* thunk, bool noThrow) {
  if (!MethodEntry(method).HasRoom()) return nullptr;
  if (slot == nullptr) slot = new HotfixSlot(owner, name, method, thunk, noThrow);
  return slot;
}

void HotfixSlot::Fill(Replacement replacement) {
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

void HotfixSlot::Empty() {
  Empty(Get());
}

void HotfixSlot::Empty(const Replacement& replacement) {
  Replacement dropped;  // ends after the lock
  std::lock_guard lock(mutex_);
  if (replacement_ == nullptr || replacement_ != replacement) return;
  entry_.Restore();
  dropped = std::move(replacement_);
}

HotfixSlot::Replacement HotfixSlot::Get() const {
  std::lock_guard lock(mutex_);
  return replacement_;
}

bool HotfixSlot::Replace(const FunctionType& type, void* const* slots, void* result) const {
  const Replacement replacement = Get();
  if (replacement == nullptr) return false;  // emptied since the call began
  try {
    replacement->Call(type, slots, result);
    return true;
  } catch (const Gone&) {
    return false;
  } catch (const std::exception& error) {
    if (!noThrow_) throw;
    Log::Exception(error);
    return false;
  }
}

std::string HotfixSlot::GetFullName() const {
  return owner_->GetFullName() + '.' + std::string(name_);
}

}  // namespace scenix
