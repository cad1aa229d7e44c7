#pragma once

#include "battle/playback/episodes/episode.h"
#include "battle/playback/player/answering_event.h"
#include "engine/math/math.h"

namespace scenix {
class Material;
class SceneObject;
}  // namespace scenix

// Steps that hold the battle up, with a mask around one actor.
namespace Druv::Battle {

class BattleActorNode;
class BattleInput;

class EpisodeMask : public Episode {
 public:
  void Stop() override;  // removes the mask; `suspend` stays
  void Clear() override;

  void Load() override;
  void Unload() override;
  bool IsLoaded() override;
  void CollectLoadingTask(scenix::InOut<LoadingTasks> taskList) override;
  std::string GetResourceName() override;

  uint32_t caster = 0;
  bool suspend = false;
  scenix::Ref<scenix::SceneObject> prefab;  // without it there is no mask, and all else goes on
  scenix::Ref<scenix::SceneObject> maskGo;
  std::string res;
  LoadingState state = LoadingState::Unloaded;
  scenix::Ref<BattleActorNode> node;
  scenix::Ref<scenix::Material> mat;  // these two are only kept
  scenix::Ref<scenix::Material> oriMat;

 protected:
  explicit EpisodeMask(const char* tag) : tag_(tag) {}

  bool ShowMask();  // false when the caster or its node is missing
  void Announce();

 private:
  void TakeTemplate(const Loader& loader);

  const char* const tag_;
};

// Until a tap, anywhere. Without its caster it doesn't begin: nothing could end it.
class EpisodeSuspend : public EpisodeMask {
 public:
  EpisodeSuspend();

  void Play(bool main) override;
  bool IsPlaying() override;
  void Stop() override;
  bool OnClick(scenix::Vector2 pos);

 private:
  scenix::Ref<BattleInput> input_;  // the player has no hub any more when steps are cleared
};

// As long as the scripts' callback answers true; not at all without one.
class EpisodeSuspendNew : public EpisodeMask {
 public:
  EpisodeSuspendNew();

  void Play(bool main) override;
  bool IsPlaying() override;
  void Clear() override;
  void RegisterSuspendEndHandler(const scenix::Delegate<bool()>& function);

  // As scripts read and assign it: the one whose answer counts, and one in place of all.
  scenix::Delegate<bool()> GetSuspendHandler() const;
  void SetSuspendHandler(const scenix::Delegate<bool()>& function);

 private:
  AnsweringEvent<bool> SuspendHandler;
};

}  // namespace Druv::Battle
