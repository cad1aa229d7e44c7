/*
 * Runs the choice of an older version against a test game with its own server and data folder.
 * Saved lists come from the manager itself or are written by hand into the cache folder; then
 * switches, versions and preferences are set as at a start, and UseOldResVersion is run until it
 * calls back. The tests look at the version taken, the place of bundles, the stored preferences
 * and the tracked event. Much of this state is static and outlives a test, so the order of
 * resetting and setting matters.
 */
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include <gmock/gmock.h>

#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/encrypt_resource_worker.h"
#include "assets/bundles/event_recorder.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/test_game.h"
#include "assets/selection/old_res_version_manager.h"
#include "assets/selection/split_server_res_ver_mgr.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/base/text.h"
#include "engine/device/preferences.h"

namespace Druv::Base {
namespace {

using Old = OldResVersionManager;
using scenix::Preferences;
using testing::Contains;
using testing::Not;

// As older clients have saved it, without a checksum.
const std::string kList = R"({"list": {"Android": ["1", "h", "1", "1", "1", "4"],
                                       "luascript": ["1", "h", "1", "1", "", "4"]}})";

// The destructor stops the game before it forgets the lists and deletes the preferences, so the
// next test doesn't inherit them.
class OldVersions : public testing::Test {
 protected:
  ~OldVersions() override {
    game_.Stop();
    HashLists::ForgetLists();
    Preferences::DeleteAll();
    Old::SetIsSaveHashRemoteVirtual(false);
  }

  // The callback comes whether or not a version was taken, so true just means that the choice is
  // over.
  static bool Switch() {
    bool isOver = false;
    Old::UseOldResVersion("why", [&] { isOver = true; });
    return TestGame::RunUntil([&] { return isOver; });
  }
  // At the beginning of a start; the package has the bundles of kList.
  static bool Choose(int32_t shipped, int32_t remote, bool hasServer) {
    // Has to come first, since it would undo the settings below.
    Old().CleanupStaticVariables();
    HashLists::ForgetLists();
    // Set after ForgetLists, which would drop it.
    HashLists::hashStreamingAssets = hashCheck::Parse(kList, "", "");
    Old::SetIsOpenOldResVersion(true);
    Old::SetWholepackage(true, shipped);
    Old::remoteFilesUrlVer = remote;
    Old::isLocalUpdateJson = !hasServer;
    return Switch();
  }
  // Uses the manager's default file name, so the list is found as if the game had saved it.
  void Save(int32_t version, const std::string& json) {
    scenix::WriteFileAtomic(
        game_.Data() / ("NewCaching/hashRemoteVirtualFile" + std::to_string(version) + ".txt"),
        json);
  }

  TestGame game_{{{"bundles/shipped.txt", "a"},
                  {"bundles/late/b.txt", "b"},
                  {"bundles/late/c.txt", "c"},
                  {"bundles/late/luascript/bundle.json", "{}"},
                  {"bundles/late/luascript/a.lua", "return 1"},
                  {"bundles/luascript/bundle.json", "{}"},
                  {"resources/game_config.json", R"({"RESOURCE_PASS_PHRASE": "test"})"}},
                 R"({"onlyOnServer": ["late/"]})"};
  scenix::LogRecorder log_;  // after the game, whose packer switches the terminal
  const EventRecorder events_;
};

