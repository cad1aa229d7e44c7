/*
 * Runs the delivery code in a test game whose store is a folder, where store.json scripts the
 * sizes, states and errors of the packs. The fixture ships the tables that assign bundles to packs
 * and fills the store with the server's files. A test then typically starts a download, runs
 * frames until an event or an answer arrives, and compares the cache, events, answers and log.
 * Later steps often rely on what earlier ones left in the cache. The last test needs no game and
 * checks the rules for names and timeouts.
 */
#include <filesystem>

#include <gmock/gmock.h>

#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/event_recorder.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/test_game.h"
#include "assets/delivery/odr_downloader.h"
#include "assets/delivery/odr_saver.h"
#include "assets/delivery/pad_downloader.h"
#include "assets/delivery/pad_saver.h"
#include "assets/delivery/pad_tables.h"
#include "assets/download/bg_download_file_mgr.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/device/preferences.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"

namespace com::assetdelivery {
namespace {

using Druv::Base::TestGame;
using googlepad::GooglePADDownLoaderMgr;
using scenix::Value;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Delivery = AssetDeliveryManager;
using Druv::Base::BundleAddresses;
using Druv::Base::HashLists;
namespace fs = std::filesystem;

// A game whose bundles below "late/" are in the packs "base", "ui" and "s2", and on its server.
class Packs : public testing::Test {
 protected:
  Packs() {
    // The game starts before the files are laid out, because the remote hash list and the bundles'
    // addresses are read below. A constructor cannot use ASSERT, hence EXPECT.
    EXPECT_TRUE(game.Start());
    Ship("filesPadResource.json",
         R"({"base": ["late/a.txt", "late/b.txt"], "ui": ["late/c.txt"], "s2": ["late/d.txt"]})");
    // This 5 is the version that a finished season run answers with, as in "season True 5" in the
    // first test.
    Ship("filesPackMetaData.json", R"({"s2": 5})");
    Ship("VC/files2_5.txt", HashLists::GetHashRemote()->ToJson());
    Offer("late/a.txt", "base/DeliveryResourcesde/");
    Offer("late/b.txt", "base/DeliveryResourcesde/");
    Offer("late/c.txt", "ui/DeliveryResourcesde/");
    // A season's bundles lie one folder deeper, below the season's id.
    Offer("late/d.txt", "s2/DeliveryResourcesde/s2/");
  }

  static void Ship(std::string_view name, const std::string& text) {
    scenix::WriteFileAtomic(ShippedPath(name), text);
  }
  // Puts the server's own file into the pack, so that it fits the hash list. Calling it again
  // repairs a file that a test has damaged.
  void Offer(const std::string& bundle, const std::string& folder) const {
    const std::string url = BundleAddresses::GetResUrl(bundle).value();
    // The cut removes the server's address with its slash. What is left must be relative, since
    // joining a path that begins with a slash would discard ServerFiles().
    scenix::WriteFileAtomic(
        store / (folder + bundle),
        scenix::ReadFile(game.ServerFiles() / url.substr(game.Url("/").size())));
  }
  // Replaces the whole script, so a pack that the new one doesn't name is delivered normally
  // again.
  void Story(std::string_view story) const { scenix::WriteFileAtomic(store / "store.json", story); }

  // The callback is empty, so the flag is what shows success. A failed ASSERT leaves this helper
  // but not the test that called it.
  void Initialize() {
    Delivery::Initialize({});
    ASSERT_TRUE(TestGame::RunUntil(&Delivery::IsInitialized));
  }
  // Counts from the start of the test, so waiting for a second event of the same name takes a
  // count of 2.
  bool Await(const std::string& event, size_t count = 1) const {
    return TestGame::RunUntil([&] { return events.Count(event) >= count; });
  }
  bool AwaitAnswers(size_t count) const {
    return TestGame::RunUntil([&] { return answers.size() >= count; });
  }
  // Looks for the file under the hash in the remote list, so a copy kept under another hash would
  // not count.
  static bool IsCached(const std::string& bundle) {
    return fs::exists(Druv::Base::BgDownloadFileMgr::GetDataPathOfHash(
        bundle, HashLists::GetHashRemote()->GetHash(bundle)));
  }
  // Notes an answer as text, such as "base True 0". The name is captured by value because the
  // callback is called long after this function has returned.
  RunCallback Answer(const std::string& who) {
    return [this, who](bool success, int32_t version) {
      answers.push_back(scenix::Format("{0} {1} {2}", who, success, version));
    };
  }

