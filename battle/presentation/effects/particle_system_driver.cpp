/*
 * Runs one effect taken from the pool. The constructor fetches it, finds what plays it and leaves
 * it stopped; Attach places it, Play starts it, Simulate moves a preview to a given time, and
 * Destroy gives it back. A director takes precedence: the object's particle system is looked up
 * only when there is none, and only such effects are simulated. After Destroy the references are
 * null, so the playing and placing methods do nothing and the times are 0.
 */
#include "battle/presentation/effects/particle_system_driver.h"

#include <algorithm>
#include <utility>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/layout/animator_hub.h"
#include "battle/presentation/effects/particle_config.h"
#include "battle/presentation/effects/particle_utility.h"
#include "battle/presentation/effects/pooled_effect.h"
#include "battle/presentation/effects/skill_effect_config.h"
#include "battle/presentation/effects/transform_snapshot.h"
#include "battle/presentation/register_global.h"
#include "engine/base/log.h"
#include "engine/frame/time.h"
#include "engine/timeline/director.h"
#include "platform/utility/utility.h"
#include "pools/game_object_pool.h"

namespace Druv::Battle {

using Base::GameObjectPool;
using Base::PoolType;
using scenix::Ref;
using scenix::Vector3;

namespace {
// How far a preview's time may be ahead of the particles, in seconds.
constexpr float kRestartBeyond = 0.2f;
// A lag beyond this, or beyond two fixed steps if that is longer, is caught up in fixed steps, a
// smaller one in a single step.
constexpr float kFixedStepsBeyond = 0.1f;
// About 4 milliseconds; the particles are left alone when they lag by no more than that.
constexpr float kOneStepBeyond = 1.0f / 240;
// Of a restart, only so many last seconds are stepped finely.
constexpr float kFinelyStepped = 2.0f / 3;
}  // namespace

// If the pool gives no object, the driver stays empty and its methods pass over the missing
// instance.
ParticleSystemDriver::ParticleSystemDriver(Ref<scenix::SceneObject> prefab) {
  objectInfo = TakeAsNew(prefab, PoolType::ParticleSystemDriver, nullptr);
  if (objectInfo) instance = objectInfo->gameObject;
  if (!instance) return;
  playable = instance->GetComponent<scenix::Director>();
  config_new = instance->GetComponent<SkillEffectConfig>();
  config = instance->GetComponent<ParticleConfig>();
  if (!playable) {
    scenix::Log::Warning(
        "The director component is missing, the particle system is used instead: {0}",
        instance->GetName());
    particleSystem = instance->GetComponent<scenix::ParticleSystem>();
  }
  // Destroy doesn't stop the effect itself, so it is brought to rest here, before its parts are
  // put back.
  Stop();
  if (playable || particleSystem) ResetPlacement();
  if (playable && !playable->GetTimeline()) {
    scenix::Log::Error("Timeline is missing！Effect name :{0}", instance->GetName());
  }
  animatorHub = instance->GetComponent<AnimatorHub>();
  // Holds the animators still until Play sets their speed to 1.
  if (animatorHub) animatorHub->SetSpeed(0);
}

void ParticleSystemDriver::Stop() const {
  if (playable)
    playable->Stop();
  else if (particleSystem)
    particleSystem->Stop();
}

// When an object carries both kinds of config, `config` wins, here as in Attach.
void ParticleSystemDriver::ResetPlacement() const {
  if (config)
    config->Reset();
  else if (config_new)
    config_new->Reset();
}

void ParticleSystemDriver::Destroy() {
  // Read first, because `config_new` is cleared before the answer is needed.
  const bool isBroken = config_new && config_new->needDestroy;
  const auto info = std::exchange(objectInfo, nullptr);
  const auto effect = std::exchange(instance, nullptr);
  // The effect is somebody else's from here on.
  playable = nullptr;
  particleSystem = nullptr;
  animatorHub = nullptr;
  config_new = nullptr;
  config = nullptr;
  // Ended at once and not later in the frame, so that it is already gone when the pool is called
  // next.
  if (isBroken) scenix::DestroyImmediate(effect);
  // The pool forgets one that is gone.
  GameObjectPool::ReleasePrefabPoolGameObject(PoolType::ParticleSystemDriver, info);
}

// Leaves the speed of the animators as it is.
void ParticleSystemDriver::Clear() {
  if (playable)
    playable->Stop();
  else if (particleSystem)
    particleSystem->Clear();
}

void ParticleSystemDriver::Play() {
  if (playable)
    playable->Play();
  else if (particleSystem)
    particleSystem->Play();
  if (animatorHub) animatorHub->SetSpeed(1);
}

// Lengthens but doesn't shorten: a system of 2 seconds becomes 5 when asked for 5, and stays at 2
// when asked for 1.
void ParticleSystemDriver::PrepareParticleSystem(float duration) {
  if (playable || !particleSystem) return;
  particleSystem->duration = std::max(particleSystem->duration, duration);
}

// `offset` is in the space of the new parent. Position and scale are set while the local rotation
// is kept, and the effect is stopped until the next Play.
void ParticleSystemDriver::Attach(Ref<scenix::Transform> transform, const Vector3& offset) {
  if (!transform || !instance || (!playable && !particleSystem)) return;
  scenix::Transform& place = *instance->GetTransform();
  place.SetParent(transform, false);
  place.SetLocalPosition(offset);
  place.SetLocalScale(Vector3(1));
  Stop();
  // The effect takes its parent's layer, so that it is drawn together with it.
  Script::Utility::SetLayer(instance, transform->GetSceneObject()->GetLayer());
}

void ParticleSystemDriver::Attach(Node node) {
  if (!instance || !node) return;
  instance->GetTransform()->SetParent(node->GetTransform(), false);
  TransformSnapshot().Restore(*instance->GetTransform());
  ParticleUtility::ReplaceMeshForNode(instance, node);
}

// Initialize comes first because Tweak of a ParticleConfig skips a flipped centre that is hidden.
// Index 0 is the main copy, which shows all its parts.
void ParticleSystemDriver::Attach(Node source, Node dest, int32_t index) {
  if (!source || !dest) return;
  if (config) {
    config->Initialize(index == 0, nullptr);
    config->Tweak(source, dest);
  } else if (config_new) {
    config_new->Initialize(index, source);
    config_new->Tweak(source, dest);
  }
}

// Brings the particles to `time` in a preview. With particles at 1.0 and a fixed step of 0.02, a
// time of 1.002 does nothing, 1.05 takes one step, 1.15 takes fixed steps, and 1.3 or 0.9 starts
// over.
void ParticleSystemDriver::Simulate(float time, float duration) {
  if (playable || !particleSystem || !scenix::Director::isPreviewing) return;
  // The duration is raised only while the system isn't playing.
  if (!particleSystem->IsPlaying()) PrepareParticleSystem(duration);
  const float ahead = time - particleSystem->GetTime();
  if (ahead < 0 || ahead > kRestartBeyond) {
    ResetSimulation(time);
  } else if (ahead > kOneStepBeyond) {
    const bool isFar = ahead > std::max(2 * scenix::Time::FixedDelta(), kFixedStepsBeyond);
    particleSystem->Simulate(ahead, true, false, isFar);
  }
}

// Starts over and runs up to `time`. For 5 seconds, about 4.33 are passed over coarsely and the
// last 0.67 in fixed steps, which saves work and keeps what is visible at the end exact.
void ParticleSystemDriver::ResetSimulation(float time) {
  if (playable || !particleSystem) return;
  if (time < kFinelyStepped) return particleSystem->Simulate(time, true, true, true);
  particleSystem->Simulate(time - kFinelyStepped, true, true, false);
  // Without a restart, so that it goes on from where the coarse part ended.
  particleSystem->Simulate(kFinelyStepped, true, false, true);
}

// An effect without a director reports 0, which therefore doesn't mean that it is over.
double ParticleSystemDriver::GetMaxTime() const {
  return playable ? playable->GetDuration() : 0;
}

double ParticleSystemDriver::GetCurrentTime() const {
  return playable ? playable->GetTime() : 0;
}

namespace {
using Driver = ParticleSystemDriver;
using scenix::Overload;
// Attach has three forms, each picked by its signature. Stop and ResetPlacement are left out, as
// the driver calls them itself.
const auto kParticleSystemDriver =
    RegisterGlobal<Driver>()
        .Constructor<Ref<scenix::SceneObject>>()
        .Field<&Driver::playable>()
        .Field<&Driver::particleSystem>()
        .Field<&Driver::instance>()
        .Field<&Driver::animatorHub>()
        .Field<&Driver::config_new>()
        .Field<&Driver::config>()
        .Field<&Driver::objectInfo>()
        .Method<&Driver::Destroy>()
        .Method<&Driver::Clear>()
        .Method<&Driver::Play>()
        .Method<&Driver::PrepareParticleSystem>()
        .Method<Overload<void(Ref<scenix::Transform>, const Vector3&)>(&Driver::Attach)>()
        .Method<Overload<void(Driver::Node)>(&Driver::Attach)>()
        .Method<Overload<void(Driver::Node, Driver::Node, int32_t)>(&Driver::Attach)>()
        .Method<&Driver::Simulate>()
        .Method<&Driver::ResetSimulation>()
        .Method<&Driver::GetMaxTime>()
        .Method<&Driver::GetCurrentTime>();
}  // namespace

}  // namespace Druv::Battle
