/*
 * Runs the casual game's script components in a small scene and checks them largely from the
 * scripts' side. Objects are placed from JSON, Lua code sets up their tables, and then events are
 * sent or frames are run. Functions that get called leave notes, which TakeNotes returns in order,
 * with a colon between the parts of one note and a space between notes. Checks written in Lua run
 * inside the same scripts, and the log is read for expected or unwanted problems.
 */
#include <gmock/gmock.h>

#include "engine/animation/animator.h"
#include "engine/device/input.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "engine/ui/events/send.h"
#include "minigames/casualgame/scripting/lua_behv_event.h"
#include "minigames/test_mini_scene.h"

namespace CasualGame::lib_Pelvar {
namespace {

using namespace scenix;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class CasualScriptsTest : public zerk::MiniScene {
 protected:
  // An object "Thing" whose forwarders are bound to the table that `table` makes.
  void PlaceBound(const std::string& components, const std::string& table) {
    // The list goes into the JSON as it stands. It needs no LuaBehv, since the forwarders see to
    // one beside them when they load.
    Place(R"({"name": "Thing", "components": [)" + components + "]}");
    // The table must be set before Bind, which takes over whatever luaComp holds at that moment.
    Lua("thing = Find('Thing', 'LuaBehv'); thing.luaComp = " + table + R"(
         for _, forwarder in ipairs(thing.sceneObject:GetComponents(Pelvar.BehvFunc.LuaBehvEvent)) do
           forwarder:Bind(thing)
         end)");
  }
};

TEST_F(CasualScriptsTest, TheFactoryGetsEachObjectOnceTheSceneIsInited) {
  const std::string behv = R"("components": [{"class": "LuaBehv", "fields":
    {"luaName": "a", "luaName2": "b", "isUpdate": true}}]})";
  PlaceGame({}, R"({"name": "Twice", )" + behv + R"(, {"name": "Gone", )" + behv);
  // Twice is inited by hand and Gone is destroyed at once, both before any of the frames below.
  // Init also lets luaName2 take the place of luaName, hence the b.
  Lua(R"(TulmG.TulmGame.Instance.createLuaComponentDel = function(object) Note(object.name) end
         local twice = Find("Twice", "LuaBehv")
         twice:Init()
         CS.scenix.Object.DestroyImmediate(Find("Gone"))
         Same(twice.luaName, "b")
         local driven = twice.luaBehaviour
         assert(driven.isUpdate and driven.isLuaHaveLifeCycle)
         assert(not driven.enabled and not driven.isStaticType))");
  Frames();
  EXPECT_EQ(TakeNotes(), "");
  Frames();
  // One note stands for the Init called by the script and one for the object's own; the destroyed
  // Gone leaves none.
  EXPECT_EQ(TakeNotes(), "Twice Twice");
  EXPECT_THAT(log.Take(), Contains("Log: LuaBehv : Inited : Twice : b "));
  // With the scene inited, a new object reaches the factory as soon as it is placed, with no frame
  // in between.
  Place(R"({"name": "Late", )" + behv);
  EXPECT_EQ(TakeNotes(), "Late");
}

TEST_F(CasualScriptsTest, WhatIsStoredOrCopiedWithItsBehaviourKeepsItsSwitches) {
  Place(R"({"name": "Stored", "components": [{"class": "LuaBehv"},
             {"class": "GameLuaBehaviour", "fields": {"isUpdate": true, "AwakeStartLuaSrcName": "Own"}}]},
           {"name": "Plain", "components": [{"class": "LuaBehv", "fields": {"luaName2": "b"}}]})");
  // Stored brings its own GameLuaBehaviour, whose switches must survive loading, while Plain gets
  // one made for it. A plain copy takes over what was changed at run time, so luaName stays c and
  // the switches stay on. With forceValidate set, the copy is set up from the LuaBehv's fields
  // again: luaName2 makes the name b, and the switches are off.
  Lua(R"(local stored = Find("Stored", "GameLuaBehaviour")
         assert(stored.enabled and stored.isUpdate and stored.isStaticType)
         Same(stored.AwakeStartLuaSrcName, "Own")

         local plain = Find("Plain", "LuaBehv")
         plain.luaName, plain.luaBehaviour.isLateUpdate, plain.luaBehaviour.enabled = "c", true, true
         local function Copy() return CS.scenix.SceneObject.Instantiate(Find("Plain")):GetComponent("LuaBehv") end
         local copy = Copy()
         Same(copy.luaName, "c"); assert(copy.luaBehaviour.isLateUpdate and copy.luaBehaviour.enabled)
         plain.forceValidate = true
         copy = Copy()
         Same(copy.luaName, "b"); assert(not copy.luaBehaviour.isLateUpdate and not copy.luaBehaviour.enabled))");
}

