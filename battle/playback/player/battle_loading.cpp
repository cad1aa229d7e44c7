// Loading all that a described battle needs.
#include "battle/playback/actors/role.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/loading/background_loader.h"
#include "battle/playback/loading/layout_loader.h"
#include "battle/playback/player/battle_player.h"
#include "battle/playback/player/battle_random.h"
#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

constexpr size_t kSlots = 600;

// Whether the task needs no more waiting for.
bool IsOver(LoadingTask& task) {
  if (task.IsLoaded()) return true;
  if (task.HasFailed()) Log::Error("the battle can't load \"{0}\"", task.GetResourceName());
  return task.HasFailed();
}

void ReportProgress(size_t counted, size_t total) {
  RaiseGuarded(BattleEvent::OnLoadingProgressChanged,
               static_cast<float>(counted) / static_cast<float>(total));
}

}  // namespace

void BattlePlayer::Load() {
  StartRoutine(LoadWork());
}

Routine BattlePlayer::LoadWork() {
  const uint32_t run = ++loadRun_;
  const auto isCurrent = [&] { return run == loadRun_; };

  loadingTask.clear();
  RaiseGuarded(BattleEvent::OnLoadingBegin);
  if (!isCurrent()) co_return;
  CollectTasks();
  co_await NextFrame();

  // The layout goes first and alone: all others put their objects into it.
  if (!isCurrent()) co_return;
  RaiseGuarded(BattleEvent::OnLoadingProgressChanged, 0);
  if (!isCurrent()) co_return;
  const LoadingTasks tasks = loadingTask;
  if (tasks.empty()) throw Error("a battle was loaded that has neither layout nor roles nor steps");
  tasks.front()->Load();
  while (isCurrent() && !IsOver(*tasks.front())) co_await NextFrame();
  if (!isCurrent() || layoutLoader->HasFailed()) co_return;
  if (hub) hub->LayoutLoaded();
  ReportProgress(1, tasks.size());

  Window window{tasks};
  concurrent.assign(kSlots, nullptr);
  for (size_t reported = 0; isCurrent() && window.counted < tasks.size();) {
    ScanSlots(window, run);
    if (isCurrent() && std::exchange(reported, window.counted) != window.counted) {
      ReportProgress(window.counted, tasks.size());
    }
    co_await NextFrame();
  }
  if (!isCurrent()) co_return;
  SetUpAfterLoad();
  co_await NextFrame();

  if (!isCurrent()) co_return;
  RaiseGuarded(BattleEvent::OnLoadingCompleted);
  if (isCurrent() && std::exchange(needSaveTimeDataDic, false)) ExecuteBattleDuration();
}

void BattlePlayer::CollectTasks() {
  layoutLoader->CollectLoadingTask(loadingTask);
  backgroundLoader->CollectLoadingTask(loadingTask);
  for (const auto& [id, role] : roles) role->CollectLoadingTask(loadingTask);
  for (const Episodes* list : {&prelude, &episodes, &postlude}) CollectAll(*list, loadingTask);
  for (const auto& [id, weapon] : weapons) weapon->CollectLoadingTask(loadingTask);
}

// A slot either counts its task or starts one, so a task is counted a frame after its start at the
// earliest.
void BattlePlayer::ScanSlots(Window& window, uint32_t run) {
  for (size_t slot = 0; run == loadRun_ && slot < concurrent.size(); ++slot) {
    if (concurrent[slot]) {
      if (!IsOver(*concurrent[slot])) continue;
      concurrent[slot] = nullptr;
      ++window.counted;
    } else if (window.started < window.tasks.size()) {
      const auto& task = window.tasks[window.started++];
      concurrent[slot] = task;
      if (Guard([&] { task->Load(); }, this) || run != loadRun_) continue;
      concurrent[slot] = nullptr;
      ++window.counted;
    }
  }
}

void BattlePlayer::SetUpAfterLoad() {
  if (hub) hub->IniatilaizeAfterLoad();
  if (random) random->SavePlayState();
  if (UICanvas && hub) UICanvas->SetCamera(hub->battleCamera);
}

void BattlePlayer::Unload() {
  const LoadingTasks tasks = loadingTask;
  for (auto task = tasks.rbegin(); task != tasks.rend(); ++task) {
    Guard([&] { (*task)->Unload(); }, this);
  }
}

namespace {
const auto kLoading = Extend<BattlePlayer>()
                          .Method<&BattlePlayer::Load>()
                          .Method<&BattlePlayer::LoadWork>()
                          .Method<&BattlePlayer::Unload>();
}  // namespace

}  // namespace Druv::Battle
