/*
 * Splits a zoom into distance and field of view between two given lenses, and holds a coordinate
 * within a range or measures how far it is past an end.
 */
#include "world/camera/camera_maths.h"

#include <algorithm>

namespace Druv::Script {

namespace {
constexpr int kMostHalvings = 24;
}

std::optional<Lens> LensBetween(const Lens& near, const Lens& far, double dxf) noexcept {
  // Written as a negation so that NaN is turned away too.
  if (!(near.Dxf() <= dxf && dxf <= far.Dxf())) return std::nullopt;
  if (dxf == near.Dxf()) return near;
  if (dxf == far.Dxf()) return far;
  if (near.dist == far.dist) return Lens{near.dist, dxf / near.dist};
  if (near.fov == far.fov) return Lens{dxf / near.fov, near.fov};

  const auto at = [&](double t) {
    return Lens{near.dist + t * (far.dist - near.dist), near.fov + t * (far.fov - near.fov)};
  };
  // Halving needs a product that grows along the way; `low` stays on the side whose product is
  // below `dxf`.
  double low = 0;
  double high = 1;
  for (int i = 0; i < kMostHalvings; ++i) {
    const double middle = (low + high) / 2;
    const double product = at(middle).Dxf();
    if (product == dxf) return at(middle);
    (product < dxf ? low : high) = middle;
  }
  return at(low);
}

float Range::Clamp(double value) const noexcept {
  // NaN passes through both comparisons, so callers must sort it out first.
  return static_cast<float>(std::max(std::min(value, max), min));
}

double Range::Overshoot(float position, float direction) const noexcept {
  // In a range of 0 to 10, position 12 gives 2 for direction 1 and -12 for direction -1.
  return direction > 0 ? position - max : direction < 0 ? min - position : 0;
}

}  // namespace Druv::Script
