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
#include "engine/draw/camera.h"
#include "engine/object/given.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

void Report(const std::string& event) {
  RaiseGuarded(BattleEvent::OnBattleEvent, event);
}

}  // namespace

void BattlePlayer::Play() {
  PlayRoutine.Stop();
  hasPlayed_ = true;
  PlayRoutine = StartRoutine(PlayWork());
}

Routine BattlePlayer::PlayWork() {
  const uint32_t run = ++playRun_;
  const auto isCurrent = [&] { return run == playRun_; };

  Begin();
  for (size_t i = 0; isCurrent() && i < prelude.size(); ++i) {
    const Step step = prelude[i];
    StartStep(step);
    while (isCurrent() && step->IsPlaying()) co_await NextFrame();
    if (isCurrent()) step->PlayComplete();
  }
  for (size_t i = 0; isCurrent() && i < episodes.size(); ++i) {
    const Step step = episodes[i];
    StartStep(step);
    while (isCurrent() && step->IsPlaying() && !MayHandOver(*step, i)) co_await NextFrame();
    if (isCurrent()) step->PlayComplete();
  }
  for (size_t i = 0; isCurrent() && i < episodes.size(); ++i) {
    const Step step = episodes[i];
    while (isCurrent() && step->HasAnyEpisodePlaying()) co_await NextFrame();
  }
  for (size_t i = 0; isCurrent() && i < postlude.size(); ++i) {
    const Step step = postlude[i];
    StartStep(step);
    while (isCurrent() && step->IsPlaying()) co_await NextFrame();
  }
  if (!isCurrent()) co_return;
  End();
  if (isCurrent()) playingAction = nullptr;
}

void BattlePlayer::Begin() {
  lightTargetsSet->Clear();
  if (hub) hub->NotifyBattleBegin();
  SwitchLight(kBattleLights);
  SetMaskEnable(false);
  Report("BattleBegin");
}

// A step that fails to start is over; the battle goes on.
void BattlePlayer::StartStep(const Step& step) {
  const uint32_t run = playRun_;
  Guard([&] { step->Play(true); }, this);
  if (run != playRun_) return;
  playingAction = step;
  // Only now: a skill ends its caster's last timeline, which may still owe an "OnNext".
  canPlayNext = false;
}

bool BattlePlayer::MayHandOver(Episode& step, size_t index) {
  const Step next = index + 1 < episodes.size() ? episodes[index + 1] : nullptr;
  return step.ValidateEarlyPlay(next) && canPlayNext;
}

void BattlePlayer::End() {
  if (hub) hub->NotifyBattleEnd();
  SwitchLight(kScreenLights);
  Report("BattleEnd");
}

Routine BattlePlayer::PlayPostlude() {
  const uint32_t run = ++playRun_;
  for (size_t i = 0; run == playRun_ && i < postlude.size(); ++i) {
    const Step step = postlude[i];
    Guard([&] { step->Play(true); }, this);
    while (run == playRun_ && step->IsPlaying()) co_await NextFrame();
  }
  if (run != playRun_) co_return;
  if (hub) hub->NotifyBattleEnd();
  Report("BattleEnd");
}

void BattlePlayer::Replay() {
  if (random) random->LoadPlayState();
  if (hub) hub->Reset();
  for (const auto& [id, role] : roles) role->Reset();
  Play();
}

void BattlePlayer::Stop() {
  if (!hasPlayed_) return;
  Interrupt();
  SwitchLight(kScreenLights);
  Report("BattleSkip");
}

void BattlePlayer::SkipToPostlude() {
  if (hasPlayed_) Interrupt();
  hasPlayed_ = true;
  PlayRoutine = StartRoutine(PlayPostlude());
}

void BattlePlayer::Close() {
  if (hasPlayed_) {
    Interrupt();
    BattleEvent::OnBattleEvent.Clear();
  }
  std::erase(activeList, Ref(this));
  Instance = nullptr;
}

// Stopped timelines send the events that they still owe, so their hits and deaths count.
void BattlePlayer::Interrupt() {
  for (const Episodes* list : {&prelude, &episodes, &postlude}) StopAll(*list);
  EndRoutines();
  if (hub) hub->NotifyBattleEnd();
}

void BattlePlayer::EndRoutines() {
  ++loadRun_;
  ++playRun_;
  concurrent.clear();
  StopAllRoutines();
}

void BattlePlayer::SwitchLight(int32_t group) {
  if (lightController) lightController->SwitchLight(group);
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
  if (UICanvas) UICanvas->SetCamera(UICanvas->GetSceneObject()->GetComponentInChildren<Camera>());
  if (hub) hub->Clear();
  Unload();
  for (Episodes* list : {&prelude, &episodes, &postlude}) ClearEpisodes(*list);
  currentAction = nullptr;  // it lies in the factory now
  if (lensrigController) lensrigController->Stop();
  for (Roles* team : {&roles, &weapons}) {
    for (const auto& [id, role] : std::exchange(*team, {})) {
      role->Clear();
      factory->Destroy(role);
    }
  }
  loadingTask.clear();
  layoutLoader->Unload();  // no task of a battle that was never loaded, but it has its positions
  EndRoutines();
  if (const auto used = std::exchange(random, nullptr)) used->Dispose();
  lightTargetsSet->Clear();
}

void BattlePlayer::ClearBattleRightPals() {
  const Raised clearing(isClearing_);
  // A skill that played on would send its events to a step that is another one's by then.
  for (const Roles* team : {&roles, &weapons}) {
    for (const auto& [id, role] : *team) role->StopAllDirector();
  }
  if (hub && hub->fxManager) hub->fxManager->Reset();
  if (lensrigController) lensrigController->Stop();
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
  for (const auto& [id, role] : Roles(team)) {
    if (role->position < kSidePositions) continue;
    role->Unload();
    role->Clear();
    std::erase(loadingTask, role);
    team.Erase(id);
  }
}

void BattlePlayer::UnloadEpisodes(const Episodes& steps) {
  for (const Step& step : Episodes(steps)) {
    Given(step).Unload();
    std::erase(loadingTask, step);
  }
}

void BattlePlayer::ClearEpisodes(InOut<Episodes> steps) {
  for (const Step& step : std::exchange(steps.value, {})) {
    Guard([&] { Given(step).Clear(); }, this);
    factory->DestroyEpisode(step);
  }
}

namespace {
using P = BattlePlayer;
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
