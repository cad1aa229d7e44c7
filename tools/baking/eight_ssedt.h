#pragma once

#include "engine/draw/texture.h"

namespace global {

enum class EdgeType { Red, Green, Blue };

// Distance fields for the shader that draws the edges of regions.
class EightSSEDT {
 public:
  // A new texture, the caller's, whose red and green hold each pixel's distance to the nearest
  // marked one, as a share of `basicMaxDistance` that stays below 1. A diagonal step counts as the
  // root of 2. Marked is where the channel is above 0; with `reverse`, where it is below 1.
  static scenix::Ref<scenix::Texture> ComputeEDT(scenix::Ref<scenix::Texture> tex,
                                                 float basicMaxDistance, EdgeType edgeType,
                                                 bool reverse);

  // A number from 0 to below 1, spread over channels of 8 bits.
  static scenix::Vector2 EncodeFloatRG(float v);
  static float DecodeFloatRG(const scenix::Vector2& enc);
  static scenix::Vector4 EncodeFloatRGBA(float v);
  static float DecodeFloatRGBA(const scenix::Vector4& enc);
};

}  // namespace global
