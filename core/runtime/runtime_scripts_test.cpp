/*
 * Runs Lua scripts against the C++ types they can reach: the thread pool, the message bus, the
 * registry of static cleanup, random numbers and small helpers. Each test gets a new environment
 * with a counter as its global jobs, which is used to wait for work on pool threads. Scripts check
 * most things with their own asserts, and the C++ side then compares the log.
 */
#include <atomic>
#include <memory>
#include <string>
#include <thread>

#include <gmock/gmock.h>

#include "core/config/utility_tool.h"
#include "core/runtime/dont_destroy_on_load.h"
#include "core/runtime/message_manager.h"
#include "core/runtime/smart_thread_pool.h"
#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/lua/lua_env.h"
#include "engine/lua/script_lock.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv {

// What a script's job tells the test by.
struct JobCounter {
  void Add() {
    ++count;
    count.notify_all();
  }
  // The script lock is paused while waiting, since a job needs it to get as far as its Add. An Add
  // between the load and the wait isn't missed, because count.wait returns at once when the value
  // already differs from seen.
  void Await(int wanted) {
    const scenix::ScriptLock::Pause pause;
    for (int seen = count; seen < wanted; seen = count) count.wait(seen);
  }
  std::atomic<int> count = 0;
};

namespace {

const auto kJobCounter = scenix::Register<JobCounter>()
                             .AnyThread()
                             .Method<&JobCounter::Add>()
                             .Method<&JobCounter::Await>();

using testing::ElementsAre;
using testing::StartsWith;

class RuntimeScripts : public testing::Test {
 protected:
  RuntimeScripts() {
    log.Take();  // the environment says how it is set up
    lua.GetGlobals().Set("jobs", jobs);
  }

  void Run(const char* script) { lua.Run(script, "test"); }

