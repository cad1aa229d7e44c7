/*
 * Plays a short particle effect on one role, using the template and instance handling of
 * EpisodeParticle. If Play comes before the template, it leaves its state behind and
 * OnTemplateLoaded calls it again. Stop and Unload reset that state first, so a template that
 * arrives afterwards starts nothing.
 */
#include "battle/playback/episodes/episode_buff_fx.h"

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/episodes/episode_action.h"
#include "battle/presentation/buffs/particle_buff.h"
#include "engine/effects/particle_system.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

EpisodeBuffFx::EpisodeBuffFx() : EpisodeParticle(Base::PoolType::BuffFx, "EpisodeBuffFx") {}

void EpisodeBuffFx::Play(bool main) {
  playState = EpisodePlayState::Play;
  isMain = main;
  if (!GetTemplate()) return;
  const auto role = FindRole(id);
  if (!role || !TakeInstance(nullptr)) return;
  // An instance without a particle has nothing to watch, so it goes back at once instead of
  // staying taken.
  if (!particle) return GiveBackInstance();
  if (const auto buff = instance->gameObject->GetComponent<ParticleBuff>()) {
    buff->Apply(role->node);
    buff->Play();
  }
  BeginWatch();
}

void EpisodeBuffFx::OnTemplateLoaded() {
  if (playState == EpisodePlayState::Play && !ShouldWaitResourceLoad()) Play(isMain);
}

bool EpisodeBuffFx::IsPlaying() {
  return IsAheadOfAsset(state) ? AwaitAsset() : IsShowing();
}

// Reads the length from the prefab's particle system and keeps it in `duration`. A result of 0
// isn't final: if the template was missing, a later call looks again.
double EpisodeBuffFx::GetDuration() {
  if (duration > 0) return duration;
  const auto prefab = GetTemplate();
  const auto system = prefab ? prefab->GetComponent<ParticleSystem>() : nullptr;
  return duration = system ? system->duration : 0;
}

void EpisodeBuffFx::Stop() {
  playState = EpisodePlayState::Stop;
  EpisodeParticle::Stop();
}

// With an EpisodeAction as parent, the effect is waited for just while IsAheadOfAsset holds. With
// another parent, or with none, the cast gives null and the effect is waited for.
bool EpisodeBuffFx::ShouldWait() {
  return IsAheadOfAsset(state) || dynamic_cast<EpisodeAction*>(GetParent().get()) == nullptr;
}

void EpisodeBuffFx::Load() {
  waitResourceLoad = false;
  EpisodeParticle::Load();
}

void EpisodeBuffFx::Unload() {
  playState = EpisodePlayState::Stop;
  EpisodeParticle::Unload();
}

std::string EpisodeBuffFx::GetResourceName() {
  return res;
}

namespace {
// `instance` is registered under a name of its own, "objectInfo", so a search for the field's name
// won't find its users there.
const auto kBuffFx = Register<EpisodeBuffFx, EpisodeParticle>()
                         .Method<&EpisodeBuffFx::Play>()
                         .Method<&EpisodeBuffFx::IsPlaying>()
                         .Method<&EpisodeBuffFx::GetDuration>()
                         .Method<&EpisodeBuffFx::Stop>()
                         .Method<&EpisodeBuffFx::ShouldWait>()
                         .Method<&EpisodeBuffFx::Load>()
                         .Method<&EpisodeBuffFx::Unload>()
                         .Method<&EpisodeBuffFx::GetResourceName>()
                         .Field<&EpisodeBuffFx::instance>("objectInfo")
                         .Field<&EpisodeBuffFx::res>()
                         .Field<&EpisodeBuffFx::id>()
                         .Field<&EpisodeBuffFx::playState>()
                         .Field<&EpisodeBuffFx::isMain>();
}  // namespace

}  // namespace Druv::Battle
