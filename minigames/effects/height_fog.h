#pragma once

#include <cstdint>
#include <memory>

#include "engine/draw/camera.h"

namespace MiniGame::Fog {

enum class FogMode : int32_t { Multiple, Additive };

// Each field becomes the global shader value of its name.
struct FogData {
  bool _FogEnabled = false;
  float _FogIntensity = 0;
  scenix::Color _FogStartColor;
  scenix::Color _FogEndColor;
  float _HeightFogIntensity = 1;
  float _HeightFogStart = 0;
  float _HeightFogEnd = 100;
  float _HeightFogFalloff = 1;
  float _DistanceFogIntensity = 1;
  float _DistanceFogStart = 0;
  float _DistanceFogEnd = 120;
  float _DistanceFogFalloff = 1;
  float _DirectionalIntensity = 1;
  scenix::Color _DirectionalColor{1, 0.8f, 0.8f, 1};
  float _DirectionalFalloff = 1;
  float _NoiseIntensity = 1;
  float _NoiseMin = 0;
  float _NoiseMax = 1;
  float _NoiseScale = 10;
  scenix::Vector2 _NoiseSpeed{0.1f};
  float _NoiseDistanceEnd = 80;
  FogMode _FogMode = FogMode::Multiple;
};

// Hands its settings to the scene's shaders whenever a camera has drawn, so a change shows in the
// next picture. While the fog is off, only that is told.
class EngineHeightFog : public scenix::Component {
 public:
  static inline scenix::Ref<EngineHeightFog> Instance;  // the one made last

  scenix::SharedRef<FogData> m_fogData = std::make_shared<FogData>();

  void EnableFog(bool enable);  // told at once

  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  void Push(scenix::Ref<scenix::Camera>) const;
};

}  // namespace MiniGame::Fog
