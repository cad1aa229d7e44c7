/*
 * Plays one actor's timeline and the child steps that hang on it. Play finds the actor, hands the
 * action to the actor's director with Bind as a callback, and starts the companions; after that
 * OnHit, OnDie and OnRevive take the timeline's events, and the two with a segment start the
 * children filed under it. Play may come before the timeline is loaded: it leaves `playState` and
 * `isMain` behind, and TakeTimeline uses them to call it again. The child lists are filled through
 * the Append methods and given back in Clear. As handlers may clear the battle in the middle of a
 * call, loops over children work on copies or test their index again.
 */
#include "battle/playback/episodes/episode_action.h"

#include <algorithm>

#include "battle/playback/actors/battle_actor_node.h"
#include "battle/playback/episodes/episode_dim.h"
#include "battle/playback/episodes/text_episodes.h"
#include "battle/playback/player/battle_player.h"
#include "battle/presentation/stage/lensrig_controller.h"
#include "battle/presentation/tracks/event_track.h"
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

// Segments are used directly as indexes. With two lists, segments 0 and 1 pass, while -1 and 2
// don't.
bool Has(const std::vector<Episodes>& lists, int32_t segment) {
  return segment >= 0 && static_cast<size_t>(segment) < lists.size();
}

// Writes the flag both ways, so a track that was muted for one action sounds again for another
// that reaches its segment. A track without a segment keeps its flag, but its children are still
// visited.
void MuteUnreached(const std::vector<Ref<Track>>& tracks, const EpisodeAction& action) {
  for (const Ref<Track>& track : Walk(tracks)) {
    if (!track) continue;
    if (const auto segment = SegmentOf(track)) track->muted = !action.IsTrackValid(*segment);
    MuteUnreached(track->children, action);
  }
}

}  // namespace

// ---- Playing ----

void EpisodeAction::Play(bool main) {
  // Keeps the action alive until Play returns, even if a handler called from here lets go of it.
  const auto self = Shared(this);
  // Noted before the actor and the timeline are looked at: if the timeline is still missing,
  // TakeTimeline finds this state later and calls Play again with the same `isMain`.
  playState = EpisodePlayState::Play;
  isMain = main;
  playTime = Time::Now();
  if (main && player) player->SetCurrentAction(self);
  // These texts are played again at each hit, so a new Play has to start them over.
  for (const Step& child : multiSegmentAction) {
    if (auto* text = dynamic_cast<EpisodeMultiSegmentFloatText*>(child.get())) text->Rewind();
  }

  // The local copy stays valid if a handler runs Clear, which empties `role`.
  const auto actor = role = GetRole(true);
  if (actor && skill) {
    actor->PlayDirector(self, SkillType::Unknown, scenix::Bind<&EpisodeAction::Bind>(self));
    ClearWeaponPower();
    if (IsDeath()) RaiseGuarded(BattleEvent::OnRoleDeadInfo, actor->id);
  }
  // Companions start even if the actor wasn't found or the timeline isn't there. That is why the
  // missing actor is reported after this call and not before it.
  PlayCompanions();
  if (!actor) return Log::Error("Role is null！");
  if (const auto focus = GetFocus()) focus->AttackFouces(actor->node);
}

// Goes by index and holds each child by its own reference, because starting a companion can change
// `viceAction`, and an iterator wouldn't survive that.
void EpisodeAction::PlayCompanions() {
  for (size_t i = 0; i < viceAction.size(); ++i) {
    const Step child = viceAction[i];
    if (const auto* action = dynamic_cast<EpisodeAction*>(child.get())) {
      // Announces the companion's death even if its timeline is missing, a case in which its own
      // Play raises nothing.
      const auto other = action->GetRole(true);
      if (other && action->IsDeath()) RaiseGuarded(BattleEvent::OnRoleDeadInfo, other->id);
    }
    // The event above may have emptied the list, so the index is tested a second time before the
    // child starts.
    if (child && i < viceAction.size())
      Guard([&] {
        const Inside inside(child.get(), "an episode");
        child->Play(false);
      });
  }
}

