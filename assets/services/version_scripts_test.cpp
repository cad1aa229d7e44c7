/*
 * Runs Lua against the registered classes to check that scripts can reach and replace what the
 * native side offers. The first test calls them from a script, with asserts inside Lua and the
 * tracked event checked outside; the second lets a script supply two methods. The steered state is
 * static, so the first test sets it back at its end.
 */
#include <optional>
#include <string>

#include <gmock/gmock.h>

#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/event_recorder.h"
#include "assets/bundles/hash_lists.h"
#include "assets/selection/old_res_version_manager.h"
#include "assets/selection/split_server_res_ver_mgr.h"
#include "assets/services/asset_cache_manager.h"
#include "engine/base/log_recorder.h"
#include "engine/lua/lua_env.h"

namespace Druv::Base {
namespace {

TEST(VersionScripts, SteerListsHostsAndVersions) {
  const scenix::LogRecorder log;
  const EventRecorder events;
  scenix::LuaEnv env;
  // The entry of "a" has its version, 7, first and its size, 10, third. GetResUrl puts the version
  // in place of $file_ver and appends the name; the hosts' own path "/u" is dropped. Lua counts
  // from 1, so resource_urls[2] is the second host.
  env.Run(R"(
    local Base = CS.Druv.Base
    local M, Old, Split = Base.AssetBundleManager, Base.OldResVersionManager, Base.SplitServerResVerMgr
    M.hashRemote = Base.hashCheck.Parse('{"list": {"a": ["7", "h", "10", "99"]}}', "", "")
    assert(M.hashRemote:GetSize("a") == 10 and M.GetDiffList(true)[1] == "a")
    M.InitResUrls("https://r/$file_ver/", {"https://h0.test/u", "https://h1.test/u"})
    assert(M.resource_urls[2] == "https://h1.test/$file_ver/")
    assert(M.GetResUrl("a") == "https://h0.test/7/a" and M.GetResUrl("unknown") == nil)
    M.TrackEvent("from_script", {level = 3})
    M.mCacheList = {M.hashRemote}
    assert(M.GetHashCheck("a") == M.hashRemote)

    Old.AddNewResList({b = {"8", "i", "1", "2"}})
    assert(Old.newReslistTmp.b[1] == "8" and Old.GetPathTypeBy("unknown") == Old.FILE_PATH_TYPE.INVALID)
    Old.EndUseNewResList()
    Split.SetUpdateConfig({res_key = "k"}, {res_key = "l"})
    assert(Split.ApkUpdateConfig.res_key == "l" and not Split.IsSplitServerUpdateJson({se_mark = "s0"}))
    local version, lists, mark = Split.GetServerCanUseResVer(0, "s0", 1, 0, 0)
    assert(version == -1 and lists == "" and mark == "s0")
  )");
  EXPECT_EQ(events["from_script"]["level"].ToInt(), 3);
  SplitServerResVerMgr::SetUpdateConfig(nullptr, nullptr);
  HashLists::ForgetLists();
  BundleAddresses::InitResUrls(std::nullopt, {});
  BundleAddresses::URL_LENGTH = 2;
}

// The client leaves both to the scripts.
TEST(VersionScripts, SupplyThePromptAndTheRemovalOfBadFiles) {
  scenix::LuaEnv env;
  bool isRemoved = false;
  const AssetCacheManager::Answer answer = [&](bool removed) { isRemoved = removed; };
  // Asked before the hotfix, to show that the true further down comes from the script.
  EXPECT_FALSE(AssetCacheManager::RemoveCache("http://host/a", answer));
  // The replaced ShowModal answers at once and leaves its content in the global shown, which is
  // read back at the end.
  env.Run(R"(
    local Cache = CS.Druv.Base.AssetCacheManager
    hotfix(Cache, "RemoveCache", function(url, callback) callback(url == "http://host/a") return true end)
    hotfix(Cache, "ShowModal", function(action, content) shown = content action(true) end)
  )");
  EXPECT_TRUE(AssetCacheManager::RemoveCache("http://host/a", answer));
  EXPECT_TRUE(isRemoved);
  // Cleared so that the next check can't pass on RemoveCache's answer.
  isRemoved = false;
  AssetCacheManager::ShowModal(answer, AssetCacheManager::TIP_CONTENT, "", true, "", "");
  EXPECT_TRUE(isRemoved);
  EXPECT_EQ(env.Run("return shown")[0], scenix::Value(AssetCacheManager::TIP_CONTENT));
}

}  // namespace
}  // namespace Druv::Base