TEST_F(CasualScriptsTest, TablesAreFoundByNameBesideBelowAndAbove) {
  const std::string named = R"({"class": "LuaBehv", "fields": {"luaName": "n"}})";
  Place(R"({"name": "Top", "components": [)" + named + R"(], "children": [
    {"name": "Mid", "components": [)" +
        named + "," + named + R"(], "children": [
      {"name": "Off", "active": false, "components": [)" +
        named + R"(]},
      {"name": "Low", "components": [)" +
        named + "]}]}]}");
  // The tables are numbered in the order of the search: Top is 1, Mid has 2 and 3, Off is 4 and
  // Low is 5. Here mid is the LuaBehv with table 2.
  Lua(R"(local all = Find("Top"):GetComponentsInChildren(Pelvar.LuaBehv, CS.scenix.Include.Inactive)
         for i, behv in ipairs(all) do behv.luaComp = {i} end
         local function Show(tables) for i, each in ipairs(tables) do tables[i] = each[1] end
           Note(unpack(tables)) end
         local mid, Ext = all[2], Pelvar.LuaBehvExt
         Show{mid:GetLuaComp("n"), Ext.GetLuaComp(mid, "n"), Ext.GetLuaComp(Find("Low"))}
         Show(mid:GetLuaCompsInChildren("n")); Show(mid:GetLuaCompsInParent("n"))
         Show(Ext.GetLuaCompsInParent(Find("Mid"), "n"))
         Same(mid:GetLuaCompInParent("other"), nil))");
  // The member skips 2 and gives 3, LuaBehvExt gives 2, and Low without a name gives 5. Below mid
  // come 3 and 5, as Off is inactive; above it come 3 and 1. Asked with the scene object instead
  // of the component, the last search skips nothing and gives 2, 3 and 1.
  EXPECT_EQ(TakeNotes(), "3:2:5 3:5 3:1 2:3:1");
}

TEST_F(CasualScriptsTest, ASingletonsScriptIsAGlobalTable) {
  Place(R"({"name": "Rules", "components": [{"class": "LuaBehvSingleton",
    "fields": {"luaName": "Rules", "CallLuaFunctionStr": "Run"}}]})");
  // The global is made only after the component was placed, so the component has to look it up by
  // luaName at the call and not when it loads.
  Lua(R"(Rules = Noting("rules", "Run", "Stop")
         local rules = Find("Rules", "LuaBehvSingleton")
         rules:CallLuaFunction(""); rules:CallLuaFunction("Stop"))");
  EXPECT_EQ(TakeNotes(), "rules.Run rules.Stop");
}

TEST_F(CasualScriptsTest, PointerForwardersHandOnWhatIsSwitchedOn) {
  // OnPointerDown is in the table but its switch is off, so it must leave no note.
  // OnApplicationPause needs no switch, and is told even when the pause ends.
  PlaceBound(R"({"class": "LuaBehvEvent_PointerClick", "fields": {"hasOnPointerClick": true}},
                {"class": "LuaBehvEvent_Application"})",
             "Noting('t', 'OnPointerDown', 'OnPointerClick', 'OnApplicationPause')");
  const auto event = std::make_shared<PointerEvent>();
  SendEvent(SceneObject::Find("Thing"), &DownHandler::OnPointerDown, event);
  SendEvent(SceneObject::Find("Thing"), &ClickHandler::OnPointerClick, event);
  FrameLoop::SetPaused(false);
  EXPECT_EQ(TakeNotes(), "t.OnPointerClick t.OnApplicationPause");
  Lua("assert(thing.hasLuaBehvEvent and thing.luaBehaviour)");
}

