/*
 * Passes playing, stopping, loading and clearing on to the child steps. The types differ in what
 * ends them: a container goes on while any child plays, a round only while a child that asks to be
 * waited for does, and the start of a round also keeps a minimum time. Rounds note the time in
 * Play and account for it in PlayComplete, so the two belong together. Clear resets a step's own
 * fields before the children are recycled.
 */
#include "battle/playback/episodes/group_episodes.h"

#include <algorithm>

#include "battle/playback/player/battle_player.h"
#include "engine/base/limits.h"
#include "engine/base/walk.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/timeline/director.h"

namespace Druv::Battle {

using namespace scenix;

// The segment is ignored, since there is no timeline whose hits could start the children one by
// one.
void EpisodeGroup::AppendSubEpisode(const SharedRef<Episode>& subEpisode, int32_t) {
  subEpisode->SetParent(Shared(this));
  children.push_back(subEpisode);
}

void EpisodeGroup::Stop() {
  StopAll(children);
}

void EpisodeGroup::CollectLoadingTask(InOut<LoadingTasks> taskList) {
  CollectAll(children, taskList);
}

void EpisodeGroup::Clear() {
  Recycle(children);
  Episode::Clear();
}

void EpisodeContainer::Play(bool) {
  PlayAll(children);
  // Taken out of `action` before it is called, so a new callback that it sets itself is kept. It
  // runs after the children have started.
  if (const auto callback = std::exchange(action, nullptr)) Guard(callback);
}

bool EpisodeContainer::IsPlaying() {
  return IsAnyPlaying(children);
}

void EpisodeContainer::Stop() {
  EpisodeGroup::Stop();
  if (player && player->eventDirector) player->eventDirector->Stop();
}

void EpisodeContainer::Clear() {
  // Also drops a callback that has not run, which would otherwise fire in the step's next use.
  action = nullptr;
  Unload();
  EpisodeGroup::Clear();
}

// An effect that nobody should wait for may outlast the round.
bool EpisodeRound::IsPlaying() {
  return IsAnyAwaited(children);
}

// Counts all children, also those that IsPlaying does not wait for, so it can exceed the time the
// round really takes. A positive result is kept until Clear; children added after that do not
// change it.
double EpisodeRound::GetDuration() {
  if (duration > 0) return duration;
  const Inside inside(this, "an episode");
  for (const auto& child : Walk(children)) duration = std::max(duration, child->GetDuration());
  return duration;
}

void EpisodeRound::Clear() {
  // Without this a reused round would report the length of its last battle.
  duration = 0;
  EpisodeGroup::Clear();
}

void EpisodeRoundStart::Play(bool) {
  playedTime = Time::Now();
  // Before the children, so the scripts hear of the round ahead of anything that happens in it.
  player->FireRoundStart(round);
  PlayAll(children);
}

bool EpisodeRoundStart::IsPlaying() {
  // With a minimum of 1 s and a child that is over at once, the round lasts 1 s; without children
  // it ends at once, whatever the minimum.
  return !children.empty() && (EpisodeRound::IsPlaying() || Time::Now() - playedTime < minDuring);
}

double EpisodeRoundStart::GetDuration() {
  return children.empty() ? 0 : std::max<double>(EpisodeRound::GetDuration(), minDuring);
}

void EpisodeRoundStart::PlayComplete() {
  AddPlayedTime(playedTime, &BattlePlayer::episodes);
}

void EpisodeRoundEnd::Play(bool) {
  playedTime = Time::Now();
  PlayAll(children);
}

void EpisodeRoundEnd::PlayComplete() {
  AddPlayedTime(playedTime);
}

namespace {
const auto kEpisodeGroup = Register<EpisodeGroup, Episode>()
                               .Method<&EpisodeGroup::Stop>()
                               .Method<&EpisodeGroup::AppendSubEpisode>()
                               .Method<&EpisodeGroup::Clear>()
                               .Method<&EpisodeGroup::CollectLoadingTask>();
// The scripts know the same `children` as "viceAction" here and as "actions" in a round.
const auto kContainer = Register<EpisodeContainer, EpisodeGroup>()
                            .Method<&EpisodeContainer::Play>()
                            .Method<&EpisodeContainer::IsPlaying>()
                            .Method<&EpisodeContainer::Stop>()
                            .Method<&EpisodeContainer::Clear>()
                            .Field<&EpisodeContainer::children>("viceAction")
                            .Field<&EpisodeContainer::action>();
const auto kRound = Register<EpisodeRound, EpisodeGroup>()
                        .Method<&EpisodeRound::IsPlaying>()
                        .Method<&EpisodeRound::GetDuration>()
                        .Method<&EpisodeRound::Clear>()
                        .Field<&EpisodeRound::children>("actions")
                        .Field<&EpisodeRound::playedTime>()
                        .Field<&EpisodeRound::duration>();
const auto kStart = Register<EpisodeRoundStart, EpisodeRound>()
                        .Method<&EpisodeRoundStart::Play>()
                        .Method<&EpisodeRoundStart::IsPlaying>()
                        .Method<&EpisodeRoundStart::GetDuration>()
                        .Method<&EpisodeRoundStart::PlayComplete>()
                        .Field<&EpisodeRoundStart::round>()
                        .Field<&EpisodeRoundStart::minDuring>();
const auto kEnd = Register<EpisodeRoundEnd, EpisodeRound>()
                      .Method<&EpisodeRoundEnd::Play>()
                      .Method<&EpisodeRoundEnd::PlayComplete>();
}  // namespace

}  // namespace Druv::Battle
