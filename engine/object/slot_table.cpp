#include "engine/object/slot_table.h"

#include <typeindex>
#include <unordered_map>
#include <vector>

namespace scenix {

namespace {

std::unordered_map<std::type_index, std::vector<SlotTable::Entry>>& EntriesByType() {
  static std::unordered_map<std::type_index, std::vector<SlotTable::Entry>> entries;
  return entries;
}

}  // namespace

void SlotTable::Add(const std::type_info& type, const Entry& entry) {
  EntriesByType()[type].push_back(entry);
}

void SlotTable::DropLast(const std::type_info& type) {
  EntriesByType().at(type).pop_back();
}

std::span<const SlotTable::Entry> SlotTable::Of(const std::type_info& type) {
  const auto found = EntriesByType().find(type);
  if (found == EntriesByType().end()) return {};
  return found->second;
}

}  // namespace scenix