TEST_F(CasualScriptsTest, DragsAndHoversReachTheFunctionsOfTheirNames) {
  // OnEndDrag and OnPointerEnter are in the table without their switches, so of the five events
  // sent only three may arrive, in the order of sending.
  PlaceBound(
      R"({"class": "LuaBehvEvent_PointerDrag", "fields": {"hasOnBeginDrag": true, "hasOnDrag": true}},
                {"class": "LuaBehvEvent_PointerMove", "fields": {"hasOnPointerExit": true}})",
      "Noting('t', 'OnBeginDrag', 'OnDrag', 'OnEndDrag', 'OnPointerEnter', 'OnPointerExit')");
  const auto thing = SceneObject::Find("Thing");
  const auto event = std::make_shared<PointerEvent>();
  SendEvent(thing, &EnterHandler::OnPointerEnter, event);
  SendEvent(thing, &BeginDragHandler::OnBeginDrag, event);
  SendEvent(thing, &DragHandler::OnDrag, event);
  SendEvent(thing, &EndDragHandler::OnEndDrag, event);
  SendEvent(thing, &ExitHandler::OnPointerExit, event);
  EXPECT_EQ(TakeNotes(), "t.OnBeginDrag t.OnDrag t.OnPointerExit");
}

TEST_F(CasualScriptsTest, ATapOnItsColliderReachesTheTable) {
  Place(R"({"name": "Eye", "tag": "MainCamera", "position": [0, 0, -5],
            "components": [{"class": "Camera"}]})");
  // The box is wide enough to fill the view of the camera five units in front of it, so the touch
  // hits it without exact aim.
  PlaceBound(R"({"class": "BoxCollider", "fields": {"size": [99, 99, 1]}},
                {"class": "LuaBehvEvent_Mouse"})",
             "Noting('t', 'OnMouseDown', 'OnMouseUpAsButton')");
  Input::PressTouch(0, {100, 100});
  Input::ReleaseTouch(0);
  // Press and release are both given before these frames, which must still yield the two messages
  // in their order.
  Frames(3);
  EXPECT_EQ(TakeNotes(), "t.OnMouseDown t.OnMouseUpAsButton");
}

TEST_F(CasualScriptsTest, ParticlesTellOfTheTriggersTheyPassAndOfWhatTheyHit) {
  PlaceBound(R"({"class": "BoxCollider"}, {"class": "LuaBehvEvent_Particle"})",
             "{OnParticleCollision = function(_, other) Note('wall', other.name) end}");
  // Hose stands at -3, the trigger Mist at -2 and Thing's box at 0, so the particles pass through
  // the mist before they reach the wall.
  Place(R"({"name": "Mist", "id": "mist", "position": [0, 0, -2],
            "components": [{"class": "SphereCollider", "fields": {"isTrigger": true}}]},
           {"name": "Hose", "position": [0, 0, -3], "components": [{"class": "LuaBehvEvent_Particle"},
             {"class": "ParticleSystem", "fields": {"playOnAwake": true, "duration": 0.25, "startLifetime": 9,
               "rateOverTime": {"constant": 8}, "startSpeed": 4, "collidesWith": -1, "triggers": ["#mist"]}}]})");
  // PlaceBound binds only Thing, so Hose gets its table and its Bind here.
  Lua(R"(local hose = Find("Hose", "LuaBehv")
         hose.luaComp = {OnParticleTrigger = function() Note("mist") end,
                         OnParticleCollision = function(_, other) Note("hose", other.name) end}
         Find("Hose", "LuaBehvEvent_Particle"):Bind(hose))");
  Frames(8, 0.25);
  EXPECT_EQ(TakeNotes(), "mist hose:Thing wall:Hose");
  // Particles live for 9 seconds and only 8 times 0.25, or 2, seconds have run, so age can't
  // explain the zero: they ended at the wall.
  Lua("Same(Find('Hose', 'ParticleSystem').particleCount, 0)");
}

TEST_F(CasualScriptsTest, ACopyOutOfAPoolGetsItsOwnTableAndReferences) {
  AddTemplate("ball", R"({"name": "Ball", "components": [{"class": "LuaBehv"},
    {"class": "TulmReferCollection", "fields": {"data": [{"key": "tail", "gameObject": "#tail"}]}}],
    "children": [{"name": "Tail", "id": "tail"}]})");
  PlaceGame(R"({"class": "TulmPoolMgr"})");
  Frames(2);
  // The factory gives each copy a fresh table and binds its references into that. No copy is
  // handed back between the three calls, and each tail must have its own copy as parent; a
  // reference still pointing into the template would fail.
  Lua(R"(local Game = TulmG.TulmGame
         Game.Instance.createLuaComponentDel = function(object)
           local behv = object:GetComponent(Pelvar.LuaBehv)
           behv.luaComp = {}
           behv.referCol:Bind(behv.luaComp)
         end
         Game.WarmPool("balls", ball)
         for _ = 1, 3 do
           local copy = Game.PoolObject("balls")
           Same(Pelvar.LuaBehvExt.GetLuaComp(copy).tail.transform.parent, copy.transform)
         end)");
  EXPECT_THAT(TakeProblems(), IsEmpty());
}

