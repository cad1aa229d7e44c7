/*
 * Starts the client's Lua scripts in small test games and checks where each start takes them from:
 * resources, package files, script bundles, cached byte code, packs or a server. The fixture makes
 * the start scene, starts a game and runs it until a Lua condition holds. Restart stops the game
 * and drops the Lua environment, but what was cached stays, so that the next start can find it.
 * Tests therefore set preferences and damage files between those steps, not while a start is
 * running.
 */
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include <gmock/gmock.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/asset_loader.h"
#include "assets/bundles/test_game.h"
#include "assets/download/test_nginx.h"
#include "core/config/res_key.h"
#include "engine/base/file.h"
#include "engine/base/test_folder.h"
#include "engine/device/device.h"
#include "engine/device/preferences.h"
#include "engine/scene/scene_object.h"
#include "luahost/lua_environment.h"
#include "luahost/lua_manager.h"
#include "luahost/lua_vfs.h"
#include "luahost/main_loop.h"
#include "luahost/script_names.h"

namespace Druv::Script {
namespace {

using Base::TestGame;
using scenix::SceneObject;

// Neither name is local, so chunks that Eval runs can read `state`, and `Update` can be found as a
// global. Each call adds one to `frames`, so the condition `state.frames > 2` first holds after
// the third.
constexpr char kStartInit[] = R"(
  state = require "state"
  function Update() state.frames = state.frames + 1 end
)";

// The client's start scene around a small game.
class ScriptStart : public testing::Test {
 protected:
  void Start() { Start(game, "return state and state.frames > 2"); }
  // Until the scripts say that `condition` holds.
  static void Start(TestGame& game, const char* condition) {
    // The components exist before the game starts. A failed ASSERT below leaves only this
    // function, so the calling test goes on with its next line.
    SceneObject::Create("MainLoop")->AddComponent<MainLoop>();
    SceneObject::Create("LuaEnvironment")->AddComponent<LuaEnvironment>();
    SceneObject::Create("LuaManager")->AddComponent<LuaManager>();
    ASSERT_TRUE(game.Start());
    // The check for an existing environment comes first, as Eval would go straight to LuaEnv().
    ASSERT_TRUE(TestGame::RunUntil(
        [&] { return LuaEnvironment::GetIfMade() != nullptr && Eval(condition); }));
  }
  // Start makes the scene objects anew, so the old game and its environment have to be gone first.
  // Otherwise globals of the former run, such as `state`, could fulfil the condition at once.
  void Restart() {
    game.Stop();
    LuaEnvironment::Reset();
    Start();
  }
  // Ends the fixture's own game. One that a test made as a local has been destroyed by then, and
  // the environment must not reach the next test in either case.
  void TearDown() override {
    game.Stop();
    LuaEnvironment::Reset();
  }
  // A chunk that returns nothing, or something other than a boolean, counts as false. So `return
  // state and state.frames > 2` may be asked before init.lua has set `state`: it gives nil, and
  // the wait goes on.
  static bool Eval(const std::string& chunk) {
    const auto answer = LuaEnvironment::LuaEnv()->Run(chunk);
    return !answer.empty() && answer[0].As<bool>() != nullptr && *answer[0].As<bool>();
  }

