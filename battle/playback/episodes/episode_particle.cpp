/*
 * Carries a pooled effect from loading to its return. Load brings in the template and TakeTemplate
 * files it in the shared pool under its path; a subclass then calls TakeInstance, starts the
 * particles and calls BeginWatch. From there a routine on the hub checks each frame whether the
 * effect still shows and hands it back once it doesn't. GiveBackInstance is the one way back to
 * the pool, for the routine as for Clear and for a new TakeInstance.
 */
#include "battle/playback/episodes/episode_particle.h"

#include "battle/playback/layout/battle_component_hub.h"
#include "battle/presentation/effects/pooled_effect.h"
#include "engine/effects/particle_system.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "pools/game_object_pool.h"

namespace Druv::Battle {

using namespace scenix;
using Base::GameObjectPool;

void EpisodeParticle::CollectLoadingTask(InOut<LoadingTasks> taskList) {
  taskList.value.push_back(shared_from_this());
}

void EpisodeParticle::Load() {
  if (state != LoadingState::Unloaded) return;
  // When nothing has to be fetched the step counts as loaded at once. GetTemplate then depends on
  // what the pool already holds.
  if (!LoaderHasDispose()) {
    state = LoadingState::Loaded;
    loadStartTime = 0;
    return;
  }
  state = LoadingState::Loading;
  MarkLoadStart();
  LoadAsset(GetResourceName(), tag_, scenix::Bind<&EpisodeParticle::TakeTemplate>(Shared(this)));
}

void EpisodeParticle::TakeTemplate(const Loader& loader) {
  const auto prefab = AssetOf<SceneObject>(loader);
  // The path is compared as well, because the name may have changed between the request and its
  // answer.
  failed_ = !prefab || loader->assetPath != GetResourceName();
  if (failed_) return ClearLoader();
  // Filed before the state changes, so that OnTemplateLoaded can already get it through
  // GetTemplate.
  GameObjectPool::AddAssetPrefab(loader->assetPath, prefab);
  state = LoadingState::Loaded;
  OnTemplateLoaded();
}

bool EpisodeParticle::IsLoaded() {
  return state == LoadingState::Loaded || IsAheadOfAsset(state);
}

void EpisodeParticle::Unload() {
  ClearLoader();
  state = LoadingState::Unloaded;
  loadStartTime = 0;
}

Ref<SceneObject> EpisodeParticle::GetTemplate() {
  return GameObjectPool::GetAssetPrefab(GetResourceName());
}

bool EpisodeParticle::TakeInstance(Ref<Transform> parent) {
  GiveBackInstance();
  instance = TakeAsNew(GetTemplate(), poolType_, parent);
  if (!instance || !instance->gameObject) return false;
  // May be null when the root has no particle system; the result is still true, so callers check
  // `particle` themselves.
  particle = instance->gameObject->GetComponent<ParticleSystem>();
  return true;
}

// `particle` must not be null here. Without a hub there is no watch, and the effect stays until
// the next TakeInstance or Clear.
void EpisodeParticle::BeginWatch() {
  playedTime = Time::Now();
  duration = particle->duration;
  const auto hub = FindHub();
  if (!hub) return;
  const RoutineHandle watch = hub->StartRoutine(Watch(Shared(this)));
  // A routine that has already ended isn't kept, which leaves the field empty.
  if (watch.IsRunning()) checkDestroyRoutine = watch;
}

// Takes the reference by value, so the waiting routine keeps the step alive.
Routine EpisodeParticle::Watch(SharedRef<EpisodeParticle> self) {
  while (self->IsShowing()) co_await NextFrame();
  self->GiveBackInstance();
}

// Started at 10 with a duration of 2, it is over from 12 on even if the particles still play, and
// earlier if they stop.
bool EpisodeParticle::IsShowing() const {
  return particle && particle->IsPlaying() && Time::Now() - playedTime < duration;
}

void EpisodeParticle::GiveBackInstance() {
  // The watch goes first, or it could later return an effect that this step has taken since. Each
  // field is emptied as it is passed on, so a second call has only nulls to hand over.
  std::exchange(checkDestroyRoutine, {}).Stop();
  if (const auto shown = std::exchange(particle, nullptr)) shown->Clear();
  GameObjectPool::ReleasePrefabPoolGameObject(poolType_, std::exchange(instance, nullptr));
}

void EpisodeParticle::Stop() {
  // The instance isn't returned here; the watch does that when it finds the particles stopped.
  if (particle) particle->Stop();
}

void EpisodeParticle::Clear() {
  GiveBackInstance();
  duration = 0;  // the next use has another effect
  Unload();
  Episode::Clear();
}

namespace {
const auto kParticle = Register<EpisodeParticle, Episode>()
                           .Method<&EpisodeParticle::Stop>()
                           .Method<&EpisodeParticle::Clear>()
                           .Method<&EpisodeParticle::Load>()
                           .Method<&EpisodeParticle::Unload>()
                           .Method<&EpisodeParticle::IsLoaded>()
                           .Method<&EpisodeParticle::CollectLoadingTask>()
                           .Field<&EpisodeParticle::particle>()
                           .Field<&EpisodeParticle::state>()
                           .Field<&EpisodeParticle::playedTime>()
                           .Field<&EpisodeParticle::duration>()
                           .Field<&EpisodeParticle::checkDestroyRoutine>();
}  // namespace

}  // namespace Druv::Battle
