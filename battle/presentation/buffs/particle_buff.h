#pragma once

#include "battle/playback/episodes/buff_style.h"
#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace scenix {
class ParticleSystem;
}

namespace Druv::Battle {

class ActorNodeBase;
class SkillEffectConfig;

// On the effect of a buff: where on its actor it sits. While it is disabled it does nothing.
class ParticleBuff : public scenix::Component {
 public:
  enum class BindingType { head = 0, center = 1, foot = 2 };

  void Start() override;

  void Apply(scenix::Ref<ActorNodeBase> node);  // nothing for a node without a card
  void Play();
  void Stop();  // its particles go at once

  BuffStyle m_style = BuffStyle::None;
  BindingType binding = BindingType::head;
  scenix::Vector3 bindingOffset{0};  // along the world's axes
  int32_t priority = 0;
  scenix::Ref<SkillEffectConfig> skillEffectConfig;
  scenix::Ref<scenix::ParticleSystem> ps;
};

}  // namespace Druv::Battle