TEST_F(CasualScriptsTest, ForwardersOfTheSceneUseOneHolderForTheirNumbers) {
  Place(
      R"({"name": "Zone", "components": [{"class": "BoxCollider", "fields": {"isTrigger": true}}]})");
  PlaceBound(
      R"({"class": "Animator"}, {"class": "LuaBehvEvent_Animator"}, {"class": "SphereCollider"},
                {"class": "Body"}, {"class": "Joint", "fields": {"breakForce": 1}},
                {"class": "LuaBehvEvent_Joint"}, {"class": "LuaBehvEvent_OnTriggerStay"})",
      R"({OnAnimatorIK = function(_, layer) Note(layer.obj, layer == first); first = layer end,
                 OnJointBreak = function(_, force) Note(math.floor(force.obj)) end,
                 OnTriggerStay = function(_, other) Note(other.name) end})");
  // At the first call no holder has been kept yet, so the comparison gives false; at the second
  // the script gets the same holder with the new number, which gives 0:false and 1:true.
  Find<Animator>("Thing")->posed(0);
  Find<Animator>("Thing")->posed(1);
  // Destroyed before the frames run, so the forwarder outlives its Animator; no problem may be
  // logged for that.
  DestroyImmediate(Find<Animator>("Thing"));
  Frames(2);
  // The 9 is the joint's force rounded down, above the breakForce of 1. Zone comes from the
  // trigger that the falling sphere starts in.
  EXPECT_EQ(TakeNotes(), "0:false 1:true 9 Zone");
  EXPECT_THAT(TakeProblems(), IsEmpty());
}

// Joins the names of the cameras it is asked to draw for, so a wrong camera or a second call shows
// in the text. OnBound has to be there because the base leaves it pure.
class Sketch : public LuaBehvEvent_ImmediateModeShapeDrawer {
 public:
  void DrawShapes(Ref<Camera> cam) override { drawnFor += cam->GetName(); }
  std::string drawnFor;

 private:
  void OnBound() override {}
};
const auto kSketch = Register<Sketch, LuaBehvEvent_ImmediateModeShapeDrawer>();

TEST_F(CasualScriptsTest, CamerasReachTheirForwardersAndDrawers) {
  PlaceBound(R"({"class": "Camera"}, {"class": "LuaBehvEvent_Render"},
                {"class": "Sketch", "fields": {"useCullingMasks": true}})",
             R"({OnPreRender = function() Note("pre") end,
                 OnRenderImage = function(_, pair) Note(pair.src ~= pair.dest) end})");
  const auto addCamera = [](const char* name) {
    return SceneObject::Create(name)->AddComponent<Camera>();
  };
  // Preview is turned away by its kind. Blind is an ordinary camera, but its mask of 2 has only
  // bit 1 set, which leaves out Thing's layer. Only Thing's own camera remains for the drawer.
  addCamera("Preview")->kind = CameraKind::Preview;
  addCamera("Blind")->cullingMask = 2;
  Frames();
  EXPECT_EQ(TakeNotes(), "pre true");
  EXPECT_EQ(Find<Sketch>("Thing")->drawnFor, "Thing");
}

