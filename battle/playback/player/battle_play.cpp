// Playing a loaded battle, cutting it short, and clearing it.
#include "battle/playback/actors/role.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/loading/layout_loader.h"
#include "battle/playback/player/battle_player.h"
#include "battle/playback/player/battle_random.h"
#include "battle/playback/player/factory.h"
#include "battle/playback/player/raised.h"
#include "battle/presentation/buffs/battle_fx_manager.h"
#include "battle/presentation/stage/lensrig_controller.h"
#include "battle/presentation/stage/light_controller.h"
#include "engine/base/walk.h"
#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

using PlayedBattle = Lease<Ref<BattlePlayer>>;
using PlayedStep = Lease<SharedRef<Episode>>;

void SwitchLight(const Ref<BattlePlayer>& player, int32_t group) {
  if (player->lightController) player->lightController->SwitchLight(group);
}

// A step that fails to start is over; the battle goes on.
PlayedStep StartStep(const PlayedBattle& player, SharedRef<Episode> episode) {
  const PlayedStep step = player.Of(std::move(episode));
  step.Try(&Episode::Play, true);
  // Assigned after Play, so code that runs inside Play still gets the step before from
  // GetPlayingEpisode.
  player->playingAction = step.Get();
  // Only now: a skill ends its caster's last timeline, which may still owe an "OnNext".
  player->canPlayNext = false;
  return step;
}

// Decides whether the next step may start while this one still plays. Both the step and
// canPlayNext have to agree. StartStep lowers the flag for each step, so a signal given during one
// can't release the one after it.
bool MayHandOver(const PlayedBattle& player, const PlayedStep& step, size_t index) {
  // With three steps, index 1 gives episodes[2], and index 2 gives null, as 3 is not below the
  // size.
  const auto next = index + 1 < player->episodes.size() ? player->episodes[index + 1] : nullptr;
  return step->ValidateEarlyPlay(next) && player->canPlayNext;
}

Routine PlayWhole(PlayedBattle player) {
  player->lightTargetsSet->Clear();
  if (player->hub) player->hub->NotifyBattleBegin();
  SwitchLight(player.Get(), kBattleLights);
  player->SetMaskEnable(false);
  // Raised once hub, lights and mask are set, so handlers find the stage ready.
  player.Raise(BattleEvent::OnBattleEvent, "BattleBegin");

  // Indexed, with the size read anew on each turn: a handler may change the lists between two
  // frames, and an iterator would not survive that.
  for (size_t i = 0; i < player->prelude.size(); ++i) {
    const PlayedStep step = StartStep(player, player->prelude[i]);
    while (step->IsPlaying()) co_await NextFrame();
    step->PlayComplete();
  }
  for (size_t i = 0; i < player->episodes.size(); ++i) {
    const PlayedStep step = StartStep(player, player->episodes[i]);
    while (step->IsPlaying() && !MayHandOver(player, step, i)) co_await NextFrame();
    // A hand-over leads here too, so the step may still be playing.
    step->PlayComplete();
  }
  // Steps left early may still have something running, and the postlude waits for it. The wait is
  // as long as the longest remainder, not the sum: 2, 5 and 1 seconds left take 5 in all.
  for (size_t i = 0; i < player->episodes.size(); ++i) {
    const PlayedStep step = player.Of(player->episodes[i]);
    while (step->HasAnyEpisodePlaying()) co_await NextFrame();
  }
  for (size_t i = 0; i < player->postlude.size(); ++i) {
    const PlayedStep step = StartStep(player, player->postlude[i]);
    while (step->IsPlaying()) co_await NextFrame();
  }

  if (player->hub) player->hub->NotifyBattleEnd();
  SwitchLight(player.Get(), kScreenLights);
  player.Raise(BattleEvent::OnBattleEvent, "BattleEnd");
  // Cleared after the event, so "BattleEnd" handlers can still ask for the last step.
  player->playingAction = nullptr;
}

