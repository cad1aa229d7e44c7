/*
 * Places a buff's effect at a point of its bearer's card and runs its particles. The controller
 * calls Apply and then Play on an instance it has just taken from the pool. Apply, Play and Stop
 * do nothing while the component is disabled.
 */
#include "battle/presentation/buffs/particle_buff.h"

#include "battle/playback/actors/actor_node_base.h"
#include "battle/playback/actors/card.h"
#include "battle/presentation/effects/skill_effect_config.h"
#include "engine/effects/particle_system.h"
#include "engine/object/register.h"

namespace Druv::Battle {

namespace {

// Foot has no case of its own and ends at the card's position.
scenix::Vector3 PointOf(const Card& card, ParticleBuff::BindingType binding) {
  if (binding == ParticleBuff::BindingType::head) return card.GetBuffHeadPoint();
  if (binding == ParticleBuff::BindingType::center) return card.GetBuffCenterPoint();
  return card.GetTransform()->GetPosition();
}

}  // namespace

void ParticleBuff::Start() {
  ps = GetSceneObject()->GetComponent<scenix::ParticleSystem>();
}

// The position is set once, in world space; afterwards the effect follows the card as its child.
// The offset is added along the world's axes and does not scale with the card.
void ParticleBuff::Apply(scenix::Ref<ActorNodeBase> node) {
  if (!IsEnabled() || !node || !node->card) return;
  GetTransform()->SetPosition(PointOf(*node->card, binding) + bindingOffset);
  skillEffectConfig = GetSceneObject()->GetComponent<SkillEffectConfig>();
  // The config is optional. It has to be initialized with the node before it is tweaked.
  if (!skillEffectConfig) return;
  skillEffectConfig->Initialize(0, node);
  skillEffectConfig->Tweak(node);
}

// Looks up the particle system itself, so it does not depend on Start having run on a fresh
// instance.
void ParticleBuff::Play() {
  if (!IsEnabled()) return;
  ps = GetSceneObject()->GetComponent<scenix::ParticleSystem>();
  if (ps) ps->Play();
}

// Stop ends the emission, and Clear removes the particles that would otherwise live out their
// time.
void ParticleBuff::Stop() {
  if (!IsEnabled() || !ps) return;
  ps->Stop();
  ps->Clear();
}

namespace {
using enum ParticleBuff::BindingType;
// Data names a binding by these words, as in "binding": "center". A new value needs an entry here
// and, unless the card's position will do, a case in PointOf.
const bool kBindings = scenix::RegisterEnum<ParticleBuff::BindingType, head, center, foot>();
const auto kBuff = scenix::Register<ParticleBuff, scenix::Component>()
                       .Field<&ParticleBuff::m_style>()
                       .Field<&ParticleBuff::binding>()
                       .Field<&ParticleBuff::bindingOffset>()
                       .Field<&ParticleBuff::priority>()
                       .Field<&ParticleBuff::skillEffectConfig>()
                       .Field<&ParticleBuff::ps>()
                       .Method<&ParticleBuff::Start>()
                       .Method<&ParticleBuff::Apply>()
                       .Method<&ParticleBuff::Play>()
                       .Method<&ParticleBuff::Stop>();
}  // namespace

}  // namespace Druv::Battle