// The first run saves version 1 after loading b but not c. The second can't get the list of
// version 2 and has to go on with version 1, taking b from the cache and c from the server.
TEST_F(OldVersions, AGameGoesOnWithTheSavedListWhenTheNewOneCantBeHad) {
  ASSERT_TRUE(game_.Start());
  ASSERT_EQ(game_.LoadText("late/b.txt"), "b");
  Old::SetIsSaveHashRemoteVirtual(true);
  bool isSaved = false;
  // The empty address and path make the manager use the current address and its default file name.
  Old::CreateHashRemoteVirtualOfCurrentDownLoad(
      "in use", false, "", {}, false, [&] { isSaved = true; }, "");
  ASSERT_TRUE(TestGame::RunUntil([&] { return isSaved; }));
  game_.Stop();

  // Just the list fails; bundles can still be fetched.
  game_.misbehave = [](const scenix::TestServer::Request& request) {
    const bool isList = request.target.find("files2.txt") != std::string::npos;
    return isList ? std::optional(scenix::TestServer::Answer{.status = 404}) : std::nullopt;
  };
  Old::SetIsOpenOldResVersion(true);
  Old::SetRemoteFilesUrl("http://a/resource/2/files.txt", false);
  ASSERT_TRUE(Switch());
  EXPECT_TRUE(Old::IS_OLD_RES_VERSION);
  EXPECT_EQ(Old::GetNowHashRemote()->name, "hashRemoteVirtual_1");
  ASSERT_TRUE(game_.Start());
  // Drops the requests of the start, so that those below come from the three loads.
  game_.TakeRequests();
  EXPECT_EQ(game_.LoadText("shipped.txt"), "a");
  EXPECT_EQ(game_.LoadText("late/b.txt"), "b");
  EXPECT_EQ(game_.LoadText("late/c.txt"), "c");
  const auto requests = game_.TakeRequests();
  EXPECT_THAT(requests, Contains("/resource/1/late/c.txt"));
  EXPECT_THAT(requests, Not(Contains("/resource/1/late/b.txt")));

  // Returns the content of c.txt whatever it is given, so a script bundle that went through the
  // decryptor reads as "c".
  EncryptResourceWorker::SetDecryptor([&](const scenix::Bytes&, const std::string&) {
    return scenix::ReadFile(game_.ServerFiles() / "resource/1/late/c.txt");
  });
  // Drops earlier messages; the check below is about this load alone.
  log_.Take();
  EXPECT_EQ(game_.LoadText("late/luascript"), "c");
  EXPECT_THAT(log_.Take(), Not(Contains(testing::StartsWith("Error"))));
}

// Versions 3, 5 and 7 are whole and 6 is damaged. With the server at 6, 6 is passed over and 5 is
// taken. With the server at 9 and 8 shipped, 8 wins, but 7 is stored as the newest saved one. In
// the last row the server allows 4, so 3 is taken; without a server the preloaded 7 is.
TEST_F(OldVersions, TheNewestThatTheServerAllowsAndThatIsWholeIsTaken) {
  const struct {
    int32_t remote;
    int32_t preloaded;
    int32_t shipped;
    int32_t version;
    int32_t stored;  // as the newest for later
    int32_t later;   // when there is no server then
  } cases[] = {
      {5, 0, 1, 5, 5, 5}, {6, 0, 1, 5, 5, 5}, {9, 0, 1, 7, 7, 7}, {9, 5, 1, 7, 7, 7},
      {5, 0, 5, 5, 5, 5}, {9, 0, 8, 8, 7, 8}, {2, 0, 1, 1, 0, 1}, {0, 0, 4, 4, 0, 4},
      {4, 7, 1, 3, 3, 7},  // loaded ahead of its release, it isn't taken back
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(testing::Message() << one.remote << " " << one.preloaded << " " << one.shipped);
    // Written again for each row, so that no row depends on what the one before left.
    for (const int32_t version : {3, 5, 7}) Save(version, kList);
    Save(6, "damaged");
    Preferences::DeleteAll();
    Preferences::SetInt("PreloadVirtualVersion", one.preloaded);
    // The order matters: the start without a server relies on the preference that the one with a
    // server has stored.
    for (const bool hasServer : {true, false}) {
      ASSERT_TRUE(Choose(one.shipped, one.remote, hasServer));
      const int32_t version = hasServer ? one.version : one.later;
      EXPECT_EQ(Old::GetOldResVersion(), version) << hasServer;
      // In the row where 5 is both saved and shipped, the shipped one counts.
      EXPECT_EQ(Old::isUseStreamingAssets, version == one.shipped);
      EXPECT_EQ(events_["use_old_res_version"]["OldResVersion"].ToInt(), version);
      if (hasServer) {
        EXPECT_EQ(Preferences::GetInt("MaxHashRemoteVirtualVersion"), one.stored);
      }
    }
  }
}

// Version 5 lists a bundle "art" that the package lacks. Saved with place 1, the package, it can't
// be had offline, so 3 is taken; with place 4, the server, it was never expected locally, and 5
// stays. With a server 5 is taken in both cases.
TEST_F(OldVersions, AVersionThatLacksWhatAnEarlierPackageHadWaitsForAServer) {
  const struct {
    const char* place;  // of a bundle that today's package doesn't have
    int32_t withoutServer;
  } cases[] = {{"1", 3}, {"4", 5}};
  Save(3, kList);
  for (const auto& one : cases) {
    SCOPED_TRACE(one.place);
    Save(5,
         scenix::Replace(
             kList, R"({"Android")",
             scenix::Format(R"({{"art": ["1", "h", "1", "7", "1", "{0}"], "Android")", one.place)));
    // The last round shows that a start with a server doesn't change what is chosen offline
    // afterwards.
    for (const bool hasServer : {false, true, false}) {
      ASSERT_TRUE(Choose(1, 9, hasServer));
      EXPECT_EQ(Old::GetOldResVersion(), hasServer ? 5 : one.withoutServer);
    }
    ASSERT_TRUE(Choose(1, 9, true));
    // Holds for the saved place 1 too: the place is corrected to where the bundle can be had now.
    EXPECT_EQ(Old::GetFilePathType(Old::GetNowHashRemote(), "art"), Old::FILE_PATH_TYPE::REMOTE);
  }
}

