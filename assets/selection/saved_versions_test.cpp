#include "assets/selection/saved_versions.h"

#include <string>

#include <gtest/gtest.h>

#include "assets/versions/list_seal.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/test_folder.h"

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
  EXPECT_GT(rejected, content.size() - 20);
}

}  // namespace
}  // namespace Druv::Base
