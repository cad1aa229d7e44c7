#pragma once

#include "battle/playback/episodes/episode.h"
#include "engine/frame/routine.h"
#include "pools/battle_object_pool.h"

namespace Druv::Battle {

// A step that shows one effect out of the battle pool. It loads the template that GetResourceName
// names and shares it with others through GameObjectPool::GetAssetPrefab. The effect goes back when
// its particles have stopped or their duration is over, at the latest in Clear.
class EpisodeParticle : public Episode {
 public:
  void Stop() override;
  void Clear() override;
  void Load() override;
  void Unload() override;
  bool IsLoaded() override;
  void CollectLoadingTask(scenix::InOut<LoadingTasks> taskList) override;

  GenericObjectPool::Info instance;
  scenix::Ref<scenix::ParticleSystem> particle;  // on its root
  LoadingState state = LoadingState::Unloaded;
  double playedTime = 0;
  float duration = 0;
  scenix::RoutineHandle checkDestroyRoutine;

 protected:
  EpisodeParticle(Base::PoolType poolType, const char* tag) : poolType_(poolType), tag_(tag) {}

  virtual void OnTemplateLoaded() {}
  scenix::Ref<scenix::SceneObject> GetTemplate();  // absent until somebody has loaded it

  // Takes an effect in place of the one that it may still show. False when there is none.
  bool TakeInstance(scenix::Ref<scenix::Transform> parent);
  void BeginWatch();  // of `particle`, which has just started
  bool IsShowing() const;
  void GiveBackInstance();

 private:
  static scenix::Routine Watch(scenix::SharedRef<EpisodeParticle> self);
  void TakeTemplate(const Loader& loader);

  const Base::PoolType poolType_;
  const char* const tag_;
};

}  // namespace Druv::Battle
