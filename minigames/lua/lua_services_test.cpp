/*
 * Tests the services for mini-game scripts, mostly by running script text in a small scene: the
 * manager of their environment, the localized texts, the helpers that work with plain numbers, and
 * the debugging view. A fixture prepares the globals or the cleanup that its tests share. A test
 * places objects, runs scripts that compare values with Same, and lets frames pass where work
 * waits for them. The problems logged on the way are compared with those expected, so an error too
 * many fails a test as well.
 */
#include <gmock/gmock.h>

#include "engine/base/file.h"
#include "engine/base/test_folder.h"
#include "engine/device/device.h"
#include "engine/device/preferences.h"
#include "minigames/lua/texts/language_mgr.h"
#include "minigames/test_mini_scene.h"

namespace zerk {
namespace {

using namespace scenix;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

// Points the device's folders into a test folder, where AddScript writes files that the manager's
// loader can find. Scripts here run in the main environment; Ask crosses over to the manager's
// one, so Ask("rounds") runs "return rounds" there and gives the first result.
class LuaVmManagerTest : public MiniScene {
 protected:
  LuaVmManagerTest() {
    Device::SetFolders(folder_ / "data", folder_ / "package");
    // The common script counts its own runs, which shows whether an environment has loaded it. It
    // has to be written before the manager's first lookup, which lists the folder once.
    AddScript("zerk_common_game_ctrl", "rounds = (rounds or 0) + 1");
    Lua(R"(vm, main = Base.LuaVmManager.Instance, CS.Druv.Script.LuaEnvironment.LuaEnv
           function Ask(text) return vm:SafeDoString("return " .. text)[1] end)");
  }
  ~LuaVmManagerTest() override { Preferences::Open({}); }
  void AddScript(const std::string& path, std::string_view text) {
    WriteFileAtomic(folder_ / ("package/CasualGame/" + path + ".txt"), text);
  }

