/*
 * Gives battle steps their default behaviour and the tools that derived steps share. For its asset
 * a step calls LoadAsset, which runs through a single loader that is disposed and reused. If the
 * step may start early, IsAheadOfAsset tells so at the start, and AwaitAsset is then asked until
 * the asset comes or the time is up. Parents drive their children with the functions at the end,
 * and Recycle clears them and returns them to the factory. Lookups go through `player` and give
 * null without it.
 */
#include "battle/playback/episodes/episode.h"

#include <algorithm>
#include <limits>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/actors/role.h"
#include "battle/playback/episodes/buff_style.h"
#include "battle/playback/player/battle_player.h"
#include "battle/playback/player/factory.h"
#include "engine/base/limits.h"
#include "engine/base/walk.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/timeline/director.h"
#include "pools/asset_loader_loader.h"

namespace Druv::Battle {

using namespace scenix;
using Step = SharedRef<Episode>;

namespace {

// Ends at the first child that passes, so those after it aren't asked in this call. Null children
// are skipped, and an empty list gives false.
template <class Test>
bool IsAny(const Episodes& children, const Test& test) {
  for (const Step& child : Walk(children)) {
    if (!child) continue;
    const Inside inside(child.get(), "an episode");
    if (test(*child)) return true;
  }
  return false;
}

// The test answers false for each child, so IsAny runs through the whole list. Guard stands around
// the single call, so that one failing child doesn't keep its siblings from their turn.
template <class Call>
void ForEach(const Episodes& children, const Call& call) {
  IsAny(children, [&](Episode& child) {
    Guard([&] { call(child); });
    return false;
  });
}

}  // namespace

void Episode::Play(bool) {}
void Episode::Stop() {}
void Episode::PlayComplete() {}
void Episode::Bind(Ref<Director>, Ref<Timeline>) {}
void Episode::AppendSubEpisode(const Step&, int32_t) {}
void Episode::AppendViceEpisode(const Step&) {}
void Episode::AppendMultiSegmentEpisode(const Step&) {}
void Episode::AppendDimEpisode(const Step&, int32_t) {}
void Episode::AppendReviveEpisode(const Step&, int32_t) {}
void Episode::Load() {}
void Episode::CollectLoadingTask(InOut<LoadingTasks>) {}

bool Episode::IsPlaying() {
  return false;
}

double Episode::GetDuration() {
  return 0;
}

// IsPlaying is virtual, so a step without unawaited children needs to override that one alone.
bool Episode::HasAnyEpisodePlaying() {
  return IsPlaying();
}

bool Episode::ShouldWait() {
  return false;
}

bool Episode::ValidateEarlyPlay(const Step&) {
  return false;
}

// Null without a parent or when it is gone. The link is weak because parents own their children; a
// strong one would keep both alive for good.
Step Episode::GetParent() const {
  return parent_.lock();
}

void Episode::SetParent(const Step& parent) {
  parent_ = parent;
}

// Drops what must not pass to the next use of a pooled step: its parent, its failure and its
// loader.
void Episode::Clear() {
  parent_.reset();
  failed_ = false;
  ClearLoader();
}

void Episode::Unload() {
  ClearLoader();
}

// Fits the empty Load. A step that overrides Load to fetch something has to override this too, or
// it counts as loaded from the start.
bool Episode::IsLoaded() {
  return true;
}

std::string Episode::GetResourceName() {
  return {};
}

// Starting early takes both switches: CanExecuteBeforeResLoad on and waitResourceLoad off. By
// default the step waits.
bool Episode::ShouldWaitResourceLoad() {
  return !CanExecuteBeforeResLoad || waitResourceLoad;
}

// A step that must wait for its asset never times out, nor does one without a load under way. With
// a start at 10 and a limit of 5, 15 is still in time and 15.1 is too late.
bool Episode::IsLoadResourceTimeOut() {
  return CanExecuteBeforeResLoad && !waitResourceLoad && loadStartTime > 0 &&
         static_cast<float>(Time::SinceStartup()) - loadStartTime > loadResourceTimeOut;
}

void Episode::TimeOutCallback(const Step& episode, const std::string& des) {
  // Calls a copy, since the callback may replace or clear playEpisodeTimeOut while it runs.
  if (const auto callback = playEpisodeTimeOut) Guard([&] { callback(episode, des); });
}

// Zero stands for no load, so a load that starts at time 0 is stored as the smallest normal
// positive float, about 1.2e-38. Otherwise it could never time out.
void Episode::MarkLoadStart() {
  loadStartTime =
      std::max(static_cast<float>(Time::SinceStartup()), std::numeric_limits<float>::min());
}

bool Episode::IsAheadOfAsset(LoadingState state) {
  return !ShouldWaitResourceLoad() && state == LoadingState::Loading;
}

// Changes nothing in the step, so asking again after a time-out reports it again. The caller has
// to stop waiting at the first false.
bool Episode::AwaitAsset() {
  if (!IsLoadResourceTimeOut()) return true;
  TimeOutCallback(Shared(this), GetResourceName());
  return false;
}

// A loader that exists is disposed before it gets the new path, which cuts off its earlier load.
// `tag` is used just when a loader is made.
void Episode::CreateLoader(const std::string& res, const std::string& tag) {
  if (!_Loader) _Loader = std::make_shared<Base::AssetLoader_Loader>(res, tag);
  _Loader->Dispose();
  _Loader->assetPath = res;
}

void Episode::LoadAsset(const std::string& res, const std::string& tag,
                        const LoadCallback& callback) {
  // Reset before the load begins, so that a failure noted while Load runs isn't wiped out.
  failed_ = false;
  CreateLoader(res, tag);
  _Loader->Load(callback);
}

bool Episode::LoaderHasDispose() const {
  return !_Loader || _Loader->LoaderDisposeState();
}

// The field is emptied before Dispose, so a call that comes back here finds no loader. Calling it
// twice does no harm.
void Episode::ClearLoader() {
  if (const Loader loader = std::exchange(_Loader, nullptr)) loader->Dispose();
}

// `loader` must not be null. An asset of another kind than an object gives null, which AssetOf
// passes on.
Object* Episode::ObjectOf(const Loader& loader) {
  const auto* object = loader->asset.As<Ref<Object>>();
  return object == nullptr ? nullptr : object->Get();
}

SharedRef<Role> Episode::FindRole(uint32_t id) const {
  return player ? player->GetRole(id, true) : nullptr;
}

// Id 12 is looked up among the roles and 13 among the weapons. FindRole asks GetRole for both.
SharedRef<Role> Episode::FindCaster(uint32_t id, bool warn) const {
  if (!player) return nullptr;
  return id > kLastRoleId ? player->GetWeapon(id, warn) : player->GetRole(id, warn);
}

Ref<BattleHud> Episode::FindHud(uint32_t id) const {
  const auto role = FindRole(id);
  return role ? role->GetHud() : nullptr;
}

Ref<BattleComponentHub> Episode::FindHub() const {
  return player ? player->hub : nullptr;
}

// Takes the children out of the list first, so code reached from Clear sees it empty. Without a
// player they are cleared and released but don't go to the factory.
void Episode::Recycle(Episodes& children) {
  for (const Step& child : std::exchange(children, {})) {
    if (!child) continue;
    child->Clear();
    if (player) player->factory->DestroyEpisode(child);
  }
}

void Episode::AddPlayedTime(float began, Episodes BattlePlayer::*list) {
  if (!player) return;
  // Compares by identity. A step that has left the list since it began, as when the battle was
  // cleared, adds no time.
  if (list != nullptr && std::ranges::count((*player).*list, this, &Step::get) == 0) return;
  player->realTimeOfBattle += Time::Now() - began;
}

void PlayAll(const Episodes& children) {
  ForEach(children, [](Episode& child) { child.Play(false); });
}

void StopAll(const Episodes& children) {
  ForEach(children, [](Episode& child) { child.Stop(); });
}

bool IsAnyPlaying(const Episodes& children) {
  return IsAny(children, [](Episode& child) { return child.IsPlaying(); });
}

// ShouldWait is asked first: IsPlaying moves some steps on, and a child that isn't waited for is
// not to be advanced from here.
bool IsAnyAwaited(const Episodes& children) {
  return IsAny(children, [](Episode& child) { return child.ShouldWait() && child.IsPlaying(); });
}

// Has no Guard, unlike PlayAll and StopAll, so a failure while collecting isn't held back from the
// caller.
void CollectAll(const Episodes& children, LoadingTasks& tasks) {
  for (const Step& child : Walk(children)) {
    const Inside inside(child.get(), "an episode");
    if (child) child->CollectLoadingTask(tasks);
  }
}

namespace {

const bool kStates =
    RegisterEnum<EpisodeState, EpisodeState::Prepare, EpisodeState::Stop, EpisodeState::Playing>();
const bool kPlayStates = RegisterEnum<EpisodePlayState, EpisodePlayState::Play,
                                      EpisodePlayState::Stop, EpisodePlayState::Pause>();
using enum BuffStyle;
const bool kBuffStyles = RegisterEnum<BuffStyle, None, HeadBuff, BodyBuff, HalfBuff, Shield,
                                      FeetBuff, FloorBuff, SceneBuff>();

// `parent` is registered as a property because the field is a private weak pointer; scripts get
// the locked reference through GetParent.
const auto kEpisode = Register<Episode, LoadingTask>()
                          .Method<&Episode::Play>()
                          .Method<&Episode::IsPlaying>()
                          .Method<&Episode::GetDuration>()
                          .Method<&Episode::HasAnyEpisodePlaying>()
                          .Method<&Episode::Stop>()
                          .Method<&Episode::ShouldWait>()
                          .Method<&Episode::IsLoadResourceTimeOut>()
                          .Method<&Episode::ShouldWaitResourceLoad>()
                          .Method<&Episode::Bind>()
                          .Method<&Episode::AppendSubEpisode>()
                          .Method<&Episode::AppendViceEpisode>()
                          .Method<&Episode::AppendMultiSegmentEpisode>()
                          .Method<&Episode::AppendDimEpisode>()
                          .Method<&Episode::AppendReviveEpisode>()
                          .Method<&Episode::ValidateEarlyPlay>()
                          .Method<&Episode::PlayComplete>()
                          .Method<&Episode::Clear>()
                          .Method<&Episode::Load>()
                          .Method<&Episode::Unload>()
                          .Method<&Episode::IsLoaded>()
                          .Method<&Episode::CollectLoadingTask>()
                          .Method<&Episode::GetResourceName>()
                          .Method<&Episode::LoadAsset>()
                          .Method<&Episode::CreateLoader>()
                          .Method<&Episode::LoaderHasDispose>()
                          .Method<&Episode::ClearLoader>()
                          .Method<&Episode::TimeOutCallback>()
                          .Property<&Episode::GetParent, &Episode::SetParent>("parent")
                          .Field<&Episode::CanExecuteBeforeResLoad>()
                          .Field<&Episode::loadResourceTimeOut>()
                          .Field<&Episode::playEpisodeTimeOut>()
                          .Field<&Episode::player>()
                          .Field<&Episode::waitResourceLoad>()
                          .Field<&Episode::loadStartTime>()
                          .Field<&Episode::reportIndex>()
                          .Field<&Episode::_Loader>();

}  // namespace

}  // namespace Druv::Battle
