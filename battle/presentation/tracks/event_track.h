#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "battle/presentation/tracks/battle_track.h"
#include "battle/presentation/tracks/timeline_config.h"

namespace Druv::Battle {

class Episode;

// Raises a named event on the battle player, exactly once in each play: when its clip starts, or
// else when the play ends. A battle that is skipped gets its hits and deaths that way.
class EventBehaviour : public BattleBehaviour, public iEditClip {
 public:
  void OnClipStart(const Playable& playable, const FrameData& frame) override;
  void OnGraphStop(const Playable& playable) override;

  std::string GetConfigId() const override;
  void SetConfigId(const std::string& configId) override;

  // To the player of `bindEvent`, else to the latest player, else to nobody.
  void ExeEvent();
  void SkillEditorSceneTest();  // for scripts to patch

  std::string eventName;
  std::string param;
  scenix::Ref<scenix::Object> bindObject;
  scenix::SharedRef<Episode> bindEvent;
  bool excuted = false;
};

class EventClip : public BattleClip<EventBehaviour> {
 public:
  scenix::SharedRef<Episode> bindEvent;

 protected:
  void Fill(EventBehaviour& behaviour, const scenix::Director& director) const override;
};

class EventTrack : public BattleTrack {
 public:
  void Unbind() override;

  int32_t segment = 0;
  scenix::SharedRef<Episode> bindEpisode;  // without one the clips keep theirs

 protected:
  void FillClips(const scenix::Director& director) override;
};

// The earliest time at which a play of `timeline` raises the event; none for one that never does.
std::optional<double> FindEvent(const scenix::Timeline& timeline, std::string_view eventName);

class EventAsset : public TimelineConfig<EventBehaviour> {};

}  // namespace Druv::Battle
