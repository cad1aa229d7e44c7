/*
 * Evaluates authored curves and gradients. Around finds the two keys that enclose a time, and each
 * Evaluate blends between them; it relies on keys sorted by time and on the callers having ruled
 * out an empty list.
 */
#include "engine/math/curve.h"

#include <algorithm>
#include <utility>

#include "engine/math/color.h"
#include "engine/math/scalar.h"

namespace scenix {

namespace {

// The keys on both sides of `time`; one key twice beyond the ends.
template <class Key>
std::pair<const Key&, const Key&> Around(const std::vector<Key>& keys, float time) noexcept {
  // The first key later than `time`, so at a key's own time that key is the left one, and of
  // several with equal times the last.
  const auto after = std::ranges::upper_bound(keys, time, {}, &Key::time);
  return {after == keys.begin() ? *after : after[-1], after == keys.end() ? after[-1] : *after};
}

}  // namespace

Curve Curve::Linear(float fromTime, float fromValue, float toTime, float toValue) {
  // A single key avoids dividing by a span of zero.
  if (fromTime == toTime) return {{{fromTime, fromValue}}};
  const float slope = (toValue - fromValue) / (toTime - fromTime);
  return {{{fromTime, fromValue, 0, slope}, {toTime, toValue, slope, 0}}};
}

Curve Curve::EaseInOut(float fromTime, float fromValue, float toTime, float toValue) {
  return {{{fromTime, fromValue}, {toTime, toValue}}};
}

float Curve::Evaluate(float time) const noexcept {
  if (keys.empty()) return 0;
  const auto [from, to] = Around(keys, time);
  const float span = to.time - from.time;
  // Outside the keys both are the same one and the span is 0. Infinite slopes must not reach the
  // formula, where 0 times infinity would give NaN.
  if (span <= 0 || std::isinf(from.outSlope) || std::isinf(to.inSlope)) return from.value;
  const float t = (time - from.time) / span;
  const float rest = 1 - t;
  // Cubic Hermite form. For Linear(1, 0, 3, 8) at 1.5, t is 0.25, span 2 and both slopes 4: 0.5625
  // * 2 + 0.0625 * 14 = 2.
  return rest * rest * ((1 + 2 * t) * from.value + t * span * from.outSlope) +
         t * t * ((3 - 2 * t) * to.value - rest * span * to.inSlope);
}

Color ColorGradient::Evaluate(float time) const noexcept {
  if (keys.empty()) return kWhite;
  const auto [from, to] = Around(keys, time);
  return Lerp(from.color, to.color, InverseLerp(from.time, to.time, time));
}

}  // namespace scenix
