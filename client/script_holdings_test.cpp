// What scripts hold of the client's classes is the thing itself.
#include <gtest/gtest.h>

#include "engine/lua/test_scripts.h"
#include "engine/scene/scene_object.h"

namespace scenix {
namespace {

// Gives each test a Lua environment of its own, with one inactive object as the global `host` for
// scripts to put components on.
class ScriptHoldings : public testing::Test {
 protected:
  ScriptHoldings() {
    host_->SetActive(false);  // so that components do nothing of their own
    env.GetGlobals().Set("host", host_);
  }
  // The members go only after this body, so the components on the host, and what they hold of the
  // scripts, end while `env` still exists.
  ~ScriptHoldings() override { DestroyImmediate(host_); }

  void Run(std::string_view script) { ExpectScript(env, script); }

  LuaEnv env;

 private:
  const Ref<SceneObject> host_ = SceneObject::Create("host");
};

TEST_F(ScriptHoldings, FieldsAreWrittenInPlace) {
  // Each write goes through a value that was just read from its owner, and the owner is then read
  // afresh: had the first read given a copy, the 3 in `duration` would be lost. The list of the
  // grid is written as `autoEventSid` and read back as `AutoSid`.
  Run(R"(
    local style = CS.Druv.Battle.BattleFloatTextStyle()
    style.animationInfo.duration = 3
    table.insert(style.scaleInfos, {enable = true})
    style.scaleInfos[1].enable = false
    assert(style.animationInfo.duration == 3 and style.scaleInfos[1].enable == false)
    CS.scenix.Object.DestroyImmediate(style)

    local grid = host:AddComponent(CS.Druv.Game.MapGrid)
    grid.autoEventSid[1] = 5
    assert(grid.AutoSid[1] == 5 and #grid.autoEventSid == 10)

    local behaviour = host:AddComponent(CS.GameLuaBehaviour_3)
    behaviour.longObjDic = {x = CS.Injectionlong_3()}
    behaviour.longObjDic.x.value = 2
    assert(behaviour.longObjDic.x.value == 2)

    local clips = host:AddComponent(CS.CasualGame.lib_Pelvar.Helper.TulmClipTransition).clipDict
    clips.walk = {}
    clips:OnBeforeSerialize()
    assert(clips.walk ~= nil and clips.Count == 1 and clips.keyData[1] == "walk")
  )");
}

TEST_F(ScriptHoldings, IndexersAndEqualities) {
  // An unknown name gives false from the config but nil from the record. Two entities made
  // separately are equal by value, until a changed `version` sets one apart from `Null`, which
  // itself must refuse the write.
  Run(R"(
    assert(CS.BConfig.Instance["IsOfflineOn"] == true and CS.BConfig.Instance["other"] == false)
    local record = CS.CSVParser.RecordData()
    record:AddColValue(0, "sword", {"title"})
    assert(record["title"] == "sword" and record["price"] == nil)

    for _, Entity in ipairs {CS.scenix.Entity, CS.Entities.Entity} do
      local entity = Entity()
      assert(entity == Entity() and entity == Entity.Null)
      entity.version = 1
      assert(entity ~= Entity.Null)
      Fails("is read-only", function() Entity.Null.version = 1 end)
    end
  )");
}

TEST_F(ScriptHoldings, HelpersAreCalledOnTheirObjects) {
  // The cross product is 1 * 2 - 0 * 0 = 2. Each draw gets its own core made from 7, so that
  // neither starts where the other left off. The script still holds `button` after it is
  // destroyed, and both ways of asking must then call it null.
  Run(R"(
    local button = host:AddComponent(CS.scenix.UIButton)
    assert(not button:IsNull() and button:GetComponentEx(CS.scenix.Transform) == host.transform)
    assert(host:GetLuaBehv() == nil and CS.scenix.Vector2(1, 0):Cross {0, 2} == 2)
    local Common = CS.Druv.Common
    assert(Common.RandomCore(7):Random01() == Common.Random.Random01(Common.RandomCore(7)))
    CS.scenix.Object.DestroyImmediate(button)
    assert(button:IsNull() and CS.Druv.Script.ScenixEngineObjectExtention.IsNull(button))
  )");
}

TEST_F(ScriptHoldings, EventsAreAssignedAndTablesAreInterfaces) {
  Run(R"(
    local BattleEvent = CS.Druv.Battle.BattleEvent
    BattleEvent.OnRoundBegin = function(round) heard = round end
  )");
  const FieldInfo& field = *Class::Find("Druv.Battle.BattleEvent")->FindField("OnRoundBegin");
  // Stops the test here if the type differs, since the cast below relies on it.
  ASSERT_EQ(field.type, &TypeOf<Event<int32_t>>());
  (*static_cast<Event<int32_t>*>(field.address(nullptr)))(4);
  // The static event is emptied before anything is asserted, so a failure leaves no function of
  // this environment in it. `heard` is a global, which carries the 4 over from the first script.
  // The sink gets 7 + 1 = 8, and once the same table is unregistered, sending finds no listener
  // and returns false.
  Run(R"(
    CS.Druv.Battle.BattleEvent.OnRoundBegin = nil
    assert(heard == 4)

    local Base = CS.zerk.MiniGameBase
    local sink = {OnExcute = function(self, code, context) self.heard = code + context end}
    assert(Base.EventMessager.RegisterEvent(7, sink) and Base.EventMessager.SendEvent(7, 1))
    Base.EventMessager.UnRegisterEvent(7, sink)
    assert(sink.heard == 8 and not Base.EventMessager.SendEvent(7, 2))

    local container = host:AddComponent(Base.LuaContainer)
    container:BindLuaGameObject(sink)
    assert(rawequal(container.luaGameObject, sink))
  )");
}

}  // namespace
}  // namespace scenix