TEST_F(CasualScriptsTest, StoredValuesReachTheTableAsTheirDeclaredTypes) {
  // The key both is stored as an object and as a text, at has two texts, undeclared is missing
  // from the list below, and state is of an enumeration, so each rule of LuaData has a key that
  // tests it.
  Place(R"json({"name": "Thing", "id": "thing", "components": [{"class": "LuaData", "fields": {
    "SerializedObjValues": [{"key": "me", "value": "#thing"}, {"key": "both", "value": "#thing"},
                            {"key": "undeclared", "value": "#thing"}],
    "SerializedValues": [{"key": "both", "jsonStr": "True"}, {"key": "at", "jsonStr": "old"},
      {"key": "steps", "jsonStr": "{\"obj\": [3, 4]}"}, {"key": "at", "jsonStr": "(1.50, -2.00, 3.25)"},
      {"key": "area", "jsonStr": "{\"obj\": {\"width\": 6}}"}, {"key": "state", "jsonStr": "1"}]}}]})json");
  // The first SyncToLua comes before InitLua and must do nothing. Removing the same keys leaves
  // one at in second place, with the later text. In t, both ends as a text because its last type
  // is StringType. The table other then takes over and gets only at, until SyncToLua hands it the
  // undeclared object. The loop replaces JsonToValue and checks that whatever the replacement
  // returns, even false or nothing, is what the table receives; hotfix without a function brings
  // the original back.
  Lua(R"(local Data, data = Pelvar.LuaData, Find("Thing", "LuaData")
         data:SyncToLua("me")
         data:SerializedValuesRemoveSameKey()
         Same(data.SerializedValues[2].key, "at")
         local t = {_DefineList = {{name = "both", type = Data.BoolType}, {name = "both", type = Data.StringType},
           {name = "me", type = CS.scenix.SceneObject}, {name = "at", type = Data.V3Type},
           {name = "steps", type = Data.wrapTypeDict["List<int>"]}, {name = "area", type = CS.scenix.Rect},
           {name = "state", type = CS.zerk.GAME_STATE}}}
         data:InitLua(t)
         Same(t.me.name, "Thing"); Same(t.both, "True"); Same(t.at.z, 3.25); Same(t.steps[2], 4)
         Same(t.area.width, 6); Same(t.state, nil); Same(t.undeclared, nil)
         local other = {_DefineList = {{name = "at", type = CS.scenix.Vector3}}}
         data:InitLua(other); Same(other.at, t.at)
         data:SyncToLua("undeclared"); Same(other.undeclared, t.me)

         for _, mine in ipairs{7, "text", {}, CS.scenix.Vector3(1, 2, 3), t.me, false} do
           hotfix(Data, "JsonToValue", function() return mine end)
           Same(Data.JsonToValue("", Data.BoolType), mine)
           data:SyncToLua("at"); Same(other.at, mine)
         end
         hotfix(Data, "JsonToValue", function() end)
         data:SyncToLua("at"); Same(other.at, nil)
         hotfix(Data, "JsonToValue")
         data:SyncToLua("at"); Same(other.at, t.at))");
  // Only state is reported: its type has no ValueType, so the key stays nil and the other values
  // still arrive.
  EXPECT_THAT(
      TakeProblems(),
      ElementsAre(
          "Error: msut register zerk.GAME_STATE in wrapTypeDict, because it is value type!"));
}

TEST_F(CasualScriptsTest, EveryTextReadsBackAndADamagedOneFails) {
  // Each text must come back unchanged, which fixes the written form: two decimals for vectors,
  // three for colours, none for the integer types. The long 9007199254740993 is 2 to the power of
  // 53 plus 1, which a double can't hold, so it shows that no digits are lost on the way. Reading
  // is more lenient than writing, as a wrapped true and a 7 with sign and spaces are accepted. The
  // 256 is beyond a Pixel's range, so the whole colour fails and is zeroed.
  Lua(R"lua(local Data = Pelvar.LuaData
    for text, type in pairs{["(0.12, 0.00, -1.00)"] = Data.V3Type, ["(1.00, 2.00)"] = Data.V2Type,
        ["(1.00, 2.00, 3.00, 4.00)"] = Data.V4Type, ["(1, -2, 3)"] = Data.V3IntType, ["(4, 5)"] = Data.V2IntType,
        ["RGBA(1.000, 0.500, 0.000, 1.000)"] = Data.ColorType, ["RGBA(255, 128, 0, 255)"] = Data.Color32Type,
        False = Data.BoolType, ["9007199254740993"] = Data.Int64Type, ["0.1"] = Data.DoubleType,
        ['{"obj":["a","b"]}'] = Data.wrapTypeDict["List<string>"],
        ['{"obj":{"isCompletedTutorialOne":true}}'] = TulmG.PlayerData} do
      Same(Data.ValueToJson(Data.JsonToValue(text, type)), text)
    end
    Same(Data.ValueToJson(CS.scenix.Vector3(0.123, 0, 0)), "(0.12, 0.00, 0.00)")
    Same(Data.JsonToValue('{"obj": true}', Data.BoolType), true)
    Same(Data.JsonToValue(" +7 ", Data.Int32Type), 7)
    local isRead, color = Data.Color32ConvertFromString("RGBA(256, 0, 0, 0)")
    Same(isRead, false); Same(color.r, 0)
    Same(Data.V2ConvertFromString(nil), false)
    Fails(function() Data.JsonToValue("(1.50, -2.00)", Data.V3Type) end, ""))lua");
  // Two numbers are too few for a Vector3. Only this reading is logged; the failed
  // ConvertFromString calls just return false.
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr(" : Vector3 : (1.50, -2.00)")));
}

}  // namespace
}  // namespace CasualGame::lib_Pelvar
