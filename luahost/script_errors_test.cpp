/*
 * Lets Lua code fail in frame functions, timers and callbacks and checks that each error is logged
 * once with its trace while frames go on. A snippet plants a failing function, for instance in the
 * table next; the game calls it, OnLine gathers the log under a lock, and LogUntil runs the game
 * until the message shows up. The counter frames, raised by the Lua Update, tells whether the game
 * still runs.
 */
#include <mutex>
#include <string>
#include <string_view>
#include <utility>

#include <gmock/gmock.h>

#include "engine/base/log.h"
#include "luahost/test_script_game.h"

namespace Druv::Script {
namespace {

using scenix::Log;
using testing::AllOf;
using testing::HasSubstr;

// Runs each frame function that was left in `next` once.
constexpr char kErrorsInit[] = R"(
  frames, next = 0, {}
  local function Run(name)
    local run = next[name]
    next[name] = nil
    if run then run() end
  end
  function FixedUpdate() Run "FixedUpdate" end
  function Update() frames = frames + 1 Run "Update" end
  function LateUpdate() Run "LateUpdate" end
  function OnEndOfFrame() Run "OnEndOfFrame" end
  function UpdateOnDemand() Run "UpdateOnDemand" end

  function Fail() error "on purpose" end
  Base, Script, object = CS.Druv.Base, CS.Druv.Script, CS.Druv.Script.BaseObject()
)";

class ScriptErrors : public ScriptGame {
 protected:
  ScriptErrors()
      : ScriptGame({{"bundles/luascript/init.lua", kErrorsInit},
                    {"bundles/luascript/broken.lua", "Fail()"},
                    {"bundles/story.txt", "story"},
                    {"bundles/hero.template.json", R"({"name": "Hero"})"}}) {
    // Listens from before Start, so that errors of the first scripts are gathered too.
    Log::Listeners().Add(scenix::Bind<&ScriptErrors::OnLine>(this));
  }
  // This runs before the members go, so no line reaches a destroyed log_.
  ~ScriptErrors() override { Log::Listeners().Remove(scenix::Bind<&ScriptErrors::OnLine>(this)); }

  void OnLine(const scenix::LogLine& line) {
    std::lock_guard guard(lock_);
    log_ += std::string(line.text) + "\n" + std::string(line.stack) + "\n";
  }
  std::string TakeLog() {
    std::lock_guard guard(lock_);
    return std::exchange(log_, {});
  }
  // What is logged until `text` is.
  std::string LogUntil(std::string_view text) {
    std::string log;
    // TakeLog empties log_, so each look adds its part to the local log, and the whole of it is
    // searched.
    EXPECT_TRUE(Base::TestGame::RunUntil(
        [&] { return (log += TakeLog()).find(text) != std::string::npos; }));
    return log;
  }

 private:
  std::mutex lock_;
  std::string log_;
};

TEST_F(ScriptErrors, AreLoggedWithTheirTraceAndTheGameGoesOn) {
  Start();
  // A timer here removes itself before it fails, and Run clears an entry of next before the call,
  // so one failure each is all that may be logged.
  for (const char* place : {
           "next.FixedUpdate = function() Fail() end",
           "next.Update = function() Fail() end",
           "next.LateUpdate = function() Fail() end",
           "next.OnEndOfFrame = function() Fail() end",
           "next.UpdateOnDemand = function() Fail() end",
           "next.Update = function() require 'broken' end",
           "object:AddTimer(0, function() object:ClearAllUpdateTimers() Fail() end)",
           "object:SetUpdateTimer(function() object:SetUpdateTimer(nil) Fail() end)",
           "object:SetFixedUpdateTimer(function() object:SetFixedUpdateTimer(nil) Fail() end)",
           "object:SetLateUpdateTimer(function() object:SetLateUpdateTimer(nil) Fail() end)",
           "Base.AssetLoader.LoadAssetAsync('story.txt', '', function() Fail() end)",
           "Base.IOSystem_Loader.Instance:LoadAssetAsync('story.txt', '', function() Fail() end, "
           "'t')",
           "Base.GameObjectPool.GetAsync('hero', '', function() Fail() end)",
           "Base.MessageManager.AddListener('news', function() Fail() end)"
           "Base.MessageManager.Broadcast('news')",
           "Script.MainLoop.Instance:RegisterApplicationPauseHandler(function() Fail() end)"
           "CS.scenix.FrameLoop.SetPaused(true)",
       }) {
    SCOPED_TRACE(place);
    // Drops what the place before has left; its message would end the wait at once.
    TakeLog();
    LuaEnvironment::LuaEnv()->Run(place);
    EXPECT_THAT(LogUntil("on purpose"),
                AllOf(HasSubstr("stack traceback:"), HasSubstr("in function 'Fail'")));
    // More than two further updates must come: from 10, the wait ends at 13.
    const int frames = *Global<int>("frames");
    EXPECT_TRUE(Base::TestGame::RunUntil([&] { return *Global<int>("frames") > frames + 2; }));
    EXPECT_EQ(TakeLog().find("on purpose"), std::string::npos) << "it failed more than once";
  }
}

TEST_F(ScriptErrors, AGameThatFailsToStartIsMendedByAnUpdate) {
  // Here broken.lua calls Fail before kErrorsInit has defined it, so the start itself fails.
  game.Update({{"bundles/luascript/init.lua", "require 'broken'"}});
  Open();
  EXPECT_THAT(LogUntil("attempt to call global 'Fail'"), HasSubstr("stack traceback:"));
  // The init script stopped before an Update was defined, so there is none to call.
  EXPECT_FALSE(LuaManager::Instance->UpdateFunc);
  End();
  game.Update({{"bundles/luascript/init.lua", kErrorsInit}});
  Start();
}

}  // namespace
}  // namespace Druv::Script
