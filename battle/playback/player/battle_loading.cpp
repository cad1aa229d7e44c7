// Loading all that a described battle needs.
#include "battle/playback/actors/role.h"
#include "battle/playback/layout/battle_component_hub.h"
#include "battle/playback/loading/background_loader.h"
#include "battle/playback/loading/layout_loader.h"
#include "battle/playback/player/battle_player.h"
#include "battle/playback/player/battle_random.h"
#include "engine/base/walk.h"
#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

// Limits how many tasks load at the same time once the first one is over.
constexpr size_t kSlots = 600;

using LoadedBattle = Lease<Ref<BattlePlayer>>;
using LoadedTask = Lease<SharedRef<LoadingTask>>;

// How far the tasks of one loading have come, the first one included.
struct LoadingWindow {
  // A copy of the player's list, so the indexes below stay right if that list changes during
  // loading.
  LoadingTasks tasks;
  // The index of the next task to start. Both numbers begin at 1 because the first task is loaded
  // alone, before the slots are used.
  size_t started = 1;
  size_t counted = 1;
};

// Whether the task needs no more waiting for.
bool IsOver(const LoadedTask& task) {
  // A failed task is over too: it is logged and counted, so one missing resource doesn't hold up
  // the loading for good.
  if (task->IsLoaded()) return true;
  if (task->HasFailed()) Log::Error("the battle can't load \"{0}\"", task->GetResourceName());
  return task->HasFailed();
}

void ReportProgress(const LoadedBattle& player, const LoadingWindow& window) {
  player.Raise(BattleEvent::OnLoadingProgressChanged,
               static_cast<float>(window.counted) / static_cast<float>(window.tasks.size()));
}

// The layout has to be collected first, since LoadWhole takes the front task as the one that all
// others wait for.
LoadingTasks CollectTasks(const LoadedBattle& player) {
  LoadingTasks tasks;
  player->layoutLoader->CollectLoadingTask(tasks);
  player->backgroundLoader->CollectLoadingTask(tasks);
  for (const auto& [id, role] : Walk(player->roles)) {
    player.Of(role)->CollectLoadingTask(tasks);
  }
  CollectAll(player->prelude, tasks);
  CollectAll(player->episodes, tasks);
  CollectAll(player->postlude, tasks);
  for (const auto& [id, weapon] : Walk(player->weapons)) {
    player.Of(weapon)->CollectLoadingTask(tasks);
  }
  return tasks;
}

// A slot either counts its task or starts one, so a task is counted a frame after its start at the
// earliest.
void ScanSlots(const LoadedBattle& player, LoadingWindow& window) {
  for (size_t slot = 0; slot < player->concurrent.size(); ++slot) {
    if (player->concurrent[slot]) {
      if (!IsOver(player.Of(player->concurrent[slot]))) continue;
    } else {
      // Nothing is left to start, but the scan goes on because later slots may still hold a task.
      if (window.started == window.tasks.size()) continue;
      const LoadedTask task = player.Of(window.tasks[window.started++]);
      player->concurrent[slot] = task.Get();
      // If Load fails, the task is counted right here. Otherwise counted would never reach the
      // number of tasks and the loop in LoadWhole wouldn't end.
      if (task.Try(&LoadingTask::Load)) continue;
    }
    // The emptied slot takes its next task in the next scan, a frame later.
    player->concurrent.at(slot) = nullptr;
    ++window.counted;
  }
}

// Runs when every task is over, including failed ones. Hub, generator and canvas are optional.
void SetUpAfterLoad(const LoadedBattle& player) {
  if (player->hub) player->hub->IniatilaizeAfterLoad();
  if (player->random) player->random->SavePlayState();
  for (const auto& role : player->GetCast()) role->SavePlayState();
  if (player->UICanvas && player->hub) player->UICanvas->SetCamera(player->hub->battleCamera);
}

// Works in stages spread over frames: the first task alone, the others in slots, then the set-up
// and the completion event.
Routine LoadWhole(LoadedBattle player) {
  player->loadingTask.clear();
  player.Raise(BattleEvent::OnLoadingBegin);
  player->loadingTask = CollectTasks(player);
  co_await NextFrame();

  player.Raise(BattleEvent::OnLoadingProgressChanged, 0);
  LoadingWindow window{player->loadingTask};
  if (window.tasks.empty()) {
    throw Error("a battle was loaded that has neither layout nor roles nor steps");
  }
  // The layout goes first and alone: all others put their objects into it.
  const LoadedTask first = player.Of(window.tasks.front());
  first->Load();
  while (!IsOver(first)) co_await NextFrame();
  // Only a failed layout ends the loading. The tasks stay in loadingTask, where Unload finds them.
  if (player->layoutLoader->HasFailed()) co_return;
  if (player->hub) player->hub->LayoutLoaded();
  ReportProgress(player, window);

  player->concurrent.assign(kSlots, nullptr);
  for (size_t reported = 0; window.counted < window.tasks.size();) {
    ScanSlots(player, window);
    // Reports only when the count has changed since the last pass. If it goes from 1 to 4 of 10 in
    // one scan, handlers get a single 0.4. As reported starts at 0, the first pass always reports.
    if (std::exchange(reported, window.counted) != window.counted) ReportProgress(player, window);
    co_await NextFrame();
  }
  SetUpAfterLoad(player);
  co_await NextFrame();

  player.Raise(BattleEvent::OnLoadingCompleted);
  // The flag is cleared before the call, so the next loading doesn't repeat it unless asked again.
  if (std::exchange(player->needSaveTimeDataDic, false)) player->ExecuteBattleDuration();
}

}  // namespace

void BattlePlayer::Load() {
  StartRoutine(LoadWork());
}

Routine BattlePlayer::LoadWork() {
  Routine work = LoadWhole(loads_.Begin(Ref(this)));
  co_await UntilCancelled(std::move(work));
}

void BattlePlayer::Unload() {
  // Walks a copy, in case a task changes the list while it unloads. The order is reversed so that
  // the layout goes last, after the objects that were put into it. Each task has its own Guard, so
  // a failing one doesn't keep the rest from unloading.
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
