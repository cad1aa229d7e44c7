// The ways that scripts reach the client, over several starts of it.
#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include <gmock/gmock.h>

#include "core/util/lua_pack_util.h"
#include "engine/base/file.h"
#include "engine/base/test_folder.h"
#include "engine/device/preferences.h"
#include "luahost/lua_vfs.h"
#include "luahost/test_script_game.h"

namespace Druv::Script {
namespace {

using scenix::Preferences;
namespace fs = std::filesystem;
using Files = std::vector<Base::TestGame::File>;

// Hands the protocols over, as a game does once it runs.
constexpr char kModesInit[] = R"(
  version = require "version"
  local Druv = CS.Druv
  Druv.Base.AssetLoader.LoadAssetAsync("exec_pb_0.asset", "", function(set)
    Druv.Script.LuaManager.Instance:AddRKLoader(set)
  end)
  function Update() end
)";

// The same game for all modes. Its scripts know their version, and whether they were packed.
Files Version(const std::string& version) {
  return {{"bundles/luascript/init.lua", kModesInit},
          {"bundles/luascript/version.lua", "return 'bundle " + version + "'"},
          {"bundles/luascript_vfs/bundle.json", R"({"scripts": true})"},
          {"bundles/luascript_vfs/init.lua", kModesInit},
          {"bundles/luascript_vfs/version.lua", "return 'pack " + version + "'"},
          {"bundles/exec_pb_0_vfs.asset/bundle.json", R"({"scripts": true})"},
          {"bundles/exec_pb_0_vfs.asset/item_pb_bin.bytes", version},
          {"bundles/exec_pb_0.asset/bundle.json", R"({"class": "Druv.Common.ResKey"})"},
          {"bundles/exec_pb_0.asset/item_pb_bin.bytes", version}};
}

class ScriptModes : public ScriptGame {
 protected:
  ScriptModes() : ScriptGame(Version("1")) {}

  // Starts the game anew and gives the version that runs.
  std::string Run() {
    Restart();
    return Global<std::string>("version").value_or("none");
  }
  static void Choose(std::string_view mode) {
    for (const char* each : {"sw_bytecode_loader", "sw_vfs_loader"}) {
      Preferences::SetInt(each, mode == each ? 1 : 0);
    }
  }
  // Puts new scripts on the server. Gives the version that then runs in that mode.
  std::string Publish(std::string_view mode) {
    const std::string number = std::to_string(++version_);
    game.Update(Version(number));
    return (mode == "sw_vfs_loader" ? "pack " : "bundle ") + number;
  }
  // Until the scripts of this start will serve the next one as byte code.
  static bool WaitUntilCompiled() {
    return Base::TestGame::RunUntil([] {
      return LuaManager::HasByteCodeCache("luascript.zip") &&
             LuaManager::HasByteCodeCache("exec_pb_0.asset");
    });
  }
  // When each pack in the pack folder was written.
  static std::map<std::string, fs::file_time_type> Packs() {
    std::map<std::string, fs::file_time_type> packs;
    for (const auto& file : fs::directory_iterator(LuaVFS::LuaVFS::Root())) {
      packs[file.path()] = file.last_write_time();
    }
    return packs;
  }

 private:
  int version_ = 1;
};

TEST_F(ScriptModes, AnUpdateRunsAtTheNextStart) {
  for (const std::string_view mode :
       {"", "sw_bytecode_loader", "sw_vfs_loader", "sw_bytecode_loader", "sw_vfs_loader", ""}) {
    SCOPED_TRACE(mode);
    Choose(mode);
    End();
    const std::string expected = Publish(mode);
    EXPECT_EQ(Run(), expected);
    EXPECT_FALSE(LuaManager::Instance->IsCoreScriptLoadFromVFS());
    if (mode.empty()) continue;

    const bool isCompiled = mode == "sw_bytecode_loader";
    if (isCompiled) {
      EXPECT_TRUE(WaitUntilCompiled());
    }
    const auto packs = Packs();
    EXPECT_EQ(Run(), expected);
    EXPECT_EQ(LuaManager::Instance->IsCoreScriptLoadFromVFS(), isCompiled);
    EXPECT_EQ(Packs(), packs) << "they serve as they are";
  }
}

// The scripts' environment stays. Its old loader and the old scripts must not come in the way.
TEST_F(ScriptModes, TheGameCanStartAgainInsideTheProcess) {
  for (const std::string_view mode : {"", "sw_bytecode_loader", "sw_vfs_loader"}) {
    SCOPED_TRACE(mode);
    Choose(mode);
    Run();
    if (mode == "sw_bytecode_loader") {
      EXPECT_TRUE(WaitUntilCompiled());
    }
    LuaEnvironment::LuaEnv()->Run("package.loaded.init, package.loaded.version = nil");
    game.Stop();
    const std::string expected = Publish(mode);
    Start();
    EXPECT_EQ(Global<std::string>("version"), expected);
  }
}

TEST_F(ScriptModes, APackThatNoServerGivesIsReplacedByTheBundle) {
  Choose("sw_vfs_loader");
  for (const char* pack : {"/luascript_vfs", "/exec_pb_0_vfs.asset"}) {
    SCOPED_TRACE(pack);
    End();
    const std::string expected = Publish("");
    game.misbehave = [pack](const scenix::TestServer::Request& request) {
      return request.target.ends_with(pack)
                 ? std::optional(scenix::TestServer::Answer{.status = 503})
                 : std::nullopt;
    };
    EXPECT_EQ(Run(), expected);
  }
}

// Byte code with a wrong bit would end the process.
TEST_F(ScriptModes, ADamagedPackIsMadeAnew) {
  for (const std::string_view mode : {"sw_bytecode_loader", "sw_vfs_loader"}) {
    SCOPED_TRACE(mode);
    Choose(mode);
    const std::string expected = Run();
    if (mode == "sw_bytecode_loader") {
      EXPECT_TRUE(WaitUntilCompiled());
    }
    End();
    for (const auto& [path, time] : Packs()) {
      std::string content = *scenix::TryReadText(path);
      content[content.size() - 10] ^= 1;
      scenix::WriteFileAtomic(path, content);
    }
    EXPECT_EQ(Run(), expected);
    EXPECT_FALSE(LuaManager::Instance->IsCoreScriptLoadFromVFS());
  }
}

}  // namespace
}  // namespace Druv::Script
