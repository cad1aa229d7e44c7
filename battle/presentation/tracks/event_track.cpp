/*
 * Sends named events from timeline clips to a battle player. The track hands its episode to the
 * clips, a clip gives it to its behaviour, and the behaviour raises the event through ExeEvent
 * from the clip's start or from the graph's stop, with `excuted` telling the second that the first
 * has been there. FindEvent reads the same clips without playing them.
 */
#include "battle/presentation/tracks/event_track.h"

#include <algorithm>
#include <utility>

#include "battle/playback/episodes/episode.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/tracks/register_track.h"

namespace Druv::Battle {

// Marked first: the event's handler may end the play.
void EventBehaviour::OnClipStart(const Playable&, const FrameData&) {
  if (!std::exchange(excuted, true)) ExeEvent();
}

void EventBehaviour::OnGraphStop(const Playable&) {
  if (!excuted) ExeEvent();
}

std::string EventBehaviour::GetConfigId() const {
  return eventName;
}

void EventBehaviour::SetConfigId(const std::string& configId) {
  eventName = configId;
}

void EventBehaviour::ExeEvent() {
  // An episode that has no player counts as none in this choice, yet is still passed along with
  // the event.
  const auto player = bindEvent && bindEvent->player ? bindEvent->player : BattlePlayer::Instance;
  if (player) player->OnEventEpisode(eventName, param, bindEvent, bindObject);
}

void EventBehaviour::SkillEditorSceneTest() {}

void EventClip::Fill(EventBehaviour& behaviour, const scenix::Director&) const {
  behaviour.bindEvent = bindEvent;
}

void EventTrack::Unbind() {
  bindEpisode = nullptr;
  // FillClips leaves the clips alone when there is no episode, so without this they would keep the
  // former one.
  for (const auto& clip : GetClipAssets<EventClip>()) clip->bindEvent = nullptr;
}

void EventTrack::FillClips(const scenix::Director&) {
  if (!bindEpisode) return;
  for (const auto& clip : GetClipAssets<EventClip>()) clip->bindEvent = bindEpisode;
}

std::optional<double> FindEvent(const scenix::Timeline& timeline, std::string_view eventName) {
  std::optional<double> first;
  for (const scenix::Ref<scenix::Track>& track : timeline.tracks) {
    if (!track || track->muted) continue;
    for (const scenix::TimelineClip& clip : track->clips) {
      // Null for clips of other kinds, which are passed over.
      const auto* event = dynamic_cast<const EventClip*>(clip.asset.Get());
      if (event == nullptr || !event->template_ || event->template_->eventName != eventName) {
        continue;
      }
      // Works for clips in any order: starts of 0.8 and then 0.3 give 0.3. The first match is
      // compared with itself.
      first = std::min(first.value_or(clip.start), clip.start);
    }
  }
  return first;
}

namespace {
const auto kEventBehaviour =
    RegisterBehaviour<EventBehaviour>()
        .Field<&EventBehaviour::eventName>()
        .Field<&EventBehaviour::param>()
        .Field<&EventBehaviour::bindObject>()
        .Field<&EventBehaviour::bindEvent>()
        .Field<&EventBehaviour::excuted>()
        .Property<&EventBehaviour::GetConfigId, &EventBehaviour::SetConfigId>("configId")
        .Method<&EventBehaviour::ExeEvent>()
        .Method<&EventBehaviour::SkillEditorSceneTest>();
const auto kEventClip = RegisterClip<EventClip>().Field<&EventClip::bindEvent>();
const auto kEventTrack =
    RegisterTrack<EventTrack>().Field<&EventTrack::segment>().Field<&EventTrack::bindEpisode>();
const auto kAsset =
    RegisterGlobal<EventAsset, scenix::DataAsset>().Field<&EventAsset::config>().Stored();
}  // namespace

}  // namespace Druv::Battle
