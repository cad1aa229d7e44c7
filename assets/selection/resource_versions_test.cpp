/*
 * Checks which saved resource version a player's server may use, when an outdated list is deleted,
 * how the server's update file is found and loaded, and which season follows from it. The fixture
 * puts the data and package folders inside a test folder and drives the code through preferences,
 * list files and static fields. Because that state is static, the order inside each test matters:
 * switches and preferences come first, the update file is loaded next, and only then is a version
 * asked for.
 */
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include <gtest/gtest.h>

#include "assets/bundles/bundle_addresses.h"
#include "assets/selection/old_res_version_manager.h"
#include "assets/selection/split_server_res_ver_mgr.h"
#include "core/config/season_manager.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"
#include "engine/device/device.h"
#include "engine/device/preferences.h"

namespace Druv::Base {
namespace {

using Old = OldResVersionManager;
using Split = SplitServerResVerMgr;
using scenix::Preferences;

// A device whose player was last on server 5, which has an update file of its own.
class SplitServer : public testing::Test {
 protected:
  SplitServer() {
    scenix::Device::SetFolders(folder_ / "data", folder_ / "package");
    Preferences::SetInt("is_open_split_ser_launch", 1);
    Preferences::SetInt("worldid", 5);
  }
  // The managers keep their state in statics that outlive the fixture, so each test has to put
  // them back. Split::Dispose leaves serverUpdateJson alone, which is why it is reset here
  // separately.
  ~SplitServer() override {
    Split::Dispose();
    Old().CleanupStaticVariables();
    BundleAddresses::serverUpdateJson = std::nullopt;
    Preferences::DeleteAll();
  }

