/*
 * Checks that endless recursion through C functions ends in a Lua error and not in a crash, and
 * that coroutines otherwise behave as in plain Lua. One script holds all the ways to recurse and
 * is run on the test's own thread and on one with a small stack. The last two tests are about the
 * replaced coroutine functions: their results and messages, and their count of nested resumes.
 */
#include <gtest/gtest.h>
#include <pthread.h>

#include "engine/lua/test_scripts.h"
#include "engine/object/register.h"

namespace Mirror {

// Gives scripts two ways into C++ that lead back into a script: a callback, and an argument whose
// fields are read through a metamethod.
class Hall {
 public:
  static void Call(const scenix::Delegate<void()>& function) { function(); }
  static double Measure(scenix::Vector3 way) { return way.x; }
};
// Both methods are open to any thread because the recursions also run on a thread that isn't the
// main one.
const auto kHall =
    scenix::Register<Hall>().Method<&Hall::Call>().Method<&Hall::Measure>().AnyThread(
        {"Call", "Measure"});

namespace {

using scenix::ExpectScript;
using scenix::LuaEnv;

// Each of these calls itself through functions of C, without an end.
constexpr const char kRecursions[] = R"(
  local Hall = CS.Mirror.Hall
  local all = {}
  function all.Gsub(text) return (string.gsub("a", "a", all.Gsub)) end
  function all.Sort() table.sort({1, 2, 3}, function() all.Sort() end) end
  function all.Load() error(select(2, load(all.Load)), 0) end
  function all.Wrap() coroutine.wrap(all.Wrap)() end
  function all.Resume() assert(coroutine.resume(coroutine.create(all.Resume))) end
  function all.Format()
    return ("%s"):format(setmetatable({}, {__tostring = all.Format}))
  end
  function all.Callback() Hall.Call(all.Callback) end
  function all.Metamethod() Hall.Measure(setmetatable({}, {__index = all.Metamethod})) end
  function all.ResumeInARow()
    local nexts = {}
    for i = 1, 10000 do
      nexts[i] = coroutine.create(function()
        coroutine.yield()
        assert(coroutine.resume(nexts[i + 1]))
      end)
      coroutine.resume(nexts[i])
    end
    assert(coroutine.resume(nexts[1]))
  end

  for name, Recurse in pairs(all) do
    for i = 1, times do
      local isGood, got = pcall(Recurse)
      assert(not isGood and tostring(got):find "overflow", name .. ": " .. tostring(got))
    end
  end
  local function Describe(text) return ("%s in %d lines"):format(text, #debug.traceback()) end
  local isGood, got = xpcall(all.Gsub, Describe)
  assert(not isGood and got:find "overflow.* in %d+ lines", got)
  -- In compiled code too.
  for i = 1, 200 do assert(not pcall(all.Gsub)) end
)";

// A thread whose stack is a fraction of the main one's.
void RunOnSmallStack(void* (*work)(void*), LuaEnv& env) {
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  // 2 << 20 bytes are 2 MiB. The guard has to go by the limits of the thread that it runs on.
  pthread_attr_setstacksize(&attributes, 2 << 20);
  pthread_t thread;
  ASSERT_EQ(pthread_create(&thread, &attributes, work, &env), 0);
  pthread_attr_destroy(&attributes);
  // The environment is used by the other thread until this returns, so the caller has it to itself
  // again afterwards.
  pthread_join(thread, nullptr);
}

TEST(StackGuard, EndlessRecursionThroughFunctionsOfCIsAnErrorOnEveryThread) {
  LuaEnv env;
  // The script reads this global as the number of rounds for each recursion. More than one round
  // shows that an overflow leaves nothing behind that spoils the next.
  env.Run("times = 1");
  ExpectScript(env, kRecursions);
  env.Run("times = 3");
  RunOnSmallStack(
      [](void* environment) -> void* {
        ExpectScript(*static_cast<LuaEnv*>(environment), kRecursions);
        return nullptr;
      },
      env);
  // After all the overflows an ordinary callback from C must still work.
  ExpectScript(env, "assert(('a'):gsub('a', function() return 'b' end) == 'b')");
}

TEST(StackGuard, CoroutinesAreWhatTheyWere) {
  LuaEnv env;
  ExpectScript(env, R"(
    local step = coroutine.wrap(function(...)
      assert(select("#", ...) == 3)
      assert(select("#", coroutine.yield(1, nil, nil)) == 0)
      error "broken"
    end)
    assert(select("#", step(nil, 2, nil)) == 3)
    local isGood, got = pcall(function() step() end)
    assert(got == "test:8: test:5: broken", got)
    Fails("cannot resume dead coroutine", step)
    local routine = coroutine.create(function() error {7} end)
    local isGood, got = coroutine.resume(routine)
    assert(not isGood and got[1] == 7 and coroutine.status(routine) == "dead")
    Fails("bad argument #1", coroutine.wrap)
    Fails("bad argument #1", coroutine.resume, 7)
  )");
}

// A debugger's hook may raise an error at any place.
TEST(StackGuard, CoroutinesRunOnAfterHooksHaveStoppedThem) {
  LuaEnv env;
  // Compiled code doesn't call hooks, so the compiler is turned off. The hook runs at each
  // instruction and raises after 1 to 30 of them, so that the stops fall on different places
  // within resume. If each left the depth one too high, more than 2,000 stops would far exceed the
  // limit of 1,000, and Nest(500) would fail; Endless shows that the limit still holds.
  ExpectScript(env, R"(
    jit.off(true, true)
    local stopped = 0
    for i = 1, 3000 do
      local left = 1 + i % 30
      local function Stop()
        left = left - 1
        if left == 0 then debug.sethook() stopped = stopped + 1 error "stopped" end
      end
      pcall(function()
        local routine = coroutine.create(function() end)
        debug.sethook(Stop, "", 1)
        coroutine.resume(routine)
        debug.sethook()
      end)
    end
    debug.sethook()
    assert(stopped > 2000, stopped)
    local function Nest(depth)
      return depth == 0 and "done" or coroutine.wrap(Nest)(depth - 1)
    end
    assert(Nest(500) == "done")
    local function Endless() return coroutine.wrap(Endless)() end
    Fails("overflow", Endless)
    assert(Nest(500) == "done")
  )");
}

}  // namespace
}  // namespace Mirror
