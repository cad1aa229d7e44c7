/*
 * Lays the effect copies of a skill between its source and its targets and starts the cinematic
 * with them. The track passes its source, targets, chain and manager to its clips, and Fill copies
 * them from a clip into the behaviour that it plays. The behaviour makes its drivers when the
 * graph starts, then places and plays them when the clip starts, so the bindings have to be in the
 * clips before the graph is built. The constants at the end register the types and their fields.
 */
#include "battle/presentation/tracks/particle_attack_track.h"

#include <algorithm>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/cinematic/outside_scene.h"
#include "battle/presentation/cinematic/outside_skill_manager.h"
#include "battle/presentation/effects/particle_system_driver.h"
#include "battle/presentation/effects/skill_effect_config.h"
#include "battle/presentation/tracks/register_track.h"
#include "engine/draw/camera.h"

namespace Druv::Battle {

// With neither targets nor a source, one driver goes under `parent`, or none is made if that is
// missing too. Otherwise the drivers are made without a parent, and Place gives them their ends
// later.
void ParticleAttackBehaviour::OnGraphStart(const Playable& playable) {
  if (dest.empty() && !source) {
    if (parent) AddDriver(playable, parent);
    return;
  }
  // An empty `dest` with a source still yields one copy: 3 targets give 3 drivers, 0 targets give
  // 1.
  for (size_t i = 0; i < std::max<size_t>(dest.size(), 1); ++i) AddDriver(playable);
}

void ParticleAttackBehaviour::OnClipStart(const Playable&, const FrameData&) {
  ForEachDriver([this](const Driver& driver, size_t i) {
    // The same test as in OnGraphStart, turned round: a driver made under `parent` has no ends to
    // be attached to and stays there.
    if (!dest.empty() || source) Place(driver, i);
    driver->Play();
  });
  if (manager && (outsideSkillPrefab || !outsideSkillPrefabAbName.empty())) StartCinematic();
}

// Chooses the two ends of a copy. Without targets both ends are the source, in a chain they are
// two neighbours in `rootSources`, and otherwise the copy runs from the source to the target of
// its own index.
void ParticleAttackBehaviour::Place(const Driver& driver, size_t index) {
  const auto copy = static_cast<int32_t>(index);
  if (IsFlyEffectNeedReverse) SetFlyEffectReverse(driver, copy);
  // With `hitIndexRound` 2 and three entries the copy runs from rootSources[1] to rootSources[2].
  // Round 0 has no entry before it, and round 3 lies past the end, so both fall back to the source
  // and `dest`. A negative round turns into a huge number here, but the test for `> 0` keeps it
  // out.
  const auto hop = static_cast<size_t>(hitIndexRound);
  // Has to come first, because the last branch reads dest[index] unchecked. With the driver count
  // of OnGraphStart it holds for the one copy made for an empty `dest`.
  if (index >= dest.size())
    driver->Attach(source, source, copy);
  else if (skillType == SkillHitType::LightChainSkill && hitIndexRound > 0 &&
           hop < rootSources.size())
    driver->Attach(rootSources[hop - 1], rootSources[hop], copy);
  else
    driver->Attach(source, dest[index], copy);
}

void ParticleAttackBehaviour::SetFlyEffectReverse(const Driver& driver, int32_t i) {
  const auto config = driver->config_new;
  if (!config) return;
  // Copies count from 1 here: with a multiple of 2, i = 0 gives 1 % 2 and stays, i = 1 gives 2 % 2
  // and is turned. With -1 the remainder is 0 for each copy. Zero is ruled out before the
  // division, and the 64-bit sum can't overflow for the largest `i`. False is written as well as
  // true, so an earlier value doesn't linger.
  config->flyEffectNeedReverse =
      needReverseMultiple != 0 && (int64_t{i} + 1) % needReverseMultiple == 0;
}

void ParticleAttackBehaviour::StartCinematic() {
  // Captures its own reference to the manager instead of `this`, so the callback doesn't depend on
  // the behaviour being alive when it is called.
  const auto play = [manager = manager](scenix::Ref<scenix::Timeline>) {
    // Its picture has to be ready when the battle's cameras show it.
    const auto scene = BattleOutsideScene::instance;
    if (scene && scene->m_camera) scene->m_camera->beforeOpaque = true;
    if (manager) manager->BegainPlay();
  };
  // Set before either request, so that a callback which is called at once already finds it.
  manager->pretemp = AlphaOffset;
  if (!outsideSkillPrefabAbName.empty())
    manager->TryLoadSkill(outsideSkillPrefabAbName, play);
  else
    manager->TryLoadSkill(outsideSkillPrefab, play);
}

// `dest` and `rootSources` are copied whole, so clearing the clip's lists in Unbind doesn't empty
// those of a behaviour already filled. `player` stays with the clip.
void ParticleAttackClip::Fill(ParticleAttackBehaviour& behaviour, const scenix::Director&) const {
  behaviour.parent = parent;
  behaviour.source = source;
  behaviour.dest = dest;
  behaviour.manager = manager;
  behaviour.rootSources = rootSources;
}

void ParticleAttackTrack::Unbind() {
  source = nullptr;
  dest.clear();
  player = nullptr;
  manager = nullptr;
  rootSources.clear();
  // FillClips gave the clips references of their own, so clearing the track alone would leave them
  // holding the nodes and the player of the last play.
  for (const auto& clip : GetClipAssets<ParticleAttackClip>()) {
    clip->parent = nullptr;
    clip->source = nullptr;
    clip->dest.clear();
    clip->manager = nullptr;
    clip->player = nullptr;
    clip->rootSources.clear();
  }
}

void ParticleAttackTrack::FillClips(const scenix::Director& director) {
  const auto parent = director.GetBindingAs<scenix::Transform>(this);
  if (!parent) return;
  for (const auto& clip : GetClipAssets<ParticleAttackClip>()) {
    clip->parent = parent;
    clip->source = source;
    clip->dest = dest;
    clip->manager = manager;
    clip->player = player;
    clip->rootSources = rootSources;
  }
}

namespace {
using Attack = ParticleAttackBehaviour;
// These constants register as a side effect of static initialisation, which follows their order
// within a file: the enum is registered before the field `skillType` that uses it.
const bool kHitTypes =
    scenix::RegisterEnum<SkillHitType, SkillHitType::Normal, SkillHitType::LightChainSkill>(
        "SkillHitType");
// Naming EffectBehaviour as the base makes RegisterBehaviour compare the moments with that class,
// so it adds the two that are overridden here, OnGraphStart and OnClipStart.
const auto kParticleAttackBehaviour = RegisterBehaviour<Attack, EffectBehaviour>()
                                          .Field<&Attack::particleSystemAbName>()
                                          .Field<&Attack::outsideSkillPrefab>()
                                          .Field<&Attack::outsideSkillPrefabAbName>()
                                          .Field<&Attack::AlphaOffset>()
                                          .Field<&Attack::IsFlyEffectNeedReverse>()
                                          .Field<&Attack::needReverseMultiple>()
                                          .Field<&Attack::skillType>()
                                          .Field<&Attack::hitIndexRound>()
                                          .Field<&Attack::source>()
                                          .Field<&Attack::dest>()
                                          .Field<&Attack::rootSources>()
                                          .Field<&Attack::manager>()
                                          .Method<&Attack::SetFlyEffectReverse>();
const auto kParticleAttackClip = RegisterClip<ParticleAttackClip>()
                                     .Field<&ParticleAttackClip::parent>()
                                     .Field<&ParticleAttackClip::source>()
                                     .Field<&ParticleAttackClip::dest>()
                                     .Field<&ParticleAttackClip::manager>()
                                     .Field<&ParticleAttackClip::player>()
                                     .Field<&ParticleAttackClip::rootSources>();
const auto kParticleAttackTrack = RegisterTrack<ParticleAttackTrack>()
                                      .Field<&ParticleAttackTrack::segment>()
                                      .Field<&ParticleAttackTrack::source>()
                                      .Field<&ParticleAttackTrack::dest>()
                                      .Field<&ParticleAttackTrack::player>()
                                      .Field<&ParticleAttackTrack::manager>()
                                      .Field<&ParticleAttackTrack::rootSources>();
}  // namespace

}  // namespace Druv::Battle