  // The `_luaBytes` entries are the scripts for a 32-bit process, told apart by `is32Bit`. `plain`
  // has no such twin on purpose, and `first.lua.txt` is a resource outside of the script bundle.
  TestGame game{{{"resources/game_config.json", R"({"RESOURCE_PASS_PHRASE": "test"})"},
                 {"bundles/luascript/bundle.json", "{}"},
                 {"bundles/luascript/init.lua", kStartInit},
                 {"bundles/luascript/state.lua", "return {frames = 0}"},
                 {"bundles/luascript/init_luaBytes.lua", kStartInit},
                 {"bundles/luascript/state_luaBytes.lua", "return {frames = 0, is32Bit = true}"},
                 {"bundles/luascript/plain.lua", "return 'source'"},
                 {"resources/tools/first.lua.txt", "return 'a resource'"}}};
};

TEST_F(ScriptStart, ModulesCanShipWithTheApplication) {
  scenix::WriteFileAtomic(game.Package() / "tools/second.lua", "return 'a file'");
  Start();
  EXPECT_TRUE(Eval("return require 'tools.first' == 'a resource'"));
  EXPECT_TRUE(Eval("return require 'tools.second' == 'a file'"));
  // A module that is found nowhere makes `require` raise an error, which `pcall` turns into false.
  EXPECT_TRUE(Eval("return not pcall(require, 'tools.third')"));
}

// The first start compiles the scripts, the second runs from what the first kept, and one that
// finds that damaged starts from the script bundle again.
TEST_F(ScriptStart, CompiledScriptsServeLaterStartsUntilTheyAreDamaged) {
  scenix::Preferences::SetInt("sw_bytecode_loader", 1);
  Start();
  // Nothing has been compiled yet, so this start has to use the script bundle.
  EXPECT_FALSE(LuaManager::Instance->IsCoreScriptLoadFromVFS());
  const auto protocols = scenix::Create<Common::ResKey>();
  protocols->SetName("exec_pb_0");
  // The key loses its `_bin` in the Lua table, and the three bytes arrive as a string of length 3.
  protocols->keys = {{"item_pb_bin", {1, 2, 3}}};
  LuaManager::Instance->AddRKLoader(protocols);
  EXPECT_TRUE(Eval("return #__ESSENTIAL_PB.item_pb == 3"));
  const std::string scripts = LuaManager::LuaScriptAssetBundleNameWithSeason() + ".zip";
  // Both caches are filled while the game runs on. The restart must wait for both, as scripts are
  // only taken from the cache when the protocols are there too.
  ASSERT_TRUE(TestGame::RunUntil([&] {
    return LuaManager::HasByteCodeCache(scripts) &&
           LuaManager::HasByteCodeCache(LuaManager::PBAssetBundleNameWithSeason());
  }));

  Restart();
  EXPECT_TRUE(LuaManager::Instance->IsCoreScriptLoadFromVFS());

  const std::string name = LuaManager::GetCacheRawName(scripts);
  // Without its checksum the cached pack no longer counts, though the file itself is still in
  // place.
  scenix::Preferences::Delete(CheckSumKey(name));
  Restart();
  EXPECT_FALSE(LuaManager::Instance->IsCoreScriptLoadFromVFS());
  // The scripts have to be cached again first. Otherwise the last restart would use the bundle
  // merely for want of a cache, and the damaged pack would prove nothing.
  ASSERT_TRUE(TestGame::RunUntil([&] { return LuaManager::HasByteCodeCache(scripts); }));

  // Now the file is replaced while its checksum entry is left as it was, the reverse of the case
  // above.
  scenix::WriteFileAtomic(::LuaVFS::LuaVFS::Root() + name + ".luapack", "cut off");
  Restart();
  EXPECT_FALSE(LuaManager::Instance->IsCoreScriptLoadFromVFS());
}

TEST_F(ScriptStart, ScriptsAreCompiledOnceAndHeldOnce) {
  scenix::Preferences::SetInt("sw_bytecode_loader", 1);
  Start();
  // The bundle manager knows the bundle by this bare name, while the cache functions want `.zip`
  // after it.
  const std::string scripts = LuaManager::LuaScriptAssetBundleNameWithSeason();
  ASSERT_TRUE(TestGame::RunUntil([&] { return LuaManager::HasByteCodeCache(scripts + ".zip"); }));
  // Once compiled, the bundle must not be kept in memory as well. Either no record or one without
  // a valid resource will do.
  const auto record = Base::AssetBundleManager::GetLoadState(scripts);
  EXPECT_FALSE(record && record->IsResValid());

  const std::string pack =
      ::LuaVFS::LuaVFS::Root() + LuaManager::GetCacheRawName(scripts + ".zip") + ".luapack";
  // The time of the last write shows whether a later start wrote the pack again.
  const auto written = std::filesystem::last_write_time(pack);
  Restart();
  // The scripts are cached, but the protocols never were in the first start, so the bundle is used
  // once more.
  EXPECT_FALSE(LuaManager::Instance->IsCoreScriptLoadFromVFS()) << "no protocols came";
  const auto protocols = scenix::Create<Common::ResKey>();
  protocols->SetName("exec_pb_0");
  LuaManager::Instance->AddRKLoader(protocols);
  ASSERT_TRUE(TestGame::RunUntil([] {  // what was asked for before is done by then
    return LuaManager::HasByteCodeCache(LuaManager::PBAssetBundleNameWithSeason());
  }));
  // Though this start read the bundle, it left the existing pack alone.
  EXPECT_EQ(std::filesystem::last_write_time(pack), written);
}

// Nothing of what the scripts ask for ships, nor do the scripts themselves.
TEST_F(ScriptStart, AllCanComeFromARealServerOverTls) {
  const scenix::TestFolder folder;
  // The server comes before the profile, which names an authority file in the folder that the
  // server was given.
  const Base::TestNginx server(folder.Path());
  scenix::DeviceProfile phone;
  phone.trustedAuthorities = {folder / "authority.pem"};
  scenix::Device::SetProfile(phone);
  // `isOpen` is set at the end of a chain: init.lua asks for the door, its template names a
  // LuaBehaviour, and that runs door.txt. So the condition holds only when both bundles have
  // arrived.
  TestGame far({{"resources/game_config.json", R"({"RESOURCE_PASS_PHRASE": "test"})"},
                {"bundles/luascript/bundle.json", "{}"},
                {"bundles/luascript/init.lua", R"(
                   CS.Druv.Base.GameObjectPool.GetAsync("late/door", "", function() end))"},
                {"bundles/late/door.template.json", R"({"name": "Door", "components": [
                   {"class": "Druv.Script.LuaBehaviour", "fields": {"luaScript": "late/door.txt"}}]})"},
                {"bundles/late/door.txt", R"(
                   local Door = {}
                   function Door:New() return self end
                   function Door:Awake() isOpen = true end
                   return Door)"}},
               R"({"onlyOnServer": ["late/", "luascript"]})", server.GetHttpsUrl());
  // The files have to lie in the server's folder before the start asks for them.
  std::filesystem::copy(far.ServerFiles(), folder / "files",
                        std::filesystem::copy_options::recursive);
  Start(far, "return isOpen == true");
  // The profile is shared by the whole process, so later tests need it set back. This line is
  // reached even if the start failed.
  scenix::Device::SetProfile({});
}

