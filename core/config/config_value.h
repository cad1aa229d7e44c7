#pragma once

#include <cstdint>
#include <string>

#include "engine/object/value.h"

namespace Druv::Base {

// The lenient reading of values out of shipped configuration files. What makes no sense for the
// wanted type throws Error.

// Numbers are true unless zero; "true" and "false" in any letter case; none is false.
bool ConvertToBool(const scenix::Value& value);
// Fractions are rounded, halves to the even number; decimal texts; true is 1; none is 0.
int32_t ConvertToInt(const scenix::Value& value);
// "True" and "False", numbers in decimal; none is empty.
std::string ConvertToText(const scenix::Value& value);

}  // namespace Druv::Base