  // Dispose comes first because LocalUpdateInfo loads only once until then, and it also closes the
  // switches, so they are opened after it. The address in the file makes 10 the version that
  // counts when no remote version is set.
  void LoadUpdateFile(const std::string& mark) {
    Split::Dispose();
    const auto file = folder_ / "data/server.json";
    scenix::WriteFileAtomic(
        file, R"({"files_url": "http://a/resource/10/files.txt", "se_mark": ")" + mark + "\"}");
    Preferences::SetText("split_ser_local_update_path_5", file.string());
    Split::SetIsOpenSplitServerRes(true, false, false, false);
    ASSERT_TRUE(Split::LocalUpdateInfo());
  }
  std::filesystem::path Cached(const std::string& name) const {
    return folder_ / "data/NewCaching" / ("hashRemoteVirtualFile" + name + ".txt");
  }
  // A saved list whose shipped bundles are all in the cache.
  void Save(const std::string& mark, int32_t version) const {
    const std::string number = std::to_string(version);
    scenix::WriteFileAtomic(Cached(mark.empty() ? number : "_" + mark + "_" + number),
                            std::string_view("{}"));
    // The list depends on shipped version 3, and the flag for 3 says that its bundles were copied,
    // so the check passes whatever version ships now. The key holds no mark: lists of two marks
    // with the same number share it.
    Preferences::SetInt("dep_stream_ver_of_ver_" + number, 3);
    Preferences::SetInt("p_copy_all_streamingasset_to_caching_complete3", 1);
  }

  const scenix::TestFolder folder_;
  const scenix::LogRecorder log_;
};

TEST_F(SplitServer, UsesTheBestSavedVersionWithinItsLimits) {
  for (const int32_t version : {7, 12, 9}) Save("", version);
  Save("s3", 6);
  Save("s3", 11);
  enum { kMustBeAboveShipped = 1, kNoFallback = 2, kBelowRemote = 4 };
  const struct {
    const char* mark;
    int32_t shipped;
    int32_t remote;
    int32_t lowest;
    int32_t highest;
    int switches;
    int32_t version;
    const char* usedMark;
  } cases[] = {
      {"s0", 8, 10, 0, 0, 0, 9, "s0"},
      {"", 8, 10, 0, 0, 0, 9, "s0"},
      {"s0", 8, 0, 0, 0, 0, 9, "s0"},   // the update file's own version is the limit then
      {"s0", 8, 10, 0, 8, 0, 8, "s0"},  // 7 was found, but 8 ships
      {"s0", 11, 10, 0, 0, 0, 11, "s0"},
      {"s0", 11, 10, 0, 0, kBelowRemote, 9, "s0"},
      {"s0", 11, 10, 0, 0, kMustBeAboveShipped, 12, "s0"},  // the last resort knows no limit
      {"s0", 11, 10, 0, 0, kMustBeAboveShipped | kNoFallback, -1, "s0"},
      {"s0", 8, 10, 10, 0, 0, -1, "s0"},
      {"s3", 8, 10, 0, 0, 0, 6, "s3"},
      {"s3", 8, 10, 7, 0, 0, 12, "s0"},
      {"s3", 8, 10, 7, 0, kNoFallback, -1, "s0"},
      {"s4", 13, 10, 0, 0, 0, 13, "s0"},
      {"../s3", 8, 10, 0, 0, 0, -1, "s0"},
      {"s.*", 8, 10, 0, 0, 0, -1, "s0"},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(testing::Message() << one.mark << " " << one.shipped << " " << one.remote << " "
                                    << one.lowest << " " << one.highest << " " << one.switches);
    // This closes the three finer switches again, so the case's own ones can only be set after it.
    LoadUpdateFile(one.mark);
    Split::SetIsOpenSplitServerRes(true, one.switches & kMustBeAboveShipped,
                                   one.switches & kNoFallback, one.switches & kBelowRemote);
    Old::streamingLocalFilesVer = one.shipped;
    Old::remoteFilesUrlVer = one.remote;
    Preferences::SetInt("split_ser_min_res_ver_5", one.lowest);
    Preferences::SetInt("split_ser_max_res_ver_5", one.highest);
    std::string mark;
    EXPECT_EQ(Split::GetCurServerCanUseResVer(mark), one.version);
    EXPECT_EQ(mark, one.usedMark);
    EXPECT_EQ(Split::UseSeMark, one.usedMark);
  }
  // The update file of server 5 is still loaded, but a server number below 1 gives -1 before any
  // list is looked at.
  Preferences::SetInt("worldid", 0);
  std::string mark;
  EXPECT_EQ(Split::GetCurServerCanUseResVer(mark), -1);
}

TEST_F(SplitServer, DeletesListsWhoseShippedBundlesAreGone) {
  const struct {
    const char* mark;
    int32_t dependency;
    int32_t isCopied;
    bool isGood;
    bool isKept;
  } cases[] = {
      {"s0", 3, 1, true, true},   {"s0", 4, 0, true, true},   // version 4 ships
      {"s0", 3, 0, false, false}, {"s0", 0, 0, false, true},  // nothing is known of it
      {"s3", 0, 0, false, false},
  };
  Old::streamingLocalFilesVer = 4;
  for (const auto& one : cases) {
    SCOPED_TRACE(testing::Message() << one.mark << " " << one.dependency << " " << one.isCopied);
    const std::string mark = one.mark;
    // Save also writes dependency 3 and a finished copy, so the case's values must overwrite them
    // afterwards. Lists of the base mark carry no mark in their names, hence the empty text for
    // s0.
    Save(mark == "s0" ? "" : mark, 9);
    Preferences::SetInt("dep_stream_ver_of_ver_9", one.dependency);
    Preferences::SetInt("p_copy_all_streamingasset_to_caching_complete3", one.isCopied);
    EXPECT_EQ(Split::CheckDepStreamVerIsOK(9, mark), one.isGood);
    EXPECT_EQ(std::filesystem::exists(Cached(mark == "s0" ? "9" : "_s3_9")), one.isKept);
  }
}

TEST_F(SplitServer, ItsUpdateFileStandsForTheServersAndMovesWithTheCache) {
  const std::string json = R"({"se_mark": "s3"})";
  scenix::WriteFileAtomic(folder_ / "data/NewCaching/split_server/5.json", json);
  Preferences::SetText("split_ser_local_update_path_5", "/old/NewCaching/split_server/5.json");
  EXPECT_FALSE(Split::LocalUpdateInfo()) << "it isn't switched on";
  // The call above counted as the one load although it ended at the closed switch. Without Dispose
  // the next call would give null again.
  Split::Dispose();
  Split::SetIsOpenSplitServerRes(true, false, false, false);
  ASSERT_TRUE(Split::LocalUpdateInfo());
  EXPECT_EQ(BundleAddresses::serverUpdateJson, json);
  EXPECT_TRUE(Split::IsCanUseBelowStreamVer());
  EXPECT_TRUE(Split::IsSplitServerUpdateJson(Split::LocalUpdateInfo()));

  Split::Dispose();
  BundleAddresses::serverUpdateJson = std::nullopt;
  // The part behind the cache folder is "../../secret.json", which from data/NewCaching leads to
  // the file written below. It exists, so only the refusal to leave the cache folder keeps it from
  // being loaded.
  Preferences::SetText("split_ser_local_update_path_5", "/old/NewCaching/../../secret.json");
  scenix::WriteFileAtomic(folder_ / "secret.json", json);
  Split::SetIsOpenSplitServerRes(true, false, false, false);
  EXPECT_FALSE(Split::LocalUpdateInfo());
  EXPECT_EQ(BundleAddresses::serverUpdateJson, std::nullopt);
}

TEST_F(SplitServer, TheSeasonIsThatOfItsResources) {
  Preferences::SetInt("CurrentSeason", 7);
  LoadUpdateFile("s3");
  // Loading sets the mark to the base one, and a choice of version would normally set it to s3.
  // Once the switch is closed, the stored season 7 counts again.
  Split::UseSeMark = "s3";
  EXPECT_EQ(SeasonManager::GetSeasonPath(), "se/s3/");
  Split::CloseSplitServerResSwitchInReviewing();
  EXPECT_EQ(SeasonManager::GetSeasonPath(), "se/s7/");
}

TEST(ResourceVersions, AreTheFoldersInTheAddresses) {
  const scenix::LogRecorder log;
  EXPECT_EQ(Old::GetResVerByRemoteFileUrl("http://a/resource/123/files.txt"), 123);
  EXPECT_EQ(Old::GetResVerByRemoteFileUrl("http://a/resource/x/resource/4/files.txt"), 4);
  EXPECT_EQ(Old::GetResVerByRemoteFileUrl("http://a/resource/12"), 0);
  // The number is too big for int32_t and gives 0, as does an address without a version folder.
  EXPECT_EQ(Old::GetResVerByRemoteFileUrl("http://a/resource/99999999999/files.txt"), 0);
}

}  // namespace
}  // namespace Druv::Base
