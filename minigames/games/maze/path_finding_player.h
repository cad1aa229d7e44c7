#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/math/math.h"
#include "engine/scene/component.h"
#include "minigames/games/maze/maze.h"

// A maze in the scene. Its cells are active objects named "column_row", each with a MapGrid; where
// one is needed and missing, that is an Error.
namespace Druv::Game {

class GameManager : public scenix::Component {
 public:
  scenix::SharedRef<MazeCells> mazeArray;
  int32_t gridWidth = 0;
  int32_t gridHeight = 0;

  void InitMazeArray();                                       // all open
  void SetReachable(int32_t x, int32_t y, int32_t canReach);  // 0: open
};

class PathFindingPlayer : public scenix::Component {
 public:
  // The player's index, the places of all cells of the way, and the cells that it may walk.
  using PathHandle = scenix::Delegate<void(int32_t, const std::vector<scenix::Vector3>&,
                                           const std::vector<scenix::Vector2>&)>;

  scenix::Ref<GameManager> Game;
  PathHandle pathHandle;
  int32_t index = 0;

  // Tells pathHandle, inside the call. Both lists are empty when there is no way.
  void GetPathRoute(const scenix::Vector2& srcPos, const scenix::Vector2& desPos);
  // The cells before the first event after the start, or up to the first automatic one.
  std::vector<scenix::Vector2> CheckEvents(const Points& pathArr) const;
};

}  // namespace Druv::Game
