/*
 * Makes short texts of large numbers, cuts numbers down to multiples of a section, and takes roots
 * that keep the sign. The four KMFormart methods differ just in the decimals and the gap they pass
 * to Shorten.
 */
#include "minigames/casualgame/managers/mathf_helper.h"

#include <cmath>

#include "engine/base/text.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"

namespace CasualGame::lib_Pelvar {

using namespace scenix;

namespace {

constexpr float kThousand = 1e3f;
constexpr float kMillion = 1e6f;

// `steps`: 10 for one decimal, 100 for two.
std::string Shorten(float value, float steps, const std::string& gap = {}) {
  // Cuts instead of rounding: 2590 with 10 steps is 25.9 hundreds, floored to 25 and divided to
  // 2.5.
  const auto in = [&](float unit) {
    return ToText(std::floor(value / (unit / steps)) / steps) + gap;
  };
  // Exactly 1000, smaller values and all negative ones are written out, without unit or gap.
  const std::string text = value > kMillion    ? in(kMillion) + "M"
                           : value > kThousand ? in(kThousand) + "K"
                                               : ToText(value);
  return Replace(text, ".", ",");
}

}  // namespace

std::string MathfHelper::KMFormart0(float value) {
  return Shorten(value, 1);
}

std::string MathfHelper::KMFormart1(float value) {
  return Shorten(value, 10);
}

std::string MathfHelper::KMFormart2(float value) {
  return Shorten(value, 100);
}

std::string MathfHelper::KMFormart2Vriant(float value) {
  return Shorten(value, 100, " ");
}

int32_t MathfHelper::NumFormat(float value, float mult, int32_t Section) {
  // Floors towards minus infinity, so -50 with a section of 100 becomes -100, not 0.
  const int32_t sections = FloorToInt(value * mult / static_cast<float>(Section));
  return TruncateToInt(static_cast<double>(sections) * Section);
}

float MathfHelper::Root(float d, float intensity) {
  // std::pow gives NaN for a negative base with a broken exponent, so the root is taken of the
  // absolute value and the sign put back. Even roots get it too: -4 and 2 give -2.
  return std::copysign(std::pow(std::abs(d), 1 / intensity), d);
}

namespace {
const auto kHelper = Register<MathfHelper>()
                         .Method<&MathfHelper::KMFormart0>()
                         .Method<&MathfHelper::KMFormart1>()
                         .Method<&MathfHelper::KMFormart2>()
                         .Method<&MathfHelper::KMFormart2Vriant>()
                         .Method<&MathfHelper::NumFormat>()
                         .Method<&MathfHelper::Root>();
}

}  // namespace CasualGame::lib_Pelvar
