#include "engine/object/hotfix_slot.h"

#include <utility>

#include "engine/base/error.h"
#include "engine/base/log.h"
#include "engine/object/call_frame.h"
#include "engine/object/class.h"

namespace scenix {

HotfixSlot* HotfixSlot::Make(HotfixSlot*& slot, const Class* owner, std::string_view name,
                             const void* method, const void* thunk, bool noThrow) {
  if (!MethodEntry(method).HasRoom()) return nullptr;
  if (slot == nullptr) slot = new HotfixSlot(owner, name, method, thunk, noThrow);
  return slot;
}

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

bool HotfixSlot::Replace(const Call& call, void* object, void* const* slots, void* result) const {
  const std::shared_ptr<const Replacement> replacement = Get();
  if (replacement == nullptr) return false;
  try {
    RunReplacement(*replacement, call, object, slots, result);
    return true;
  } catch (const std::exception& error) {
    if (!noThrow_) throw;
    Log::Exception(error);
    return false;
  }
}

void HotfixSlot::RunReplacement(const Replacement& replacement, const Call& call, void* object,
                                void* const* slots, void* result) const {
  const std::span<const Parameter> parameters = call.type->parameters;
  ValueList arguments;
  arguments.reserve(parameters.size() + 1);
  if (call.receive != nullptr) arguments.push_back(call.receive(object));
  for (size_t i = 0; i < parameters.size(); ++i) {
    if (parameters[i].way != Parameter::Way::Out) {
      arguments.push_back(parameters[i].type->toValue(slots[i]));
    }
  }
  ValueList results = replacement(std::move(arguments));
  results.resize(parameters.size() + 1);
  try {
    size_t next = call.result == nullptr ? 0 : 1;
    for (size_t i = 0; i < parameters.size(); ++i) {
      if (parameters[i].way == Parameter::Way::In) continue;
      const TypeInfo& type = *parameters[i].type;
      CallFrame frame;
      type.fromValue(frame.Place(type), results[next++]);
      frame.Keep();
      type.Assign(slots[i], frame[0]);
    }
    if (call.result != nullptr) call.result->fromValue(result, results[0]);
  } catch (const Error& error) {
    throw Error("result of the replacement of " + GetFullName() + ": " + error.what());
  }
}

std::string HotfixSlot::GetFullName() const {
  return owner_->GetFullName() + '.' + std::string(name_);
}

}  // namespace scenix
