#pragma once

#include <glm/glm.hpp>
#include <glm/gtc/quaternion.hpp>

namespace scenix {

// Left-handed: x right, y up, z forward. Angles that people write are in degrees.
using Vector2 = glm::vec2;
using Vector3 = glm::vec3;
using Vector4 = glm::vec4;
using Quaternion = glm::quat;
using Matrix4 = glm::mat4;

struct Color {
  float r = 1, g = 1, b = 1, a = 1;
  friend bool operator==(const Color&, const Color&) = default;
};

}  // namespace scenix
