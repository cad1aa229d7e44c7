#pragma once

#include "battle/playback/episodes/buff_operation.h"
#include "battle/playback/episodes/episode.h"

namespace scenix {
class SceneObject;
}

namespace Druv::Battle {

// Gives the layout's effect manager a lasting effect for the role `id`, or takes one away. It is
// over at once.
class EpisodeBuffFxSustained : public Episode {
 public:
  void Play(bool main) override;
  bool ShouldWait() override;
  void Clear() override;
  void AddBuff();
  void RemoveBuff();
  void SetupBuffAnimation();  // these two have no effect
  void RecoverBuffAnimtion();

  void Load() override;
  void Unload() override;
  bool IsLoaded() override;
  void CollectLoadingTask(scenix::InOut<LoadingTasks> taskList) override;
  std::string GetResourceName() override;

  uint32_t id = 0;
  int32_t buffId = 0;
  int32_t buffLevel = 0;
  std::string res;
  std::string ab;  // the bundle that `prefab` is from, or is coming from
  LoadingState state = LoadingState::Unloaded;
  scenix::Ref<scenix::SceneObject> prefab;
  BuffOperation operation = BuffOperation::Default;
  EpisodePlayState playState = EpisodePlayState::Stop;
  bool isMain = false;

 private:
  void TakeTemplate(const Loader& loader);
  void DropTemplate();
};

}  // namespace Druv::Battle
