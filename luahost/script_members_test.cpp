// The host's own classes, used by scripts.
#include <string>

#include <gtest/gtest.h>

#include "core/crypto/aes.h"
#include "core/crypto/algorithm_utils.h"
#include "luahost/test_script_game.h"

namespace Druv::Script {
namespace {

class HostMembers : public ScriptGame {
 protected:
  HostMembers() : ScriptGame({{"bundles/luascript/init.lua", "function Update() end"}}) { Start(); }

  static void Run(const std::string& chunk) {
    LuaEnvironment::LuaEnv()->Run("local Script = CS.Druv.Script " + chunk, "=test");
  }
};

TEST_F(HostMembers, ScriptsDriveTheUpdateLists) {
  Run(R"(
    local manager, kinds = Script.ObjectManager.Instance, Script.TRIGGER_TYPE
    assert(kinds.TRIGGER_TYPE_NON == 0 and kinds.TRIGGER_TYPE_UPDATE == 0)
    assert(Script.UPDATE_FLAG.UPDATE_FLAG_LATEDUPDATE == 4)
    local object, seen = Script.BaseObject(), {}
    object:SetUpdateTimer(function(delta)
      seen[#seen + 1] = delta
      assert(not pcall(manager.Update, manager, 9), "not inside its own update")
    end)
    manager:Update(1)
    manager:RegisterTrigger(kinds.TRIGGER_TYPE_UPDATE, object)
    manager:Update(2)
    manager:UnregisterTrigger(kinds.TRIGGER_TYPE_UPDATE, object)
    manager:Update(3)
    assert(table.concat(seen, " ") == "1 2 2 3")
    assert(not pcall(manager.RegisterTrigger, manager, 0, nil))
    assert(not pcall(manager.RegisterTrigger, manager, kinds.TRIGGER_TYPE_TYPE_MAX, object))
    manager:Destroy()
    assert(Script.ObjectManager.Instance == nil)
  )");
}

TEST_F(HostMembers, ScriptsPauseTheGameAndOpenProtectedBundles) {
  using Common::Aes;
  const std::string key = Common::AlgorithmUtils::HashUtf8MD5("test");
  LuaEnvironment::LuaEnv()->GetGlobals().Set(
      "sealed", Aes::Encryptor(scenix::Bytes{'a', 'b'}, key, Aes::IvOfName("story")));
  Run(R"(
    assert(Script.MainLoop.Decryptor(sealed, "story") == "ab")
    local loop, isPaused = Script.MainLoop.Instance
    loop:RegisterApplicationPauseHandler(function(status) isPaused = status end)
    loop:OnApplicationPause(true)
    assert(isPaused)
    local hasFocus
    Script.MainLoop.OnApplicationPauseHandler = function(status) isPaused = not status end
    Script.MainLoop.OnApplicationFocusHandler:Add(function(status) hasFocus = status end)
    loop:OnApplicationPause(true)
    loop:OnApplicationFocus(true)
    assert(isPaused == false and hasFocus)
  )");
}

TEST_F(HostMembers, ScriptsWriteTheRecordsOfAPack) {
  Run(R"(
    local VFS = CS.LuaVFS
    local head = VFS.LuaPackUtil.WriteHeader("", VFS.PackHeader.Create(VFS.PackFlags.LZ4, 3, 52, 4096))
    assert(#head == 52 and head:sub(1, 12) == "LUAP\1\1\2\0\3\0\0\0")
    local entry = VFS.TocEntry()
    entry.nameLen = 7
    assert(VFS.LuaPackUtil.WriteToc(head, entry) == head .. ("\0"):rep(28) .. "\7\0\0\0")
  )");
}

TEST_F(HostMembers, ScriptsSeeAThreadPoolsWorkersAndRecords) {
  Run(R"(
    local idle = CS.Druv.Common.SmartThreadPool(0)
    idle:QueueUserWorkItem(print, 1)
    assert(idle.m_JobWorkerPool.countActive == 1 and idle.m_JobSyncRoot == idle.m_JobSyncRoot)
    local pool = CS.Druv.Common.SmartThreadPool(2)
    assert(#pool.m_Threads == 2 and pool.m_Threads[2].IsAlive)
    pool:Abort()
    assert(not pool.m_Threads[1].IsAlive and not pool.m_Threads[2].IsAlive)
  )");
}

}  // namespace
}  // namespace Druv::Script