void EpisodeAction::PlayRoleOnHit(bool main) {
  Play(main);
  if (!role) return;
  // Play hands SkillType::Unknown to the director, so the mark for a reaction has to follow it.
  // PlayHitChild relies on telling reactions from an actor's own skill.
  role->SetSkillType(Shared(this), SkillType::OnHit);
  if (const auto focus = GetFocus()) focus->DefendFouces(role->node);
}

void EpisodeAction::Bind(Ref<Director> director, Ref<Timeline> timeline) {
  if (!timeline) return;
  MuteUnreachedSegments();  // the flags are as the timeline's last user left them
  // Listeners come after the muting, so they find the flags as this action needs them.
  RaiseGuarded(BattleEvent::OnRoundActionBind, director, timeline, Shared(this));
}

void EpisodeAction::MuteUnreachedSegments() {
  if (skill) MuteUnreached(skill->tracks, *this);
}

// With hits for segments 0 and 1, tracks of those two play and tracks of segment 2 are muted. A
// segment within the range counts even if its list is empty, and a negative segment belongs to no
// hit, so its tracks play.
bool EpisodeAction::IsTrackValid(int32_t segment) const {
  return onHitAction.empty() || segment < 0 || Has(onHitAction, segment);
}

// A timeline of length 2 with "OnNext" at 1.2 gives 1.2. Without that event, or with one beyond
// the end, it gives 2. An action that has no timeline gives 0.
double EpisodeAction::GetDuration() {
  MuteUnreachedSegments();
  if (!skill) return 0;
  const double whole = skill->GetDuration();
  return std::min(whole, FindEvent(*skill, "OnNext").value_or(whole));
}

// The order matters. While IsAheadOfAsset holds, AwaitAsset alone decides, as there is no timeline
// to ask yet. Next comes the actor: once it is unloaded the action is over, so children that are
// left can't hold up the playback.
bool EpisodeAction::IsPlaying() {
  if (IsAheadOfAsset(loadState)) return AwaitAsset();
  if (IsRoleGone()) return false;
  return IsTimelinePlaying() || IsAnyHit(&IsAnyAwaited) || IsPlaying(viceAction) ||
         IsPlaying(multiSegmentAction);
}

bool EpisodeAction::IsPlaying(const Episodes& episodeList) {
  return IsAnyAwaited(episodeList);
}

// Asks the children whether they play at all, where IsPlaying asks whether they are awaited. So an
// action can be over for IsPlaying while its reactions still count here. Loading doesn't count.
bool EpisodeAction::HasAnyEpisodePlaying() {
  if (IsRoleGone()) return false;
  return IsTimelinePlaying() || IsAnyHit(&IsAnyPlaying) || IsAnyPlaying(viceAction) ||
         IsAnyPlaying(multiSegmentAction);
}

// An action that has no role yet, as before its first Play, isn't gone. It is gone when the actor
// it found has since been unloaded.
bool EpisodeAction::IsRoleGone() const {
  return role && !role->IsLoaded();
}

// The plain test comes first because GetDuration walks the whole track tree on each call. Its
// result ends the action at "OnNext", though the actor's timeline may run on.
bool EpisodeAction::IsTimelinePlaying() {
  return role && role->IsPlayingSkill() && role->IsPlayingSkill(GetDuration());
}

bool EpisodeAction::IsAnyHit(bool (*test)(const Episodes& children)) {
  for (const Episodes& children : Walk(onHitAction)) {
    if (test(children)) return true;
  }
  return false;
}

// Lets a parent wait for this action while IsAheadOfAsset holds. After that a reaction runs on
// without holding up the skill that caused it.
bool EpisodeAction::ShouldWait() {
  return IsAheadOfAsset(loadState);
}

