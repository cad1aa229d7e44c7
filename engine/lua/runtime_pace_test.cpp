/*
 * Checks how the runtime paces its two background costs, compiling and collecting, when scripts
 * run in frames that each end with Tick. The tests about compiling ask the runtime's own list of
 * traces whether code was compiled, and the last one compares memory in use. Each test has a fresh
 * environment, because traces, counts and compiler options stay with it.
 */
#include <gtest/gtest.h>

#include "engine/lua/test_scripts.h"

namespace scenix {
namespace {

// Over the test each small function runs 500 times, but just once between two Ticks, and that must
// not add up. Count then does 20,000 rounds within one call, which must be enough.
TEST(RuntimePace, OnlyWhatRunsOftenInAFrameIsCompiled) {
  LuaEnv env;
  env.Run(R"(
    functions = {}
    for i = 1, 500 do functions[i] = assert(loadstring("local sum = 0 return function() sum = sum + 1 end"))() end
    function Play() for i = 1, #functions do functions[i]() end end
    function Count() local sum = 0 for i = 1, 20000 do sum = sum + i end end
    function HasTraces() return require "jit.util".traceinfo(2) ~= nil end  -- 1 is always there
  )");
  env.Tick();  // what that ran is counted by itself
  for (int frame = 0; frame < 500; ++frame) {
    env.Run("Play()");
    env.Tick();
  }
  ExpectScript(env, "assert(not HasTraces())");
  ExpectScript(env, "Count() assert(HasTraces())");
}

// Make loads its text anew at each call, so each loop is separate code that must earn its own
// trace. IsCompiled sees this by a higher number of traces after the run than before.
TEST(RuntimePace, CodeThatFillsTheCompilersRoomMustRunMoreOften) {
  LuaEnv env;
  env.Run(R"(
    local traceinfo = require "jit.util".traceinfo
    function Make() return assert(loadstring "for i = 1, 2000 do end") end
    function CountTraces()
      local count = 0
      for i = 1, 100 do count = count + (traceinfo(i) and 1 or 0) end
      return count
    end
    jit.off(CountTraces)
    function IsCompiled(run)
      local before = CountTraces()
      run()
      return CountTraces() > before
    end
    jit.opt.start "maxtrace=100"
  )");
  env.Tick();
  ExpectScript(env, "assert(IsCompiled(Make()))");
  // With 150 loops for at most 100 traces the room is used up. The table keeps the functions
  // alive, so that the collector can't free their traces and make room again.
  env.Run("kept = {} for i = 1, 150 do kept[i] = Make() kept[i]() end");
  env.Tick();
  ExpectScript(env, "assert(not IsCompiled(Make()))");
}

// Where a stack ends, the compiler can't call anything.
TEST(RuntimePace, CodeIsCompiledUpToTheEndOfAStack) {
  // Descend calls itself until the next call no longer fits, and runs a fresh hot loop there. The
  // extra locals, 0 to 30 of them, change the size of its frames, and with it how many slots are
  // left at the end.
  LuaEnv env;
  ExpectScript(env, R"(
    for room = 0, 30 do
      local Count = loadstring "for i = 1, 5000 do end return true"
      local Descend = loadstring(([[
        local Count = ...
        local function Descend()
          local a%s
          if not pcall(Descend) then return pcall(Count) end
          return true
        end
        return Descend]]):format((", a"):rep(room)))(Count)
      assert(Descend())
    end
  )");
}

TEST(RuntimePace, CollectsInEachFrameUnlessAScriptHasStoppedIt) {
  LuaEnv env;
  env.Run(R"(
    data = {}
    for i = 1, 20000 do data[i] = {i} end
    collectgarbage()
    function Waste() for i = 1, 5000 do kept = {i} end end
  )");
  // Taken after a full collection, so it is the live data with next to no garbage.
  const int inUse = env.GetMemoryKilobytes();
  const auto play = [&] {
    for (int frame = 0; frame < 200; ++frame) {
      env.Run("Waste()");
      env.Tick();
    }
    return env.GetMemoryKilobytes();
  };
  // 200 frames make 1,000,000 small tables against 20,000 that stay, about 50 times the data.
  // Staying below 4 times needs collection along the way, while after the stop more than 20 times
  // must pile up in spite of Tick.
  EXPECT_LT(play(), 4 * inUse);
  env.Run("collectgarbage 'stop'");
  EXPECT_GT(play(), 20 * inUse);
}

}  // namespace
}  // namespace scenix