 private:
  const TestFolder folder_;
};

TEST_F(LuaVmManagerTest, ItsOwnEnvironmentFindsScriptsByTheirFileNames) {
  AddScript("y/a.b", "from = 'y'");
  AddScript("x/deep/a.b", "from = (from or '') .. 'x'");
  // Two files are called a.b.txt, and x/deep sorts before y. The first load sets from to "x", the
  // second finds the module loaded and does nothing, and the reload runs the file again, which
  // gives "xx".
  Lua(R"(vm:CreateAsync(nil, function() Note(Ask("rounds"), rounds) end)
         vm:LoadScript("a.b"); vm:LoadScript("a.b"); vm:ReloadScript("a.b")
         Same(Ask("from"), "xx"))");
  // The callback has run although no frame passed, as the routine doesn't wait once the manager is
  // awake. The manager's environment counts one run, and the main one has no rounds at all.
  EXPECT_EQ(TakeNotes(), "1:nil");
  EXPECT_THAT(TakeProblems(), IsEmpty());

  // Written after the folder was listed, so the manager doesn't know this file and fails to load
  // it.
  AddScript("late", "");
  // The second name contains a quote and script code. It's passed on as a module name and not
  // pasted into script text, so the load fails and escaped stays nil. With the late file and the
  // error in SafeDoString that makes three problems.
  Lua(R"(vm:LoadScript("late")
         vm:LoadScript("a.b') escaped = true --")
         Same(Ask("escaped"), nil)
         Same(vm:SafeDoString("error 'no'"), nil))");
  const auto kFailed = StartsWith("Error: luaVm exception : ");
  EXPECT_THAT(TakeProblems(), ElementsAre(kFailed, kFailed, kFailed));
}

TEST_F(LuaVmManagerTest, ItEndsOnlyAnEnvironmentOfItsOwn) {
  // The function returns its argument count first, so 4 and "x" come back as 2, 4, "x". Restart
  // then ends the environment behind own and makes one without the common script: rounds is nil,
  // and a call through own only logs a line. When main is handed in, the manager just borrows it,
  // so the global shared is still there after Dispose.
  Lua(R"(local Call = CS.Druv.Script.LuaVmHelp.Call
         vm:Create()
         local own = vm:GetLuaEnv()
         vm:SafeDoString("ui = {main = {Open = function(...) return select('#', ...), ... end}}")
         Same(Call(own, "ui.main.Open")[1], 0)
         Same(Call(own, "ui.main.Open", 4, "x")[3], "x")
         Fails(function() Call(own, "ui.none") end, "LuaVmHelp GetFunction error= 'ui.none'")

         vm:Restart()
         Same(Ask("rounds"), nil)
         Same(Call(own, "ui.main.Open"), nil)

         vm:Create(main)
         Same(vm:GetLuaEnv(), main)
         vm:SafeDoString("shared = 1")
         Base.LuaVmManager.Dispose()
         Same(shared, 1))");
  EXPECT_THAT(TakeProblems(), ElementsAre("Error: GetFunction failed.Mini Game LuaEnv is null."));
  // Frames pass before the old manager is expected to be gone. Asking for Instance then gives a
  // new one, which has no environment yet.
  Frames();
  Lua("assert(IsNull(vm)); Same(Base.LuaVmManager.Instance:GetLuaEnv(), nil)");
}

TEST_F(LuaVmManagerTest, AScriptMayEndItsOwnEnvironmentAndItsContainerEndsQuietly) {
  Place(R"({"name": "Box", "children": [{"name": "Lid"}]})");
  // LateUpdate ends the environment that it's running in, right after it asks for the box to be
  // destroyed. The container's last callbacks then meet a table whose environment has ended, and
  // no problem may come of it.
  Lua(R"(vm:Create()
         vm:SafeDoString([[
           local Base, box = CS.zerk.MiniGameBase, CS.scenix.SceneObject.Find("Box")
           assert(Base.GameObjectComs.AddCom(box, Base.LuaContainer, "none") == nil)
           assert(Base.GameObjectComs.RegisterCom(box, CS.scenix.Transform, "Lid").name == "Lid")
           local function Nothing() end
           Base.GameObjectComs.AddOrGetLuaContainer(box).luaGameObject = {
             FixedUpdate = Nothing, Update = Nothing, LateUpdate = function()
               CS.scenix.Object.Destroy(box)
               Base.LuaVmManager.Dispose()
             end}]]))");
  Frames(2);
  EXPECT_FALSE(SceneObject::Find("Box"));
  EXPECT_THAT(TakeProblems(), IsEmpty());
}

TEST_F(LuaVmManagerTest, TheSafeAreaAsksTheMiniGamesScripts) {
  AddScript("zerk_screen_safearea", "return {Init = print, Dispose = function() gone = true end}");
  AddScript("screen_util", "return {IsFoldableScreen = function() return folds end}");
  Place(
      R"({"name": "Screen", "components": [{"class": "UIRectangle", "fields": {"sizeDelta": [900, 2000]}}],
    "children": [{"name": "Area", "components": [{"class": "UIRectangle"}, {"class": "ScreenSafeAera"}]}]})");
  Frames();
  // Without an environment the area keeps its size of 100. With one, it takes the full height of
  // 2000 when the script says the screen doesn't fold, and a width of 720 out of 900 when it does.
  // Destroying the area calls the script's Dispose.
  Lua(R"(local area = CS.ScreenSafeAera.Instance
         Same(area.s_rt.sizeDelta.x, 100)
         vm:Create()
         vm:SafeDoString("folds = false")
         area:OnScreenSizeChanged()
         Same(area.s_rt.rect.height, 2000)
         vm:SafeDoString("folds = true")
         area:OnScreenSizeChanged()
         Same(area.s_rt.rect.width, 720)
         CS.scenix.Object.DestroyImmediate(area)
         Same(Ask("gone"), true))");
}

// The language manager and the registered action are shared by the whole process, so they're put
// back after each test, or one test's texts and callbacks would reach the next.
class MiniTextsTest : public MiniScene {
 protected:
  ~MiniTextsTest() override {
    *zerk::Lang::LanguageMgr::Instance() = {};
    zerk::Lang::LangText::regist_action = nullptr;
  }
};

TEST_F(MiniTextsTest, TextsByNumberWaitForTheScriptsTable) {
  Place(R"({"name": "Title", "components": [{"class": "UILabel"}, {"class": "UIText"},
    {"class": "TinyLocalizationText", "fields": {"id": 4}}]})");
  // Goes through the unready states in the order of the four problems below: Get before Init, Init
  // without Tiny_Data_Mid, Init with a table that lacks GetLang, and Get after that. GetLang is
  // added only at the end.
  Lua(R"(Lang = CS.TinyStaticData.TinyLang
         Same(Lang.Get(1), "")
         Lang.Init()
         Tiny_Data_Mid = {Lang = {ParserText = function(text) prefix = text end}}
         Lang.Init()
         Lang.Get(1)
         Tiny_Data_Mid.Lang.GetLang = function(flag, id) return prefix .. tostring(flag) .. id end)");
  const std::string notReady = "Error: try call Init()  correctly first";
  EXPECT_THAT(TakeProblems(),
              ElementsAre(notReady, "Error: can not find tiny_data_mid",
                          "Error: can not find  GetLang() in lang table ", notReady));
  // The label has been through frames before the table's text is parsed, so it must still pick its
  // text up afterwards.
  Frames(2);
  Lua("Lang.ParserLangText('de:')");
  Frames();
  // The result is the parsed prefix, false for the flag and the label's id: "de:false4". Of the
  // two components found as UIText only the second gets it, and the UILabel stays empty.
  Lua(R"(local label, text = unpack(Find("Title"):GetComponents(CS.scenix.UIText))
         Same(label.text, ""); Same(text.text, "de:false4"))");
}

