/*
 * Turns a loosely typed value into a bool, a 32-bit integer or a text. Each conversion tries the
 * kinds it accepts in turn and returns at the first that fits; what is left over reaches Refuse,
 * which throws with the value written as JSON.
 */
#include "core/config/config_value.h"

#include <cmath>
#include <limits>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/base/text.h"
#include "engine/object/json.h"

namespace Druv::Base {

using scenix::Value;

namespace {

[[noreturn]] void Refuse(const Value& value, const char* wanted) {
  throw scenix::Error(fmt::format("{} is no {}", WriteJson(value), wanted));
}

// Rounds by hand: the processor's rounding mode is nobody's business here.
double RoundHalfToEven(double number) {
  const double floor = std::floor(number);
  const double rest = number - floor;
  // A rest of one half is exact in binary, so the comparison can be trusted. 2.5 has the even
  // floor 2 and gives 2; -2.5 has the odd floor -3 and gives -2.
  if (rest != 0.5) return rest < 0.5 ? floor : floor + 1;
  return std::fmod(floor, 2) == 0 ? floor : floor + 1;
}

}  // namespace

bool ConvertToBool(const Value& value) {
  if (value.IsNone()) return false;
  if (const bool* exact = value.As<bool>()) return *exact;
  if (value.IsNumber()) return value.ToDouble() != 0;
  if (const std::string* text = value.AsText()) {
    const std::string word = scenix::ToLower(scenix::Trim(*text));
    if (word == "true" || word == "false") return word == "true";
  }
  Refuse(value, "boolean");
}

int32_t ConvertToInt(const Value& value) {
  if (value.IsNone()) return 0;
  if (const bool* exact = value.As<bool>()) return *exact ? 1 : 0;
  if (value.IsNumber()) {
    const double number = RoundHalfToEven(value.ToDouble());
    using Limits = std::numeric_limits<int32_t>;
    // The range is checked after rounding and before the cast, which is undefined outside it.
    // 2147483647.5 rounds to 2147483648 and is refused; NaN fails both comparisons.
    if (number >= Limits::min() && number <= Limits::max()) return static_cast<int32_t>(number);
  } else if (const std::string* text = value.AsText()) {
    if (const auto number = scenix::ParseInt32(*text)) return *number;
  }
  Refuse(value, "32-bit integer");
}

std::string ConvertToText(const Value& value) {
  if (value.AsText() != nullptr || value.As<bool>() != nullptr || value.IsNumber() ||
      value.IsNone()) {
    return ToText(value);
  }
  Refuse(value, "text");
}

}  // namespace Druv::Base