// Decides whether `next` may start before this action is over. Awaited hits forbid it, and so does
// a `next` that isn't an action. If this caster is 5, an action of caster 7 may start, but another
// one of caster 5 needs the player's switch for interrupting oneself.
bool EpisodeAction::ValidateEarlyPlay(const Step& next) {
  if (IsAnyHit(&IsAnyAwaited)) return false;
  const auto* action = dynamic_cast<EpisodeAction*>(next.get());
  if (action == nullptr) return false;
  return (player && player->GetEnableInterruptSkillBySelf()) || action->caster != caster;
}

// Stops the dims but leaves the other companions running. The time added is counted from
// `playTime`, so Play must have set it.
void EpisodeAction::PlayComplete() {
  for (const Step& child : Walk(episodeDimList)) {
    if (auto* dim = dynamic_cast<EpisodeDim*>(child.get())) dim->Stop();
  }
  AddPlayedTime(playTime, &BattlePlayer::episodes);
  if (const auto focus = GetFocus()) focus->Recover();
}

// Looks the actor up again instead of using `role`, and without a warning, as it may have left the
// battle by now. Children of each segment are stopped, whether or not their hit has come.
void EpisodeAction::Stop() {
  playState = EpisodePlayState::Stop;
  if (const auto actor = GetRole(false)) actor->StopDirector(Shared(this));
  for (const Episodes& children : Walk(onHitAction)) StopAll(children);
  for (const Episodes& children : Walk(onReviveAction)) StopAll(children);
  StopAll(viceAction);
  StopAll(multiSegmentAction);
}

// ---- The timeline's events ----

void EpisodeAction::OnHit(int32_t segment) {
  // The test is for the range alone. If there are lists up to segment 2, a hit at 3 returns here
  // and plays nothing, while a hit at an empty list still reaches `multiSegmentAction` below.
  if (!Has(onHitAction, segment)) return;
  // Runs over a copy of the list, because a child's handlers can change `onHitAction` during the
  // loop.
  for (const Step& child : Episodes(onHitAction[static_cast<size_t>(segment)])) {
    if (child) Guard([&] { PlayHitChild(*child); });
    if (onHitAction.empty()) return;  // a handler has cleared the battle
  }
  PlayAll(multiSegmentAction);
}

// A reaction depends on its own target and goes through PlayRoleOnHit. Any other kind of step
// needs the node of this action's actor and is skipped without it.
void EpisodeAction::PlayHitChild(Episode& child) {
  auto* reaction = dynamic_cast<EpisodeAction*>(&child);
  if (reaction == nullptr) {
    const Inside inside(&child, "an episode");
    if (role && role->node) child.Play(false);
    return;
  }
  // Only death interrupts a target's own skill.
  const auto target = reaction->GetRole(true);
  // A target that is still reacting to an earlier hit isn't busy, so its reaction can start again.
  // If the target is in the middle of its own skill, a reaction with "die" = 0 is dropped and one
  // with "die" = 1 plays.
  const bool isBusy = target && target->IsPlayingSkill() && !target->IsState(Role::State::OnHit);
  if (!isBusy || reaction->GetSkillProperty("die") != 0) reaction->PlayRoleOnHit(false);
}

void EpisodeAction::OnDie() {
  if (const auto actor = GetRole(true)) actor->NotifyDead();
}

// Plays from a copy, as OnHit does, but leaves `multiSegmentAction` alone.
void EpisodeAction::OnRevive(int32_t segment) {
  if (Has(onReviveAction, segment)) PlayAll(Episodes(onReviveAction[static_cast<size_t>(segment)]));
}

// ---- Children ----

void EpisodeAction::Append(std::vector<Episodes>& lists, const Step& child, int32_t segment) {
  // Thrown before anything is changed, so a refused child gets no parent and the lists keep their
  // size.
  if (segment < 0) throw Error(Format("{0} has no segment {1}", res, segment));
  child->SetParent(Shared(this));
  // Fills gaps with empty lists: a first child for segment 2 makes three lists, with 0 and 1
  // empty. Segments may therefore be appended in any order.
  if (!Has(lists, segment)) lists.resize(CheckedCount(segment, "hits of a skill") + 1);
  lists[static_cast<size_t>(segment)].push_back(child);
}

