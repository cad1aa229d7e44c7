/*
 * Checks the maze search against a plain search by lists, and then the components around it in a
 * small scene. The scene tests drive the components from Lua, which records values with Note, and
 * compare the joined notes with one string. The order of the calls in a script is therefore part
 * of what is expected.
 */
#include "minigames/games/maze/maze.h"

#include <random>

#include <gmock/gmock.h>

#include "minigames/test_mini_scene.h"

namespace Druv::Game {
namespace {

using namespace scenix;

// Lists the cells from the end back to the start, as in "1_0 0_0 ". Null gives an empty string,
// which stands for no way.
std::string WayTo(PointRef point) {
  std::string way;
  for (; point != nullptr; point = point->ParentPoint)
    way += Format("{0}_{1} ", point->X, point->Y);
  return way;
}

// By two plain lists, which decide among equally short ways.
PointRef SearchByLists(const MazeCells& cells, const PointRef& start, const PointRef& end) {
  Points open = {start}, closed;
  while (const PointRef current = ListHelper::MinPoint(open)) {
    std::erase(open, current);
    closed.push_back(current);
    // The same order as in Maze; with another one, equally short ways could differ and the
    // comparison would fail.
    for (const auto& [right, up] : {std::pair(-1, 0), {0, -1}, {0, 1}, {1, 0}}) {
      auto next = std::make_shared<Point>(current->X + right, current->Y + up);
      if (!cells.Has(next->X, next->Y) || cells.Get(next->X, next->Y) != 0 ||
          ListHelper::Exists(closed, next))
        continue;
      if (const PointRef listed = ListHelper::Get(open, next)) {
        if (listed->G <= current->G + 10) continue;
        // From here on the changes go to the point in the list, and the new one is dropped.
        next = listed;
      } else {
        open.push_back(next);
      }
      next->ParentPoint = current;
      next->G = current->G + 10;
      next->F = next->G + 10 * (std::abs(next->X - end->X) + std::abs(next->Y - end->Y));
    }
    // Looks among the open points alone, so a start on the end's cell gives null, as it does in
    // Maze.
    if (const PointRef found = ListHelper::Get(open, end)) return found;
  }
  return nullptr;
}

TEST(MazeTest, FindsTheVeryWaysOfASearchByLists) {
  // A fixed seed, so that a failing round comes back in the next run.
  std::minstd_rand random(11);
  int found = 0;
  for (int round = 0; round < 300; ++round) {
    const auto cells = std::make_shared<MazeCells>(13, 9);
    const auto anywhere = [&] { return std::make_shared<Point>(random() % 13, random() % 9); };
    // Draws may hit the same cell twice, so at most 35 of the 117 cells are walls. The start and
    // the end may be on one too.
    for (int wall = 0; wall < 35; ++wall) cells->Set(random() % 13, random() % 9, 1);
    const PointRef start = anywhere(), end = anywhere();
    const std::string way = WayTo(Maze(cells).FindPath(start, end, true));
    ASSERT_EQ(way, WayTo(SearchByLists(*cells, start, end)));
    found += !way.empty();
  }
  // Without this, the test would also pass if neither search found a way.
  EXPECT_GT(found, 100);
}

// The chain has 300001 points. If each destructor called the next, letting it go would nest that
// deep on the stack.
TEST(MazeTest, AVeryLongWayIsFoundAndLetGo) {
  constexpr int kLength = 300'000;
  Maze maze(std::make_shared<MazeCells>(kLength + 1, 1));
  const auto end =
      maze.FindPath(std::make_shared<Point>(0, 0), std::make_shared<Point>(kLength, 0), false);
  EXPECT_EQ(end->G, kLength * Maze::STEP);
}

using MazeSceneTest = zerk::MiniScene;

TEST_F(MazeSceneTest, TheWalkEndsBeforeAnEventOrOnAnAutomaticOne) {
  Place(R"({"name": "Maze", "id": "maze", "components": [
    {"class": "Druv.Game.GameManager", "fields": {"gridWidth": 3, "gridHeight": 3}},
    {"class": "PathFindingPlayer", "fields": {"Game": "#maze", "index": 4}}]})");
  // Halves round to the even number, so Walk goes from 0_0 to 2_2. With 1_1 blocked, the tie goes
  // to the way over 0_2, the third place, whose y is 20.
  Lua(R"(for x = 0, 2 do for y = 0, 2 do
           local cell = CS.scenix.SceneObject.Create(x .. "_" .. y)
           cell.transform.position = {x * 10, y * 10, 0}
           cell:AddComponent(CS.Druv.Game.MapGrid)
         end end
         local player = Find("Maze", "PathFindingPlayer")
         player.Game:InitMazeArray()
         player.Game:SetReachable(1, 1, 1); Same(Find("1_1", "MapGrid").IsWall, 1)
         Fails(function() player.Game:SetReachable(3, 0, 1) end, "3_0")
         player.pathHandle = function(index, places, walked)
           Same(index, player.iType); Note(#places, #walked, places[3] and places[3].y)
         end
         local function Walk() player:GetPathRoute({0.5, -0.5}, {2.5, 1.5}) end
         Walk()
         Find("0_2", "MapGrid").ESid = 8; Find("0_0", "MapGrid").ESid = 9; Walk()
         Find("0_0", "MapGrid").AutoSid[10] = 1; Walk()
         player:GetPathRoute({0, 0}, {0, 0}); player:GetPathRoute({0, 0}, {1, 1})
         local copy = CS.scenix.SceneObject.Instantiate(Find("0_0")):GetComponent("MapGrid")
         Same(copy.AutoSid[10], 1))");
  // Five cells are walked at first. Then the event on 0_2 stops the walk after two, while the one
  // on the starting cell doesn't count. An automatic event there ends it after one. The last two
  // calls have no way, yet the handler is still called.
  EXPECT_EQ(TakeNotes(), "5:5:20 5:2:20 5:1:20 0:0:nil 0:0:nil");
}

TEST_F(MazeSceneTest, AnItemPulsesOnceAndBlinksUntilItIsUnselected) {
  Place(
      R"({"name": "Item", "id": "item", "scale": [2, 2, 2], "components": [{"class": "SpriteRenderer"},
    {"class": "GameItem", "fields": {"m_ScaleTransform": "#item", "mType": "Dungeon"}}]})");
  Lua(R"(item = Find("Item", "GameItem")
         item.onTouchItem = Note; item:OnTouched()
         item:StartScaleEffect(0.25, 1.375, 0); item:SetSelected(true, 0.5, 0.25, 0))");
  for (int i = 0; i < 5; ++i) {
    Lua("Note(item.transform.localScale.x, math.floor(item.m_Renderer.color.a * 255 + 0.5))");
    Frames();
  }
  // 16 comes from the touch. The scale peaks at 2 * 1.375 = 2.75 and stays at 2 afterwards, while
  // the alpha reaches 255 and falls again.
  EXPECT_EQ(TakeNotes(), "16 2.5:127 2.75:63 2.25:191 2:255 2:127");
  Lua("item:SetSelected(false, 0, 0, 0)");
  Frames(2);
  Lua("Same(item.m_Renderer.color.a, 1)");
}

