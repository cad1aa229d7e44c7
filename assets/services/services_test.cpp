/*
 * Tests two services that keep their state in static members: the reports of bad assets that end
 * in one request to clear the cache, and the sub-package file that overrides parts of the game
 * configuration. The first runs in a child process, and the second puts the statics back by hand.
 */
#include <cstdlib>
#include <string>
#include <string_view>

#include <gmock/gmock.h>

#include "assets/bundles/event_recorder.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/test_game.h"
#include "assets/services/asset_cache_manager.h"
#include "assets/services/load_sub_package_cfg.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"

namespace Druv::Base {
namespace {

using AssetLoadSubPackageCfg::LoadSubPackageCfg;
using AssetLoadSubPackageCfg::SubPackageCfg;

void ReportBadAssets() {
  using Cache = AssetCacheManager;
  const scenix::LogRecorder log;
  const EventRecorder events;
  const auto report = [](const char* name, int times) {
    for (int i = 0; i < times; ++i) Cache::RecordBadAsset(name, "http://host/" + std::string(name));
  };
  const auto setRemoteHash = [](const std::string& hash) {
    HashLists::SetHashRemote(
        hashCheck::Parse(R"({"list": {"blamed": ["1", ")" + hash + "\"]}}", "", ""));
  };
  setRemoteHash("old");
  Cache::ENABLE_CLEAR_CACHE_RESTART = false;
  report("a", 7);
  Cache::ENABLE_CLEAR_CACHE_RESTART = true;
  Cache::RETRY_CLEAR_CACHE_RESTART_THRESHOLD = 8;
  report("blamed", 7);
  Cache::RETRY_CLEAR_CACHE_RESTART_THRESHOLD = 7;
  Cache::SaveBadAssetFilter();
  report("blamed", 7);  // that version was blamed before
  setRemoteHash("new");
  // No name may reach 7 by this: the seven reports of "a" with the switch off and the fourteen of
  // "blamed" under the old hash must not add to these six.
  for (const char* name : {"a", "b", "blamed"}) report(name, 6);
  EXPECT_EQ(events.Count("cache_clear_request"), 0u);
  // Each name now gets its seventh and eighth report. "blamed" is first to reach the threshold, so
  // the single event has to carry its address.
  for (const char* name : {"blamed", "a", "b"}) report(name, 2);
  EXPECT_EQ(events.Count("cache_clear_request"), 1u);
  EXPECT_EQ(events["cache_clear_request"]["mail_adress"], scenix::Value("http://host/blamed"));
  HashLists::ForgetLists();
}

// In a process of its own, because one process asks only once.
TEST(BadAssets, TheSeventhReportOfOneBundleAsksOnceToClearTheCache) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  // An EXPECT that fails in the child doesn't reach the parent by itself, so HasFailure becomes
  // the exit code. _Exit leaves out the destructors of statics.
  EXPECT_EXIT((ReportBadAssets(), std::_Exit(HasFailure())), testing::ExitedWithCode(0), "");
}

TEST(SubPackages, ReplaceWhatTheGameConfigurationHas) {
  TestGame game({{"resources/game_config.json",
                  R"({"ENABLE_SUB_PACKAGE": true, "CHANNEL_TAG": "old", "CHANNEL_ID": 1})"}},
                "{}");
  scenix::WriteFileAtomic(game.Package() / "SplitParameters.json",
                          std::string_view(R"({"suffix": "渠道", "id": "23", "extra": 5,
                                               "platform-params": {"kelvo_channel_type": "x"}})"));
  int calls = 0;
  const auto load = [&] { LoadSubPackageCfg::LoadConfig([&] { ++calls; }); };
  load();
  ASSERT_TRUE(TestGame::RunUntil([&] { return calls == 1; }));
  // The text "23" has to come out as a number, and "extra" must not appear.
  EXPECT_EQ(SubPackageCfg::GetReplaceGameconfig(),
            R"({"ENABLE_SUB_PACKAGE":true,"CHANNEL_TAG":"渠道","CHANNEL_ID":23})");
  load();
  EXPECT_EQ(calls, 2) << "the file is read once";
  SubPackageCfg::subPackageAssetInfo = SubPackageCfg::game_config = nullptr;
  SubPackageCfg::isFinishReplace = false;
}

}  // namespace
}  // namespace Druv::Base
