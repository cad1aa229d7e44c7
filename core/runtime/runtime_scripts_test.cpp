#include <atomic>
#include <latch>
#include <string>

#include <gmock/gmock.h>

#include "core/config/utility_tool.h"
#include "core/runtime/dont_destroy_on_load.h"
#include "core/runtime/message_manager.h"
#include "core/runtime/smart_thread_pool.h"
#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/lua/lua_env.h"
#include "engine/lua/script_lock.h"
#include "engine/scene/scene_object.h"

namespace Druv {
namespace {

using testing::ElementsAre;
using testing::StartsWith;

class RuntimeScripts : public testing::Test {
 protected:
  RuntimeScripts() { log.Take(); }  // the environment says how it is set up

  void Run(const char* script) { lua.Run(script, "test"); }

  scenix::LogRecorder log;
  scenix::LuaEnv lua;
};

TEST_F(RuntimeScripts, JobsTakeTurnsWithTheMainThread) {
  std::latch left(50);
  lua.GetGlobals().Set("done", scenix::Delegate<void()>([&] { left.count_down(); }));
  Run(R"(
    count, texts = 0, {}
    function add() for i = 1, 100 do count = count + 1 end end
    local function job(state)
      add()
      texts[state] = true
      done()
    end
    pool = CS.Druv.Common.SmartThreadPool(3)
    assert(pool.m_ThreadCount == 3 and not pool.m_Abort)
    pool:QueueUserWorkItem(nil, nil)
    pool:QueueUserWorkItem(function() error("job failed") end, 1)
    for i = 1, 50 do pool:QueueUserWorkItem(job, "job" .. i) end
  )");
  int turns = 0;
  for (; !left.try_wait(); ++turns) Run("add()");
  lua.GetGlobals().Set("turns", turns);
  Run(R"(
    assert(count == (50 + turns) * 100 and texts.job50)
    assert(#pool.m_JobQueue == 0)
    pool:Abort()
    assert(pool.m_Abort)
  )");
  EXPECT_THAT(log.Take(), ElementsAre(testing::HasSubstr("job failed")));
}

TEST_F(RuntimeScripts, APoolEndsWhileItsJobsWaitForTheScript) {
  std::atomic<bool> started = false;
  lua.GetGlobals().Set("started", scenix::Delegate<void()>([&] {
                         started = true;
                         started.notify_all();
                       }));
  lua.GetGlobals().Set("wait", scenix::Delegate<void()>([&] {
                         const scenix::ScriptLock::Pause pause;
                         started.wait(false);
                       }));
  Run(R"(
    ended = 0
    local function job() started() ended = ended + 1 end
    local pool = CS.Druv.Common.SmartThreadPool(2)
    for i = 1, 1000 do pool:QueueUserWorkItem(job, pool) end
    wait()
    pool:Abort()
    assert(ended > 0)
    local seen = ended
    for i = 1, 100000 do end
    assert(ended == seen)
  )");

  // One that scripts forget ends with its last reference, wherever that is dropped.
  Run(R"(
    local pool = CS.Druv.Common.SmartThreadPool(2)
    pool:QueueUserWorkItem(function() ended = -1 end, 0)
    pool = nil
    collectgarbage()
    collectgarbage()
  )");
  lua.Tick();
}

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
  )");
  EXPECT_THAT(log.Take(), ElementsAre("Error: StaticVariableCleanupManager: 尝试注册空的清理目标"));
  scenix::FrameLoop::Reset();
}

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
  Run(R"(
    local Common, Base = CS.Druv.Common, CS.Druv.Base
    local key = Common.AlgorithmUtils.HashUtf8MD5("pass")
    local iv = Common.AlgorithmUtils.HashUtf8MD5("name"):sub(9, 24)
    assert(Common.Aes.Decryptor(Common.Aes.Encryptor("a\0b", key, iv), key, iv) == "a\0b")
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
    assert(Common.ThaiFontUtility.Adjust("abc") == "abc" and Common.ThaiFontUtility.IsTop(0x0E48))
  )");
  EXPECT_EQ(Base::UtilityTool::GetLanguage(8), "text 8");
  Base::UtilityTool::GetLanguage = nullptr;
}

}  // namespace
}  // namespace Druv