// Raises no "BattleBegin", so after a skip before any play, handlers get "BattleEnd" by itself.
Routine PlayOnlyPostlude(PlayedBattle player) {
  for (size_t i = 0; i < player->postlude.size(); ++i) {
    const PlayedStep step = player.Of(player->postlude[i]);
    step.Try(&Episode::Play, true);
    while (step->IsPlaying()) co_await NextFrame();
  }
  // After a skip out of a played battle the hub hears this a second time, as Interrupt has
  // notified it already.
  if (player->hub) player->hub->NotifyBattleEnd();
  player.Raise(BattleEvent::OnBattleEvent, "BattleEnd");
}

}  // namespace

void BattlePlayer::Play() {
  PlayRoutine.Stop();
  // Set before the routine starts, so a Stop called by a "BattleBegin" handler is not turned away.
  hasPlayed_ = true;
  PlayRoutine = StartRoutine(PlayWork());
}

// Plays under a run of plays_, which is how EndRoutines can end it.
Routine BattlePlayer::PlayWork() {
  Routine work = PlayWhole(plays_.Begin(Ref(this)));
  co_await UntilCancelled(std::move(work));
}

Routine BattlePlayer::PlayPostlude() {
  Routine work = PlayOnlyPostlude(plays_.Begin(Ref(this)));
  co_await UntilCancelled(std::move(work));
}

void BattlePlayer::Replay() {
  {
    // What still runs belongs to the play before, and so do the events that it owes.
    const Raised clearing(isClearing_);
    // Before the resets: events that the steps still owe would otherwise reach roles that are
    // already back at their start.
    StopSteps();
    if (random) random->LoadPlayState();
    if (hub) hub->Reset();
    for (const auto& role : GetCast()) role->Reset();
    if (lensrigController) lensrigController->Recover();
  }
  // Outside the block, so isClearing_ no longer covers the new play.
  Play();
}

// Without a play there is nothing to skip and no event. The flag is not lowered here, so a Stop
// after the battle's end still raises "BattleSkip".
void BattlePlayer::Stop() {
  if (!hasPlayed_) return;
  Interrupt();
  SwitchLight(this, kScreenLights);
  BattleEvent::OnBattleEvent("BattleSkip");
}

void BattlePlayer::SkipToPostlude() {
  if (hasPlayed_) Interrupt();
  hasPlayed_ = true;
  // Has to follow Interrupt, which stops all routines and would end this one too.
  PlayRoutine = StartRoutine(PlayPostlude());
}

void BattlePlayer::Close() {
  if (hasPlayed_) {
    Interrupt();
    // The event is static, so this drops the listeners of every player.
    BattleEvent::OnBattleEvent.Clear();
  }
  std::erase(activeList, Ref(this));
  Instance = nullptr;
}

// Stopped timelines send the events that they still owe, so their hits and deaths count.
void BattlePlayer::Interrupt() {
  StopSteps();
  EndRoutines();
  if (hub) hub->NotifyBattleEnd();
}

// The lists keep their steps, which lets Replay start them again.
void BattlePlayer::StopSteps() {
  for (const Episodes* list : {&prelude, &episodes, &postlude}) StopAll(*list);
}

// Ends loading as well as playing. The slots in concurrent go too, since no routine is left to
// count them.
void BattlePlayer::EndRoutines() {
  loads_.Cancel();
  plays_.Cancel();
  concurrent.clear();
  StopAllRoutines();
}

BattlePlayer::Step BattlePlayer::GetPlayingEpisode() const {
  return playingAction;
}

BattlePlayer::Step BattlePlayer::GetCurrentAction() const {
  return currentAction;
}

void BattlePlayer::SetCurrentAction(const Step& action) {
  currentAction = action;
}

