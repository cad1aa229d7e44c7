#include <gmock/gmock.h>

#include "minigames/test_mini_scene.h"

namespace zerk {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class LuaBehavioursTest : public MiniScene {
 protected:
  // "/Hero", with all switches on; scripts have the component as `hero`.
  void PlaceHero(const std::string& type, const std::string& fields, const std::string& more = {}) {
    Place(R"({"name": "Hero", "id": "hero", "components": [{"class": ")" + type + R"(", "fields": {
      "isLuaHaveLifeCycle": true, "isUpdate": true, "isFixedUpdate": true, "isLateUpdate": true, )" +
          fields + "}}" + more + "]}");
    Lua("hero = Find('Hero', '" + type + "')");
  }
  // Passes through the hero in three steps.
  void ThrowGhost() {
    Place(R"({"name": "Ghost", "position": [-1.5, 0, 0], "components": [
      {"class": "SphereCollider", "fields": {"isTrigger": true}},
      {"class": "Body", "fields": {"useGravity": false, "velocity": [50, 0, 0]}}]})");
    Frames(3);
  }
  static void NoteGlobals(const std::string& prefix) {
    Lua("for _, name in ipairs{'Awake', 'OnEnable', 'Start', 'FixedUpdate', 'Update', 'LateUpdate',"
        "    'OnDisable', 'OnDestroy', 'OnTriggerEnter', 'OnTriggerExit'} do"
        "  _G['" +
        prefix +
        "' .. name] = function(component, other)"
        "    Same(component.name, 'Hero'); Note(name .. (other and '/' .. other.name or '')) end "
        "end");
  }

  static constexpr char kSolid[] = R"(, {"class": "BoxCollider"})";
};

TEST_F(LuaBehavioursTest, TheStaticWayHasUpdateAndTriggerEnterOnlyFromABinding) {
  NoteGlobals("Zerk_Perfect_Base_");
  PlaceHero("GameLuaBehaviour", R"("AwakeStartLuaSrcName": "Rules")", kSolid);
  Frames();
  EXPECT_EQ(TakeNotes(), "OnEnable Start FixedUpdate LateUpdate");
  Lua("hero:BindLuaTable(5); Same(hero:GetBindLuaTable(), nil)");
  Frames();
  EXPECT_EQ(TakeNotes(), "OnEnable FixedUpdate Update LateUpdate");

  Lua("hero.isUpdate, hero.isFixedUpdate, hero.isLateUpdate = false, false, false");
  ThrowGhost();
  EXPECT_EQ(TakeNotes(), "OnTriggerExit/Ghost");
  Lua("hero:BindLuaTable{OnTriggerEnter = function(first, other) Note(first == hero, other.name) "
      "end}");
  ThrowGhost();
  EXPECT_EQ(TakeNotes(), "true:Ghost OnTriggerExit/Ghost");

  Lua(R"(hero:CallLuaFunction("Win")
         Rules = Noting("rules", "Win")
         hero:CallLuaFunction("Win")
         CS.scenix.Object.DestroyImmediate(hero))");
  EXPECT_EQ(TakeNotes(), "rules.Win OnDisable OnDestroy");
  EXPECT_THAT(TakeProblems(), IsEmpty());
}

TEST_F(LuaBehavioursTest, ASecondTableGetsUpdateButNotWhatWasFoundInTheFirst) {
  PlaceHero("GameLuaBehaviour", R"("isStaticType": false)");
  Frames();
  Lua("first = Noting('a', 'OnEnable', 'Update', 'LateUpdate', 'OnDisable'); "
      "hero:BindLuaTable(first)");
  Frames();
  Lua("first.FixedUpdate = function(self, component) Note(self == first, component == hero) end");
  Frames();
  EXPECT_EQ(TakeNotes(), "a.OnEnable a.Update a.LateUpdate true:true a.Update a.LateUpdate");
  Lua(R"(local second = Noting("b", "OnEnable", "Update", "LateUpdate", "OnDisable")
         second.part = Noting("part", "Go")
         hero:BindLuaTable(second)
         hero:CallLuaFunction("part.Go"))");
  Frames();
  Lua("hero.enabled = false");
  EXPECT_EQ(TakeNotes(), "part.Go false:true b.Update a.LateUpdate b.OnDisable");
}

