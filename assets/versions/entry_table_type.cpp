/*
 * Lets the engine's generic map interface work on an EntryTable through untyped pointers: keys are
 * string_view objects and items are Entry objects.
 */
#include "assets/versions/entry_table_type.h"

#include <utility>

namespace {

using Druv::Base::EntryTable;

EntryTable& EntryTableAt(const void* map) {
  return *static_cast<EntryTable*>(const_cast<void*>(map));
}

std::string_view EntryNameAt(const void* key) {
  return *static_cast<const std::string_view*>(key);
}

}  // namespace

constinit const scenix::MapInfo scenix::detail::MapFor<EntryTable>::value = {
    .size = [](const void* map) { return EntryTableAt(map).Size(); },
    .find = [](const void* map, const void* key) -> const void* {
      // Share makes the row keep the Entry, so the raw pointer stays good until the name is set
      // again or removed.
      return EntryTableAt(map).Share(EntryNameAt(key)).get();
    },
    .set =
        [](void* map, void* key, void* item) {
          EntryTableAt(map).Set(EntryNameAt(key),
                                std::move(*static_cast<EntryTable::Entry*>(item)));
        },
    .erase = [](void* map, const void* key) { EntryTableAt(map).Remove(EntryNameAt(key)); },
    .each =
        [](const void* map, void* context, void (*visit)(void*, const void*, const void*)) {
          // Names are gathered first and each entry is copied, so a walk doesn't turn the rows
          // into entries of their own as Share would.
          for (const std::string_view name : EntryTableAt(map).GetNames()) {
            const EntryTable::Entry entry = *EntryTableAt(map).Get(name);
            visit(context, &name, &entry);
          }
        },
    .firstKey = [](const void* map) -> const void* { return &EntryTableAt(map).GetFirstName(); },
    .isSet = false};