  // Declared before lua, so it records the environment's first messages, and both it and jobs
  // outlive the environment.
  scenix::LogRecorder log;
  const scenix::SharedRef<JobCounter> jobs = std::make_shared<JobCounter>();
  scenix::LuaEnv lua;
};

// count is a plain Lua global, so its sum is exact only if the threads' additions don't mix.
// Neither the nil job nor the failing one may stop the 50 after them.
TEST_F(RuntimeScripts, JobsTakeTurnsWithTheMainThread) {
  Run(R"(
    count, texts = 0, {}
    function add() for i = 1, 100 do count = count + 1 end end
    local function job(state)
      add()
      texts[state] = true
      jobs:Add()
    end
    pool = CS.Druv.Common.SmartThreadPool(3)
    assert(pool.m_ThreadCount == 3 and not pool.m_Abort)
    pool:QueueUserWorkItem(nil, nil)
    pool:QueueUserWorkItem(function() error("job failed") end, 1)
    for i = 1, 50 do pool:QueueUserWorkItem(job, "job" .. i) end
  )");
  int turns = 0;
  // Each job calls jobs:Add last, so at 50 all their work is done. With 7 turns here, the script
  // below expects (50 + 7) * 100 = 5700.
  for (; jobs->count < 50; ++turns) Run("add()");
  lua.GetGlobals().Set("turns", turns);
  Run(R"(
    assert(count == (50 + turns) * 100 and texts.job50)
    assert(#pool.m_JobQueue == 0)
    pool:Abort()
    assert(pool.m_Abort)
  )");
  EXPECT_THAT(log.Take(), ElementsAre(testing::HasSubstr("job failed")));
}

// Abort is called from the very script that the jobs are waiting to enter. After Await one job has
// got as far as its Add, so ended > 0 shows that Abort let it finish; the empty loop gives a
// thread left over time to raise ended.
TEST_F(RuntimeScripts, APoolEndsWhileItsJobsWaitForTheScript) {
  Run(R"(
    ended = 0
    local function job() jobs:Add() ended = ended + 1 end
    local pool = CS.Druv.Common.SmartThreadPool(2)
    for i = 1, 1000 do pool:QueueUserWorkItem(job, pool) end
    jobs:Await(1)
    pool:Abort()
    assert(ended > 0)
    local seen = ended
    for i = 1, 100000 do end
    assert(ended == seen)
  )");
}

TEST_F(RuntimeScripts, APoolThatScriptsForgetRunsItsJobsAndThenEnds) {
  for (int round = 1; round <= 2; ++round) {
    // Only a weak pointer is kept, as the test must not own the pool. wanted is one more than the
    // count so far, which holds the jobs back until the test itself calls Add.
    const std::weak_ptr pool =
        lua.Load(R"(
      local pool, wanted = CS.Druv.Common.SmartThreadPool(2), ...
      local function job() jobs:Await(wanted) jobs:Add() end
      for i = 1, 2000 do pool:QueueUserWorkItem(job, i) end
      return pool
    )")
            .Call<scenix::SharedRef<Common::SmartThreadPool>>(jobs->count + 1);
    // The script's own reference has to go while the jobs are still held back, or the pool
    // wouldn't be a forgotten one.
    Run("collectgarbage() collectgarbage()");
    lua.Tick();
    jobs->Add();
    // 2000 jobs and the test's own Add make 2001 a round, so 4002 after the second.
    jobs->Await(round * 2001);
    while (!pool.expired()) std::this_thread::yield();
  }
}

// With one thread the jobs run in the order of queueing, so the last one's Add means that the
// others are over. state contains itself and comes back with result set: the job got the table,
// not a copy.
TEST_F(RuntimeScripts, AJobGetsItsStateItselfAndNothingOfTheMainThread) {
  Run(R"(
    local pool = CS.Druv.Common.SmartThreadPool(1)
    local state, seen = {}
    state.self = state
    pool:QueueUserWorkItem(function(given) given.self.result = 7 end, state)
    pool:QueueUserWorkItem(function(object) seen = object end, CS.scenix.SceneObject.Create "a")
    collectgarbage()
    pool:QueueUserWorkItem(function() CS.scenix.SceneObject.Create "b" end)
    pool:QueueUserWorkItem(function() CS.Druv.Base.StringEx.PrintThread("", state.result) end)
    pool:QueueUserWorkItem(function() jobs:Add() end)
    jobs:Await(1)
    assert(state.result == 7 and seen.name == "a")
    pool:Abort()
    CS.scenix.Object.DestroyImmediate(seen)
  )");
  EXPECT_THAT(log.Take(), ElementsAre(testing::HasSubstr("can only be used on the main thread"),
                                      testing::EndsWith(":7")));
}

// Each job waits until both have started and then ends the pool that the other runs in. Aborts
// that simply waited for each other's thread would hang here, yet both jobs must still reach their
// end.
TEST_F(RuntimeScripts, JobsAndTheMainThreadEndEachOthersPools) {
  Run(R"(
    for round = 1, 50 do
      local Pool, started = CS.Druv.Common.SmartThreadPool, CS.Druv.JobCounter()
      local a, b, done = Pool(1), Pool(1), 0
      local function job(other)
        started:Add()
        started:Await(2)
        other:Abort()
        done = done + 1
      end
      a:QueueUserWorkItem(job, b)
      b:QueueUserWorkItem(job, a)
      started:Await(2)
      a:Abort()
      b:Abort()
      assert(done == 2)
    end
  )");
  EXPECT_THAT(log.Take(), ElementsAre());
}

TEST_F(RuntimeScripts, AListenerOfAnEnvironmentThatHasEndedIsDropped) {
  // The environment is a temporary and ends with this statement, but its listener stays on the
  // static bus. The first broadcast drops it without a warning and goes on to the next.
  scenix::LuaEnv().Run("CS.Druv.Base.MessageManager.AddListener('ended', function() end)");
  Run(R"(
    local Messages, calls = CS.Druv.Base.MessageManager, 0
    Messages.AddListener("ended", function() calls = calls + 1 end)
    Messages.Broadcast("ended")
    Messages.Broadcast("ended")
    Messages.Clear()
    assert(calls == 2)
  )");
  EXPECT_THAT(log.Take(), ElementsAre());
}

// A Lua function passed again has to become an equal delegate, or neither -12 nor the removal
// would work. A nil key arrives as an empty one, hence -1.
TEST_F(RuntimeScripts, AListenerCanBeTakenBack) {
  Run(R"(
    local Messages = CS.Druv.Base.MessageManager
    local calls = 0
    local function listener() calls = calls + 1 end
    assert(Messages.AddListener("key", listener) == 0)
    assert(Messages.AddListener("key", listener) == -12)
    assert(Messages.AddListener(nil, listener) == -1)
    Messages.Broadcast("key")
    assert(Messages.RemoveListener("key", listener) == 0)
    Messages.Broadcast("key")
    assert(calls == 1)
    Messages.AddListener("key", function() error("broken") end)
    Messages.Broadcast("key")
    Messages.Clear()
  )");
  EXPECT_THAT(log.Take(),
              ElementsAre(StartsWith("Warning: [MSG]MessageManager.Broadcast(0) : key-")));
}

TEST_F(RuntimeScripts, ReachTheRegistryOfStaticState) {
  const auto object = scenix::SceneObject::Create("kept");
  lua.GetGlobals().Set("component", object->AddComponent<Base::DontDestroyOnLoad>());
  // The component is registered from the moment it was added, so registering it again changes
  // nothing. A table with the three functions serves as a target too, and counts once: if count is
  // 3, it goes to 2 without the component, to 3 with the table and back to 2.
  Run(R"(
    local Registry = CS.Druv.Base.StaticVariableCleanupManager
    local count = Registry.GetRegisteredTargetCount()
    Registry.RegisterCleanupTarget(component)
    assert(Registry.GetRegisteredTargetCount() == count)
    local names = Registry.GetRegisteredTargetNames()
    assert(names[#names] == "DontDestroyOnLoad" and component:GetCleanupPriority() == 600)
    Registry.UnregisterCleanupTarget(component)
    assert(Registry.GetRegisteredTargetCount() == count - 1)
    Registry.RegisterCleanupTarget(nil)
    assert(not Registry.IsCleaningUp())

    target = {
      CleanupStaticVariables = function(self) self.isClean = true end,
      GetCleanupPriority = function() return 1 end,
      GetCleanupTargetName = function() return "ours" end,
    }
    Registry.RegisterCleanupTarget(target)
    Registry.RegisterCleanupTarget(target)
    local names = Registry.GetRegisteredTargetNames()
    assert(names[#names] == "ours" and #names == count)
    Registry.CleanupAll()
    assert(target.isClean)
    Registry.UnregisterCleanupTarget(target)
    assert(Registry.GetRegisteredTargetCount() == count - 1)
  )");
  EXPECT_THAT(log.Take(), ElementsAre("Error: StaticVariableCleanupManager: 尝试注册空的清理目标"));
  scenix::FrameLoop::Reset();
}

TEST_F(RuntimeScripts, GetAComponentBehindAnInterfaceAsItself) {
  const auto object = scenix::SceneObject::Create("kept");
  Run(R"(
    hotfix(CS.Druv.Base.StaticVariableCleanupManager, "RegisterCleanupTarget", function(target)
      seen = target
    end)
  )");
  // The hotfix has to be in place by now, because adding the component registers it. As the
  // replacement only stores it in seen, registering it for real later raises the count by one.
  lua.GetGlobals().Set("component", object->AddComponent<Base::DontDestroyOnLoad>());
  Run(R"(
    assert(seen == component)
    local Registry = CS.Druv.Base.StaticVariableCleanupManager
    hotfix(Registry, "RegisterCleanupTarget")
    local count = Registry.GetRegisteredTargetCount()
    Registry.RegisterCleanupTarget(seen)
    assert(Registry.GetRegisteredTargetCount() == count + 1)
    local isGood, failure = pcall(Registry.RegisterCleanupTarget, component.sceneObject)
    assert(not isGood and failure:find "expected Druv.Base.IStaticCleanup")

    CS.scenix.Object.DestroyImmediate(component)
    Registry.UnregisterCleanupTarget(component)
    isGood, failure = pcall(CS.Druv.Common.Random.Random01, component)
    assert(not isGood and failure:find "expected Druv.Common.RandomCore")
  )");
  scenix::FrameLoop::Reset();
}

// Putting the saved state back has to repeat the number. saved.x is read after Get and must still
// be the seed 1, so saved doesn't follow the generator.
TEST_F(RuntimeScripts, DrawRepeatableNumbers) {
  Run(R"(
    local Random, RandomCore = CS.Druv.Common.Random, CS.Druv.Common.RandomCore
    local core = RandomCore(1)
    local saved = core.state
    local first = core:Get()
    assert(first == 0xDBFFF5AA and saved.x == 1)
    core.state = saved
    assert(core:Get() == first)
    core.x = 5
    assert(core:GetSeed() == 5)
    assert(Random.RandomUnitVector(core).z <= 1)
    assert(not pcall(Random.Random01, nil))
  )");
}

TEST_F(RuntimeScripts, UseTheHelpers) {
  // sub(9, 24) takes the 16 characters that serve as the AES initialization vector. An empty text
  // still encrypts to 16 bytes, one block of padding, while 3 bytes are no whole block and can't
  // be decrypted. XorEncrypt gives 1 ^ 3 = 2 and 2 ^ 3 = 1. GetDiffStr counts from 0, so the
  // shared "ab" puts the difference at 2.
  Run(R"(
    local Common, Base = CS.Druv.Common, CS.Druv.Base
    local key = Common.AlgorithmUtils.HashUtf8MD5("pass")
    local iv = Common.AlgorithmUtils.HashUtf8MD5("name"):sub(9, 24)
    assert(Common.Aes.Decryptor(Common.Aes.Encryptor("a\0b", key, iv), key, iv) == "a\0b")
    assert(not pcall(Common.Aes.Encryptor, nil, key, iv) and #Common.Aes.Encryptor("", key, iv) == 16)
    assert(not pcall(Common.AlgorithmUtils.HashMD5, nil))
    assert(not pcall(Common.Aes.Decryptor, "a\0b", key, iv))
    assert(not pcall(Common.AlgorithmUtils.HashUtf8MD5, nil))
    assert(Common.AlgorithmUtils.XorEncrypt(nil, 1) == nil)
    assert(Common.AlgorithmUtils.XorEncrypt("\1\2", 3) == "\2\1")

    local bytes, size = Common.FileEd.ReadAllBytes("no such file")
    assert(bytes == nil and size == 0 and Common.FileEd.ReadAllText("no such file") == nil)
    local form = CS.BinaryFormat.Serialize({a = {1, 2.5, "x"}})
    assert(CS.BinaryFormat.Deserialize(form, 0, #form).a[3] == "x")

    local Tool = Base.UtilityTool
    assert(Tool.DecodeBase64(Tool.EncodeBase64("a\0b")) == "a\0b" and Tool.DecodeBase64("?") == nil)
    assert(Tool.DecodeBase64(nil) == nil and not pcall(Tool.EncodeBase64, nil))
    local at, first, second = Tool.GetDiffStr("abXcd", "abYYcd")
    assert(at == 2 and first == "X" and second == "YY")
    assert(table.concat(Tool.GetDiffStrs({"aXb", "aYZb"}), ",") == "X,YZ")
    assert(Tool.File2CRC32("no such file") == 0)
    Tool.Platform = Base.PlatformType.WeChat
    assert(Tool.Platform == Base.PlatformType.WeChat and not Tool.IsWeChat())
    Tool.Platform = Base.PlatformType.WebGL
    Tool.GetLanguage = function(id) return "text " .. id end
    assert(Tool.GetLanguage(7) == "text 7")
    local a, b = Base.Utility.Swap(1, "x")
    assert(a == "x" and b == 1)
    assert(Common.ThaiFontUtility.Adjust(nil) == nil and Common.ThaiFontUtility.Adjust("") == "")
    assert(Common.ThaiFontUtility.Adjust("abc") == "abc" and Common.ThaiFontUtility.IsTop(0x0E48))
  )");
  EXPECT_EQ(Base::UtilityTool::GetLanguage(8), "text 8");
  // The field is static and would otherwise keep a function of an environment that ends with this
  // test.
  Base::UtilityTool::GetLanguage = nullptr;
}

}  // namespace
}  // namespace Druv
