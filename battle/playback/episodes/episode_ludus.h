#pragma once

#include "battle/playback/episodes/episode.h"

namespace Druv::Battle {

// A prelude or postlude: a timeline on the player's event director, bound to the scene and not to
// actors. It lasts as long as that or any child plays.
class EpisodeLudus : public Episode {
 public:
  void Play(bool main) override;
  bool IsPlaying() override;
  double GetDuration() override;  // of the timeline alone
  void Stop() override;
  void AppendSubEpisode(const scenix::SharedRef<Episode>& subEpisode, int32_t segment) override;
  void PlayComplete() override;
  void Clear() override;
  // Tracks that drive an animator get the hub's, those that drive a transform the player's.
  void BindDirector(scenix::Ref<scenix::Director> director, scenix::Ref<scenix::Timeline> bound);

  void Load() override;
  void Unload() override;
  bool IsLoaded() override;
  void CollectLoadingTask(scenix::InOut<LoadingTasks> taskList) override;
  std::string GetResourceName() override;

  std::string res;
  scenix::Ref<scenix::Timeline> timeline;
  Episodes subAction;
  double playTime = 0;

 private:
  void TakeTimeline(const Loader& loader);
  scenix::Ref<scenix::Director> GetDirector() const;
};

}  // namespace Druv::Battle
