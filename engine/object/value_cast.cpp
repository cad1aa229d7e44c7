/*
 * Turns a map of any registered type into a ValueMap and back through the functions that its
 * TypeInfo holds, one entry at a time. Keys and items pass through their own types' conversions,
 * so maps may nest.
 */
#include "engine/object/value_cast.h"

#include "engine/base/error.h"
#include "engine/object/call_frame.h"

namespace scenix::detail {

namespace {

std::string TextOfKey(const TypeInfo& map, const Value& key) {
  if (key.AsText() != nullptr || key.IsInteger()) return ToText(key);
  throw Error("no plain map has keys such as those of " + map.GetName());
}

}  // namespace

Value MapToValue(const TypeInfo& type, const void* map) {
  struct Copy {
    const TypeInfo& type;
    ValueMap entries = {};
  } copy{type};
  // The callback captures nothing, so the type and the result reach it through the context
  // pointer.
  type.map->each(map, &copy, [](void* context, const void* key, const void* item) {
    auto& [type, entries] = *static_cast<Copy*>(context);
    entries.Set(TextOfKey(type, type.key->toValue(key)), type.item->toValue(item));
  });
  return std::move(copy.entries);
}

void MapFromValue(const TypeInfo& type, void* map, const Value& value) {
  if (value.IsNone()) return;
  const auto entries = MapFrom(value);
  for (const auto& [key, item] : *entries) {
    const Value plainKey = type.key->IsNumber() ? Value(NumberFromKey(key)) : Value(key);
    // The key is placed first and the item second, because set takes them as frame[0] and
    // frame[1].
    CallFrame frame;
    type.key->fromValue(frame.Place(*type.key), plainKey);
    frame.Keep();
    type.item->fromValue(frame.Place(*type.item), item);
    frame.Keep();
    type.map->set(map, frame[0], frame[1]);
  }
}

}  // namespace scenix::detail
