#pragma once

#include <utility>

#include "battle/playback/actors/role.h"
#include "battle/playback/episodes/episode.h"
#include "engine/base/ordered_map.h"

namespace Druv::Battle {

// One play of a group.
struct PlayableInfo {
  scenix::SharedRef<Episode> episode;
  SkillType skillType = SkillType::Unknown;
  EpisodeState skillState = EpisodeState::Prepare;
};

// One director of a group. What can't be done is logged.
class TimelineDirectorInfo {
 public:
  TimelineDirectorInfo(scenix::Ref<scenix::Director> director,
                       scenix::Ref<scenix::SceneObject> owner);

  scenix::Ref<scenix::Director> GetTimelineDirector() const;
  std::string GetPlayingAssetName() const;
  void SetPlayableAsset(scenix::Ref<scenix::Timeline> asset);
  void Bind(const BindTimeline& bindAction);
  void Play();
  void Stop();     // also takes the timeline away and disables the director
  void Destroy();  // with its object
  bool IsPlaying() const;

  scenix::Ref<scenix::Director> director;
  scenix::Ref<scenix::SceneObject> owner;
  std::string name;
};

// For the scripts: plays several skills of one owner at once, each on a director of its own. When
// all are busy it makes another beside the template. Its user calls LateUpdate regularly, and Clear
// at the end.
class EpisodeDirectorGroup {
 public:
  using Info = scenix::SharedRef<TimelineDirectorInfo>;

  // The director on `owner` is the first one and the template.
  explicit EpisodeDirectorGroup(scenix::Ref<scenix::SceneObject> owner);
  void SetDirector(scenix::Ref<scenix::Director> director, scenix::Ref<scenix::SceneObject> node);

  // Both log an error and answer null when they have no template to make one from.
  Info CreateDirector();
  Info GetTimelineDirector(scenix::Ref<scenix::Timeline> asset);

  void Play(const scenix::SharedRef<EpisodeAction>& episodeAction, SkillType skillType,
            const BindTimeline& bindAction);
  void Stop(const scenix::SharedRef<Episode>& episode);
  void StopDirector(const Info& directorInfo);
  void LateUpdate();          // takes back the directors whose timelines have ended
  bool IsSkillDirty() const;  // whether the last one found any
  void Clear();               // ends the directors that it made, and forgets the template's

  void SetSkillType(const scenix::SharedRef<Episode>& episode, SkillType skillType);
  bool IsExistSkillType(SkillType skillType) const;
  bool IsPlayingEpisode() const;
  std::string GetPlayingAssetName() const;  // a line for each

  scenix::Ref<scenix::SceneObject> template_;
  int32_t uuidCount = 0;
  bool bSkillDirty = false;
  scenix::OrderedMap<Info, PlayableInfo> playingGroup;
  std::vector<Info> idleGroup;   // the last one is used first
  std::vector<Info> endupGroup;  // during LateUpdate: those that it takes back

 private:
  Info Find(const scenix::SharedRef<Episode>& episode) const;  // null when it doesn't play
};

}  // namespace Druv::Battle
