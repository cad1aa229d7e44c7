#pragma once

#include "battle/playback/layout/layout_positions.h"
#include "battle/playback/loading/stage_loader.h"

namespace Druv::Battle {

// Loads a battle's layout under its player, and gives the player the layout's hub.
class BattleLayoutLoader : public StageLoader {
 public:
  // The path that the first Load replaces by the choice of the player's directory.
  static constexpr const char* kAuto = "auto";

  // A layout that is loaded already moves its nodes to the positions that are occupied now.
  void Load() override;
  void Unload() override;  // also frees all positions
  void CollectLoadingTask(scenix::InOut<LoadingTasks> taskList) override;  // when it has a path

  void OccupiedPosition(int32_t pos);
  void VacateUpperSide();

  static inline std::string RESOLVE_FMT = "art/maps/battle/layout/{0}v{1}.prefab";

  int32_t layoutID = 0;  // of a boss layout, from 1 on
  Object battle;
  Occupied layout = Occupied(kPositions);

 private:
  void Take(Object object) override;
  void ChoosePath();
  void RemapNodes();
};

}  // namespace Druv::Battle
