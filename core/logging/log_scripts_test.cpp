#include <filesystem>

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <unistd.h>

#include "core/config/config.h"
#include "core/logging/log_debug.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/device/device.h"
#include "engine/frame/frame_loop.h"
#include "engine/lua/lua_env.h"

namespace Druv::Base {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::MatchesRegex;

// What scripts write against: names, statics and instances, defaults, nil.
TEST(LogScripts, CallTheLogAndTheSettings) {
  const fs::path root = fs::path(testing::TempDir()) / fmt::format("log_scripts_{}", getpid());
  scenix::Device::SetFolders(root, root / "package");
  scenix::WriteFileAtomic(root / "a.log", "some text");
  scenix::LogRecorder log;
  {
    scenix::LuaEnv lua;
    log.Take();  // it says how it is set up
    lua.GetGlobals().Set("path", (root / "a.log").string());
    lua.Run(R"(
      local Base = CS.Druv.Base
      Base.LogDebug.LogWarning("no tag")
      Base.StringEx.PrintError(nil, {"a", 1})
      assert(Base.StringEx.Format("{0}|{1:F1}", {"a", 2.5}) == "a|2.5")
      assert(Base.StringEx.Format(nil, {}) == nil)
      CS.LogHelpBase.bPrintT = false
      CS.LogHelpBase.LogMessage("quiet")
      CS.LogHelpBase.bPrintT = true

      Base.Config.SetConfig("flag", "TRUE")
      assert(Base.Config.IsTrue("flag", false))
      assert(Base.Config.GetConfigValue("", 1) == nil)
      assert(Base.GameConfig.TryGetString("absent", nil) == nil)
      assert(not Base.GameConfig.IsIOS())
      Base.GameConfig.SetCfg({tax = 2.5})
      assert(Base.GameConfig.TryGetInt("tax", 0) == 2 and Base.GameConfig.GetCfg.tax == 2.5)
      Base.GameConfig.SetCfg('{"tax": 7}')
      assert(Base.GameConfig.GetCfgToString() == '{"tax":7}')
      Base.GameConfig.SetCfg(nil)
      assert(Base.GameConfig.kRes_GameConfig_isEnableLog == "kRes_GameConfig_isEnableLog")
      assert(Base.GameConfig.GetCfg == nil)

      local log = Base.LogDebug.Instance
      log.EnableLogFile = true
      log.MAX_CACHED_COUNT = 10
      answers = {}
      local function keep(info) answers[#answers + 1] = info end
      log:ReadFile(path, keep, false)
      assert(log:ReadAllText2(path, Base.FileAccess.Read, Base.FileShare.ReadWrite) == "some text")
      assert(Base.LogDebug.LogOpreator:GetRootPath() == log:GetLogFileRootPath())
      assert(log.isEditor == false and log.isPaused == false)
    )",
            "log");
    while (lua.Run("return #answers")[0].ToInt() == 0) scenix::FrameLoop::Step(0.001);
    lua.Run(R"(assert(answers[1].errCode == 0 and answers[1].content == "some text"))", "answer");
  }
  EXPECT_THAT(log.Take(),
              ElementsAre("Warning: LogDebug no tag", MatchesRegex("Error: [0-9.E-]+:a\t1")));
  Config::userData->Clear();
  LogDebug::Instance()->Destroy();
  scenix::FrameLoop::Reset();
  fs::remove_all(root);
}

}  // namespace
}  // namespace Druv::Base
