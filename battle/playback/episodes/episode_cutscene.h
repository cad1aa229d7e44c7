#pragma once

#include "battle/playback/episodes/episode.h"

namespace scenix {
class SceneObject;
}

namespace Druv::Battle {

class BattleCutscene;
class BattleInput;

// Plays a copy of a cut-scene's template, which has the battle's taps until it is over.
class EpisodeCutscene : public Episode {
 public:
  void Play(bool main) override;
  bool IsPlaying() override;  // removes the cut-scene when it has ended
  void Stop() override;
  void Clear() override;

  void Load() override;
  void Unload() override;
  bool IsLoaded() override;
  void CollectLoadingTask(scenix::InOut<LoadingTasks> taskList) override;
  std::string GetResourceName() override;

  std::string res;
  scenix::Ref<scenix::SceneObject> prefab;
  scenix::Ref<BattleCutscene> cutscene;

 private:
  void TakeTemplate(const Loader& loader);
  void Remove();

  scenix::Ref<BattleInput> input_;  // the player has no hub any more when steps are cleared
};

}  // namespace Druv::Battle
