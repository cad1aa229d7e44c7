// What the scripts' own texts, numbers and tables can't do.

#include <algorithm>
#include <array>
#include <bit>

#include "engine/base/limits.h"
#include "engine/base/text.h"
#include "engine/frame/time.h"
#include "engine/lua/lua_env.h"
#include "engine/math/color.h"
#include "engine/object/register.h"
#include "engine/scene/component.h"
#include "luahost/lua_environment.h"
#include "platform/utility/utility.h"

namespace Druv::Script {

using scenix::Error;
using scenix::Format;
using scenix::FromUtf16;
using scenix::ToUtf16;

namespace {

// Empty parts are dropped, so "1..2" has the parts 1 and 2 and equals "1.2".
Utility::Texts VersionParts(std::string_view version) {
  Utility::Texts parts = scenix::Split(version, '.');
  std::erase(parts, "");
  return parts;
}

int32_t VersionNumber(const std::string& part) {
  if (const auto number = scenix::ParseInt32(part)) return *number;
  throw Error(Format("\"{0}\" in a version is no number", part));
}

bool IsContinuation(char byte) {
  return (byte & 0xC0) == 0x80;
}

}  // namespace

bool Utility::VersionIsHigher(Text left, Text right) {
  const Texts leftParts = VersionParts(Needed(left));
  const Texts rightParts = VersionParts(Needed(right));
  // Parts become numbers only when they are compared: "2.x" against "1.0" is settled by 2 and 1,
  // while "1.x" against "1.0" reaches the "x" and throws.
  for (size_t i = 0; i < std::min(leftParts.size(), rightParts.size()); ++i) {
    const int32_t a = VersionNumber(leftParts[i]);
    const int32_t b = VersionNumber(rightParts[i]);
    if (a != b) return a > b;
  }
  return leftParts.size() > rightParts.size();
}

int32_t Utility::GetStringByteLen(Text str) {
  return static_cast<int32_t>(Needed(str).size());
}

std::string Utility::LimitString(int32_t maxLength, Text str) {
  // A negative limit becomes 0 before the change to an unsigned type, where -1 would be huge and
  // keep the whole text. The loop then steps back to the start of a UTF-8 character: a limit of 4
  // on two characters of three bytes each ends at 3.
  size_t end = std::min<size_t>(std::max(maxLength, 0), Needed(str).size());
  while (end > 0 && end < str.size() && IsContinuation(str[end])) --end;
  return std::string(str.substr(0, end));
}

Utility::MaybeText Utility::GetCharInString(Text str, int32_t index) {
  return GetSubString(str, index, 1);
}

Utility::MaybeText Utility::GetSubString(Text str, int32_t index, int32_t count) {
  const auto length = static_cast<int64_t>(scenix::Utf16Length(Needed(str)));
  // Runs before the check of the arguments, so a range past the end gives nothing instead of an
  // error. Of three characters, index 4 with count 0 still passes and gives an empty text. The sum
  // has 64 bits, so it can't overflow.
  if (length < int64_t{index} + count - 1) return std::nullopt;
  if (index < 1 || count < 0)
    throw Error(Format("no text has {0} characters at {1}", count, index));
  return scenix::Utf16Substring(str, static_cast<size_t>(index - 1), static_cast<size_t>(count));
}

Utility::Texts Utility::GetCharArray(Text str) {
  Texts characters;
  // Each UTF-16 unit is converted by itself, so a character that takes two units, such as an
  // emoji, fills two elements.
  for (const char16_t unit : ToUtf16(Needed(str))) characters.push_back(FromUtf16({&unit, 1}));
  return characters;
}

// Players write these texts, so it takes one pass however many "<" there are.
Utility::Texts Utility::GetRichTextElements(Text str) {
  const std::u16string text = ToUtf16(Needed(str));
  Texts elements;
  size_t close = 0;  // the first ">" after the last "<" that was looked at
  for (size_t at = 0; at < text.size();) {
    size_t length = 1;
    if (text[at] == u'<') {
      // A ">" found further on serves every "<" before it, and npos, being above every position,
      // stops further searches, so many unclosed "<" cost one search in all.
      if (close <= at) close = text.find(u'>', at);
      // A tag needs something between its brackets, so "<>" gives two single characters. Another
      // "<" inside doesn't end it, and "<<i>" stays one element.
      if (close != text.npos && close > at + 1) length = close - at + 1;
    }
    elements.push_back(FromUtf16(std::u16string_view(text).substr(at, length)));
    at += length;
  }
  return elements;
}

scenix::Color Utility::HexToColor(Text hex) {
  constexpr size_t kDigits = 8;
  // Only the first eight bytes are read; whatever follows them is ignored.
  if (Needed(hex).size() >= kDigits) {
    if (const auto color = scenix::ParseColor(Format("#{0}", hex.substr(0, kDigits))))
      return *color;
  }
  throw Error(Format("\"{0}\" is no colour of eight hexadecimal digits", hex));
}

scenix::LuaTable Utility::IntToBiteArray(int64_t num) {
  const scenix::LuaTable bits = LuaEnvironment::LuaEnv()->NewTable();
  for (int64_t i = 0; i < 32; ++i) {
    // The last mask is a 32-bit number's sign, widened.
    const int64_t mask = static_cast<int32_t>(uint32_t{1} << i);
    // Key 31 isn't plain bit 31. Its mask covers bits 31 to 63, so -1 leaves a negative number and
    // gives 0, while 2^40 leaves 2^40 and gives 1.
    bits.Set(i, (num & mask) > 0 ? 1 : 0);
  }
  return bits;
}

scenix::Ref<scenix::Component> Utility::GetArrayIndex(const Components& array, int32_t index) {
  if (array) return GetArrayIndex(&*array, index);
  scenix::Log::Error("GetArrayIndex array can not be empty!");
  return nullptr;
}

namespace {

// A shared list of zeros, if `type` is one of the vectors.
template <class Vector, class... Others>
scenix::Value ZeroVectors(const scenix::Class& type, size_t count) {
  if (&type == &scenix::ClassOf<Vector>()) {
    // The bits are set directly, so every component is zero, a colour's alpha too, whatever the
    // type's own constructor does.
    const auto zero = std::bit_cast<Vector>(std::array<float, sizeof(Vector) / sizeof(float)>{});
    return scenix::ToValue(std::make_shared<std::vector<Vector>>(count, zero));
  }
  if constexpr (sizeof...(Others) > 0) return ZeroVectors<Others...>(type, count);
  return {};
}

}  // namespace

scenix::Value Utility::CreateInstance(const scenix::Class& type, int32_t size) {
  using namespace scenix;
  if (size < 0) throw Error(Format("no array has {0} elements", size));
  const size_t count = CheckedCount(size, "elements of an array");
  const Value vectors = ZeroVectors<Vector2, Vector3, Vector4, Quaternion, Color>(type, count);
  if (!vectors.IsNone()) return vectors;
  ValueList elements(count, type.IsEnumeration() ? Value(0) : Value());
  if (type.IsRecord()) {
    // Each element gets a record of its own, so that a change to one doesn't show in the others.
    for (Value& element : elements) element = type.CreateShared();
  }
  return elements;
}

bool Utility::IsObjNull(const scenix::Value& object) {
  return object.IsAbsent();
}

double Utility::GetNowMiliseconds() {
  constexpr int64_t kTicksAt1970 = 621'355'968'000'000'000;
  constexpr int64_t kTicksPerMillisecond = 10'000;
  return static_cast<double>((scenix::Time::UtcTicks() - kTicksAt1970) / kTicksPerMillisecond);
}

namespace {
using ComponentAt = scenix::Ref<scenix::Component> (*)(const Utility::Components&, int32_t);
// GetArrayIndex has a template of the same name, so the cast picks the overload that scripts get.
const auto kTexts =
    scenix::Extend<Utility>()
        .MethodNamed<static_cast<ComponentAt>(&Utility::GetArrayIndex)>("GetArrayIndex")
        .Method<&Utility::VersionIsHigher>()
        .Method<&Utility::GetStringByteLen>()
        .Method<&Utility::LimitString>()
        .Method<&Utility::GetCharInString>()
        .Method<&Utility::GetSubString>()
        .Method<&Utility::GetCharArray>()
        .Method<&Utility::GetRichTextElements>()
        .Method<&Utility::HexToColor>()
        .Method<&Utility::IntToBiteArray>()
        .Method<&Utility::CreateInstance>()
        .Method<&Utility::IsObjNull>()
        .Method<&Utility::GetNowMiliseconds>();
}  // namespace

}  // namespace Druv::Script
