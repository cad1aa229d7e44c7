#pragma once

#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace scenix {

enum class LightShadows { None, Hard, Soft };
enum class ShadowResolution { OfDevice = -1, Low, Medium, High, VeryHigh };

// The settings of a light. Pictures are drawn unlit.
class Light final : public Component {
 public:
  Color color;
  float intensity = 1;
  LightShadows shadows = LightShadows::None;
  ShadowResolution shadowResolution = ShadowResolution::OfDevice;
};

}  // namespace scenix
