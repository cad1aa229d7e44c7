/*
 * Turns two positions into a way through the maze and reports it to a handler. GameManager holds
 * the numbers that the search reads, while the places and events come from MapGrid components,
 * found by the names of their objects. InitMazeArray makes the array that SetReachable and
 * GetPathRoute then work on.
 */
#include "minigames/games/maze/path_finding_player.h"

#include <algorithm>

#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "minigames/games/maze/touch_items.h"

namespace Druv::Game {

using namespace scenix;

namespace {

// The object must be named by column and row, such as "2_0", and carry a MapGrid; otherwise this
// throws.
MapGrid& CellAt(int32_t x, int32_t y) {
  const std::string name = Format("{0}_{1}", x, y);
  const Ref<SceneObject> object = SceneObject::Find(name);
  const Ref<MapGrid> cell = object ? object->GetComponent<MapGrid>() : nullptr;
  if (!cell) throw Error("the scene has no cell " + name);
  return *cell;
}

PointRef PointAt(const Vector2& position) {
  return std::make_shared<Point>(RoundToInt(position.x), RoundToInt(position.y));
}

}  // namespace

void GameManager::InitMazeArray() {
  // The new cells hold 0, so the whole maze is open, but isWall of the scene's cells stays as it
  // was.
  mazeArray = std::make_shared<MazeCells>(gridWidth, gridHeight);
}

void GameManager::SetReachable(int32_t x, int32_t y, int32_t canReach) {
  // Despite the parameter's name, 0 opens the cell and other numbers block it. Set comes first, as
  // it throws outside the maze before the scene is changed.
  mazeArray->Set(x, y, canReach);
  CellAt(x, y).isWall = canReach;
}

void PathFindingPlayer::GetPathRoute(const Vector2& srcPos, const Vector2& desPos) {
  Points path;
  PointRef point = Maze(Game->mazeArray).FindPath(PointAt(srcPos), PointAt(desPos), true);
  for (; point != nullptr; point = point->ParentPoint) path.push_back(point);
  // The parents lead from the end to the start, and the handler gets the way in walking order.
  std::reverse(path.begin(), path.end());

  std::vector<Vector3> places;
  for (const PointRef& step : path) {
    places.push_back(CellAt(step->X, step->Y).GetTransform()->GetPosition());
  }
  const std::vector<Vector2> walked = CheckEvents(path);
  // Without a way, both lists are empty and the handler is called all the same.
  if (const PathHandle handle = pathHandle) handle(index, places, walked);
}

std::vector<Vector2> PathFindingPlayer::CheckEvents(const Points& pathArr) const {
  std::vector<Vector2> walked;
  for (const PointRef& step : pathArr) {
    const MapGrid& cell = CellAt(step->X, step->Y);
    // The first cell is exempt, or a player standing on an event couldn't leave it.
    if (!walked.empty() && cell.eventSid != 0) break;
    walked.emplace_back(step->X, step->Y);
    // Tested after adding, so the walk includes the cell with the automatic event, even when it is
    // the first.
    if (cell.HasAutomaticEvent()) break;
  }
  return walked;
}

namespace {

const auto kManager = Register<GameManager, Component>()
                          .Field<&GameManager::mazeArray>()
                          .Field<&GameManager::gridWidth>()
                          .Field<&GameManager::gridHeight>()
                          .Method<&GameManager::InitMazeArray>()
                          .Method<&GameManager::SetReachable>();

const auto kPlayer = Register<PathFindingPlayer, Component>()
                         .Field<&PathFindingPlayer::Game>()
                         .Field<&PathFindingPlayer::pathHandle>()
                         .Field<&PathFindingPlayer::index>()
                         .Field<&PathFindingPlayer::index>("iType")
                         .NotStored()
                         .Method<&PathFindingPlayer::GetPathRoute>()
                         .Method<&PathFindingPlayer::CheckEvents>();

}  // namespace

}  // namespace Druv::Game
