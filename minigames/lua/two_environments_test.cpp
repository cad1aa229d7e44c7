// What the game's scripts and those of a mini-game's own environment hand each other.
#include <gmock/gmock.h>

#include "minigames/base/events/event_messager.h"
#include "minigames/test_mini_scene.h"

namespace zerk {
namespace {

class TwoEnvironments : public MiniScene {
 protected:
  TwoEnvironments() {
    Lua("vm, events = Base.LuaVmManager.Instance, Base.EventMessager.Instance; vm:Restart()");
  }
  ~TwoEnvironments() override { MiniGameBase::EventMessager::Dispose(); }
};

TEST_F(TwoEnvironments, TablesAndFunctionsCrossBothWays) {
  Lua(R"(for round = 1, 2 do
           local counter = vm:SafeDoString([[
             function Apply(work, given) given.seen = true return work(given) end
             local Counter = {Add = function(self, n) self.sum = self.sum + n return self.sum end}
             return setmetatable({sum = 1}, {__index = Counter})]])[1]
           Same(counter:Add(2), 3)
           local mine = {}
           local results = CS.Druv.Script.LuaVmHelp.Call(vm:GetLuaEnv(), "Apply",
                                                         function(back) return back, 5 end, mine)
           assert(results[1] == mine and results[2] == 5 and mine.seen)
           vm:Restart()
           Fails(function() counter:Add(1) end, "has ended")
         end)");
  EXPECT_THAT(TakeProblems(), testing::IsEmpty());
}

TEST_F(TwoEnvironments, ListenersChangeTheParameterUntilTheirEnvironmentEnds) {
  Lua(R"(for key = 1, 2 do
           vm:SafeDoString(([[CS.zerk.MiniGameBase.EventMessager.Instance:Register(%d,
                              function(_, hit) hit.damage = hit.damage * 2 end)]]):format(key))
           events:Register(key, function(_, hit) hit.self.damage = hit.damage + 1 end)
           local hit = {damage = 3}
           hit.self = hit
           events:Send(key, hit)
           Same(hit.damage, 7)
           vm:Restart()
           events:Send(key, hit)
           events:Send(key, hit)
           Same(hit.damage, 9)
         end
         vm:SafeDoString([[CS.zerk.MiniGameBase.EventMessager.Instance:Register(3, tostring)]])
         Same(events:Send(3, nil), true)
         vm:Restart()
         for _ = 1, 2 do Same(events:Send(3, nil), false) end)");
  EXPECT_THAT(TakeProblems(), testing::IsEmpty());
}

TEST_F(TwoEnvironments, WhatOutlivesItsScriptsIsQuiet) {
  Lua(R"(local calls = {count = 0}
         vm:SafeDoString([[return function(calls)
           local function Count() calls.count = calls.count + 1 end
           local Base, object = CS.zerk.MiniGameBase, CS.scenix.SceneObject.Create "Toy"
           local script = {Update = Count, FixedUpdate = Count, LateUpdate = Count, OnEnable = Count}
           Base.GameObjectComs.AddOrGetLuaContainer(object):BindLuaGameObject(script)
           local driven = object:AddComponent(CS.GameLuaBehaviour)
           driven.isStaticType, driven.isUpdate, driven.isLateUpdate = false, true, true
           driven:BindLuaTable(script)
           CS.hxsquadsally.BehvAgent.Instance:BindLua(script)
           Base.Timer.Instance:Post2Scale(Count, 0, -1)
         end]])[1](calls)
         counted = calls)");
  Frames(2);
  Lua("assert(counted.count >= 12) counted.count = 0 vm:Restart()");
  Frames(3);
  Lua("Same(counted.count, 0)");
  EXPECT_THAT(TakeProblems(), testing::IsEmpty());
}

}  // namespace
}  // namespace zerk
