/*
 * Tests that damaged data on the phone is noticed: first the saved list itself, byte by byte, then
 * a bundle in the cache whose content doesn't match its checksum. Both work on real files in a
 * test folder, and the second also fills the static lists of HashLists, which it empties again at
 * the end.
 */
#include "assets/selection/saved_versions.h"

#include <memory>
#include <string>

#include <gmock/gmock.h>

#include "assets/bundles/hash_lists.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/versions/list_seal.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"
#include "engine/device/device.h"

namespace Druv::Base {
namespace {

TEST(SavedVersions, AListWithOneWrongBitIsRejectedOrTellsTheSame) {
  const scenix::TestFolder folder;
  const scenix::LogRecorder log;
  const auto file = folder / "hashRemoteVirtualFile2.txt";
  const std::string content = SealList(R"({"isDirty": false, "list": {
      "Android": ["1", "0cc175b9c0f1b6a831c399e269772661", "10", "20", "30", "4"],
      "luascript.zip": ["2", "92eb5ffee6ae2fec3ad71c777531578f", "11", "21", "31", "4"]}})");
  scenix::WriteFileAtomic(file, content);
  const auto whole = SavedVersions::Take(file, true);
  ASSERT_TRUE(whole);
  size_t rejected = 0;
  for (size_t place = 0; place < content.size(); ++place) {
    std::string damaged = content;
    // Flips the lowest bit of one byte. The file is written anew each round because a rejected one
    // is deleted, and Take doesn't consult earlier refusals, so the same name can be tried again.
    damaged[place] ^= 1;
    scenix::WriteFileAtomic(file, damaged);
    const auto list = SavedVersions::Take(file, true);
    if (list) {
      EXPECT_EQ(list->GetList(), whole->GetList()) << damaged;
    } else {
      ++rejected;
      EXPECT_FALSE(std::filesystem::exists(file));
    }
  }
  // At most 19 of the flips may go unnoticed, and the check above makes sure that those still give
  // the same entries.
  EXPECT_GT(rejected, content.size() - 20);
}

// The copier fills the cache with what ships, and the cache is looked at first.
TEST(SavedVersions, ADamagedCopyOfAShippedBundleGivesWayToIt) {
  const scenix::TestFolder folder;
  const scenix::LogRecorder log;
  scenix::Device::SetFolders(folder / "data", folder / "package");
  BgDownloadFileMgr::DisposeBgDownloadFile();
  constexpr char kHash[] = "0cc175b9c0f1b6a831c399e269772661";
  const std::string entry = std::string(R"(["1", ")") + kHash + R"(", "5", "907060870", "1"])";
  const std::string text = R"({"list": {"Android": )" + entry + R"(, "luascript": )" + entry + "}}";
  const auto list = hashCheck::Parse(text, "", "");
  // Parsed a second time so that removing an entry from the cache's list leaves the wanted one
  // whole.
  const auto cached = hashCheck::Parse(text, "", "");
  HashLists::hashStreamingAssets = list;
  HashLists::SetHashCaching(cached);
  scenix::WriteFileAtomic(BgDownloadFileMgr::GetDataPathOfHash("Android", kHash), "hello");
  // As long as "hello", so the size of 5 fits and only the checksum tells that it is damaged.
  scenix::WriteFileAtomic(BgDownloadFileMgr::GetDataPathOfHash("luascript", kHash), "hallo");
  EXPECT_TRUE(SavedVersions::CanStart(*list, false));
  EXPECT_THAT(cached->GetListKeys(), testing::ElementsAre("Android"));

  // An empty list, not a null one: the package now has neither bundle. The damaged luascript was
  // deleted above and there is no server, so nothing is left to start with.
  HashLists::hashStreamingAssets = std::make_shared<hashCheck>();
  EXPECT_FALSE(SavedVersions::CanStart(*list, false));
  HashLists::ForgetLists();
  BgDownloadFileMgr::DisposeBgDownloadFile();
}

}  // namespace
}  // namespace Druv::Base
