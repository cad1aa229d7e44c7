#pragma once

#include <vector>

#include "engine/scene/transform.h"

namespace global {

// Shrinks the particle effects on and below its object on screens that are narrower than 9:16.
class UIParticleScale : public scenix::Component {
 public:
  struct ScaleData {
    scenix::Ref<scenix::Transform> transform;
    scenix::Vector3 beginScale{1};
  };

  void Awake() override;
  void Start() override;

  std::vector<ScaleData> scaleDatas;
};

}  // namespace global
