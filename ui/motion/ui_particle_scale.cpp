/*
 * Fits particle effects to narrow screens. Awake notes each effect's local scale, and Start then
 * sets a scale computed from that note, so effects added or screen changes made after these two
 * calls have no influence.
 */
#include "ui/motion/ui_particle_scale.h"

#include <algorithm>

#include "engine/device/screen.h"
#include "engine/effects/particle_system.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace global {

void UIParticleScale::Awake() {
  for (const auto& effect : GetSceneObject()->GetComponentsInChildren<scenix::ParticleSystem>(
           scenix::Include::Inactive)) {
    scaleDatas.push_back({effect->GetTransform(), effect->GetTransform()->GetLocalScale()});
  }
}

void UIParticleScale::Start() {
  constexpr float kDesignAspect = 9.0f / 16;
  const scenix::Vector2 screen = scenix::Screen::GetSize();
  const float aspect = screen.x / screen.y;
  // A 1080 x 2400 screen has an aspect of 0.45, and 0.45 / 0.5625 gives a factor of 0.8. From 9:16
  // upwards the factor stays 1. An effect that is gone since Awake is skipped.
  for (const ScaleData& data : scaleDatas) {
    if (data.transform)
      data.transform->SetLocalScale(data.beginScale * std::min(aspect / kDesignAspect, 1.0f));
  }
}

namespace {
using Data = UIParticleScale::ScaleData;
const auto kData = scenix::Register<Data>().Field<&Data::transform>().Field<&Data::beginScale>();
const auto kScale = scenix::Register<UIParticleScale, scenix::Component>()
                        .Field<&UIParticleScale::scaleDatas>()
                        .NotStored()
                        .Method<&UIParticleScale::Awake>()
                        .Method<&UIParticleScale::Start>();
}  // namespace

}  // namespace global