TEST_F(MiniTextsTest, TheLanguageTableLeavesOutItsLastLineAndCells) {
  Lua("languages = CS.zerk.Lang.LanguageMgr.Instance; languages:Init()");
  // Starts with the quote that closes the object's name, so each use writes the beginning up to
  // the bare name in front of it.
  const std::string label = R"(", "components": [{"class": "UIText"},
    {"class": "zerk.Lang.LangText", "fields": {"key": "hi"}}]})";
  Place(R"({"name": "Gone)" + label + R"(, {"name": "Early)" + label);
  // The blank line is passed over, the first hi wins over the second, and the last line, with bye,
  // is dropped. So is the last cell of a line, which leaves German as empty as Chinese, a language
  // the table doesn't have.
  Lua(R"(CS.scenix.Object.DestroyImmediate(Find("Gone"))
         languages:Parsing("id,English,Thai,German\r\n\r\nhi,Hello,Wadee,Hallo\r\nhi,Again,x,y\r\nbye,Bye,x,y", "Thai")
         Same(Find("Early", "UIText").text, "Wadee")
         for area, wanted in pairs{English = "Hello", German = "", Chinese = ""} do
           languages.currentArea = area
           Same(languages:Lang("hi"), wanted); Same(languages:Lang("bye"), "")
         end
         languages:Parsing("", "English"))");
  // The last Parsing had an empty text and named English: it kept the table and switched the
  // language. A new label reads Hello, and the early one has changed from Wadee.
  Place(R"({"name": "Late)" + label);
  Lua("Same(Find('Late', 'UIText').text, 'Hello'); Same(Find('Early', 'UIText').text, 'Hello')");
  EXPECT_THAT(TakeProblems(), IsEmpty());
}