// No list has a script bundle to take in their place.
TEST_F(ScriptStart, PacksAreWaitedForUntilTheServerIsBack) {
  TestGame far({{"resources/game_config.json", R"({"RESOURCE_PASS_PHRASE": "test"})"},
                {"bundles/luascript_vfs/bundle.json", R"({"scripts": true})"},
                {"bundles/luascript_vfs/init.lua", "isPacked = true"},
                {"bundles/exec_pb_0_vfs.asset/bundle.json", R"({"scripts": true})"},
                {"bundles/exec_pb_0_vfs.asset/item_pb_bin.bytes", "1"}},
               R"({"onlyOnServer": ["luascript_vfs"]})");
  scenix::Preferences::SetInt("sw_vfs_loader", 1);
  // Only requests for the script pack are counted, as `++tries` stands behind the `&&`. The first
  // four get a 503, the fifth is answered as usual. `mutable` lets the count last from one request
  // to the next.
  far.misbehave = [tries = 0](const scenix::TestServer::Request& request) mutable {
    const bool isAway = request.target.ends_with("/luascript_vfs") && ++tries <= 4;
    return isAway ? std::optional(scenix::TestServer::Answer{.status = 503}) : std::nullopt;
  };
  Start(far, "return isPacked == true");
}

TEST_F(ScriptStart, DownloadedScriptsThatWereDamagedAreFetchedAgain) {
  // The padding follows `--` and so is a Lua comment: it makes the script longer without changing
  // what it does.
  TestGame far({{"resources/game_config.json", R"({"RESOURCE_PASS_PHRASE": "test"})"},
                {"bundles/luascript/bundle.json", "{}"},
                {"bundles/luascript/init.lua", "isGood = true --" + std::string(5000, 'x')}},
               R"({"onlyOnServer": ["luascript"]})");
  Start(far, "return isGood == true");
  far.Stop();
  // `isGood` goes with the environment. If it were left, the second start would seem to succeed
  // without running any script.
  LuaEnvironment::Reset();

  const auto saved = far.Data() / "AssetBundles/Android/luascript.zip";
  std::string content = scenix::TryReadText(saved).value();
  // One bit changes and the length stays the same, so the size alone can't give the damage away.
  content[content.size() / 2] ^= 1;  // it can still be decrypted
  scenix::WriteFileAtomic(saved, content);
  Start(far, "return isGood == true");
}

// Their byte code is another one, so the scripts of the bundle that have none of their own are left
// out, and those that come later are taken as source.
TEST_F(ScriptStart, A32BitProcessTakesScriptsMadeForIt) {
  // This has to run before the start, during which the scripts are chosen. LuaEnv() is called here
  // before there is a scene, and Start then goes on with the patched environment.
  LuaEnvironment::LuaEnv()->Run(
      "hotfix(CS.Druv.Script.LuaManager, 'IsSystem32', function() return true end)");
  scenix::Preferences::SetInt("sw_lua_to_binary", 1);
  Start();
  // `state` came from its `_luaBytes` twin, while `plain`, which has none, can't be found.
  EXPECT_TRUE(Eval("return state.is32Bit and not pcall(require, 'plain')"));

  const auto script = [](std::string_view text) { return scenix::Bytes(text.begin(), text.end()); };
  const auto later = scenix::Create<Common::ResKey>();
  later->SetName("exec_later");
  // `both` comes in two forms, of which the one for 32 bits must win. `alone` has only source,
  // which is accepted here, unlike in the script bundle.
  later->keys = {{"both", script("return 'source'")},
                 {"both_luaBytes", script("return '32-bit'")},
                 {"alone", script("return 'source'")}};
  LuaManager::Instance->AddRKLoader(later);
  EXPECT_TRUE(Eval("return require 'both' == '32-bit' and require 'alone' == 'source'"));
  // Clearing `package.loaded` makes `require` ask the loaders again instead of returning the
  // module it remembers.
  EXPECT_TRUE(Eval("package.loaded.both = nil; return not pcall(require, 'both')"))
      << "each is handed out once";
}

}  // namespace
}  // namespace Druv::Script
