// The numbers in floating texts.
#include <algorithm>
#include <charconv>

#include "battle/playback/actors/role.h"
#include "battle/presentation/texts/float_text_manager.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;
using Manager = BattleFloatTextManager;

namespace {

using Property = BattleFloatTextStyle::PlayerProperty;

constexpr std::string_view kDigits = "0123456789";
// Stands for "this info gives no scale". CalculateTextScale compares with it exactly and then
// tries the next info.
constexpr float kNoScale = -1;

// Gives the first place at or after `at` that holds none of the characters. The end of the text
// stands in for npos, so the result can serve directly as the end of a range.
size_t Skip(std::string_view text, size_t at, std::string_view characters) {
  return std::min(text.find_first_not_of(characters, at), text.size());
}

// Of digits with perhaps a fraction; `start` when there are none.
size_t EndOfNumber(std::string_view text, size_t start) {
  const size_t whole = Skip(text, start, kDigits);
  const bool hasPoint = whole > start && whole < text.size() && text[whole] == '.';
  return hasPoint ? Skip(text, whole + 1, kDigits) : whole;
}

float ScaleFor(const BattleFloatTextStyle::ScaleInfo& info, double value) {
  for (const auto& range : info.scaleRanges) {
    // The value is narrowed to float to match the authored limits: 0.7f lies just below the double
    // 0.7, so a share of exactly 0.7 would otherwise miss a range that ends there.
    if (range.max >= static_cast<float>(value)) return range.scale;
  }
  return info.scaleRanges.empty() ? kNoScale : info.scaleRanges.back().scale;
}

}  // namespace

// Division drops the remainder: 2500000 becomes "2m". A negative number comes back in full, so
// FormatByUnits passes the magnitude and leaves the sign in the text.
std::string Manager::Number2UnitsFormat(int64_t number) {
  if (number <= 99'999) return ToText(number);
  return number <= 1'000'000 ? ToText(number / 1000) + "k" : ToText(number / 1'000'000) + "m";
}

std::string Manager::FormatByUnits(Text textstr, InOut<Numbers> numbers) const {
  std::string result;
  size_t copied = 0;
  for (size_t sign = 0; (sign = textstr.find_first_of("+-", sign)) != std::string::npos; ++sign) {
    const size_t start = Skip(textstr, sign + 1, " ");
    const size_t end = EndOfNumber(textstr, start);
    double value = 0;
    // A sign without digits gives an empty range, which fails to parse. `copied` has not moved by
    // then, so the sign stays in the text as it was.
    if (std::from_chars(&textstr[start], &textstr[end], value).ec != std::errc()) continue;
    // Appended with sign and fraction, although the text shows neither fraction nor remainder; the
    // list is not cleared first.
    numbers.value.push_back(textstr[sign] == '+' ? value : -value);
    result.append(textstr, copied, start - copied);
    // Casting a double of 2^63 or more to int64_t is undefined, so such values are capped.
    result += Number2UnitsFormat(value < 0x1p63 ? static_cast<int64_t>(value) : INT64_MAX);
    copied = end;
  }
  return result.append(textstr, copied);
}

// The first info that yields a scale wins. When none does, the style keeps the scale that was set
// before.
void Manager::CalculateTextScale(BattleFloatText::Style style, const Numbers& numbers,
                                 const SharedRef<Role>& caster, int32_t segment) const {
  if (numbers.empty()) return;
  for (const auto& info : style->scaleInfos) {
    float scale = kNoScale;
    if (info.enable && info.playerProperty == Property::Segment) {
      scale = ScaleFor(info, segment);
    } else if (info.enable && info.playerProperty == Property::HP && numbers[0] <= 0) {
      const double full = caster->hudData->hp_max;
      // A full health of 0 counts as a share of 1, which avoids the division.
      scale = ScaleFor(info, full == 0 ? 1 : -numbers[0] / full);
    }
    if (scale != kNoScale) return style->SetScale(Vector3(scale));
  }
}

namespace {
const auto kNumbers = Extend<Manager>()
                          .Method<&Manager::Number2UnitsFormat>()
                          .Method<&Manager::FormatByUnits>()
                          .Method<&Manager::CalculateTextScale>();
}  // namespace

}  // namespace Druv::Battle
