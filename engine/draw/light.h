#pragma once

#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace scenix {

enum class LightShadows { None, Hard, Soft };
enum class ShadowResolution { OfDevice = -1, Low, Medium, High, VeryHigh };

enum class LightBakeType { Mixed = 1, Baked = 2, Realtime = 4 };
enum class MixedLighting { IndirectOnly, Subtractive, ShadowMask };

// What the baking of lightmaps made of a light.
struct LightBakingOutput {
  int probeOcclusionLightIndex = -1;
  int occlusionMaskChannel = -1;
  LightBakeType bakeType = LightBakeType::Realtime;
  MixedLighting mixedLighting = MixedLighting::IndirectOnly;
  bool isBaked = false;
};

// The settings of a light. Pictures are drawn unlit.
class Light final : public Component {
 public:
  Color color;
  float intensity = 1;
  LightShadows shadows = LightShadows::None;
  ShadowResolution shadowResolution = ShadowResolution::OfDevice;
  LightBakingOutput bakingOutput;
};

}  // namespace scenix
