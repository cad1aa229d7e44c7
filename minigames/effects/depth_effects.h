#pragma once

#include <optional>

#include "engine/math/curve.h"
#include "minigames/effects/image_effect.h"

// Effects that go by the depth of the picture. Their settings reach the material at the start and
// in OnValidate, not in every frame.
namespace CasualGame::lib_Pelvar::ImageEffects {

// Fog whose colour goes with distance and with height in the world.
class GradientFog : public ImageEffect {
 public:
  bool useDistance = true;
  std::optional<scenix::ColorGradient> distanceGradient;
  float near = 0, far = 100;
  float distanceFogIntensity = 1;
  bool useDistanceFogOnSky = false;

  bool useHeight = false;
  std::optional<scenix::ColorGradient> heightGradient;
  float low = 0, high = 10;
  float heightFogIntensity = 1;
  bool useHeightFogOnSky = false;

  float distanceHeightBlend = 0.5f;

  void OnValidate();
  void Start() override;
  void OnDestroy() override;

 private:
  scenix::Ref<scenix::Texture> _lutDepth, _lutHeight;
};

// Lines where depth or normals change.
class EdgeOutline : public ImageEffect {
 public:
  scenix::Color edgeColor, edgeNormalColor;
  bool iScaleWithResolusion = true;  // `thickness` is for a screen 1280 pixels high
  float thickness = 1;
  bool useDepth = true;
  bool useNormals = false;
  float minDepthThreshold = 0, maxDepthThreshold = 0.25f;
  float minNormalsThreshold = 0, maxNormalsThreshold = 0.25f;

  void OnValidate();
  void Start() override;
};

// Has the camera on its object make a depth texture, or else just those of `depthTextureMode`.
class SetCameraDepth : public scenix::Component {
 public:
  bool RenderDepth = true;
  uint32_t depthTextureMode = 0;

  void OnValidate();
  void OnEnable() override;
};

}  // namespace CasualGame::lib_Pelvar::ImageEffects
