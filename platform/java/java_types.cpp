#include "platform/java/java_types.h"

#include <charconv>
#include <cmath>
#include <cstdint>
#include <limits>

#include "core/config/config_value.h"
#include "engine/base/text.h"

namespace Druv::Android {

using scenix::Value;

namespace {

[[noreturn]] void Refuse(const Value& value, std::string_view type) {
  throw scenix::Error(scenix::Format("\"{0}\" is no {1}", value, type));
}

template <class T>
T Parse(const Value& value, std::string_view type) {
  const std::string_view text = scenix::Trim(*value.AsText());
  T number{};
  const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
  if (error != std::errc() || end != text.end()) Refuse(value, type);
  return number;
}

double ToDouble(const Value& value) {
  if (value.AsText() != nullptr) return Parse<double>(value, "number");
  return value.IsNumber() ? value.ToDouble() : Base::ConvertToInt(value);
}

int64_t ToLong(const Value& value) {
  if (value.AsText() != nullptr) return Parse<int64_t>(value, "long");
  if (value.IsInteger()) return value.ToInt();
  const double rounded = std::nearbyint(ToDouble(value));
  if (!(std::abs(rounded) < 0x1p63)) Refuse(value, "long");
  return static_cast<int64_t>(rounded);
}

template <class T>
int32_t ToNarrow(const Value& value, std::string_view type) {
  const int32_t number = Base::ConvertToInt(value);
  if (number < std::numeric_limits<T>::min() || number > std::numeric_limits<T>::max()) {
    Refuse(value, type);
  }
  return number;
}

int32_t ToChar(const Value& value) {
  if (value.AsText() == nullptr) return ToNarrow<uint16_t>(value, "char");
  const std::u16string units = scenix::ToUtf16(*value.AsText());
  if (units.size() != 1) Refuse(value, "char");
  return units.front();
}

}  // namespace

std::optional<Value> ToJavaType(std::string_view letter, const Value& value) {
  if (letter == "D") return ToDouble(value);
  if (letter == "F") return static_cast<float>(ToDouble(value));
  if (letter == "C") return ToChar(value);
  if (letter == "B") return ToNarrow<uint8_t>(value, "byte");
  if (letter == "I") return Base::ConvertToInt(value);
  if (letter == "J") return ToLong(value);
  if (letter == "S") return ToNarrow<int16_t>(value, "short");
  if (letter == "Z") return Base::ConvertToBool(value);
  return std::nullopt;
}

}  // namespace Druv::Android
