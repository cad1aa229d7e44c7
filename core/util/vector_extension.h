#pragma once

#include <cstdint>

#include "engine/math/math.h"

namespace global {

// Operations on vectors of the plane and of the ground, whose y is the height. Any thread.
class Vector2Extension {
 public:
  static float Cross(const scenix::Vector2& self, const scenix::Vector2& other);
  static scenix::Vector2 Rotate(const scenix::Vector2& self, float degrees);  // counter-clockwise
  static bool SameLine(const scenix::Vector2& self, const scenix::Vector2& other);
  static bool SameDirection(const scenix::Vector2& self, const scenix::Vector2& other);
  static scenix::Vector3 GetVector3(const scenix::Vector2& self);

  // On which side of the line from p to p1 p2 lies, cut to a whole number. Scripts know it as
  // __GetCross.
  static int32_t GetCross(const scenix::Vector2& p, const scenix::Vector2& p1,
                          const scenix::Vector2& p2);

  // Whether segment a1-a2 crosses segment b1-b2, and where. Not when they are parallel or share an
  // end.
  static bool Intersects(const scenix::Vector2& a1, const scenix::Vector2& a2,
                         const scenix::Vector2& b1, const scenix::Vector2& b2,
                         scenix::Vector2& intersection);
};

class Vector3Extension {
 public:
  static scenix::Vector3 GetVectorXZ(const scenix::Vector3& self);  // on the ground
  static scenix::Vector2 GetVector2(const scenix::Vector3& self);
};

}  // namespace global
