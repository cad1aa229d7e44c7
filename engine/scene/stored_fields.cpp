/*
 * Rebuilds a field's value by walking its declared type and its data together, and leaves the
 * items at the bottom to the caller's converter.
 */
#include "engine/scene/stored_fields.h"

namespace scenix {

Value ConvertItems(const TypeInfo& type, const Value& value, const ConvertItem& convert) {
  using Form = TypeInfo::Form;
  const TypeInfo& item = type.item == nullptr ? type : *type.item;
  // None in an optional field isn't unwrapped, so convert sees it with the optional type itself.
  if (type.form == Form::Optional && !value.IsNone()) return ConvertItems(item, value, convert);
  if (type.form == Form::List || type.form == Form::Value) {
    if (const ValueList* list = value.AsList()) {
      ValueList items;
      items.reserve(list->size());
      for (const Value& each : *list) items.push_back(ConvertItems(item, each, convert));
      return items;
    }
  }
  if (type.form == Form::Map || type.form == Form::Value) {
    if (const ValueMap* map = value.AsMap()) {
      ValueMap items;
      for (const auto& [key, each] : *map) items.Set(key, ConvertItems(item, each, convert));
      return items;
    }
  }
  // A list or map that the type doesn't take also arrives here, whole.
  return convert(type, value);
}

}  // namespace scenix
