#pragma once

#include "battle/playback/episodes/episode.h"

// Steps that have no timeline of their own, and start all their children at once.
namespace Druv::Battle {

class EpisodeGroup : public Episode {
 public:
  void Stop() override;
  void AppendSubEpisode(const scenix::SharedRef<Episode>& subEpisode, int32_t segment) override;
  void Clear() override;
  void CollectLoadingTask(scenix::InOut<LoadingTasks> taskList) override;

  Episodes children;

 protected:
  EpisodeGroup() = default;
};

// Runs a callback of the scripts, and lasts as long as any child plays.
class EpisodeContainer : public EpisodeGroup {
 public:
  void Play(bool main) override;
  bool IsPlaying() override;
  void Stop() override;  // also stops the player's event director
  void Clear() override;

  scenix::Delegate<void()> action;  // dropped when it has run, so a replay goes without it
};

// Lasts as long as a child plays that should be waited for.
class EpisodeRound : public EpisodeGroup {
 public:
  bool IsPlaying() override;
  double GetDuration() override;  // of the longest child
  void Clear() override;

  double playedTime = 0;
  double duration = 0;  // 0: not worked out yet

 protected:
  EpisodeRound() = default;
};

// Announces a round. With children it lasts at least `minDuring` game seconds.
class EpisodeRoundStart : public EpisodeRound {
 public:
  void Play(bool main) override;
  bool IsPlaying() override;
  double GetDuration() override;
  void PlayComplete() override;

  int32_t round = 0;
  float minDuring = 0.2f;
};

class EpisodeRoundEnd : public EpisodeRound {
 public:
  void Play(bool main) override;
  void PlayComplete() override;
};

}  // namespace Druv::Battle