  // The recorders are declared before the game, so they exist while it is built and are destroyed
  // after it.
  scenix::LogRecorder log;
  Druv::Base::EventRecorder events;
  std::vector<std::string> answers;
  TestGame game{{{"bundles/late/a.txt", "A"},
                 {"bundles/late/b.txt", "B"},
                 {"bundles/late/c.txt", "C"},
                 {"bundles/late/d.txt", "D"}},
                R"({"onlyOnServer": ["late/"]})"};
  // Has to follow the game, from whose package folder it is computed.
  const fs::path store = game.Package().parent_path() / "asset_packs";
};

constexpr char kSaved[] = "Google_Pad_Start_SaveFile_Success";

TEST_F(Packs, ReachTheCacheAndSpareTheNextStartItsDownloads) {
  // Nothing is initialised yet, so this run is refused and "too early" must be missing from the
  // answers below.
  Delivery::DownloadAll(Answer("too early"));
  Initialize();
  Story(
      R"({"ui": {"steps": [{"status": "WaitingForWifi"}, {"status": "Retrieving", "frames": 5}, {"status": "Available"}]}})");
  Delivery::DownloadAll(Answer("base"));
  // The base run has just claimed the downloading flag, so this one is refused and never answers.
  Delivery::TryDownloadSeasonRes("s2", Answer("refused"));
  ASSERT_TRUE(AwaitAnswers(1));
  // The base run is over, and it must have left the season's bundle alone.
  EXPECT_FALSE(Delivery::IsDownloading() || IsCached("late/d.txt"));
  const Value& downloaded = events["Goolge_PAD_Download_Success"];
  // The recorder returns the latest event of a name. The script holds ui back, so ui arrives after
  // base.
  EXPECT_EQ(downloaded[" asset_pack_name"], Value("ui"));
  EXPECT_TRUE(downloaded["downloadState"].ToBool() && downloaded["time_consuming"].AsText());

  Delivery::TryDownloadSeasonRes("s2", Answer("season"));
  ASSERT_TRUE(AwaitAnswers(2));
  EXPECT_THAT(answers, ElementsAre("base True 0", "season True 5"));
  // A pack leaves the saved list once its bundles are in the cache, so nothing is left to catch up
  // on at the next start.
  EXPECT_THAT(GooglePADDownLoaderMgr::GetDownloadingPacks(), IsEmpty());

  game.Stop();
  ASSERT_TRUE(game.Start());
  ASSERT_TRUE(TestGame::RunUntil([] {
    return HashLists::IsNewCaching("late/a.txt") && HashLists::IsNewCaching("late/d.txt");
  }));
  // Throws away the requests of the start itself, so that the check below sees just those of the
  // two loads. There must be none, as both bundles are in the cache.
  game.TakeRequests();
  EXPECT_EQ(TestGame::LoadText("late/a.txt").value() + TestGame::LoadText("late/d.txt").value(),
            "AD");
  EXPECT_THAT(game.TakeRequests(), IsEmpty());
}

TEST_F(Packs, WithADamagedBundleSaveTheOthers) {
  scenix::WriteFileAtomic(store / "base/DeliveryResourcesde/late/a.txt",
                          std::string_view("damaged"));
  Initialize();
  Delivery::DownloadSingle("base");
  ASSERT_TRUE(Await(kSaved));
  EXPECT_FALSE(IsCached("late/a.txt"));
  EXPECT_EQ(events["Google_Pad_Start_SaveFileFile_Failed"]["time_consuming"], Value("late/a.txt"));
  Offer("late/a.txt", "base/DeliveryResourcesde/");
  Delivery::DownloadSingle("base");
  ASSERT_TRUE(Await(kSaved, 2));
  // The first pass saved b, so the second skips it and saves the repaired a. The rate counts new
  // copies alone: 1 of 2 is 50.00%, although nothing failed.
  EXPECT_EQ(events[kSaved]["message"],
            Value("Pack: base, Total: 2, Success: 1, Skipped: 1, Failed: 0, Rate: 50.00%"));
  // A pack that the store doesn't know fails as early as the query for its size.
  Delivery::DownloadSingle("unknown");
  EXPECT_TRUE(Await("Google_PAD_SingleQuerySize_Failed"));
}

TEST_F(Packs, OfManyBundlesAreSavedInFewFrames) {
  constexpr int kMany = 100;
  std::string bundles = R"("late/a.txt")";
  for (int i = 1; i < kMany; ++i) bundles += R"(, "late/a.txt")";
  // Replaces the fixture's table before Initialize, so that the downloader works with the 100
  // entries.
  Ship("filesPadResource.json", R"({"base": [)" + bundles + "]}");
  using Saver = googlepad::GooglePADSaveFileHelper;
  // With a budget of a million milliseconds and a batch of 100, neither time nor number should end
  // a frame's work early.
  const auto budget = std::exchange(Saver::CopyFrameBudgetMs, 1e6f);
  const auto batch = std::exchange(Saver::PadCopyBatchSize, kMany);
  Initialize();
  Delivery::DownloadSingle("base");
  ASSERT_TRUE(Await("Goolge_PAD_Download_Success"));
  // Counting begins when the pack has arrived, so the frames of the download don't matter.
  const int arrived = scenix::Time::FrameCount();
  ASSERT_TRUE(Await(kSaved));
  // At one bundle a frame, 100 entries would take about 100 frames; fewer than 50 shows that they
  // are saved in groups.
  EXPECT_LT(scenix::Time::FrameCount() - arrived, kMany / 2);
  // Both settings are static and outlive the fixture, so they are put back for the tests that
  // follow.
  Saver::CopyFrameBudgetMs = budget;
  Saver::PadCopyBatchSize = batch;
}

TEST_F(Packs, ThatFailNeverAnswerWhateverElseIsSaved) {
  Story(R"({"ui": {"steps": [{"status": "Failed", "error": "NetworkError"}]}})");
  Initialize();
  Delivery::DownloadAll(Answer("base"));
  // With ui failed, this event comes from base: one bad pack doesn't keep another from being
  // saved.
  ASSERT_TRUE(Await(kSaved));
  EXPECT_EQ(events["Goolge_PAD_Download_Fail"]["message"], Value("Failed"));
  // Saving a pack from outside the run must not be mistaken for the run's completion.
  Delivery::DownloadSingle("s2");
  ASSERT_TRUE(Await(kSaved, 2));
  // Gives a late, wrong answer five more frames in which to show up.
  for (int i = 0; i < 5; ++i) scenix::FrameLoop::Step(0.02);
  EXPECT_THAT(answers, IsEmpty());
  // The failed pack stays noted, while base and s2 were taken off the list when they were saved.
  EXPECT_THAT(GooglePADDownLoaderMgr::GetDownloadingPacks(), ElementsAre("ui"));
}

TEST_F(Packs, CanBeAskedForAgainHoweverARunEnded) {
  Initialize();
  // Asking the store for ui throws, which must end the run and give back the downloading flag, or
  // the later runs would be refused.
  Story(R"({"ui": {"throws": "no store"}})");
  Delivery::DownloadAll(Answer("no store"));
  ASSERT_TRUE(Await("Google_Pad_RetrieveAssetPack_Failed"));
  EXPECT_EQ(events.Count("Google_PAD_AllQuerySize_Failed"), 1u);
  ASSERT_TRUE(TestGame::RunUntil([] { return !Delivery::IsDownloading(); }));

  Story("{}");
  Delivery::DownloadAll(Answer("restarted"));
  ASSERT_TRUE(Await("Goolge_PAD_Download_Success"));
  // Drops the routines of the run "restarted", which therefore never answers. The next run must
  // still be accepted and come to its end.
  scenix::Dispatcher::Clear();  // as a restart of the game does
  Delivery::DownloadAll(Answer("base"));
  ASSERT_TRUE(AwaitAnswers(1));
  EXPECT_THAT(answers, ElementsAre("base True 0"));
}

TEST_F(Packs, ThatAreLateAreReportedOnceAndStillSaved) {
  Initialize();
  // 104857600 bytes are 100 MB, which allows 240 + 100 × 1.5 = 390 seconds without progress. The
  // size of ui takes far more frames than this test runs, so its query must time out and the
  // download go on without it.
  Story(
      R"({"base": {"size": 104857600, "steps": [{"status": "Retrieving", "frames": 1200}, {"status": "Available"}]},
            "ui": {"sizeFrames": 100000}})");
  Delivery::DownloadAll(Answer("base"));
  // Each frame counts as one second, so the 1200 frames of base pass the 390 seconds. The bound of
  // 2500 ends the loop if the packs never arrive.
  for (int i = 0; i < 2500 && events.Count("Goolge_PAD_Download_Success") < 2; ++i)
    scenix::FrameLoop::Step(1);
  ASSERT_TRUE(AwaitAnswers(1));
  EXPECT_EQ(events.Count("Goolge_PAD_Download_Progress_TimeOut"), 1u);
  // The 1200 seconds also exceed the total of 1100 that 100 MB are given, but a pack already
  // reported as late is not reported again.
  EXPECT_EQ(events.Count("Goolge_PAD_Download_TimeOut"), 0u);
  EXPECT_THAT(log.Take(), testing::IsSupersetOf({HasSubstr("base no-progress timeout (390s)"),
                                                 HasSubstr("ui size query timeout")}));
}

TEST_F(Packs, ThatArrivedWhileTheGameWasClosedAreSavedAtTheNextStart) {
  // An unreadable list must not stop the check, which here runs before Initialize as well.
  scenix::Preferences::SetText(GooglePADDownLoaderMgr::DOWNLOADING_PACKS_KEY, "damaged");
  Delivery::CheckDownloadEndPacksSave();
  GooglePADDownLoaderMgr::SaveDownloadingPacks({"base", "ui"});
  // Fetched straight from the store, past the manager, so the pack has arrived but nothing has
  // saved it, as if the game had been closed.
  const auto request = scenix::AssetPacks::Retrieve("ui");
  ASSERT_TRUE(TestGame::RunUntil([&] { return request->IsDone(); }));
  Initialize();
  Delivery::CheckDownloadEndPacksSave();
  ASSERT_TRUE(Await("Google_PAD_All_Complete"));
  // Two packs were noted but just ui has arrived, hence 1. The other stays on the list for a later
  // check.
  EXPECT_EQ(events["Google_PAD_Check_Download_End"]["message"], Value("Check Pad DownloadEnd :1"));
  EXPECT_TRUE(IsCached("late/c.txt"));
  EXPECT_THAT(GooglePADDownLoaderMgr::GetDownloadingPacks(), ElementsAre("base"));
}

TEST_F(Packs, WithoutTheirTablesAnswerAllTheSame) {
  // A lone bracket is not valid JSON, and the second table is removed altogether, so both ways of
  // failing are covered.
  Ship("filesPadResource.json", "[");
  fs::remove(ShippedPath("filesPackMetaData.json"));
  Initialize();
  EXPECT_THAT(ToText(events["Google_PAD_hash_Expand_Failed"]["message"]),
              HasSubstr(" failed!  Error:"));
  Delivery::DownloadAll(Answer("nothing"));
  // With no packs to fetch, the flag is free again before a single frame has run.
  EXPECT_FALSE(Delivery::IsDownloading());
  Delivery::GetSeasonVersion("s2", [&](int32_t version) { Answer("version")(true, version); });
  ASSERT_TRUE(AwaitAnswers(1));
  // Shows two things: an unknown version is answered with 0, and the run without packs gave no
  // answer.
  EXPECT_THAT(answers, ElementsAre("version True 0"));
  EXPECT_EQ(events.Count("Google_PAD_Pack_MateData_Failed"), 1u);
}

TEST_F(Packs, OfTheOtherStoreAreSavedThreeAFrame) {
  using odr::ODRSaveFileHelper;
  Delivery::InitializeiOSODR([&](bool success) { Answer("init")(success, 0); });
  // Checked without running a frame: on this platform the failure is answered inside the call.
  EXPECT_THAT(answers, ElementsAre("init False 0"));
  EXPECT_EQ(events.Count("ODR_Init_Failed"), 1u);

  const auto list = HashLists::GetHashRemote();
  const std::string file = store / "ui/DeliveryResourcesde/late/c.txt";
  const odr::ODRCopyAsset good{"ui", "late/c.txt", file, list->GetCheckSum("late/c.txt"), list};
  // Offers the file of c as a, with a checksum of 1 and no list, so this copy has to fail.
  const odr::ODRCopyAsset wrong{"ui", "late/a.txt", file, 1, nullptr};
  const auto routine =
      scenix::Dispatcher::StartRoutine(ODRSaveFileHelper::CopyRoutine({wrong, wrong, wrong, good}));
  // The routine runs up to its first wait inside StartRoutine. By then the three bad assets have
  // used up the first frame's share, and the good one is still to come.
  EXPECT_EQ(events.Count("ODR_CopyNewCacheData_Failed"), 3u);
  EXPECT_FALSE(IsCached("late/c.txt"));
  ASSERT_TRUE(TestGame::RunUntil([&] { return !routine.IsRunning(); }));
  EXPECT_TRUE(IsCached("late/c.txt"));
  EXPECT_THAT(log.Take(),
              Contains(HasSubstr("[ODR] Total: 4 | Success: 1 | Skipped: 0 | Failed: 3")));

  Ship("odr_rename_map.json", R"({"ui": {"a": "b"}})");
  Ship("fileODRResource.json", R"({"ui": [], "base_S3": [], "assets1": []})");
  // Before the map is loaded, a name comes back unchanged; afterwards "a" becomes "b".
  EXPECT_EQ(ODRSaveFileHelper::GetRenamedFileName("ui", "a"), "a");
  scenix::Dispatcher::StartRoutine(ODRSaveFileHelper::LoadODRRenameMap());
  scenix::Dispatcher::StartRoutine(odr::ODRDownloaderMgr::InitODRDownloaderHandle({}));
  ASSERT_TRUE(TestGame::RunUntil([] {
    return odr::ODRDownloaderMgr::IsInit && ODRSaveFileHelper::GetRenamedFileName("ui", "a") == "b";
  }));
  EXPECT_EQ(odr::ODRDownloaderData::GetBaseResDic().Size(), 1u);
  EXPECT_EQ(odr::ODRDownloaderData::GetSeasonResDic("assets1").Size(), 2u);
}

TEST(PackRules, NameABundlesPackAndGiveItTime) {
  // Below art, in either case, the first two folders are joined with an underscore, and elsewhere
  // the first one is the name. Backslashes divide like slashes, the case of letters is kept, and
  // base gets a prefix.
  for (const auto& [bundle, pack] : {std::pair{"art/ui/x", "art_ui"},
                                     {"ART\\ui\\x", "ART_ui"},
                                     {"base/x", "on_demand_base"},
                                     {"ui/x", "ui"},
                                     {"art", "art"},
                                     {"/", ""}}) {
    EXPECT_EQ(googlepad::PADAndODRConfig::GetAssetPackNameFromABName(bundle), pack);
  }
  const googlepad::GooglePADTimeoutConfig config;
  // For 2 GB the formula gives 240 + 2048 × 1.5 = 3312 seconds, which is cut to 600. A size of 0
  // gets the longest limits, not the 240 that the formula would give.
  for (const auto& [size, total, stalled] :
       {std::tuple{int64_t{100} << 20, 1100, 390}, {int64_t{2} << 30, 5400, 600}, {0, 5400, 600}}) {
    EXPECT_EQ(config.CalculateTotalTimeout(size), total);
    EXPECT_EQ(config.CalculateNoProgressTimeout(size), stalled);
  }
  EXPECT_THAT(config.GetConfigSummary(),
              HasSubstr("\nNo Progress Timeout Range: 120s ~ 600s (2.0min ~ 10.0min)\n  Formula: "
                        "Clamp(240 + MB×1.5, 120, 600)"));
}

}  // namespace
}  // namespace com::assetdelivery
