#include "engine/object/hotfix_slot.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <optional>
#include <utility>

#include "engine/base/error.h"
#include "engine/object/class.h"
#include "engine/object/class_layout.h"
#include "engine/object/method_patch.h"
#include "engine/object/slot_table.h"

namespace scenix {

namespace {

// The code that objects of `type` run for a method. Null when it has no room, or there is none.
MethodPatch* PatchFor(const std::type_info& type, const MethodCode& method) {
  const auto* code = reinterpret_cast<const void*>(method.GetPlace());
  if (method.IsVirtual()) {
    const std::optional<ptrdiff_t> offset = FindBase(type, *method.signature->object);
    const char* table = offset ? FindVirtualTable(type, *offset) : nullptr;
    if (table == nullptr) return nullptr;
    code = *reinterpret_cast<const void* const*>(table + method.GetPlace());
  }
  return MethodPatch::At(code, method, type);
}

// Whether `type` takes a slot over from a base; `patch` is the code that it runs.
bool IsInherited(const std::type_info& base, const MethodCode& method, const MethodPatch* patch) {
  if (!method.signature->isPolymorphic) return false;
  const Class* known = Class::OfObject(base);
  return known == nullptr || known->HasHotfix() || PatchFor(base, method) != patch;
}

std::string_view ObstacleOf(const Class& type, const MethodCode& method, const MethodPatch& patch) {
  if (patch.GetReach() != MethodPatch::Reach::AllCallers) {
    return "it is defined in a header or for one file only, so that callers may hold copies of it";
  }
  const MethodSignature& signature = *method.signature;
  if (!method.IsStatic() && !signature.isPolymorphic && *signature.object != type.GetType()) {
    return "it lies in a base without virtual methods, whose objects can't be told apart";
  }
  return {};
}

HotfixSlot& SlotOf(const Class& type, const SlotTable::Entry& entry, MethodPatch& patch) {
  using Key = std::pair<const Class*, const MethodPatch*>;
  static std::mutex mutex;
  static auto& slots = *new std::map<Key, HotfixSlot>;  // environments may end after it would
  const std::lock_guard lock(mutex);
  const std::string_view obstacle = ObstacleOf(type, entry.code, patch);
  return slots.try_emplace({&type, &patch}, type, entry.name, patch, obstacle).first->second;
}

}  // namespace

std::vector<HotfixSlot*> HotfixSlot::Find(const Class& type, std::string_view method) {
  if (!type.HasHotfix() || type.IsOfEngine()) return {};
  std::vector<HotfixSlot*> slots;
  std::vector<HotfixSlot*> adapters;  // functions of one file, which only pass a script's call on
  bool isHidden = false;              // a nearer class has the name
  for (const BaseClass& base : GetBases(type.GetType())) {
    const bool isOwn = base.type == &type.GetType();
    bool hasName = false;
    for (const SlotTable::Entry& entry : SlotTable::Of(*base.type)) {
      if (entry.name != method || (isHidden && !entry.code.IsVirtual())) continue;
      hasName = true;
      MethodPatch* patch = PatchFor(type.GetType(), entry.code);
      if (patch == nullptr || !(isOwn || IsInherited(*base.type, entry.code, patch))) continue;
      HotfixSlot& slot = SlotOf(type, entry, *patch);
      if (entry.isAccessor && !slot.obstacle_.empty()) continue;  // as good as a field
      auto& list = patch->GetReach() == MethodPatch::Reach::OneFile ? adapters : slots;
      if (std::ranges::find(list, &slot) == list.end()) list.push_back(&slot);
    }
    isHidden |= hasName;
  }
  return slots.empty() ? adapters : slots;
}

std::vector<std::string_view> HotfixSlot::GetNames(const Class& type) {
  std::vector<std::string_view> names;
  for (const BaseClass& base : GetBases(type.GetType())) {
    for (const SlotTable::Entry& entry : SlotTable::Of(*base.type)) names.push_back(entry.name);
  }
  std::ranges::sort(names);
  names.erase(std::ranges::unique(names).begin(), names.end());
  return names;
}

void HotfixSlot::Fill(Replacement replacement) {
  try {
    if (!obstacle_.empty()) throw Error(std::string(obstacle_));
    patch_.Put(owner_, std::move(replacement));
  } catch (const Error& error) {
    throw Error(GetFullName() + " can't be replaced: " + error.what());
  }
}

void HotfixSlot::Empty() {
  patch_.Remove(owner_, nullptr);
}

void HotfixSlot::Empty(const Replacement& replacement) {
  patch_.Remove(owner_, replacement.get());
}

std::string HotfixSlot::GetFullName() const {
  return owner_.GetFullName() + '.' + std::string(name_);
}

}  // namespace scenix