TEST_F(LuaBehavioursTest, InjectedValuesAreFoundByNameUpToTheFirstNameThatIsThereTwice) {
  PlaceHero("GameLuaBehaviour", R"(
    "obj": [{"name": "me", "value": "#hero"}], "longObj": [{"name": "n", "value": 9007199254740993}],
    "stringObjAry": [{"name": "words", "value": ["a", "b"]}],
    "TransformObjAry": [{"name": "spots", "value": ["#hero"]}],
    "ButtonObj": [{"name": "ok"}, {"name": "ok"}], "FlowixAnimationObj": [{"name": "fade"}])");
  EXPECT_THAT(TakeProblems(), ElementsAre("Warning: two values are named ok"));
  Lua(R"(local copy = CS.scenix.SceneObject.Instantiate(hero.sceneObject):GetComponent("GameLuaBehaviour")
         Same(copy.objDic.me, copy.sceneObject)
         assert(copy.longObjDic.n.value == 9007199254740993LL)
         Same(copy.stringObjDicAry.words.value[2], "b")
         Same(copy.TransformObjDicAry.spots[1], copy.transform)
         assert(copy.isInit and copy.animatorObjAryDicAry and copy.ButtonObjDic)
         Same(copy.ToggleObjDic, nil)
         assert(CS.InjectionArray and CS.InjectionTexture2DArray))");
}

TEST_F(LuaBehavioursTest, AListAndAMapHoldTheSameSlot) {
  Lua("package.preload.toy = function() return {New = function() return {} end} end");
  for (const std::string type : {"GameLuaBehaviour", "GameLuaBehaviour_3"}) {
    PlaceHero(type, R"("AwakeStartLuaSrcName": "toy", "longObj": [{"name": "n", "value": 1}],
                       "stringObj": [{"name": "word", "value": "a"}])");
    Lua(R"(hero.longObjDic.n.value = 2
           Same(hero.longObj[1].value, 2)
           hero.stringObj[1].value = "b"
           Same(hero.stringObjDic.word.value, "b")
           local copy = CS.scenix.SceneObject.Instantiate(hero.sceneObject):GetComponent(CS.LuaDrivenComponent)
           Same(copy.longObjDic.n.value, 2)
           copy.longObj[1].value = 3
           Same(copy.longObjDic.n.value, 3)
           Same(hero.longObj[1].value, 2)
           CS.scenix.Object.DestroyImmediate(hero.sceneObject))");
  }
}

TEST_F(LuaBehavioursTest, EachKindOfSlotTakesOnlyObjectsOfItsClass) {
  PlaceHero("GameLuaBehaviour", R"("TransformObj": [{"name": "me", "value": "#hero"}])");
  Lua(R"(local slot, spots = CS.InjectionTransform(), CS.InjectionTransformArray()
         slot.name, slot.value, spots.value = "spot", hero.transform, {hero.transform}
         Fails(function() slot.value = hero end, "Transform")
         Fails(function() spots.value = {hero} end, "Transform")
         Fails(function() hero.ButtonObj = {slot} end, "InjectionButton")
         Fails(function() hero.ButtonObj:Add(hero.TransformObj[1]) end, "InjectionButton")
         Fails(function() hero.TransformObj[1].value = hero end, "Transform")
         hero.TransformObj = {hero.TransformObj[1], slot}
         hero.isInit = false; hero:Awake()
         Same(hero.TransformObjDic.me, hero.transform); Same(hero.TransformObjDic.spot, hero.transform))");
  AddText("words", "no picture");
  EXPECT_THROW(PlaceHero("GameLuaBehaviour", R"("spriteObj": [{"name": "a", "value": "words"}])"),
               scenix::Error);
}

TEST_F(LuaBehavioursTest, TheNewKindSendsEverythingToItsOwnGlobals) {
  NoteGlobals("Zerk_Perfect_Base_New_");
  PlaceHero("GameLuaBehaviour_New",
            R"("data": [{"key": "a", "gameObject": "#hero"}, {"key": "a"}])", kSolid);
  Frames();
  EXPECT_EQ(TakeNotes(), "OnEnable Start FixedUpdate Update LateUpdate");
  Lua(R"(Same(hero:Get("a"), hero.sceneObject)
         Same(hero.objDic.a, hero.sceneObject)
         Same(hero:Get("a", CS.scenix.Transform), nil)
         hero.isLuaHaveLifeCycle = false
         hero.enabled = false)");
  ThrowGhost();
  EXPECT_EQ(TakeNotes(), "OnTriggerEnter/Ghost OnTriggerExit/Ghost");
}

TEST_F(LuaBehavioursTest, TheThirdKindMakesItsTableAndReportsWhatFails) {
  Lua(R"(package.preload["it's"] = function() return {New = function()
    return {Awake = function(_, component) Note(component.luaData.x, component.luaData.speed) end,
            Start = function() error("no start") end, LateUpdate = function() error("no frame") end}
  end} end)");
  PlaceHero("GameLuaBehaviour_3", R"("AwakeStartLuaSrcName": "it's",
    "data": [{"key": "x", "gameObject": "#hero"}], "longObj": [{"name": "x", "value": 3}],
    "doubleObj": [{"name": "speed", "value": 1.5}])");
  Frames();
  EXPECT_EQ(TakeNotes(), "3:1.5");
  EXPECT_THAT(TakeProblems(), ElementsAre(AllOf(HasSubstr("StandAlongGameError"),
                                                HasSubstr("no start"), HasSubstr("it's")),
                                          AllOf(HasSubstr("Exception: "), HasSubstr("no frame"))));

  Lua("hero.AwakeStartLuaSrcName = 'missing'; hero:Awake(); Same(hero.luaData.x, nil)");
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("StandAlongGameError")));
  Lua(R"(package.loaded.mute = {New = function() end}
         hero.isLuaHaveLifeCycle = false
         for _, name in ipairs{"mute", ""} do hero.AwakeStartLuaSrcName = name; hero:Awake() end
         assert(hero.curLuaTable))");
  EXPECT_THAT(TakeProblems(), ElementsAre("Warning: objectarr is null",
                                          "Warning: AwakeStartLuaSrcName is string.Empty"));
}

