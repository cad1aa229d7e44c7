#pragma once

#include "battle/playback/actors/role.h"
#include "battle/playback/episodes/episode.h"
#include "engine/base/ordered_map.h"

namespace Druv::Battle {

class LensrigController;

// One skill of one actor, or one actor's reaction to a hit. It plays its timeline on the actor's
// director; at each hit of the timeline it plays the children of that segment.
//
// It is over at the timeline's first "OnNext", and doesn't wait for the reactions that it started.
class EpisodeAction : public Episode {
 public:
  void Play(bool main) override;
  void PlayRoleOnHit(bool main);
  bool IsPlaying() override;
  bool IsPlaying(const Episodes& episodeList);
  // Also mutes the timeline's tracks of segments that this action doesn't reach.
  double GetDuration() override;
  bool HasAnyEpisodePlaying() override;
  void Stop() override;
  bool ShouldWait() override;
  void Bind(scenix::Ref<scenix::Director> director,
            scenix::Ref<scenix::Timeline> timeline) override;
  bool ValidateEarlyPlay(const scenix::SharedRef<Episode>& next) override;
  void PlayComplete() override;
  void Clear() override;

  // These two throw Error for a negative segment.
  void AppendSubEpisode(const scenix::SharedRef<Episode>& subEpisode, int32_t segment) override;
  void AppendReviveEpisode(const scenix::SharedRef<Episode>& episode, int32_t segment) override;
  void AppendViceEpisode(const scenix::SharedRef<Episode>& vice) override;
  void AppendMultiSegmentEpisode(const scenix::SharedRef<Episode>& episode) override;
  void AppendDimEpisode(const scenix::SharedRef<Episode>& subEpisode, int32_t segment) override;

  void Load() override;
  void Unload() override;
  bool IsLoaded() override;
  void CollectLoadingTask(scenix::InOut<LoadingTasks> taskList) override;
  std::string GetResourceName() override;

  // The timeline's events. A segment without children plays nothing at all.
  void OnHit(int32_t segment);
  void OnDie();
  void OnRevive(int32_t segment);

  // "die" = 1 marks a death. What isn't set is 0.
  void SetSkillProperty(const std::string& key, int32_t value);
  int32_t GetSkillProperty(const std::string& key) const;

  scenix::SharedRef<Role> GetRole(bool printWarning) const;
  void SetRoleState(Role::State state);
  void ClearWeaponPower();
  // Whether tracks of this segment play. All do when the action has no hits.
  bool IsTrackValid(int32_t segment) const;
  void DebugLog(const std::string& log) const;
  void DebugLogError(const std::string& log) const;

  std::string res;
  scenix::Ref<scenix::Timeline> skill;
  uint32_t caster = 0;
  scenix::SharedRef<Role> role;  // as found by the last Play
  RoleIds rootSourceIds;         // all whom the skill hits
  std::vector<RoleIds> targets;  // by segment

  std::vector<Episodes> onHitAction;     // by segment
  Episodes viceAction;                   // start together with the action
  Episodes multiSegmentAction;           // played at every hit
  Episodes episodeDimList;               // those of `viceAction` that end with the action
  std::vector<Episodes> onReviveAction;  // by segment

  scenix::OrderedMap<std::string, int32_t> skillPropertySet;
  LoadingState loadState = LoadingState::Unloaded;
  EpisodePlayState playState = EpisodePlayState::Stop;
  bool isMain = false;
  double playTime = 0;

 private:
  void TakeTimeline(const Loader& loader);
  void MuteUnreachedSegments();
  void PlayCompanions();
  void PlayHitChild(Episode& child);
  bool IsDeath() const;
  bool IsRoleGone() const;
  bool IsTimelinePlaying();
  bool IsAnyHit(bool (*test)(const Episodes& children));
  scenix::Ref<LensrigController> GetFocus() const;
  void Append(std::vector<Episodes>& lists, const scenix::SharedRef<Episode>& child,
              int32_t segment);
};

}  // namespace Druv::Battle