void EpisodeAction::AppendSubEpisode(const Step& subEpisode, int32_t segment) {
  Append(onHitAction, subEpisode, segment);
}

void EpisodeAction::AppendReviveEpisode(const Step& episode, int32_t segment) {
  Append(onReviveAction, episode, segment);
}

// Leaves the child's parent as it is, unlike Append. That matters to steps that ask for their
// parent, such as EpisodeBuffFx in ShouldWait.
void EpisodeAction::AppendViceEpisode(const Step& vice) {
  viceAction.push_back(vice);
}

void EpisodeAction::AppendMultiSegmentEpisode(const Step& episode) {
  multiSegmentAction.push_back(episode);
}

// The dim is in two lists: `viceAction` starts, stops and recycles it, and `episodeDimList` lets
// PlayComplete find it. The segment is ignored.
void EpisodeAction::AppendDimEpisode(const Step& subEpisode, int32_t) {
  AppendViceEpisode(subEpisode);
  episodeDimList.push_back(subEpisode);
}

void EpisodeAction::Clear() {
  role = nullptr;
  caster = 0;
  // Moves the lists out before recycling, so the member is already empty while children are being
  // given back. OnHit takes the empty list as the sign to leave its loop.
  for (Episodes& children : std::exchange(onHitAction, {})) Recycle(children);
  for (Episodes& children : std::exchange(onReviveAction, {})) Recycle(children);
  targets.clear();
  rootSourceIds.clear();
  Recycle(viceAction);
  Recycle(multiSegmentAction);
  // These steps were recycled with `viceAction`; recycling them here too would give them back
  // twice.
  episodeDimList.clear();
  skillPropertySet.Clear();
  Unload();
  skill = nullptr;  // also one that was set by hand
  Episode::Clear();
}

// ---- Loading ----

void EpisodeAction::CollectLoadingTask(InOut<LoadingTasks> taskList) {
  // Puts the action before its children, even if `res` is empty; Load then returns at once.
  taskList.value.push_back(shared_from_this());
  for (const Episodes& children : Walk(onHitAction)) CollectAll(children, taskList);
  CollectAll(viceAction, taskList);
  CollectAll(multiSegmentAction, taskList);
}

void EpisodeAction::Load() {
  waitResourceLoad = false;
  // Without a resource there is nothing to wait for: `loadState` stays as it is and IsLoaded
  // answers true.
  if (res.empty()) return;
  loadState = LoadingState::Loading;
  // Has to come before the request, as TakeTimeline reads a start time of 0 as a load that was
  // called off.
  MarkLoadStart();
  LoadAsset(res, "EpisodeAction", scenix::Bind<&EpisodeAction::TakeTimeline>(Shared(this)));
}

void EpisodeAction::TakeTimeline(const Loader& loader) {
  // A start time of 0 means that Unload came first, which isn't a failure. An asset that is absent
  // after a running load is one.
  if (loadStartTime == 0 || loader->asset.IsAbsent()) {
    failed_ = loadStartTime != 0;
    return ClearLoader();
  }
  loadState = LoadingState::Loaded;
  // A timeline that was set by hand takes precedence over the loaded one.
  if (!skill) skill = AssetOf<Timeline>(loader);
  failed_ = !skill;
  if (!skill) Log::Error("skill null :{0}", res);
  // Makes up for a Play that came before the timeline. Stop and Unload reset `playState`, so an
  // action ended in the meantime doesn't start here.
  if (playState == EpisodePlayState::Play && !ShouldWaitResourceLoad()) Play(isMain);
}

// Also true while IsAheadOfAsset holds, so the action may be started early; IsPlaying then goes by
// AwaitAsset.
bool EpisodeAction::IsLoaded() {
  return res.empty() || skill || IsAheadOfAsset(loadState);
}

void EpisodeAction::Unload() {
  // Drops just a timeline that came with `res`. One that was set by hand outlives Unload and goes
  // in Clear.
  if (!res.empty()) {
    skill = nullptr;
    ClearLoader();
  }
  loadStartTime = 0;
  loadState = LoadingState::Unloaded;
  playState = EpisodePlayState::Stop;
}

