/*
 * Converts vectors, integer vectors and colours to short bracketed texts and back. Writing fixes
 * the number of decimals, so a float that is written and read again comes back rounded. On
 * reading, bools and numbers go straight to the engine's parsers, while the composite types share
 * ReadParts, which cuts off the brackets, splits at the commas and needs the exact count of parts,
 * each of which must parse. The registrations at the end make the two integer vectors known to the
 * object system.
 */
#include "minigames/casualgame/scripting/value_text.h"

#include <array>
#include <tuple>
#include <vector>

#include "engine/base/format.h"
#include "engine/base/numbers.h"
#include "engine/base/text.h"
#include "engine/object/register.h"

namespace CasualGame::lib_Pelvar {

using namespace scenix;

namespace {

// Reading uses only the length of a prefix and skips that many characters without comparing them:
// "[3,4]" gives the same as "(3,4)".
constexpr size_t kVectorPrefix = std::string_view("(").size();
constexpr size_t kColorPrefix = std::string_view("RGBA(").size();

// Parses as a wider integer first, so that a number outside the range is refused instead of
// wrapped: "255" gives 255, while "256" and "-1" give nothing.
std::optional<uint8_t> ParseByte(std::string_view text) noexcept {
  const std::optional<int32_t> number = ParseInt32(text);
  if (!number || *number < 0 || *number > UINT8_MAX) return std::nullopt;
  return static_cast<uint8_t>(*number);
}

// A T of the N parts between a prefix and the last character, which may be any.
template <class T, size_t N, class Parse>
std::optional<T> ReadParts(std::string_view text, size_t prefix, Parse parse) {
  // For a text shorter than the prefix substr would throw, and for one of just the prefix the
  // unsigned length below would wrap round.
  if (text.size() <= prefix) return std::nullopt;
  // For "(3, 4)" the prefix is 1 and the length 6 - 1 - 1 = 4, which leaves "3, 4" to split.
  const std::vector<std::string> parts = Split(text.substr(prefix, text.size() - prefix - 1), ',');
  if (parts.size() != N) return std::nullopt;
  // The element type is what the parser's optional holds, so one template serves floats, 32-bit
  // integers and bytes.
  std::array<typename decltype(parse(text))::value_type, N> numbers;
  for (size_t i = 0; i < N; ++i) {
    const auto number = parse(parts[i]);
    if (!number) return std::nullopt;
    numbers[i] = *number;
  }
  // The numbers initialise T in the order of the text, so T must take them in the order in which
  // WriteShort prints them.
  return std::apply([](auto... each) { return T{each...}; }, numbers);
}

}  // namespace

std::string WriteShort(const Vector2& value) {
  return Format("({0:F2}, {1:F2})", value.x, value.y);
}

std::string WriteShort(const Vector3& value) {
  return Format("({0:F2}, {1:F2}, {2:F2})", value.x, value.y, value.z);
}

std::string WriteShort(const Vector4& value) {
  return Format("({0:F2}, {1:F2}, {2:F2}, {3:F2})", value.x, value.y, value.z, value.w);
}

std::string WriteShort(const Vector2Int& value) {
  return Format("({0}, {1})", value.x, value.y);
}

std::string WriteShort(const Vector3Int& value) {
  return Format("({0}, {1}, {2})", value.x, value.y, value.z);
}

std::string WriteShort(const Color& value) {
  return Format("RGBA({0:F3}, {1:F3}, {2:F3}, {3:F3})", value.r, value.g, value.b, value.a);
}

// Has the same prefix as a Color but holds whole bytes. The text doesn't say which of the two it
// is; the T asked of ReadShort decides how the parts are read.
std::string WriteShort(const Pixel& value) {
  return Format("RGBA({0}, {1}, {2}, {3})", value.r, value.g, value.b, value.a);
}

template <>
std::optional<bool> ReadShort(std::string_view text) {
  return ParseBool(text);
}
template <>
std::optional<int32_t> ReadShort(std::string_view text) {
  return ParseInt32(text);
}
template <>
std::optional<int64_t> ReadShort(std::string_view text) {
  return ParseInt64(text);
}
template <>
std::optional<float> ReadShort(std::string_view text) {
  return ParseFloat(text);
}
template <>
std::optional<double> ReadShort(std::string_view text) {
  return ParseDouble(text);
}
template <>
std::optional<Vector2> ReadShort(std::string_view text) {
  return ReadParts<Vector2, 2>(text, kVectorPrefix, ParseFloat);
}
template <>
std::optional<Vector3> ReadShort(std::string_view text) {
  return ReadParts<Vector3, 3>(text, kVectorPrefix, ParseFloat);
}
template <>
std::optional<Vector4> ReadShort(std::string_view text) {
  return ReadParts<Vector4, 4>(text, kVectorPrefix, ParseFloat);
}
template <>
std::optional<Vector2Int> ReadShort(std::string_view text) {
  return ReadParts<Vector2Int, 2>(text, kVectorPrefix, ParseInt32);
}
template <>
std::optional<Vector3Int> ReadShort(std::string_view text) {
  return ReadParts<Vector3Int, 3>(text, kVectorPrefix, ParseInt32);
}
template <>
std::optional<Color> ReadShort(std::string_view text) {
  return ReadParts<Color, 4>(text, kColorPrefix, ParseFloat);
}
template <>
std::optional<Pixel> ReadShort(std::string_view text) {
  return ReadParts<Pixel, 4>(text, kColorPrefix, ParseByte);
}

namespace {

// Nothing reads the constant afterwards: its initialiser does the registering.
const auto kPair = Register<Vector2Int>()
                       .Constructor<int32_t, int32_t>()
                       .Field<&Vector2Int::x>()
                       .Field<&Vector2Int::y>()
                       .Equality();
const auto kTriple = Register<Vector3Int>()
                         .Constructor<int32_t, int32_t, int32_t>()
                         .Field<&Vector3Int::x>()
                         .Field<&Vector3Int::y>()
                         .Field<&Vector3Int::z>()
                         .Equality();

}  // namespace

}  // namespace CasualGame::lib_Pelvar