TEST_F(MazeSceneTest, AScreenPointFindsTheTerrain) {
  // No camera has been placed yet, and the answer has z 0.
  Lua("Utility = CS.Druv.Game.PhysicsUtility; Same(Utility.ScreenPosToWorldPos(5, 5, -1).z, 0)");
  Place(R"({"name": "Eye", "tag": "MainCamera", "components": [{"class": "Camera"}]},
    {"name": "Cloud", "position": [0, 0, 5], "scale": [99, 99, 2], "components": [{"class": "BoxCollider"}]},
    {"name": "Land", "layer": 8, "position": [0, 0, 9], "scale": [99, 99, 2], "components": [{"class": "BoxCollider"}]})");
  // Land's near face is at 9 - 1 = 8 and Cloud's at 5 - 1 = 4, so -1 looks past Cloud and 0
  // doesn't. The line to 4.5 ends inside Cloud.
  Lua(R"(Same(Utility.ScreenPosToWorldPos(5, 5, -1).z, 8); Same(Utility.ScreenPosToWorldPos(5, 5, 0).z, 4)
         Same(Utility.RaycastDist({0, 0, 0}, {0, 0, 1}, 3, -1), -1)
         assert(Utility.Linecast({0, 0, 0}, {0, 0, 4.5}, 1)))");
}

}  // namespace
}  // namespace Druv::Game
