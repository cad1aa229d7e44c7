#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/object/value.h"

namespace scenix {

// Reads JSON: maps keep the order of the text, whole numbers become Int64, others Double. Throws
// Error with line and column when the text isn't JSON; an empty or blank text counts as that.
Value ParseJson(std::string_view text);

// The same with "no value" in place of the error, for input that may well be damaged.
std::optional<Value> TryParseJson(std::string_view text);

enum class JsonStyle { Compact, Indented };  // Indented: two spaces a level

// Writes a value as JSON. What JSON can't say becomes null: infinity, not a number, a list inside
// itself. Bytes become a list of numbers, objects and callbacks their text. A script's table is
// read as Value::ToData does it.
std::string WriteJson(const Value& value, JsonStyle style = JsonStyle::Compact);

}  // namespace scenix
