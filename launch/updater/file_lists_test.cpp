/*
 * Plays the start of the game against a test server and checks which file list wins: the server's,
 * its saved copy, an older version's or the shipped one. Most cases publish a second version,
 * amend the package or the server's answers, run the updater and then read the finish_id of its
 * event, the requests made and the script's edition. That edition is "first" for the shipped
 * content and "second" for the published one. The last case calls CombineHashCheck directly on
 * small lists.
 */
#include "assets/bundles/hash_lists.h"
#include "assets/selection/old_res_version_manager.h"
#include "assets/selection/split_server_res_ver_mgr.h"
#include "engine/base/file.h"
#include "engine/device/preferences.h"
#include "launch/updater/assets_sync.h"
#include "launch/updater/test_updater.h"

namespace Launch {
namespace {

using Druv::Base::hashCheck;
using Druv::Base::HashLists;
using Old = Druv::Base::OldResVersionManager;
using testing::ElementsAre;
namespace fs = std::filesystem;

class FileLists : public UpdaterTest {
 protected:
  // Only the script differs from the first version, so a correct update fetches that bundle and
  // leaves art/note.txt alone.
  void PublishSecond() {
    Publish(R"("version": 2)", {{"bundles/luascript/edition.lua", "return 'second'"}});
  }
  int64_t FinishId() const { return events["update_file_finish"]["finish_id"].ToInt(); }
};

TEST_F(FileLists, ByDefaultTheGameStartsOnWhatItHasAndItsScriptsFetchTheNewerVersion) {
  PublishSecond();
  ASSERT_TRUE(Play());
  EXPECT_EQ(Run("return edition"), "first");
  // 4 stands for an older complete version: old versions are on by default, so PrepareHashCheck
  // doesn't wait for the server's list.
  EXPECT_EQ(FinishId(), 4);
  EXPECT_EQ(CountRequests("/resource/"), 0u);

  testing::internal::CaptureStdout();
  Run("upgrade.Check()");
  const bool hasRestarted = RunUntil([] { return Run("return starts").ToInt() == 2; });
  testing::internal::GetCapturedStdout();
  ASSERT_TRUE(hasRestarted);
  EXPECT_EQ(Run("return edition"), "second");
  EXPECT_EQ(CountRequests("art/note.txt"), 0u);  // it hasn't changed
  EXPECT_EQ(CountRequests("luascript"), 1u);

  // The server now gives empty answers, so "second" can only come from what the upgrade stored on
  // the device.
  AnswerWith("/", {.raw = ""});
  ASSERT_TRUE(Play(kQuick));
  EXPECT_EQ(Run("return edition"), "second");
  EXPECT_EQ(game.LoadText("art/late/story.txt"), "a story");

  // A list cut off in the middle can't be used, and the game falls back to the shipped version
  // instead of failing to start.
  scenix::WriteFileAtomic(Cache() / "hashRemoteVirtualFile2.txt", "{\"list\": {");
  ASSERT_TRUE(Play(kQuick));
  EXPECT_EQ(Run("return edition"), "first");
}

TEST_F(FileLists, WithoutOldVersionsTheServersListIsFetchedOnceAndAgainWhenItsCopyIsDamaged) {
  AmendPackage({{"is_open_old_res_version", false}});
  PublishSecond();
  ASSERT_TRUE(Play());
  EXPECT_EQ(Run("return edition"), "second");
  // 1 is a list fetched from the server, and 2 below is its saved copy, taken because the address
  // is the same.
  EXPECT_EQ(FinishId(), 1);
  EXPECT_GT(Old::diffListTotalSize, 0);

  ASSERT_TRUE(Update());
  EXPECT_EQ(FinishId(), 2);

  std::string saved = Read(Bundles() / "localfiles.txt");
  // Turns the "a" of the name into a backquote. The text is still well-formed JSON, so only the
  // seal can tell that it is damaged.
  saved.at(saved.find("art/note.txt")) ^= 1;
  scenix::WriteFileAtomic(Bundles() / "localfiles.txt", saved);
  ASSERT_TRUE(Update());
  EXPECT_EQ(FinishId(), 1) << "one wrong bit";

  scenix::WriteFileAtomic(Bundles() / "localfiles.txt", "{\"list\": {");
  // The persistent list is damaged too. It is read as an empty one, and the game must still start.
  scenix::WriteFileAtomic(Bundles() / "files.txt", "damaged");
  ASSERT_TRUE(Play());
  EXPECT_EQ(FinishId(), 1);
}

TEST_F(FileLists, WithResourcesOfTheServersOwnTheListIsNotWeighed) {
  AmendPackage({{"is_open_old_res_version", false}});
  PublishSecond();
  const scenix::Delegate<void()> open = [] {
    Druv::Base::SplitServerResVerMgr::IsOpenSplitServerRes = true;
  };
  U::onSetReviewFinish.Add(open);
  // The result is kept and the delegate removed before the assertion, which would leave the
  // function on failure and let the delegate act on later tests.
  const bool isPlaying = Play();
  U::onSetReviewFinish.Remove(open);
  ASSERT_TRUE(isPlaying);
  EXPECT_THAT(Log(), testing::HasSubstr("for SplitServerRes, isOldRes: False"));
  // This line is logged by WeighRemoteList, so its absence shows that the branch for split servers
  // was taken.
  EXPECT_THAT(Log(), testing::Not(testing::HasSubstr("downLoad-res-size")));
  EXPECT_EQ(Run("return edition"), "second");
}

TEST_F(FileLists, TheListIsAskedForOnEveryHostOfTheUpdateFile) {
  AmendPackage({{"is_open_old_res_version", false}});
  // The list's own host always fails, so the list can only come from the other host named in
  // update_urls.
  const scenix::TestServer broken([](const Request&) { return Answer{.status = 503}; });
  AmendServer({{"files_url", broken.Url("/resource/1/files.txt")},
               {"update_urls", scenix::ValueList{broken.Url("/a.json"), game.Url("/b.json")}}});
  ASSERT_TRUE(Update());
  EXPECT_EQ(events["update_file_finish"]["url"], game.Url("/resource/1/files2.bytes"));
  // The preference keeps the address that was asked for, not the host that answered.
  // WaitForRemoteList compares it with the former, so the saved copy is found next time.
  EXPECT_EQ(scenix::Preferences::GetText("filesVer_new"), broken.Url("/resource/1/files2.bytes"));
}

TEST_F(FileLists, AfterThreeArchivesThatDoNotUnpackThePlainListIsTaken) {
  AmendPackage({{"is_open_old_res_version", false}});
  AnswerWith("files2.bytes", {.body = "no archive"});
  ASSERT_TRUE(Update(kQuick));
  EXPECT_EQ(events["update_file_finish"]["url"], game.Url("/resource/1/files2.txt"));
  const std::string lines = Log();
  size_t failures = 0;
  // Moving on by one after each hit keeps find from returning the same place again.
  for (size_t at = 0; (at = lines.find("解压失败", at)) != lines.npos; ++at) ++failures;
  EXPECT_EQ(failures, 3u);
}

TEST_F(FileLists, TheShippedListStandsInOnlyWhenTheServerAllowsIt) {
  AmendPackage({{"is_open_old_res_version", false}});
  // The pattern covers both files2.bytes and files2.txt, so the plain list can't step in either.
  AnswerWith("/files2.", {.status = 503});
  Begin();
  ASSERT_TRUE(RunUntil([&] { return CountRequests("/files2.") > 0; }));
  // Ten is beyond the default limit of six, yet the updater still waits because use_inner_files
  // isn't "true".
  RunFor(10);
  EXPECT_TRUE(Updater());

  AmendServer({{"use_inner_files", "true"}});
  ASSERT_TRUE(Play(kQuick));
  EXPECT_EQ(events.Count("download_files2_timeout"), 1u);
  // 5 is the shipped list, used once waiting was given up and no older version was there.
  EXPECT_EQ(FinishId(), 5);
}

TEST_F(FileLists, ACollectionsKeyTakesThePlaceOfTheResourceKey) {
  AmendPackage(
      {{"is_open_old_res_version", false}, {"res_key", "a"}, {"collection_res_key", "all"}});
  ASSERT_TRUE(Update());
  EXPECT_EQ(HashLists::res_key, "all");
  EXPECT_TRUE(U::GetHashRemoteParseJson()->Contains("art/note.txt"));
}

// "both" is shipped in the wanted version, so its download goes; "gone" has an entry but no file
// and is forgotten; "saved" has its file and stays; "shipped" gains an entry from the package.
TEST_F(FileLists, CombiningPrefersShippedBundlesAndForgetsSavedOnesThatAreGone) {
  const auto list = [](const char* entries) {
    return hashCheck::Parse(std::string(R"({"list": {)") + entries + "}}", "", "");
  };
  const auto persistent = list(R"("both": ["1", "a"], "gone": ["2", "b"], "saved": ["2", "c"])");
  for (const char* name : {"both", "saved"}) scenix::WriteFileAtomic(Bundles() / name, "x");
  Idle().CombineHashCheck(
      list(R"("both": ["1", "a"], "gone": ["2", "b"], "saved": ["2", "c"], "shipped": ["1", "d"])"),
      persistent, list(R"("both": ["1", "a"], "shipped": ["1", "d"])"));
  EXPECT_THAT(hashCheck::Parse(Read(Bundles() / "files.txt"), "", "")->GetListKeys(),
              ElementsAre("both", "saved", "shipped"));
  EXPECT_FALSE(fs::exists(Bundles() / "both"));

  // With the file removed, a write by UpdateFileTxt would show at once.
  fs::remove(Bundles() / "files.txt");
  global::AssetsSync::Instance()->UpdateFileTxt(persistent);  // it is no longer dirty
  EXPECT_FALSE(fs::exists(Bundles() / "files.txt"));
}

}  // namespace
}  // namespace Launch
