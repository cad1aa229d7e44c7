#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/math/color.h"
#include "engine/math/math.h"

// The short texts in which scenes hold values for scripts. They are a stored format, and the same
// in every locale:
//
//   True   -12   0.5   (1.00, -2.50, 0.00)   (3, 4)   RGBA(1.000, 0.500, 0.000, 1.000)
//   RGBA(255, 128, 0, 255)
namespace CasualGame::lib_Pelvar {

struct Vector2Int {
  int32_t x = 0, y = 0;
  friend bool operator==(const Vector2Int&, const Vector2Int&) = default;
};
struct Vector3Int {
  int32_t x = 0, y = 0, z = 0;
  friend bool operator==(const Vector3Int&, const Vector3Int&) = default;
};

std::string WriteShort(const scenix::Vector2& value);
std::string WriteShort(const scenix::Vector3& value);
std::string WriteShort(const scenix::Vector4& value);
std::string WriteShort(const Vector2Int& value);
std::string WriteShort(const Vector3Int& value);
std::string WriteShort(const scenix::Color& value);
std::string WriteShort(const scenix::Pixel& value);

// For these types, bool, and the numbers. Nothing for a text that is no T.
template <class T>
std::optional<T> ReadShort(std::string_view text);

}  // namespace CasualGame::lib_Pelvar
