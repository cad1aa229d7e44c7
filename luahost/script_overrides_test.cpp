#include "luahost/script_overrides.h"

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include <gmock/gmock.h>

#include "assets/bundles/test_game.h"
#include "engine/base/file.h"
#include "engine/device/preferences.h"
#include "engine/scene/scene_object.h"
#include "engine/web/authorities.h"
#include "engine/web/test_ftp_server.h"
#include "engine/web/test_server.h"
#include "luahost/lua_environment.h"
#include "luahost/lua_manager.h"
#include "luahost/main_loop.h"

namespace Druv::Script {
namespace {

using Base::TestGame;
using scenix::Preferences;
using scenix::TestServer;

constexpr std::string_view kAllowed =
    R"({"RESOURCE_PASS_PHRASE": "test", "ALLOW_DEVELOPER_SCRIPTS": true})";
constexpr char kBundle[] = "AssetBundles/Android/luascript.zip";

// A game of two scripts, which says where the second one came from.
class ScriptOverrides : public testing::Test {
 protected:
  void Make(std::string_view settings, const std::string& ftpFolder = "",
            const std::string& origin = "shipped") {
    game_ = std::make_unique<TestGame>(std::vector<TestGame::File>{
        {"resources/game_config.json", std::string(settings)},
        {"resources/serverMarkConfig.txt",
         "FTP_FOLDER = " + ftpFolder + "\nFTP_ACCOUNT = " + scenix::TestFtpServer::kUser +
             "\nFTP_PASS = " + scenix::TestFtpServer::kPassword + "\n"},
        {"bundles/luascript/bundle.json", "{}"},
        {"bundles/luascript/init.lua", "origin = require 'origin'"},
        {"bundles/luascript/origin.lua", "return '" + origin + "'"}});
  }
  // A script bundle that no server's list knows.
  scenix::Bytes MakeTestersBundle() {
    Make(kAllowed, "", "tester");
    const scenix::Bytes bundle = scenix::ReadFile(game_->Package() / kBundle);
    End();
    return bundle;
  }
  void End() {
    game_ = nullptr;
    LuaEnvironment::Reset();
  }

  std::string Start() {
    scenix::SceneObject::Create("MainLoop")->AddComponent<MainLoop>();
    scenix::SceneObject::Create("LuaManager")->AddComponent<LuaManager>();
    std::optional<std::string> origin;
    EXPECT_TRUE(game_->Start());
    EXPECT_TRUE(TestGame::RunUntil([&] {
      scenix::LuaEnv* const scripts = LuaEnvironment::GetIfMade();
      if (scripts != nullptr) origin = scripts->GetGlobals().Get<std::string>("origin");
      return origin.has_value();
    }));
    return origin.value_or("nothing");
  }

  std::unique_ptr<TestGame> game_;
};

TEST_F(ScriptOverrides, SingleModulesComeFromADeveloperWhenThePackageAllowsIt) {
  scenix::Authorities::Trust(scenix::TestAuthority::Get().GetCertificate());
  const auto answer = [](const TestServer::Request& request) -> TestServer::Answer {
    if (request.target.starts_with("/Brevok/lua_modules.txt?time=")) {
      return {.body = "absent.txt\r\n\r\nui/origin.txt\r\n"};
    }
    if (request.target.starts_with("/Brevok//Lua/ui/origin.txt?time=")) {
      return {.body = "return 'fetched'"};
    }
    return {.status = 404};
  };
  TestServer secure(answer, "127.0.0.1");
  TestServer open(answer);
  const struct {
    std::string_view settings;
    std::string address;
    const char* origin;
  } cases[] = {{R"({"RESOURCE_PASS_PHRASE": "test"})", secure.Url(""), "shipped"},
               {kAllowed, open.Url(""), "shipped"},
               {kAllowed, secure.Url(""), "fetched"}};
  for (const auto& each : cases) {
    Make(each.settings);
    Preferences::SetText("luaoneupdate", each.address);
    EXPECT_EQ(Start(), each.origin) << each.settings << each.address;
    End();
  }
  EXPECT_EQ(open.GetRequests().size(), 0);
  EXPECT_EQ(secure.GetRequests().size(), 3);
}

TEST_F(ScriptOverrides, TheScriptBundleComesFromATesterWhenItIsThere) {
  if (!scenix::TestFtpServer::IsInstalled()) GTEST_SKIP() << "vsftpd is not installed";
  const scenix::TestFtpServer server;
  std::string folder = server.Url("");
  folder.pop_back();
  const scenix::Bytes bundle = MakeTestersBundle();
  for (const bool isThere : {false, true}) {
    if (isThere) {
      scenix::WriteFileAtomic(server.PathOf("ServerMark/ServerMark_luascript.zip"), bundle);
    }
    Make(kAllowed, folder);
    Preferences::SetInt("ServerMarkFix", 1);
    EXPECT_EQ(Start(), isThere ? "tester" : "shipped");
    End();
  }
}

TEST_F(ScriptOverrides, AScriptMayFetchTheTestersBundle) {
  const scenix::Bytes bundle = MakeTestersBundle();
  Make(kAllowed);
  scenix::WriteFileAtomic(game_->Data() / "source", bundle);
  scenix::LuaEnv& scripts = *LuaEnvironment::LuaEnv();
  scripts.GetGlobals().Set("source", (game_->Data() / "source").string());
  scripts.Run(R"(hotfix(CS.Druv.Base.FtpProxy, "Download", function(self, path, name)
                   assert(name == "ServerMark/x_luascript.zip")
                   assert(os.rename(source, path))
                 end))",
              "test");
  Preferences::SetInt("ServerMarkFix", 1);
  Preferences::SetText("ServerMarkSet", "x");
  EXPECT_EQ(Start(), "tester");
  End();
}

TEST_F(ScriptOverrides, ABundleThatATesterPutThereStays) {
  const scenix::Bytes bundle = MakeTestersBundle();
  Make(kAllowed);
  scenix::WriteFileAtomic(game_->Data() / kBundle, bundle);
  Preferences::SetInt("ServerMarkCaching", 1);
  for (int start = 0; start < 2; ++start) {
    EXPECT_EQ(Start(), "tester");
    game_->Stop();
    LuaEnvironment::Reset();
  }
  EXPECT_EQ(scenix::ReadFile(game_->Data() / kBundle), bundle);
  Preferences::SetInt("ServerMarkCaching", 0);
  EXPECT_EQ(Start(), "shipped");
  End();
}

}  // namespace
}  // namespace Druv::Script
