#pragma once

#include <string>
#include <string_view>

#include "engine/object/type_of.h"
#include "engine/object/value_cast.h"

// JSON of plain objects of registered classes, by their stored fields. Any thread.
namespace scenix {

// Without indentation. Throws Error for an object that holds itself.
std::string WriteRecordJson(const Value& data);

// The reverse: a field that the text leaves out keeps its default, and unknown members are ignored.
// Throws Error for what is no JSON, or none of that type.
Value ReadRecordJson(std::string_view json, const TypeInfo& type);
template <class T>
T ReadRecordJson(std::string_view json) {
  return FromValue<T>(ReadRecordJson(json, TypeOf<T>()));
}

}  // namespace scenix
