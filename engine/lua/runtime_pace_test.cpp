#include <gtest/gtest.h>

#include "engine/lua/test_scripts.h"

namespace scenix {
namespace {

TEST(RuntimePace, OnlyWhatRunsOftenInAFrameIsCompiled) {
  LuaEnv env;
  env.Run(R"(
    functions = {}
    for i = 1, 500 do functions[i] = assert(loadstring("local sum = 0 return function() sum = sum + 1 end"))() end
    function Play() for i = 1, #functions do functions[i]() end end
    function Count() local sum = 0 for i = 1, 20000 do sum = sum + i end end
    function HasTraces() return require "jit.util".traceinfo(1) ~= nil end
  )");
  env.Tick();  // what that ran is counted by itself
  for (int frame = 0; frame < 500; ++frame) {
    env.Run("Play()");
    env.Tick();
  }
  ExpectScript(env, "assert(not HasTraces())");
  ExpectScript(env, "Count() assert(HasTraces())");
}

TEST(RuntimePace, CollectsInEachFrameUnlessAScriptHasStoppedIt) {
  LuaEnv env;
  env.Run(R"(
    data = {}
    for i = 1, 20000 do data[i] = {i} end
    collectgarbage()
    function Waste() for i = 1, 5000 do kept = {i} end end
  )");
  const int inUse = env.GetMemoryKilobytes();
  const auto play = [&] {
    for (int frame = 0; frame < 200; ++frame) {
      env.Run("Waste()");
      env.Tick();
    }
    return env.GetMemoryKilobytes();
  };
  EXPECT_LT(play(), 4 * inUse);
  env.Run("collectgarbage 'stop'");
  EXPECT_GT(play(), 20 * inUse);
}

}  // namespace
}  // namespace scenix
