#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/lua/test_any_call.h"

namespace scenix {
namespace {

// Whatever scripts do with the engine is an error of theirs, not the end of the client.
TEST(LuaBinding, StandsAnyCallWithAnyArguments) {
  std::vector<const Class*> classes;
  for (const Class* type : Class::All()) {
    const std::string& name = type->GetFullName();
    // The tests' own classes are not of the engine. What reaches the network or writes files is
    // left to the client's test, which confines it.
    if (name.starts_with("scenix.") && name != "scenix.WebRequest" &&
        name != "scenix.BundleDownload" && name != "scenix.Preferences") {
      classes.push_back(type);
    }
  }
  const LogRecorder log;
  LuaEnv env;
  AnyCaller caller(env, classes);
  int good = 0;
  for (const Class* type : classes) {
    caller.Begin(*type, 5);
    for (int frame = 0; frame < 4; ++frame) {
      good += caller.Use(15);
      FrameLoop::Step(0.02);
      env.Tick();
    }
    FrameLoop::Reset();
  }
  EXPECT_GT(good, 1000);
}

}  // namespace
}  // namespace scenix