// The first round has a whole list for mark s3 and takes version 7. The second has a broken one:
// the shipped 8 is used with mark s0, and the file is deleted.
TEST_F(OldVersions, AServersOwnVersionIsReadUnderItsMark) {
  using Split = SplitServerResVerMgr;
  const auto update = game_.Data() / "server.json";
  scenix::WriteFileAtomic(update, std::string_view(R"({"se_mark": "s3"})"));
  const auto saved = game_.Data() / "NewCaching/hashRemoteVirtualFile_s3_7.txt";
  Preferences::SetInt("is_open_split_ser_launch", 1);
  Preferences::SetInt("worldid", 5);
  // The key ends in the world's number set above, 5, and leads to the file that gives the mark.
  Preferences::SetText("split_ser_local_update_path_5", update.string());
  // Ties version 7 to package version 8, the one passed to SetWholepackage below.
  Preferences::SetInt("dep_stream_ver_of_ver_7", 8);
  Old::SetIsEnableSafetySaveHash(true);
  const std::string list = scenix::Replace(kList, "luascript", "se/s3/luascript");
  for (const bool isWhole : {true, false}) {
    SCOPED_TRACE(isWhole);
    scenix::WriteFileAtomic(saved, isWhole ? list : "{");
    Split::SetIsOpenSplitServerRes(true, false, false, false);
    ASSERT_TRUE(Split::LocalUpdateInfo());
    Old::SetIsOpenOldResVersion(true);
    Old::SetWholepackage(true, 8);
    Old::remoteFilesUrlVer = 9;
    ASSERT_TRUE(Switch());
    EXPECT_EQ(Old::GetOldResVersion(), isWhole ? 7 : 8) << "what ships takes the place";
    EXPECT_EQ(Split::UseSeMark, isWhole ? "s3" : "s0");
    EXPECT_EQ(std::filesystem::exists(saved), isWhole);
    // Clears the mark and the lists, so the second round can't succeed with those of the first.
    Split::Dispose();
    HashLists::ForgetLists();
  }
  // This switch and the update answer are static, and the fixture's destructor doesn't name them.
  Old::SetIsEnableSafetySaveHash(false);
  BundleAddresses::serverUpdateJson = std::nullopt;
}

TEST_F(OldVersions, ASmallUpdateIsMadeInstead) {
  Save(7, kList);
  // Called before the manager is switched on: then neither a choice nor a callback may follow.
  Old::UseOldResVersion("why", [] { ADD_FAILURE() << "it is switched off"; });
  Old::SetIsOpenOldResVersion(true);
  Old::remoteFilesUrlVer = 9;
  // One byte over 19 MiB, which the event reports as 20: sizes are rounded up.
  Old::diffListTotalSize = (19 << 20) + 1;
  // Pairs of version and limit in MiB. The empty and the malformed pair are passed over, and 7:30
  // applies to the saved version 7; 20 is within 30, so the update is made.
  Preferences::SetText("oldVerRes_need_update", "5:10,,x:1,7:30");
  ASSERT_TRUE(Switch());
  EXPECT_TRUE(Old::needForceUpdate);
  EXPECT_FALSE(Old::IS_OLD_RES_VERSION);
  EXPECT_FALSE(Old::GetNowHashRemote());
  const scenix::Value& event = events_["use_old_res_version"];
  EXPECT_TRUE(event["open_failed"].ToBool());
  EXPECT_EQ(event["needUpdateDiffSize"].ToInt(), 20);
  EXPECT_EQ(event["nowDiffSize"].ToInt(), 30);

  // The limit must be computed in more than 32 bits, where it would wrap to 0 and refuse the
  // update.
  Preferences::SetText("oldVerRes_need_update", "7:4096");  // 2^32 bytes
  std::string text;
  int32_t size = 0;
  EXPECT_TRUE(Old::OldResVersionNeedUpdate(text, size));
  // A limit of 19 is exceeded by the single extra byte.
  Preferences::SetText("oldVerRes_need_update", "7:19");
  EXPECT_FALSE(Old::OldResVersionNeedUpdate(text, size));
}

}  // namespace
}  // namespace Druv::Base
