#pragma once

#include <optional>
#include <string_view>

#include "engine/object/value.h"

namespace Druv::Android {

// A script's value as the Java type of a signature's letter: D, F, C, B, I, J, S or Z; nothing for
// another letter. Texts are read, fractions are rounded. Char, byte and short cross as an int in
// their range. Throws Error for a value that the type can't hold.
std::optional<scenix::Value> ToJavaType(std::string_view letter, const scenix::Value& value);

}  // namespace Druv::Android
