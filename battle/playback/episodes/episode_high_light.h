#pragma once

#include "battle/playback/episodes/episode.h"

namespace Druv::Battle {

class Card;

// Fades all roles but `caster` to grey and darkens the background, or fades them back. The grey
// stays until a second one with IsHighLight off, or until any of them is stopped or cleared.
class EpisodeHighLight : public Episode {
 public:
  void Play(bool main) override;
  bool IsPlaying() override;  // each call moves the fade on by a frame
  void Stop() override;
  bool ShouldWait() override;
  void AppendSubEpisode(const scenix::SharedRef<Episode>& subEpisode, int32_t segment) override;
  bool ValidateEarlyPlay(const scenix::SharedRef<Episode>& next) override;
  void Clear() override;
  void CollectLoadingTask(scenix::InOut<LoadingTasks> taskList) override;

  void ActiveHighLight();
  void DeactiveHighLight();
  void SetGrayCard(scenix::Ref<Card> card, float value);

  bool IsHighLight = false;
  uint32_t caster = 0;
  scenix::SharedRef<Role> targetRole;
  bool isChanging = false;
  float originGrayRote = 0;  // how grey the others are, 0 to 1
  float targetGrayRote = 0;
  float GrayColor = 0.3f;                       // only kept
  scenix::SharedRef<Episode> onShinningAction;  // its one child; loaded, but never played

 private:
  void Show(float grayness);
};

}  // namespace Druv::Battle