TEST_F(MiniTextsTest, EachMiniGamesLabelsGetItsOwnTexts) {
  const auto label = [](std::string_view name) {
    return R"({"name": ")" + std::string(name) + R"(", "components": [{"class": "UIText"},
      {"class": "zerk.Lang.LangText", "fields": {"key": "hi"}}]})";
  };
  // Read adds a last line, which the parser drops, so the rows given to it all count; their
  // trailing commas do the same for the cells. One callback throws and the other destroys a label
  // while texts are being handed out, and the label First must get its text all the same.
  Lua(R"(languages = CS.zerk.Lang.LanguageMgr.Instance
         function Read(text) languages:Parsing(text:gsub("\n", "\r\n") .. "\r\nend", "Thai") end
         languages:Init()
         languages:RegisterCB(function() error("no list") end)
         languages:RegisterCB(function() CS.scenix.Object.DestroyImmediate(Find("Gone")) end))");
  Place(label("Gone") + "," + label("First"));
  Lua(R"(Read "id,Thai,\nhi,Wadee,\nbye,La kon,"
         Same(Find("First", "UIText").text, "Wadee"))");
  EXPECT_THAT(TakeProblems(), ElementsAre(testing::HasSubstr("no list")));

  // The next one, whose scene is there before its table.
  Place(R"({"name": "Gone"})");
  Lua("languages:Init()");
  Place(label("Second"));
  // After Init the first table replaces the old one, so bye is empty. The second Read comes
  // without an Init and only adds: hi stays Hello, and bye becomes Bye.
  Lua(R"(Read "id,Thai,\nhi,Hello,"
         Same(Find("Second", "UIText").text, "Hello")
         Same(languages:Lang("bye"), "")
         Read "id,Thai,\nhi,Again,\nbye,Bye,"
         Same(languages:Lang("hi"), "Hello"); Same(languages:Lang("bye"), "Bye"))");
}

// A is at the origin, and B at (10, 2, 0) is turned by 90 degrees, so its forward is the x axis.
// At checks the position of A unless it's given another transform.
class LuaApiHelperTest : public MiniScene {
 protected:
  LuaApiHelperTest() {
    Place(R"({"name": "A"}, {"name": "B", "position": [10, 2, 0], "rotation": [0, 90, 0]})");
    Lua(R"(Api, a, b = CS.LuaVmUtil.LuaApiHelper, Find("A").transform, Find("B").transform
           function At(x, y, z, place)
             local gotX, gotY, gotZ = Api.GetTransformPositionXYZ(place or a)
             Same(gotX, x); Same(gotY, y); Same(gotZ, z)
           end)");
  }
};

TEST_F(LuaApiHelperTest, PlacesByPlainNumbers) {
  // The steps build on each other. B's right points to negative z, so an offset of 1 puts A at z =
  // -1. Once A has B's rotation, 3 forward takes x from 10 to 13, while the same move in world
  // space takes z from 0 to 3.
  Lua(R"(Same(Api.AngleAndTarget(a, b), 90)
         Api.TransformLerpTransform(a, b, -1, false); At(0, 0, 0)
         Api.SetTransformByTransform(a, b, 0, 0, 0); At(10, 2, 0)
         Api.SetTransformByTransform(a, b, 1, 0, 0); At(10, 2, -1)
         Api.SetTransformByTransform(a, b, 0, 5, 0); At(10, 5, 0)
         Same(Api.AngleAndTarget(a, b), 0)
         Api.TransletTransformXYZ(a, 0, 0, 3); At(13, 5, 0)
         Api.TransletTransformXYZSpace(a, 0, 0, 3, CS.LuaVmUtil.Space.World); At(13, 5, 3)
         Api.TransformLerpTransform(a, b, 2, true); At(13, 5, 0)
         Fails(function() Api.MulLocalScale(nil, 2) end, "Transform")
         Api.CreateLinearKnockback(a, 2, 1, 0, 0, 2))");
  Frames(5, 0.1);
  Lua("At(13, 5, 3)");
}