TEST_F(LuaBehavioursTest, LastingContactsComeWhereTheyAreSwitchedOn) {
  Place(
      R"({"name": "Hero", "components": [{"class": "BoxCollider"}, {"class": "PhysicsTriggerStay"}]})");
  Lua("stay = Find('Hero', 'PhysicsTriggerStay'); stay:BindLuaTable(Noting('a', 'OnTriggerStay'))");
  ThrowGhost();
  EXPECT_EQ(TakeNotes(), "");
  Lua("stay.isOnTriggerStay = true");
  ThrowGhost();
  Lua("stay:BindLuaTable(Noting('b', 'OnTriggerStay'))");
  ThrowGhost();
  EXPECT_EQ(TakeNotes(), "a.OnTriggerStay a.OnTriggerStay");
}

TEST_F(LuaBehavioursTest, MeshesFollowEachOtherAloneOrInAGroup) {
  for (const char* name : {"m0", "m1", "m2", "m3"}) AddAsset(name, R"({"class": "Mesh"})");
  for (const std::string name : {"A", "B"}) {
    Place(R"({"name": ")" + name + R"(", "components": [{"class": "MeshFilter"},
      {"class": "ActionInfoList", "fields": {"isPlayInBehv": true, "perFrameTime": 0.1,
         "groupId": 7, "enableGroupAction": true, "playingFrames": ["m0", "m1", "m2", "m3"]}}]})");
  }
  Lua("a, b = Find('A', 'ActionInfoList'), Find('B', 'ActionInfoList'); b.perFrameTime = 0");
  const auto shown = [&](double seconds) {
    Frames(1, seconds);
    Lua("Note(a.filter.sharedMesh.name, b.frameIndex)");
    return TakeNotes();
  };
  EXPECT_EQ(shown(0.25), "m2:0");
  EXPECT_EQ(shown(0.06), "m2:0");  // the rest was dropped
  EXPECT_EQ(shown(0.25), "m0:0");  // not round to 1
  Lua("CS.ActionInfoList.AddGroupId(7); b.perFrameTime = 0.1");
  EXPECT_EQ(shown(0.11), "m1:1");
  Lua("CS.ActionInfoList.ClearGroup(); Note(a:UpdateFrameIndex(0, 1, 0.1))");
  EXPECT_EQ(TakeNotes(), "1:0:2");
}

TEST_F(LuaBehavioursTest, ContactsAreToldByTheOrganAboveTheOtherObject) {
  Place(R"({"name": "Hero", "components": [{"class": "BoxCollider"}, {"class": "ActionInfoList",
    "fields": {"excludeTriggerOrganTypes": ["friend"]}}]})");
  Lua(R"(list = Find("Hero", "ActionInfoList")
         function Handler(event, member, target, organ, collision, collider)
           Note(event, member.name, target.name, organ and organ.name, collision, collider.name)
         end
         list:RegisterMemberEventHandler(Handler))");
  const auto meet = [&](const std::string& organ) {
    Place(R"({"name": "Other", "components": [{"class": "Body", "fields": {"isKinematic": true}})" +
          organ + R"(], "children": [{"name": "Arm", "components": [
          {"class": "SphereCollider", "fields": {"isTrigger": true}}]}]})");
    Frames();
    Lua("CS.scenix.Object.DestroyImmediate(Find('Other'))");
    return TakeNotes();
  };
  const std::string organ = R"(, {"class": "OrganBaseComponent", "fields": {"componentSet": [)";
  EXPECT_EQ(meet(""), "OnTriggerEnter:Hero:Arm:nil:nil:Arm");
  EXPECT_EQ(meet(organ + R"({"componentType": "friend"}]}})"), "");
  Lua("list.isTriggerCollideByHasOrganBase = true");
  EXPECT_EQ(meet(""), "");
  EXPECT_EQ(meet(organ + "]}}"), "OnTriggerEnter:Hero:Arm:Other:nil:Arm");
  Lua("list:UnRegisterMemberEventHandler(Handler)");
  EXPECT_EQ(meet(organ + "]}}"), "");
}

}  // namespace
}  // namespace zerk