std::string EpisodeAction::GetResourceName() {
  return res;
}

// ---- The actor ----

SharedRef<Role> EpisodeAction::GetRole(bool printWarning) const {
  if (!player) {
    Log::Error("BattlePlayer is Null!!!!，caster = {0}，printWarning={1}", caster, printWarning);
  }
  return FindCaster(caster, printWarning);
}

Ref<LensrigController> EpisodeAction::GetFocus() const {
  return player ? player->lensrigController : nullptr;
}

void EpisodeAction::SetRoleState(Role::State state) {
  if (const auto actor = GetRole(true)) actor->SetState(state);
}

void EpisodeAction::ClearWeaponPower() {
  if (caster > kLastRoleId && player) player->FireWeaponPowerChanged(0, caster);
}

void EpisodeAction::SetSkillProperty(const std::string& key, int32_t value) {
  skillPropertySet.Set(key, value);
}

int32_t EpisodeAction::GetSkillProperty(const std::string& key) const {
  const int32_t* value = skillPropertySet.Find(key);
  return value == nullptr ? 0 : *value;
}

bool EpisodeAction::IsDeath() const {
  return GetSkillProperty("die") == 1;
}

void EpisodeAction::DebugLog(const std::string& log) const {
  Log::Info(log);
}

void EpisodeAction::DebugLogError(const std::string& log) const {
  Log::Error(log);
}

namespace {
using A = EpisodeAction;
// Registration happens as this constant is initialised. IsPlaying has two overloads, so each is
// picked by its signature.
const auto kAction = Register<EpisodeAction, Episode>()
                         .Method<&A::Play>()
                         .Method<&A::PlayRoleOnHit>()
                         .Method<Overload<bool()>(&A::IsPlaying)>()
                         .Method<Overload<bool(const Episodes&)>(&A::IsPlaying)>()
                         .Method<&A::GetDuration>()
                         .Method<&A::HasAnyEpisodePlaying>()
                         .Method<&A::Stop>()
                         .Method<&A::ShouldWait>()
                         .Method<&A::Bind>()
                         .Method<&A::ValidateEarlyPlay>()
                         .Method<&A::PlayComplete>()
                         .Method<&A::Clear>()
                         .Method<&A::AppendSubEpisode>()
                         .Method<&A::AppendReviveEpisode>()
                         .Method<&A::AppendViceEpisode>()
                         .Method<&A::AppendMultiSegmentEpisode>()
                         .Method<&A::AppendDimEpisode>()
                         .Method<&A::Load>()
                         .Method<&A::Unload>()
                         .Method<&A::IsLoaded>()
                         .Method<&A::CollectLoadingTask>()
                         .Method<&A::GetResourceName>()
                         .Method<&A::OnHit>()
                         .Method<&A::OnDie>()
                         .Method<&A::OnRevive>()
                         .Method<&A::SetSkillProperty>()
                         .Method<&A::GetSkillProperty>()
                         .Method<&A::GetRole>(true)
                         .Method<&A::SetRoleState>()
                         .Method<&A::ClearWeaponPower>()
                         .Method<&A::IsTrackValid>()
                         .Method<&A::DebugLog>()
                         .Method<&A::DebugLogError>()
                         .Field<&A::res>()
                         .Field<&A::skill>()
                         .Field<&A::caster>()
                         .Field<&A::role>()
                         .Field<&A::rootSourceIds>()
                         .Field<&A::targets>()
                         .Field<&A::onHitAction>()
                         .Field<&A::viceAction>()
                         .Field<&A::multiSegmentAction>()
                         .Field<&A::episodeDimList>()
                         .Field<&A::onReviveAction>()
                         .Field<&A::skillPropertySet>()
                         .Field<&A::loadState>()
                         .Field<&A::playState>()
                         .Field<&A::isMain>()
                         .Field<&A::playTime>();
}  // namespace

}  // namespace Druv::Battle
