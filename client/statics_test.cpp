// What one game does to the client's static fields and properties reaches the next one in the
// process only where that is meant.
#include <algorithm>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/text.h"
#include "engine/lua/static_undo.h"
#include "engine/object/call_frame.h"
#include "engine/object/class.h"
#include "launch/test_launch_game.h"
#include "luahost/lua_environment.h"

namespace Launch {
namespace {

using Druv::Script::LuaEnvironment;
using scenix::Class;
using scenix::FieldInfo;
using scenix::StaticUndo;
using scenix::TypeInfo;
using scenix::Value;

using Names = std::vector<std::string_view>;  // of fields; "Druv.Res.*" for all that begin so
using Values = std::map<std::string, std::string>;

// What the client's own work changes.
const Names kOwnWork = {
    "AssetsUpdator.isRestartGame",
    "Druv.Base.GameConfig.iRes_GameConfig_isEnableLog",  // read when it is asked for
    "Druv.Base.StringEx.*",                              // the clocks and a callback of the host's
    "Druv.Res.SplitServerLogHelper.timeSince*",
    "LogHelpBase.mTimeSince*",
    "scenix.Time.deltaTime",
    "scenix.Time.frameCount",
    "scenix.Time.real*",
    "scenix.Time.time",
    "scenix.Time.unscaled*",
    "zerk.MiniGameBase.LocalTime.*"};

// Where the version that runs is told.
const Names kVersion = {
    "Druv.Base.OldResVersionManager.currentOldResVersion",
    "Druv.Base.OldResVersionManager.hashStreamingAssets",
    "Druv.Base.OldResVersionManager.isUseStreamingAssets",
};

// Scripts that start over by themselves know what they have set, and find it as they left it: the
// switches of these classes, their texts, and the functions that answer for the scripts.
const Names kSettings = {
    // where bundles and versions come from
    "AssetLoadSubPackageCfg.*", "AssetsUpdator.*", "Druv.Base.AssetBundleManager.*",
    "Druv.Base.AssetCacheManager.*", "Druv.Base.OldResVersionManager.*",
    "Druv.Base.PreposeWebRequestBox.*", "Druv.Base.SplitServerResVerMgr.*", "Druv.Res.*",
    "Launch.*", "MiniGame.Preload.*", "ScenixWebRequestUnit.*",
    // the phone, the network and the scripts' host
    "Druv.Base.Config.*", "Druv.Base.GameConfig.*", "Druv.Base.NetData.*",
    "Druv.Base.UtilityTool.*", "Druv.Script.FirebaseLuaBridge.*", "Druv.Script.LuaBehaviour.*",
    "Druv.Script.LuaManager.*", "Druv.Script.MainLoop.*", "Druv.Script.Net.*",
    "Druv.Script.Utility.*", "Utility.Rom.*", "com.notch.*",
    // what is seen, heard and touched
    "ActionInfoList.*", "CasualGame.lib_Pelvar.*", "Common_Util.UIFitText.*",
    "Druv.Base.CachedGameObjectPool.*", "Druv.Battle.BattleFloatTextManager.*",
    "Druv.Battle.BattleHud.*", "Druv.Battle.BattleLayoutLoader.*",
    "Druv.Battle.BattleOutsideSkillManager*", "Druv.Battle.Card*", "Druv.Battle.Role.*",
    "Druv.Common.GameSchemeProxy.*", "Druv.Render.OutlineTextMeshWrapper.*",
    "Druv.Script.InputManager.*", "Druv.Script.MusicController.*", "Druv.Script.SoundEngine.*",
    "Druv.UI.GRaycaster.*", "Druv.UI.LinkImageText*", "EmojiText.Lurnip.*", "MobileInputMgr.*",
    "Scenix.Entities.EntityHybridUtility.*", "StencilParameter.*", "UI.PanelkitExtend.*",
    "scenix.Physics.*", "zerk.Lang.*",
    // for developers
    "Druv.Base.LogDebug.*", "Druv.Base.WebRequestTrack.*", "Druv.Caching.*", "GameReStart.*",
    "LogHelp.*", "LogHelpBase.*", "PrefabLightmapInfo.*", "ResTag.*", "SkillEditHelper.*",
    "scenix.Director.*", "scenix.FixedStep.*"};

// Without these no game comes after this one, or not the one that the tests wait for.
const Names kLeftOut = {
    "Druv.Base.AssetBundleManager.loadFunc*",             // loads the bundles
    "Druv.Base.OldResVersionManager.IS_OLD_RES_VERSION",  // whether there is a version to give up
    "Druv.Base.SplitServerResVerMgr.BaseSeMark",          // names the saved versions
};

bool IsIn(const Names& names, const std::string& name) {
  return std::ranges::any_of(names, [&](std::string_view each) {
    return each.ends_with('*') ? name.starts_with(each.substr(0, each.size() - 1)) : name == each;
  });
}

std::string Describe(const Value& value) {
  std::vector<std::string> parts;
  if (const scenix::ValueList* list = value.AsList()) {
    for (const Value& item : *list) parts.push_back(Describe(item));
  } else if (const scenix::ValueMap* map = value.AsMap()) {
    for (const auto& [key, item] : *map) parts.push_back(key + "=" + Describe(item));
    std::ranges::sort(parts);
  } else {
    if (value.IsAbsent()) return "none";
    return value.GetKind() < Value::Kind::Object ? scenix::ToText(value) : "something";
  }
  return "{" + scenix::Join(parts, ", ") + "}";
}

// The weak table `given` has the functions that the client holds.
constexpr const char* kChange = R"(
  local class, name = ...
  local was, kind = class[name], type(class[name])
  local function Function() return 0 end
  local function Try(value) return pcall(function() class[name] = value end) end
  if kind == "boolean" then
    class[name] = not was
  elseif kind == "number" then
    class[name] = was + 1
  elseif kind == "string" then
    class[name] = was .. "9"
  elseif kind == "table" then  -- an event
    was:Add(Function)
    given[tostring(class) .. "." .. name] = Function
  elseif Try(Function) then
    given[tostring(class) .. "." .. name] = Function
  elseif kind == "cdata" then
    was.x = was.x + 1  -- a vector
    class[name] = was
  elseif kind == "userdata" then
    for _, item in ipairs {"9", 9} do  -- into a list, or into a map
      if pcall(was.Add, was, item) then break end
      if pcall(was.Add, was, "9", item) or pcall(was.Add, was, 9, item) then break end
    end
  else
    local _ = Try("9") or Try(9)
  end)";

class Statics : public LaunchGame {
 protected:
  Statics()
      : LaunchGame({{"bundles/luascript/init.lua", R"(
          restart = require "restart"
          upgrade = require "upgrade"
          onBegin(require "edition")
          function Update() end)"}}) {}
  ~Statics() override { StaticUndo::TakeBack(); }

  // The scripts call it first of all, with their version.
  void Begin(const scenix::Delegate<void(const std::string& edition)>& onBegin) {
    Open();
    Run("given = setmetatable({}, {__mode = 'v'})");
    LuaEnvironment::LuaEnv()->GetGlobals().Set("onBegin", onBegin);
  }

  // Plays the first version, whose scripts fetch the second one. Its `init` calls `work` and fails;
  // `next` is called when that of the first one begins again.
  bool GiveUp(
      const std::function<void()>& work, const std::function<void()>& next = [] {}) {
    Publish(R"("version": 2)", {{"bundles/luascript/edition.lua", "return 'second'"}});
    int begins = 0;
    Begin([&](const std::string& edition) {
      if (++begins == 3) next();
      if (edition == "first") return;
      work();
      throw scenix::Error("a slip");
    });
    if (!RunUntil([&] { return begins == 1; })) return false;
    testing::internal::CaptureStdout();
    Run("upgrade.Check()");
    const bool isBack = RunUntil([&] { return begins == 3; });
    testing::internal::GetCapturedStdout();
    return isBack;
  }

  static void ForEachStatic(
      const std::function<void(const std::string& name, const FieldInfo& field)>& visit) {
    for (const Class* type : Class::All()) {
      for (const FieldInfo& field : type->GetFields()) {
        if (field.isStatic) visit(type->GetFullName() + "." + std::string(field.name), field);
      }
    }
  }

  static std::string Describe(const FieldInfo& field) try {
    if (field.type->form == TypeInfo::Form::Event) {
      scenix::CallFrame copy;  // whoever takes one drops the listeners that have ended
      field.type->Assign(copy.Create(*field.type), field.address(nullptr));
      return "listeners";
    }
    return Launch::Describe(field.Get(nullptr));
  } catch (const scenix::Error&) {
    return "what no value holds";
  }

  static Values Read() {
    Values values;
    ForEachStatic(
        [&](const std::string& name, const FieldInfo& field) { values[name] = Describe(field); });
    LuaEnvironment::LuaEnv()->Tick();
    const Value names = Run(R"(
      collectgarbage()
      local names = {}
      for name in pairs(given) do names[#names + 1] = name end
      return names)")
                            .ToData();
    for (size_t i = 0; !names[i].IsNone(); ++i) values[*names[i].AsText()] += " of the scripts";
    return values;
  }

  static void Change() {
    const scenix::LuaFunction change = LuaEnvironment::LuaEnv()->Load(kChange);
    ForEachStatic([&](const std::string& name, const FieldInfo& field) {
      const bool isObject = field.type->form == TypeInfo::Form::Object ||
                            field.type->form == TypeInfo::Form::Shared;  // which others hold, too
      if (field.isReadOnly || isObject || IsIn(kLeftOut, name)) return;
      try {
        change.Call(*field.owner, std::string(field.name));
      } catch (const scenix::Error& error) {
        ADD_FAILURE() << name << ": " << error.what();
      }
    });
  }

  static void ExpectSame(const Values& first, const Values& next, const Names& meant) {
    for (const auto& [name, value] : next) {
      if (IsIn(kOwnWork, name) || IsIn(meant, name)) continue;
      EXPECT_EQ(value, first.at(name)) << name;
    }
  }

  const StaticUndo undo;  // for the tests that follow in this process
};

TEST_F(Statics, AGameThatStartsOverKeepsOnlyTheSettingsOfItsScripts) {
  std::vector<Values> begins;
  Begin([&](const std::string&) { begins.push_back(Read()); });
  ASSERT_TRUE(RunUntil([&] { return begins.size() == 1; }));
  Change();
  Run("restart()");
  ASSERT_TRUE(RunUntil([&] { return begins.size() == 2; }));
  ExpectSame(begins[0], begins[1], kSettings);
}

TEST_F(Statics, AVersionThatIsGivenUpLeavesNothing) {
  Values before, after;
  ASSERT_TRUE(GiveUp(
      [&] {
        before = Read();
        Change();
      },
      [&] { after = Read(); }));
  ExpectSame(before, after, kVersion);
}

TEST_F(Statics, TheVersionBeforeHearsAndIsHeard) {
  ASSERT_TRUE(GiveUp([&] {
    Run(R"(
      local Script = CS.Druv.Script
      Script.MainLoop.Instance:RegisterApplicationPauseHandler(function() error "it is over" end)
      Script.SoundEngine.SetMute(Script.ChannelGroup.Master, true)
      CS.Druv.Base.Config.SetConfig("mode", "new")
      CS.Druv.Base.GameConfig.SetCfg "{}"  -- it says how the assets are read
      local function Block() CS.Druv.UI.GRaycaster.BlockAll = true end
      CS.scenix.Tween.CallAfter(nil, 0.1, Block)
      local panel = CS.scenix.SceneObject.Create("Panel"):AddComponent(CS.GameLuaBehaviour)
      panel.isStaticType, panel.isLuaHaveLifeCycle = false, true
      panel:BindLuaTable {OnDisable = Block, OnDestroy = Block}
      CS.GameReStart.AddIgnoreBehvName "Cover"
      CS.scenix.SceneObject.Create "Cover":KeepAcrossScenes())");
  }));
  RunFor(0.2);
  EXPECT_EQ(Run(R"(
    local Script = CS.Druv.Script
    local loop, isHeard = Script.MainLoop.Instance
    loop:RegisterApplicationPauseHandler(function() isHeard = true end)
    loop:OnApplicationPause(true)
    return isHeard and not CS.Druv.UI.GRaycaster.BlockAll and
           not CS.scenix.SceneObject.Find "Cover" and
           not Script.SoundEngine.GetMute(Script.ChannelGroup.Master) and
           CS.Druv.Base.Config.GetConfigValue("mode", "old") == "old")"),
            true);
}

}  // namespace
}  // namespace Launch
