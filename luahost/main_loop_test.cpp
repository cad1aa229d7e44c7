/*
 * Plays a small script game on a hand-driven clock and checks MainLoop by what the scripts note.
 * The functions add their letters to one string, which shows who was called and in which order;
 * the tests step the frames themselves and read the scripts' globals afterwards.
 */
#include "luahost/main_loop.h"

#include <string>

#include <gmock/gmock.h>

#include "engine/device/input.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "luahost/test_script_game.h"

namespace Druv::Script {
namespace {

using scenix::FrameLoop;
using scenix::Input;
using scenix::Time;
using testing::MatchesRegex;

// Capital letters are the game's functions, the others those of a script object.
constexpr char kInit[] = R"(
  calls, delta, ended, presses = "", 0, 0, ""
  local function Note(letter) calls = calls .. letter end
  function FixedUpdate() Note "F" end
  function Update(seconds) Note "U" delta = seconds end
  function LateUpdate() Note "L" end
  function UpdateOnDemand(time) Note "D" ended = time end
  function OnEndOfFrame() Note "E" end
  function ClickBackBtn(isSecond) presses = presses .. (isSecond and "2" or "1") end

  object = CS.Druv.Script.BaseObject()
  object:SetFixedUpdateTimer(function() Note "f" end)
  object:SetUpdateTimer(function(seconds) assert(seconds == delta) Note "u" end)
  object:SetLateUpdateTimer(function() Note "l" end)
)";

class MainLoopTest : public ScriptGame {
 protected:
  MainLoopTest() : ScriptGame({{"bundles/luascript/init.lua", kInit}}) {
    Start();
    Time::SetManual(true);
    FrameLoop::Step(0);
  }
  ~MainLoopTest() override {
    // Scale and clock are shared by the whole process, so they are put back for the tests that
    // follow.
    Time::SetScale(1);
    Time::SetManual(false);
  }

  // Gives what was called.
  static std::string Step(double seconds) {
    LuaEnvironment::LuaEnv()->Run("calls = ''");
    FrameLoop::Step(seconds);
    return *Global<std::string>("calls");
  }
};

TEST_F(MainLoopTest, FramesCallScriptsInTheirOrderWithTheRealTimeScaled) {
  Time::SetScale(2);
  const auto before = static_cast<float>(Time::SinceStartup());
  // A quarter of a second may hold several physics steps, hence the repeated "Ff".
  EXPECT_THAT(Step(0.25), MatchesRegex("(Ff)+UuLlDE"));
  EXPECT_FLOAT_EQ(*Global<float>("delta"), 0.5f);
  EXPECT_FLOAT_EQ(*Global<float>("ended"), before) << "when the late update before this one ended";
  // At scale 0 no physics step comes, but frames go on with a delta of 0.
  Time::SetScale(0);
  EXPECT_EQ(Step(0.25), "UuLlDE");
  EXPECT_EQ(*Global<float>("delta"), 0);
}

TEST_F(MainLoopTest, TheBackKeyIsASecondPressForHalfASecond) {
  // MainLoop sees the presses 0.25 s and then 0.625 s apart, each time the pause plus the step of
  // 0.125. The second falls within half a second, the third doesn't, which gives "121".
  for (const double pause : {0.125, 0.125, 0.5}) {
    Step(pause);
    Input::PressKey(Input::kBackKey);
    Step(0.125);
    Input::ReleaseKey(Input::kBackKey);
  }
  EXPECT_EQ(*Global<std::string>("presses"), "121");
}

}  // namespace
}  // namespace Druv::Script
