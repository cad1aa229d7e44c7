#pragma once

#include <array>
#include <bit>
#include <cmath>
#include <cstdint>

#include "engine/math/shapes.h"

namespace Entities {

// The left, right, bottom and top planes of a camera's view, kept so that a box is tested against
// all four at once.
class SidePlanes {
 public:
  using Lanes = float __attribute__((vector_size(16)));

  SidePlanes() = default;
  explicit SidePlanes(const scenix::Frustum& frustum) noexcept {
    for (int i = 0; i < 4; ++i) {
      const scenix::Vector3 normal = frustum.planes[i].normal;
      x_[i] = normal.x;
      y_[i] = normal.y;
      z_[i] = normal.z;
      offset_[i] = frustum.planes[i].distance;
      cubeReach_[i] = std::abs(normal.x) + std::abs(normal.y) + std::abs(normal.z);
    }
  }

  // How far a point lies inside each plane.
  Lanes DistancesOf(const scenix::Vector3& point) const noexcept {
    return x_ * point.x + y_ * point.y + z_ * point.z + offset_;
  }

  // Whether something of a cube around that point is in view.
  bool SeesCube(Lanes distances, float halfSize) const noexcept {
    return AreAllPositive(distances + cubeReach_ * halfSize);
  }

  bool SeesBox(const scenix::Vector3& center, const scenix::Vector3& extents) const noexcept {
    return AreAllPositive(DistancesOf(center) + Abs(x_) * extents.x + Abs(y_) * extents.y +
                          Abs(z_) * extents.z);
  }

 private:
  static Lanes Abs(Lanes lanes) noexcept { return lanes < 0 ? -lanes : lanes; }
  static bool AreAllPositive(Lanes lanes) noexcept {
    const auto halves = std::bit_cast<std::array<uint64_t, 2>>(lanes > 0);
    return (halves[0] & halves[1]) == UINT64_MAX;
  }

  Lanes x_{}, y_{}, z_{}, offset_{}, cubeReach_{};
};

}  // namespace Entities
