// Scripts replace the steps of the mini-games' classes, and the callers in C++ follow.
#include "minigames/test_mini_scene.h"

namespace zerk {
namespace {

using MiniStepsTest = MiniScene;

TEST_F(MiniStepsTest, AContactsCallbackIsReplacedByItsNameAndForOneClass) {
  Place(R"({"name": "Zone", "components": [
              {"class": "BoxCollider", "fields": {"isTrigger": true}},
              {"class": "zerk.MiniGameBase.TriggerEnterListener"},
              {"class": "GameLuaBehaviour", "fields": {"isStaticType": false}}]},
            {"name": "Ball", "components": [
              {"class": "SphereCollider"}, {"class": "Body", "fields": {"isKinematic": true}}]})");
  Lua(R"(
    Find("Zone", CS.GameLuaBehaviour):BindLuaTable(Noting("zone", "OnTriggerEnter"))
    Base.TriggerEnterListener.Get(Find "Zone"):Register(function() Note "listener" end)
    hotfix(CS.GameLuaBehaviour, "OnTriggerEnter", function(self, other)
      Note(self.name .. "<" .. other.name)
    end))");
  Frames();
  EXPECT_EQ(TakeNotes(), "listener Zone<Ball");

  Lua(R"(
    hotfix(CS.GameLuaBehaviour, "OnTriggerEnter", nil)
    local ball = Find "Ball"
    ball:SetActive(false)
    ball:SetActive(true))");
  Frames();
  EXPECT_EQ(TakeNotes(), "listener zone.OnTriggerEnter");
}

TEST_F(MiniStepsTest, TheMazesSearchGoesByItsSteps) {
  Lua(R"(
    local Game = CS.Druv.Game
    local function Search(cost)
      local start = Game.Point(0, 0)
      start.G = cost
      return Game.Maze(Game.MazeCells(3, 1)):FindPath(start, Game.Point(2, 0), true)
    end
    hotfix(Game.Maze, "CalcG", function(_, current) return current.G + 1 end)
    Same(Search(0).G, 2)
    hotfix(Game.Maze, "CalcG", nil)
    Same(Search(0).G, 20)
    Same(Search(2^31 - 1).F, 2^31 - 1))");
}

TEST_F(MiniStepsTest, StoredTextsAreReadByTheNamedParsers) {
  Lua(R"(
    local Data = Pelvar.LuaData
    hotfix(Data, "V3ConvertFromString", function() return true, {7, 8, 9} end)
    Same(Data.JsonToValue('(1, 2, 3)', Data.V3Type).y, 8)
    hotfix(Data, "V3ConvertFromString", nil)
    Same(Data.JsonToValue('(1, 2, 3)', Data.V3Type).y, 2))");
}

TEST_F(MiniStepsTest, ASingletonsStepsAreThoseOfItsOwnClass) {
  Lua(R"(
    Base.Timer.Instance:StartUp()
    hotfix(Base.LuaVmManager, "OnSingletonInit", function() Note "init" end)
    hotfix(Base.LuaVmManager, "LoadCommonLua", function() Note "common" end)
    hotfix(Base.Timer, "OnDispose", function() Note "timer" end)
    Base.LuaVmManager.Instance:Create(nil)
    Base.LuaVmManager.Dispose()
    Base.Timer.Dispose())");
  EXPECT_EQ(TakeNotes(), "init common timer");
}

}  // namespace
}  // namespace zerk
