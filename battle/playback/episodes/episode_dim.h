#pragma once

#include "battle/playback/episodes/episode.h"
#include "battle/playback/player/own_methods.h"
#include "engine/base/ordered_map.h"
#include "engine/frame/routine.h"

namespace scenix {
class UICanvas;
}

namespace Druv::Battle {

enum class DimOperation : int32_t { Unknown = 0, Dim = 1, Light = 2 };

// Goes with a skill to dim or light its targets. Neither changes anything on screen, unless the
// scripts patch them; for that it can lift bars above the dim plane.
class EpisodeDim : public Episode {
 public:
  using Operation = DimOperation;

  EpisodeDim();

  void Play(bool main) override;
  void Stop() override;
  void Clear() override;
  void CollectLoadingTask(scenix::InOut<LoadingTasks> taskList) override;

  void UnknonwHandler(bool bImmediately);
  void SetTargetsDim(bool bImmediately);
  void SetTargetsLight(bool bImmediately);
  void ResetCardSortingLayer();
  scenix::Routine DelaySetTargetsDim();

  // A canvas that gives the bar a sorting of its own; a new one is disabled.
  scenix::Ref<scenix::UICanvas> GetOrCreateHudCanvas(uint32_t roleId, scenix::Ref<BattleHud> hud,
                                                     bool bCreate);
  // Lifts the bar or puts it back. False when it has no such canvas.
  bool SetHudCanvasActive(uint32_t roleId, bool bEnabled, scenix::Ref<BattleHud> hud);

  uint32_t caster = 0;
  RoleIds targetIdList;
  Operation operation = Operation::Unknown;
  scenix::OrderedMap<Operation, scenix::Delegate<void(bool bImmediately)>> operationHandler;
  const RoleIds emptyTarget = {};
  scenix::OrderedMap<uint32_t, scenix::Ref<scenix::UICanvas>> hudCanvas;  // those that it added

 private:
  OwnMethods<EpisodeDim> own_{this};
};

}  // namespace Druv::Battle
