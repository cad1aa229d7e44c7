/*
 * Plays a loaded timeline on a director that belongs to the player, next to a list of child steps.
 * Load fetches the asset named by `res`, Play puts it on the director, binds its tracks and starts
 * it, and IsPlaying and Stop then deal with director and children together. As the director isn't
 * the step's own, Clear takes the timeline off it before letting go of the asset.
 */
#include "battle/playback/episodes/episode_ludus.h"

#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/player/battle_player.h"
#include "engine/animation/animator.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/timeline/director.h"

namespace Druv::Battle {

using namespace scenix;

// Looked up at each use and not kept. Null without a player, which callers treat as having no
// timeline to run.
Ref<Director> EpisodeLudus::GetDirector() const {
  return player ? player->eventDirector : nullptr;
}

void EpisodeLudus::Play(bool) {
  playTime = Time::Now();
  if (const auto director = GetDirector(); director && timeline) {
    director->SetTimeline(timeline);
    // Bindings belong to the timeline just set and have to be in place before Play starts it.
    BindDirector(director, timeline);
    director->Play();
  }
  // Children start even when there is no director or timeline.
  PlayAll(subAction);
}

// Uses `player` unchecked: Play gets here only with a director, and GetDirector gives one only
// with a player. Without a hub, animator tracks are bound to null; outputs of other kinds are left
// alone.
void EpisodeLudus::BindDirector(Ref<Director> director, Ref<Timeline> bound) {
  const auto hub = FindHub();
  const auto animator = hub ? hub->GetSceneObject()->GetComponent<Animator>() : nullptr;
  for (const TimelineOutput& output : bound->GetOutputs()) {
    if (output.drives == Track::Drives::Animator)
      director->SetBinding(output.sourceObject, animator);
    else if (output.drives == Track::Drives::Transform)
      director->SetBinding(output.sourceObject, player->GetTransform());
  }
}

bool EpisodeLudus::IsPlaying() {
  const auto director = GetDirector();
  return (director && director->IsPlaying()) || IsAnyPlaying(subAction);
}

double EpisodeLudus::GetDuration() {
  return timeline ? timeline->GetDuration() : 0;
}

// Relies on the start time that Play noted in playTime.
void EpisodeLudus::PlayComplete() {
  AddPlayedTime(playTime, &BattlePlayer::prelude);
}

void EpisodeLudus::Stop() {
  if (const auto director = GetDirector()) director->Stop();
  StopAll(subAction);
}

void EpisodeLudus::AppendSubEpisode(const SharedRef<Episode>& subEpisode, int32_t) {
  subAction.push_back(subEpisode);
}

void EpisodeLudus::Clear() {
  if (const auto director = GetDirector()) director->SetTimeline(nullptr);
  Recycle(subAction);
  Unload();
  Episode::Clear();
}

void EpisodeLudus::CollectLoadingTask(InOut<LoadingTasks> taskList) {
  taskList.value.push_back(shared_from_this());
  CollectAll(subAction, taskList);
}

void EpisodeLudus::Load() {
  // With an empty `res` there is nothing to fetch and IsLoaded is true from the start, so a step
  // with nothing but children needn't wait.
  if (res.empty()) return;
  LoadAsset(res, "EpisodeLudus", scenix::Bind<&EpisodeLudus::TakeTimeline>(Shared(this)));
}

void EpisodeLudus::TakeTimeline(const Loader& loader) {
  // A timeline that is already there wins over the new asset, and failed_ is set only when there
  // is none at all.
  if (!timeline) timeline = AssetOf<Timeline>(loader);
  failed_ = !timeline;
}

void EpisodeLudus::Unload() {
  timeline = nullptr;
  ClearLoader();
}

bool EpisodeLudus::IsLoaded() {
  return res.empty() || timeline;
}

std::string EpisodeLudus::GetResourceName() {
  return res;
}

namespace {
const auto kLudus = Register<EpisodeLudus, Episode>()
                        .Method<&EpisodeLudus::Play>()
                        .Method<&EpisodeLudus::IsPlaying>()
                        .Method<&EpisodeLudus::GetDuration>()
                        .Method<&EpisodeLudus::Stop>()
                        .Method<&EpisodeLudus::AppendSubEpisode>()
                        .Method<&EpisodeLudus::PlayComplete>()
                        .Method<&EpisodeLudus::Clear>()
                        .Method<&EpisodeLudus::BindDirector>()
                        .Method<&EpisodeLudus::Load>()
                        .Method<&EpisodeLudus::Unload>()
                        .Method<&EpisodeLudus::IsLoaded>()
                        .Method<&EpisodeLudus::CollectLoadingTask>()
                        .Method<&EpisodeLudus::GetResourceName>()
                        .Field<&EpisodeLudus::res>()
                        .Field<&EpisodeLudus::timeline>()
                        .Field<&EpisodeLudus::subAction>()
                        .Field<&EpisodeLudus::playTime>();
}  // namespace

}  // namespace Druv::Battle
