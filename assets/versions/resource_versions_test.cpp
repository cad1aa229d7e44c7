/*
 * Tests how a saved resource version is chosen for a game server and how a version is read from a
 * file list address. The fixture writes an update file and three saved lists, then sets the
 * preferences and static versions that the choice reads. Choose runs the choice and drops the
 * mark. Since this state is static, TearDown has to undo it for the next test.
 */
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

#include <gtest/gtest.h>

#include "assets/bundles/test_game.h"
#include "assets/versions/old_res_version_manager.h"
#include "assets/versions/split_server_res_ver_mgr.h"
#include "engine/base/file.h"
#include "engine/device/preferences.h"

namespace Druv::Base {
namespace {

using Old = OldResVersionManager;
using Split = SplitServerResVerMgr;
using scenix::Preferences;

class ResourceVersions : public testing::Test {
 protected:
  // The switches must be set before LocalUpdateInfo, because the load reads them and runs only
  // once. Saved versions are 12, 9 and 7, the remote version is 10 and 8 ships.
  void SetUp() override {
    const std::string update = R"({"files_url": "http://a/resource/10/files.txt"})";
    scenix::WriteFileAtomic(game_.Data() / "server.json", update);
    Preferences::SetInt("is_open_split_ser_launch", 1);
    Preferences::SetInt("worldid", 5);
    Preferences::SetText("split_ser_local_update_path_5", (game_.Data() / "server.json").string());
    Split::SetIsOpenSplitServerRes(true, false, false, false);
    ASSERT_TRUE(Split::LocalUpdateInfo());
    // The load has just turned this on; the tests run with it off.
    Split::IsUseSplitServerConfig = false;
    Old::remoteFilesUrlVer = 10;
    Old::streamingLocalFilesVer = 8;
    for (const int version : {12, 9, 7}) {
      const std::string number = std::to_string(version);
      // The slash binds tighter than +=, so the number is added to the file name itself and gives
      // hashRemoteVirtualFile12.txt, not a folder.
      scenix::WriteFileAtomic(game_.Data() / "NewCaching/hashRemoteVirtualFile" += number + ".txt",
                              std::string_view("{}"));
      // Version 3 isn't the shipped 8, so these lists are usable only through the copy flag set
      // below.
      Preferences::SetInt("dep_stream_ver_of_ver_" + number, 3);
    }
    Preferences::SetInt("p_copy_all_streamingasset_to_caching_complete3", 1);
  }
  void TearDown() override {
    Split::Dispose();
    Preferences::DeleteAll();
    Old::remoteFilesUrlVer = Old::streamingLocalFilesVer = 0;
  }

  static int32_t Choose() {
    std::string mark;
    return Split::GetCurServerCanUseResVer(mark);
  }

  TestGame game_{{}, "{}"};
};

// With limit 10, 12 is passed over and 9 is taken. Once 11 ships, 9 is blocked and the second
// search, which has no limit, finds 12. A minimum of 13 rules out all three.
TEST_F(ResourceVersions, TheHighestSavedVersionWithinTheLimitsIsUsed) {
  EXPECT_EQ(Choose(), 9);
  Old::streamingLocalFilesVer = 11;
  EXPECT_EQ(Choose(), 12) << "9 is below what ships, so the limit no longer counts";
  Preferences::SetInt("split_ser_min_res_ver_5", 13);
  EXPECT_EQ(Choose(), -1);
}

// 12 is above the limit of 10, so it is never checked and its file stays, while 9 is checked and
// removed.
TEST_F(ResourceVersions, AListWhoseShippedBundlesAreGoneIsDeleted) {
  Preferences::SetInt("p_copy_all_streamingasset_to_caching_complete3", 0);
  EXPECT_EQ(Choose(), -1);
  EXPECT_FALSE(std::filesystem::exists(game_.Data() / "NewCaching/hashRemoteVirtualFile9.txt"));
  EXPECT_TRUE(std::filesystem::exists(game_.Data() / "NewCaching/hashRemoteVirtualFile12.txt"));
}

// A folder that is no number, or one too large for 32 bits, gives 0.
TEST_F(ResourceVersions, TheVersionIsTheFolderInTheAddress) {
  EXPECT_EQ(Old::GetResVerByRemoteFileUrl("http://a/resource/123/files.txt"), 123);
  EXPECT_EQ(Old::GetResVerByRemoteFileUrl("http://a/resource/x/files.txt"), 0);
  EXPECT_EQ(Old::GetResVerByRemoteFileUrl("http://a/resource/99999999999/files.txt"), 0);
}

}  // namespace
}  // namespace Druv::Base
