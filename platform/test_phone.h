#pragma once

#include <string>
#include <string_view>
#include <vector>

#include <gmock/gmock.h>

#include "assets/bundles/test_game.h"
#include "engine/base/log_recorder.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/device/scripted_java.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/lua/lua_env.h"
#include "engine/object/json.h"
#include "luahost/lua_environment.h"

namespace Druv::Script {

// A phone with the game's package and a script environment, in which `U` is the utility class and
// `note` a callback that writes down its arguments.
class Phone : public testing::Test {
 protected:
  using Lines = std::vector<std::string>;
  using Files = std::vector<Base::TestGame::File>;

  explicit Phone(const Files& files = {}, std::string_view settings = "{}")
      : game(With(files), settings) {
    scenix::Device::SetProfile({});
    scenix::Time::SetManual(true);
    LuaEnvironment::LuaEnv()->Run(R"lua(
      U, heard = CS.Druv.Script.Utility, {}
      function show(...)
        local texts = {}
        for i = 1, select("#", ...) do
          local value = select(i, ...)
          texts[i] = type(value) == "table" and "{" .. show(unpack(value)) .. "}" or tostring(value)
        end
        return table.concat(texts, "|")
      end
      function note(...) heard[#heard + 1] = show(...) end)lua");
    log.Take();
  }
  ~Phone() override {
    scenix::ScriptedJava::Get().Wait();
    game.Stop();
    LuaEnvironment::Reset();
    scenix::Device::SetProfile({});
    scenix::Time::SetManual(false);
  }

  static void Run(std::string_view statements) { LuaEnvironment::LuaEnv()->Run(statements); }
  // The values, parted by "|"; or "error: " and its message.
  static std::string Eval(const std::string& expression) {
    try {
      return LuaEnvironment::LuaEnv()->Load("return show(" + expression + ")").Call<std::string>();
    } catch (const scenix::Error& error) {
      return std::string("error: ") + error.what();
    }
  }

  // Changes answers of the Java side; what was fetched from it before is fetched anew.
  static void Java(std::string_view script,
                   scenix::DeviceProfile profile = scenix::Device::Profile()) {
    profile.java = *scenix::ParseJson(script).AsMap();
    scenix::Device::SetProfile(std::move(profile));
  }
  // Since the last time, without the names of classes and their packages.
  static Lines Calls() {
    Lines calls = scenix::ScriptedJava::Get().TakeCalls();
    for (std::string& call : calls) {
      call.erase(0, call.rfind('.', call.find('(')) + 1);
      call = scenix::Replace(call, "com.kelvo.sdk.callback.", "");
    }
    return calls;
  }

  // Lets Java finish, and runs frames.
  static void Step(int frames = 1, double seconds = 0.02) {
    while (frames-- > 0) {
      scenix::ScriptedJava::Get().Wait();
      scenix::FrameLoop::Step(seconds);
    }
  }
  // What `note` gets until then, and got before.
  static Lines Heard(int frames = 3) {
    Step(frames);
    return LuaEnvironment::LuaEnv()
        ->Load("local all = heard; heard = {}; return all")
        .Call<Lines>();
  }

  Base::TestGame game;
  scenix::LogRecorder log;

 private:
  static Files With(const Files& files) {
    Files all = {{"resources/game_config.json",
                  R"({"CHANNEL_ID": 7, "UTILITY_PASS_PHRASE": "twelve chars"})"},
                 {"resources/distrib_channels.json", R"({"8": "other"})"}};
    all.insert(all.end(), files.begin(), files.end());
    return all;
  }
};

}  // namespace Druv::Script
