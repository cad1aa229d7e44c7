#pragma once

#include <functional>

#include "engine/object/class.h"

namespace scenix {

// Makes the value of a field anew. Each item that is no list or map itself goes through `convert`
// with its declared type; what a field of type Value holds has that type all through.
using ConvertItem = std::function<Value(const TypeInfo& type, const Value& item)>;
Value ConvertItems(const TypeInfo& type, const Value& value, const ConvertItem& convert);

}  // namespace scenix
