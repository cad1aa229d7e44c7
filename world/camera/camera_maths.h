#pragma once

#include <optional>

namespace Druv::Script {

// How far a camera stands from what it looks at, and its field of view in degrees. Their product,
// "dxf", is the zoom.
struct Lens {
  double dist = 0;
  double fov = 0;

  double Dxf() const noexcept { return dist * fov; }
};

// The lens of a zoom on the straight way from one lens to a wider one; none outside of it.
std::optional<Lens> LensBetween(const Lens& near, const Lens& far, double dxf) noexcept;

// Where the view's centre may be along one axis.
struct Range {
  double min = 0;
  double max = 0;

  // `min` wins when the two cross.
  float Clamp(double value) const noexcept;
  // How far `position` lies beyond the end that `direction` points to; 0 or less when it doesn't.
  double Overshoot(float position, float direction) const noexcept;
};

}  // namespace Druv::Script
