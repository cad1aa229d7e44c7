/*
 * Tests three things around stored lists with a small test game: saving a list that records where
 * each bundle lies, counting reports of bad bundles, and replacing values of the game
 * configuration from a file in the package. Saving and loading finish through callbacks, so the
 * tests run the game until a flag or a counter changes.
 */
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

#include <gmock/gmock.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/test_game.h"
#include "assets/versions/asset_cache_manager.h"
#include "assets/versions/load_sub_package_cfg.h"
#include "assets/versions/old_res_version_manager.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/device/preferences.h"

namespace Druv::Base {
namespace {

using Old = OldResVersionManager;
using AssetLoadSubPackageCfg::LoadSubPackageCfg;
using AssetLoadSubPackageCfg::SubPackageCfg;
using testing::ElementsAre;

TEST(ListSaving, TheSavedListSaysWhereEachBundleLies) {
  TestGame game({{"bundles/shipped.txt", "a"}, {"bundles/late/remote.txt", "b"}},
                R"({"onlyOnServer": ["late/"]})");
  ASSERT_TRUE(game.Start());
  Old::SetIsSaveHashRemoteVirtual(true);
  Old::SetIsEnableSafetySaveHash(true);
  bool isSaved = false;
  const std::string path = (game.Data() / "lists/saved.txt").string();
  Old::Entries ahead;
  // Four texts only. Saving has to fill the fifth with an empty text so that the place lands in
  // the sixth.
  ahead.Set("new.txt", {"12", "h", "1", "77"});
  Old::CreateHashRemoteVirtualOfCurrentDownLoad(
      "split_server_res_download", true, "http://a/resource/12/files.txt", ahead, false,
      [&] { isSaved = true; }, path);
  ASSERT_TRUE(TestGame::RunUntil([&] { return isSaved; }));

  const auto saved = hashCheck::Parse(*scenix::TryReadText(path), "", "");
  // The place is the sixth text, a number of FILE_PATH_TYPE: "1" is STREAMING_ASSETS, "3"
  // NEW_CACHING and "4" REMOTE.
  const auto placeOf = [&](const char* name) { return saved->GetListKeyContent(name)->at(5); };
  EXPECT_EQ(placeOf("shipped.txt"), "1");
  EXPECT_EQ(placeOf("late/remote.txt"), "4");
  EXPECT_THAT(*saved->GetListKeyContent("new.txt"), ElementsAre("12", "h", "1", "77", "", "3"));
  // The places go into the saved list only; the entry of the remote list in use stays short.
  EXPECT_LT(Old::GetNowHashRemote()->GetListKeyContent("shipped.txt")->size(), 6u);
  EXPECT_EQ(scenix::Preferences::GetInt("MaxHashRemoteVirtualVersion"), 0);

  // Text that isn't a list must throw, leave the earlier file readable and leave no temporary file
  // behind.
  EXPECT_THROW(Old::SaveHashJsonFileSafely(path, "no list"), scenix::Error);
  EXPECT_EQ(hashCheck::Parse(*scenix::TryReadText(path), "", "")->Count(), saved->Count());
  EXPECT_FALSE(std::filesystem::exists(path + ".tmp"));
  // These switches are static and would carry over into other tests.
  Old::SetIsSaveHashRemoteVirtual(false);
  Old::SetIsEnableSafetySaveHash(false);
}

TEST(BadAssets, TheSeventhReportOfOneBundleAsksOnceToClearTheCache) {
  std::string events;
  AssetBundleManager::trackEvent.Add(
      [&](const std::string& event, const std::string&) { events += event + " "; });
  // Twelve reports in all but six for each bundle, so the count must be kept by name.
  for (int i = 0; i < 6; ++i) {
    for (const char* name : {"a", "b"}) AssetCacheManager::RecordBadAsset(name, "http://host");
  }
  EXPECT_EQ(events, "");
  // The seventh report of "b" asks; the eighth and ninth must not ask again.
  for (int i = 0; i < 3; ++i) AssetCacheManager::RecordBadAsset("b", "http://host");
  EXPECT_EQ(events, "cache_clear_request ");
  AssetBundleManager::trackEvent.Clear();
}

TEST(SubPackages, ReplaceWhatTheGameConfigurationHas) {
  TestGame game({{"resources/game_config.json",
                  R"({"ENABLE_SUB_PACKAGE": true, "CHANNEL_TAG": "old", "CHANNEL_ID": 1})"}},
                "{}");
  // "id" is text here but must replace the number 1 as the number 23. "extra" has no counterpart
  // and must not appear.
  scenix::WriteFileAtomic(game.Package() / "SplitParameters.json",
                          std::string_view(R"({"suffix": "渠道", "id": "23", "extra": 5,
                                               "platform-params": {"kelvo_channel_type": "x"}})"));
  int calls = 0;
  const auto load = [&] { LoadSubPackageCfg::LoadConfig([&] { ++calls; }); };
  load();
  ASSERT_TRUE(TestGame::RunUntil([&] { return calls == 1; }));
  EXPECT_EQ(SubPackageCfg::GetReplaceGameconfig(),
            R"({"ENABLE_SUB_PACKAGE":true,"CHANNEL_TAG":"渠道","CHANNEL_ID":23})");
  // No waiting this time: the second call has to call back before it returns.
  load();
  EXPECT_EQ(calls, 2) << "the file is read once";
}

}  // namespace
}  // namespace Druv::Base
