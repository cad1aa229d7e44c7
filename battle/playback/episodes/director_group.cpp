/*
 * Plays skill timelines on a pool of directors. Play takes an idle director or makes one after the
 * template, gives it the timeline, binds and starts it, and enters it in playingGroup. LateUpdate
 * finds the entries whose timelines have ended and hands their directors through StopDirector to
 * idleGroup, where a later Play picks them up. Stopping can call back into the group, so the order
 * in which the lists change matters. Clear empties both lists and spares the template's object.
 */
#include "battle/playback/episodes/director_group.h"

#include <algorithm>

#include "battle/playback/episodes/episode_action.h"
#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/timeline/director.h"

namespace Druv::Battle {

using namespace scenix;

// `owner` must not be null, since its name is read here. The name is a copy and doesn't follow a
// later renaming.
TimelineDirectorInfo::TimelineDirectorInfo(Ref<Director> director, Ref<SceneObject> owner)
    : director(director), owner(owner), name(owner->GetName()) {}

Ref<Director> TimelineDirectorInfo::GetTimelineDirector() const {
  return director;
}

std::string TimelineDirectorInfo::GetPlayingAssetName() const {
  return director && director->GetTimeline() ? director->GetTimeline()->GetName() : "";
}

void TimelineDirectorInfo::SetPlayableAsset(Ref<Timeline> asset) {
  if (!director) return Log::Error("director is null");
  director->SetTimeline(asset);
}

// The timeline has to be set first, because the binding is made against the one that the director
// holds now.
void TimelineDirectorInfo::Bind(const BindTimeline& bindAction) {
  if (!director || !director->GetTimeline()) return Log::Error("Init director first");
  if (!bindAction) return Log::Error("bindAction is null");
  bindAction(director, director->GetTimeline());
}

// Stop leaves the director disabled, so a reused one has to be enabled before it can play again.
void TimelineDirectorInfo::Play() {
  if (!director) return Log::Error("director is null");
  director->SetEnabled(true);
  director->Play();
}

// Works on a copy of the reference: events sent by the stopping director may lead to Destroy on
// this same object, which sets `director` to null before the next two calls. With its timeline
// gone, IsPlaying answers false from here on.
void TimelineDirectorInfo::Stop() {
  const auto stopped = director;
  if (!stopped) return Log::Error("director is null");
  stopped->Stop();
  stopped->SetTimeline(nullptr);
  stopped->SetEnabled(false);
}

// Stops first, while the director still exists. Without a director Stop logs an error, and the
// object is destroyed all the same.
void TimelineDirectorInfo::Destroy() {
  Stop();
  director = nullptr;
  scenix::Destroy(owner);
}

bool TimelineDirectorInfo::IsPlaying() const {
  return director && director->GetTimeline() && director->IsPlaying();
}

EpisodeDirectorGroup::EpisodeDirectorGroup(Ref<SceneObject> owner) {
  if (const auto director = owner->GetComponent<Director>())
    SetDirector(director, owner);
  else
    Log::Error("no director component was found on {0}", owner->GetName());
}

// Can be called again: the new director joins the idle ones, and its node replaces the template
// for later copies. Clear spares the current template alone, so the node of an earlier call is
// then destroyed with its director.
void EpisodeDirectorGroup::SetDirector(Ref<Director> director, Ref<SceneObject> node) {
  idleGroup.push_back(std::make_shared<TimelineDirectorInfo>(director, node));
  template_ = node;
}

// The result is in neither list; it joins idleGroup when StopDirector gets it. With a template
// named "Skill" the first two copies are "Skill_1" and "Skill_2", and Clear doesn't start the
// count again.
EpisodeDirectorGroup::Info EpisodeDirectorGroup::CreateDirector() {
  if (!template_) {
    Log::Error("a group of directors has no template to make another from");
    return nullptr;
  }
  const auto object = SceneObject::Create(Format("{0}_{1}", template_->GetName(), ++uuidCount));
  const Transform& model = *template_->GetTransform();
  Transform& place = *object->GetTransform();
  // The parent comes first because the local scale and rotation below are relative to it.
  place.SetParent(model.GetParent());
  place.SetPosition(model.GetPosition());
  place.SetLocalScale(model.GetLocalScale());
  place.SetLocalRotation(model.GetLocalRotation());

  const auto director = object->AddComponent<Director>();
  // A template without a director still gives a usable copy, which then keeps the default
  // settings.
  if (const auto original = template_->GetComponent<Director>()) {
    director->clock = original->clock;
    director->playOnAwake = original->playOnAwake;
    director->wrapMode = original->wrapMode;
    director->initialTime = original->initialTime;
  }
  return std::make_shared<TimelineDirectorInfo>(director, object);
}

// Hands out a director that already holds the timeline. The caller has it to itself, as it is in
// no list until Play enters it or StopDirector takes it back.
EpisodeDirectorGroup::Info EpisodeDirectorGroup::GetTimelineDirector(Ref<Timeline> asset) {
  if (!asset) {
    Log::Error("playableAsset is null");
    return nullptr;
  }
  const Info info = idleGroup.empty() ? CreateDirector() : idleGroup.back();
  if (!info) return nullptr;
  // Does nothing for a director just made, which was never in the list.
  std::erase(idleGroup, info);
  info->SetPlayableAsset(asset);
  return info;
}

// `episodeAction` must not be null. A missing `bindAction` is logged by Bind, and the timeline
// plays unbound.
void EpisodeDirectorGroup::Play(const SharedRef<EpisodeAction>& episodeAction, SkillType skillType,
                                const BindTimeline& bindAction) {
  const Info info = GetTimelineDirector(episodeAction->skill);
  if (!info) return;
  info->Bind(bindAction);
  info->Play();
  // Entered last, so during the binding and the start Find doesn't know this play yet, and a Stop
  // for the episode from there has no effect on it.
  playingGroup.Set(info, {episodeAction, skillType, EpisodeState::Playing});
}

// A linear search by identity. If one episode plays on several directors, the first match is the
// answer, so Stop ends one play per call.
EpisodeDirectorGroup::Info EpisodeDirectorGroup::Find(const SharedRef<Episode>& episode) const {
  for (const auto& [info, play] : playingGroup) {
    if (play.episode == episode) return info;
  }
  return nullptr;
}

void EpisodeDirectorGroup::Stop(const SharedRef<Episode>& episode) {
  if (const Info info = Find(episode)) StopDirector(info);
}

// Also accepts a director that isn't in playingGroup, such as one taken straight from
// GetTimelineDirector.
void EpisodeDirectorGroup::StopDirector(const Info& directorInfo) {
  directorInfo->Stop();  // its last events may come back here
  playingGroup.Erase(directorInfo);
  // Keeps the director in the list once. If the events of Stop led here again, the inner call has
  // already added it; without this erase two plays could later be given the same director.
  std::erase(idleGroup, directorInfo);
  idleGroup.push_back(directorInfo);
}

// Collects first and stops afterwards, because StopDirector erases from the map that the first
// loop walks.
void EpisodeDirectorGroup::LateUpdate() {
  endupGroup.clear();
  for (const auto& [info, play] : Walk(playingGroup)) {
    // Play enters its directors as Playing. An entry that is set to Prepare is left alone although
    // its timeline doesn't run.
    if (!info->IsPlaying() && play.skillState != EpisodeState::Prepare) endupGroup.push_back(info);
  }
  // Set before the directors are stopped, so callbacks from the stops already see it. It holds
  // until the next LateUpdate; a direct Stop doesn't raise it.
  bSkillDirty = !endupGroup.empty();
  for (const Info& info : Walk(endupGroup)) StopDirector(info);
  endupGroup.clear();
}

bool EpisodeDirectorGroup::IsSkillDirty() const {
  return bSkillDirty;
}

// The template's object belongs to the caller's scene, so its director is stopped and not
// destroyed. As it leaves the lists too, a later Play makes a copy unless SetDirector is called
// again.
void EpisodeDirectorGroup::Clear() {
  const auto end = [&](TimelineDirectorInfo& info) {
    if (info.director && info.director->GetSceneObject() == template_)
      info.Stop();
    else
      info.Destroy();
  };
  // The lists are emptied before their directors end, so a callback doesn't find the ones being
  // ended. Playing ones go first: what a callback moves to idleGroup meanwhile is still taken by
  // the second loop.
  for (const auto& [info, play] : std::exchange(playingGroup, {})) end(*info);
  for (const Info& info : std::exchange(idleGroup, {})) end(*info);
}

void EpisodeDirectorGroup::SetSkillType(const SharedRef<Episode>& episode, SkillType skillType) {
  // Find returned a key of the map, so the index reaches an existing entry and adds none.
  if (const Info info = Find(episode)) playingGroup[info].skillType = skillType;
}

// A timeline that has ended still counts here and in IsPlayingEpisode until LateUpdate or a stop
// removes its entry.
bool EpisodeDirectorGroup::IsExistSkillType(SkillType skillType) const {
  return std::ranges::any_of(playingGroup,
                             [&](const auto& each) { return each.second.skillType == skillType; });
}

bool EpisodeDirectorGroup::IsPlayingEpisode() const {
  return !playingGroup.Empty();
}

// Two plays of "a" and "b" give "a\nb\n". A director without a timeline adds an empty line.
std::string EpisodeDirectorGroup::GetPlayingAssetName() const {
  std::string names;
  for (const auto& [info, play] : Walk(playingGroup)) names += info->GetPlayingAssetName() + "\n";
  return names;
}

namespace {
using Group = EpisodeDirectorGroup;
const auto kPlay = Register<PlayableInfo>()
                       .Field<&PlayableInfo::episode>()
                       .Field<&PlayableInfo::skillType>()
                       .Field<&PlayableInfo::skillState>();
const auto kTimelineDirectorInfo = Register<TimelineDirectorInfo>()
                                       .Constructor<Ref<Director>, Ref<SceneObject>>()
                                       .Method<&TimelineDirectorInfo::GetTimelineDirector>()
                                       .Method<&TimelineDirectorInfo::GetPlayingAssetName>()
                                       .Method<&TimelineDirectorInfo::SetPlayableAsset>()
                                       .Method<&TimelineDirectorInfo::Bind>()
                                       .Method<&TimelineDirectorInfo::Play>()
                                       .Method<&TimelineDirectorInfo::Stop>()
                                       .Method<&TimelineDirectorInfo::Destroy>()
                                       .Method<&TimelineDirectorInfo::IsPlaying>()
                                       .Field<&TimelineDirectorInfo::director>()
                                       .Field<&TimelineDirectorInfo::owner>()
                                       .Field<&TimelineDirectorInfo::name>();
// `template` is a keyword in C++, so the field has another name here and is registered under the
// one for scripts.
const auto kEpisodeDirectorGroup = Register<Group>()
                                       .Constructor<Ref<SceneObject>>()
                                       .Method<&Group::SetDirector>()
                                       .Method<&Group::CreateDirector>()
                                       .Method<&Group::GetTimelineDirector>()
                                       .Method<&Group::Play>()
                                       .Method<&Group::Stop>()
                                       .Method<&Group::StopDirector>()
                                       .Method<&Group::LateUpdate>()
                                       .Method<&Group::IsSkillDirty>()
                                       .Method<&Group::Clear>()
                                       .Method<&Group::SetSkillType>()
                                       .Method<&Group::IsExistSkillType>()
                                       .Method<&Group::IsPlayingEpisode>()
                                       .Method<&Group::GetPlayingAssetName>()
                                       .Field<&Group::template_>("template")
                                       .Field<&Group::uuidCount>()
                                       .Field<&Group::bSkillDirty>()
                                       .Field<&Group::playingGroup>()
                                       .Field<&Group::idleGroup>()
                                       .Field<&Group::endupGroup>();
}  // namespace

}  // namespace Druv::Battle