void BattlePlayer::ClearBattle() {
  const Raised clearing(isClearing_);
  // The canvas gets the camera among its own children back before the layout is unloaded.
  if (UICanvas) UICanvas->SetCamera(UICanvas->GetSceneObject()->GetComponentInChildren<Camera>());
  if (hub) hub->Clear();
  Unload();
  for (Episodes* list : {&prelude, &episodes, &postlude}) ClearEpisodes(*list);
  currentAction = nullptr;  // it lies in the factory now
  if (lensrigController) lensrigController->Stop();
  for (Roles* team : {&roles, &weapons}) {
    // The map is emptied before the first Clear, so nothing called from there can look up a role
    // that is already destroyed.
    for (const auto& [id, role] : std::exchange(*team, {})) {
      role->Clear();
      factory->Destroy(role);
    }
  }
  loadingTask.clear();
  layoutLoader->Unload();  // no task of a battle that was never loaded, but it has its positions
  EndRoutines();
  // Nulled first, so nobody reaches a disposed generator through the player.
  if (const auto used = std::exchange(random, nullptr)) used->Dispose();
  lightTargetsSet->Clear();
}

void BattlePlayer::ClearBattleRightPals() {
  const Raised clearing(isClearing_);
  // A skill that played on would send its events to a step that is another one's by then.
  for (const auto& role : GetCast()) role->StopAllDirector();
  if (hub && hub->fxManager) hub->fxManager->Reset();
  if (lensrigController) lensrigController->Stop();
  // Has to come before ClearEpisodes, which empties the lists and gives the steps to the factory.
  for (const Episodes* list : {&prelude, &episodes, &postlude}) UnloadEpisodes(*list);
  for (Episodes* list : {&prelude, &episodes, &postlude}) ClearEpisodes(*list);
  currentAction = nullptr;
  // The children of those steps are in the factory as well.
  std::erase_if(loadingTask, [](const auto& task) { return dynamic_cast<Episode*>(task.get()); });
  RemoveRightPals(roles);
  RemoveRightPals(weapons);
  layoutLoader->VacateUpperSide();
  EndRoutines();
}

void BattlePlayer::RemoveRightPals(Roles& team) {
  for (const auto& [id, role] : Walk(team)) {
    // Position 5 is below the limit and stays; position 6 is the first to go.
    if (role->position < kSidePositions) continue;
    role->Unload();
    role->Clear();
    std::erase(loadingTask, role);
    // Last, because id and role may refer to the very entry that is erased.
    team.Erase(id);
  }
}

// Also takes the steps out of loadingTask, so a later Unload won't meet them again. The list
// itself stays filled.
void BattlePlayer::UnloadEpisodes(const Episodes& steps) {
  for (const Step& step : Walk(steps)) {
    step->Unload();
    std::erase(loadingTask, step);
  }
}

// Empties the caller's list before any step is cleared. The guard keeps one failing Clear from
// holding up the rest, and that step still goes to the factory.
void BattlePlayer::ClearEpisodes(InOut<Episodes> steps) {
  for (const Step& step : std::exchange(steps.value, {})) {
    Guard([&] { step->Clear(); }, this);
    factory->DestroyEpisode(step);
  }
}

namespace {
using P = BattlePlayer;
// Adds to the registration of BattlePlayer. Private helpers such as Interrupt and StopSteps are
// left out.
const auto kPlay = Extend<BattlePlayer>()
                       .Method<&P::Play>()
                       .Method<&P::Replay>()
                       .Method<&P::Stop>()
                       .Method<&P::SkipToPostlude>()
                       .Method<&P::Close>()
                       .Method<&P::PlayWork>()
                       .Method<&P::PlayPostlude>()
                       .Method<&P::GetPlayingEpisode>()
                       .Method<&P::SetCurrentAction>()
                       .Property<&P::GetCurrentAction, &P::SetCurrentAction>("CurrentAction")
                       .Method<&P::ClearBattle>()
                       .Method<&P::ClearBattleRightPals>()
                       .Method<&P::UnloadEpisodes>()
                       .Method<&P::ClearEpisodes>();
}  // namespace

}  // namespace Druv::Battle
