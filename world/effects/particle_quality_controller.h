#pragma once

#include <optional>
#include <vector>

#include "engine/effects/particle_system.h"
#include "engine/scene/scene_object.h"

namespace Engine::Effect {

// On the root of an effect: thins it out, once at its creation, on a device of the low (1) or
// middle (2) level.
class ParticleQualityController : public scenix::Component {
 public:
  struct QualitySettings {
    std::vector<scenix::Ref<scenix::SceneObject>> nodesToHide;
    bool disableNoise = true;
    float emissionRateMultiplier1 = 1;  // counts below 1
  };

  // Only the first call of the process counts. Until then the level is 3.
  static void SetDeviceLevel(int level);
  static int GetDeviceLevel();

  static scenix::MinMaxCurve MultiplyMinMaxCurve(scenix::MinMaxCurve curve, float multiplier);

  QualitySettings m_MidSettings;
  QualitySettings m_LowSettings;

  void Awake() override;
  void ApplyQualitySettings(const std::optional<QualitySettings>& settings);
};

}  // namespace Engine::Effect