TEST_F(LuaApiHelperTest, OverlapsFillNoMoreThanTheCallersArray) {
  // A and B are 5 and about 5.39 away from (5, 0, 0), so both lie within 6, but a table of one
  // slot gets one of them. A's sphere has a radius of 0.5 and B lies in the direction (10, 2, 0),
  // of length sqrt(104), which makes the closest point's y about 0.098. Without a navigation mesh
  // the x that was asked for comes back.
  Lua(R"(for _, place in ipairs{a, b} do place.sceneObject:AddComponent("SphereCollider") end
         local found = {false}
         Same(Api.SetOverlapSphereNonAlloc(5, 0, 0, 6, found, -1), 1)
         Same(#found, 1); Same(found[1].name, "A")
         Same(Api.SetOverlapSphereNonAlloc(5, 0, 0, 6, {false, false, false}, -1), 2)
         Same(select(2, Api.ClosestPointXYZ(found[1], b)), 0.5 * 2 / math.sqrt(104))
         Same(Api.FindNearestNavMeshPoint(7, 8, 9, 5), 7)
         Same(Api.IsActiveNavAgent(nil), false))");
}

TEST_F(LuaApiHelperTest, OnlyTheFakeShadowGoesAndCopiesLoseTheirBlank) {
  AddAsset("Comic/FakeShadow", R"({"class": "Shader"})");
  AddAsset("shadow", R"({"class": "Material", "fields": {"shader": "Comic/FakeShadow"}})");
  AddAsset("skin", R"({"class": "Material"})");
  Place(R"({"name": "Hero", "children": [
    {"name": "Body", "components": [{"class": "SkinnedMeshRenderer", "fields": {"sharedMaterials": ["shadow", "skin"]}}]},
    {"name": "Badge", "components": [{"class": "SpriteRenderer", "fields": {"sharedMaterials": ["shadow"]}}]}]})");
  // The first call reports a change, and the second finds nothing left to remove. Only the skinned
  // mesh loses the shadow material; the sprite keeps its own.
  Lua(R"(assert(Api.RemoveFakeShadowMaterialFromGameObject(Find("Hero")))
         assert(not Api.RemoveFakeShadowMaterialFromGameObject(Find("Hero")))
         Same(Find("Body", "Renderer").sharedMaterials[1], skin)
         Same(Find("Badge", "Renderer").sharedMaterials[1], shadow)
         copying = Api.InstantiateAsync(Find("Hero"), b, false))");
  Frames();
  // The copy is there after a frame, at B's position, and its name has no blank before the
  // bracket.
  Lua("Same(copying.result.name, 'Hero(Clone)'); At(10, 2, 0, copying.result.transform)");
}

TEST_F(LuaApiHelperTest, TheDebugToolOpensOneLevel) {
  // byName finds a row by its name, while all keeps the order, in which the property sceneObject
  // comes ahead of the fields. The map contains itself through a list, and its text stops at the
  // second level with null instead of going on without end. Clear breaks that cycle of references.
  Lua(R"(local function Open(value)
           local byName, all = {}, CS.LuaDebugTool.getUserDataInfo(value)
           for _, info in ipairs(all) do byName[info.name] = info end
           return byName, all
         end
         local list = Open{5.5, a}
         Same(list["[0]"].valueStr, "5.5"); Same(list["[0]"].isValue, false)
         Same(list["[1]"].valueType, "scenix.Transform"); Same(list["[1]"].isValue, true)
         Same(Open(a).parent.valueStr:sub(1, 5), "Null ")
         local members, all = Open(a.sceneObject:AddComponent("ActionInfoList"))
         Same(members.filter.valueStr, "Null"); Same(members.filter.valueType, " ")
         Same(members.groupId.valueStr, "-1")
         Same(all[1].name, "sceneObject")
         local map, item = CS.Wexel.AotObjectContainer.GetObjectMap(), a.sceneObject:AddComponent("ScrollRectItem")
         map.size = 5
         map.inside = {map}
         item.data = map
         Same(Open(item).data.valueStr, '{"size":5,"inside":[{"size":5,"inside":null}]}')
         Same(Open(item.data)["[size]"].valueStr, "5")
         map:Clear()
         assert(not CS.LuaDebugTool.checkIsValue(CS.zerk.GAME_STATE))
         assert(CS.LuaDebugTool.checkIsValue(CS.scenix.Transform)))");
}

}  // namespace
}  // namespace zerk
