#pragma once

#include <cstdint>

#include "engine/math/math.h"

namespace Entities {

// How one sprite looks. Lengths are in pixels.
struct GpuSpriteRenderData {
  scenix::Vector4 color{};
  scenix::Vector2 flip{};  // 0 or 1 each
  int32_t drawMode = 0;
  int32_t sortingLayerID = 0;
  int32_t orderInLayer = 0;
  int32_t spriteTextureWidth = 0;
  int32_t spriteTextureHeight = 0;
  float spriteRectWidth = 0;
  float spriteRectHeight = 0;
  float spriteRectxMin = 0;
  float spriteRectyMin = 0;
  float spritePixelsPerUnit = 0;
  scenix::Vector2 spritePivot{};  // from the rectangle's lower left corner
  scenix::Vector2 tileSize{};
  scenix::Vector4 spriteTextureRect{};  // x, y, width, height
  scenix::Vector4 animationSpeed{};
};

}  // namespace Entities
