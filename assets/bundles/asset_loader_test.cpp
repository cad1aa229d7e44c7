/*
 * Drives the loader through a whole TestGame, with a package, a server and a log of the requests
 * that reached it. The first tests load by name and check both the answer and where it came from,
 * or that a hopeless request is still answered. The next goes straight to addresses while the
 * server fails a set number of times. The last needs no game and checks only the folders that
 * BaseLoader derives from the device profile.
 */
#include "assets/bundles/asset_loader.h"

#include <atomic>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/test_game.h"
#include "assets/download/web_request_track.h"
#include "engine/base/test_folder.h"
#include "engine/device/device.h"
#include "engine/frame/time.h"

namespace Druv::Base {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Not;

TEST(AssetLoader, GetsWhatShipsAndWhatDoesNot) {
  TestGame game(
      {{"bundles/shipped.txt", "from the package"}, {"bundles/late/a.txt", "from the server"}},
      R"({"onlyOnServer": ["late/"]})");
  ASSERT_TRUE(game.Start());
  // Empties the log of what the start itself requested, so that the checks below see only their
  // own loads.
  game.TakeRequests();
  EXPECT_EQ(game.LoadText("shipped.txt"), "from the package");
  EXPECT_THAT(game.TakeRequests(), Not(Contains("/resource/1/shipped.txt")));
  EXPECT_EQ(game.LoadText("late/a.txt"), "from the server");
  EXPECT_THAT(game.TakeRequests(), Contains("/resource/1/late/a.txt"));
  // The same name again must be answered without a second download.
  EXPECT_EQ(game.LoadText("late/a.txt"), "from the server");
  EXPECT_THAT(game.TakeRequests(), Not(Contains("/resource/1/late/a.txt")));
}

TEST(AssetLoader, AnswersWithNoneWhatCanNeverBeHad) {
  TestGame game({{"bundles/late/a.txt", "x"}, {"bundles/late/b.txt", "x"}},
                R"({"onlyOnServer": ["late/"]})");
  ASSERT_TRUE(game.Start());
  EXPECT_EQ(game.LoadText("no/such.txt"), std::nullopt);
  // Asked twice on purpose: the first failure must not leave the second request waiting for ever.
  EXPECT_EQ(game.LoadText("no/such.txt"), std::nullopt);
  // Removed only after the start, so the game still expects the file and finds out during the
  // download that it is gone.
  std::filesystem::remove_all(game.ServerFiles() / "resource/1/late");
  EXPECT_EQ(game.LoadText("late/a.txt"), std::nullopt);
  // A name not tried before, so that its answer can't stem from the failure of a.txt.
  BundleAddresses::s_IsEnableHttpsocket2Rewww = false;
  EXPECT_EQ(game.LoadText("late/b.txt"), std::nullopt);
}

// Straight from an address: the fourth try is the last.
TEST(AssetLoader, LoadsFromAddresses) {
  TestGame game({{"bundles/a.txt", "text"}}, "{}");
  std::atomic<int> failures = 0;
  // With failures at 3, three requests see 3, 2 and 1 and get the 404, and the fourth sees 0 and
  // passes. Below zero everything passes, so the start is undisturbed and each load sets the
  // number afresh.
  game.misbehave = [&](const scenix::TestServer::Request&) {
    return failures-- > 0 ? std::optional(scenix::TestServer::Answer{.status = 404, .body = "page"})
                          : std::nullopt;
  };
  ASSERT_TRUE(game.Start());
  const std::string url = BundleAddresses::GetResUrl("a.txt").value();
  // Makes the pauses of one second between the tries pass quickly.
  scenix::Time::SetScale(100);
  WebRequestTrack::StatusLevel = -1;  // its batches outlive a test
  std::vector<std::string> answers;
  const auto load = [&](int failed, const std::string& address) {
    failures = failed;
    // Counted before the call, because an empty address may be answered while the call still runs.
    const size_t before = answers.size();
    AssetLoader::LoadAssetBundleWebRes(address, [&](scenix::Ref<scenix::AssetBundle> bundle) {
      answers.push_back(bundle ? bundle->GetAssetNames().front() : "none");
    });
    EXPECT_TRUE(TestGame::RunUntil([&] { return answers.size() > before; }));
  };
  // Three failures leave the fourth try to succeed; four use up all tries. The JSON file downloads
  // well but is no bundle, and the empty address never reaches the server.
  load(3, url);
  load(4, url);
  load(0, game.Url("/update.json"));
  load(0, "");
  EXPECT_THAT(answers, ElementsAre("a", "none", "none", "none"));

  std::vector<std::optional<size_t>> sizes;
  // The number of failures also serves as the index of the round: round 0 waits for the first
  // answer, round 1 for the second. One failure is enough for none, as bytes are not tried again.
  for (int failed : {0, 1}) {
    failures = failed;
    AssetLoader::LoadAssetBundleWebByte(url, [&](const std::optional<scenix::Bytes>& bytes) {
      sizes.push_back(bytes ? std::optional(bytes->size()) : std::nullopt);
    });
    EXPECT_TRUE(TestGame::RunUntil([&] { return sizes.size() > static_cast<size_t>(failed); }));
  }
  EXPECT_THAT(sizes,
              ElementsAre(std::filesystem::file_size(game.ServerFiles() / "resource/1/a.txt"),
                          std::nullopt));
  // Both settings are static and would carry over into later tests of the same process.
  scenix::Time::SetScale(1);
  WebRequestTrack::StatusLevel = 0;
}

TEST(AssetLoader, KnowsItsFoldersOnEachPlatform) {
  const scenix::TestFolder folder;
  scenix::Device::SetFolders(folder / "data", "/game/shipped");
  // Android and iOS save below the data folder, Windows beside the shipped folder, and the editor
  // below the working directory, there with Android's bundles although it runs on Linux.
  const struct {
    const char* platform;
    bool isEditor;
    std::string saved;
    std::string shipped;
  } cases[] = {
      {"Android", false, (folder / "data/AssetBundles/Android/").string(), "Android/"},
      {"iOS", false, (folder / "data/AssetBundles/iOS/").string(), "iOS/"},
      {"Windows", false, "/game/PersistentAssets/AssetBundles/Windows/", "Windows/"},
      {"Linux", true, std::filesystem::current_path().string() + "/AssetBundles/Android/",
       "Android/"},
  };
  for (const auto& one : cases) {
    scenix::DeviceProfile profile;
    profile.platform = one.platform;
    profile.isEditor = one.isEditor;
    scenix::Device::SetProfile(profile);
    // The saved location is expected as a file URL, the shipped one as a plain path.
    EXPECT_EQ(BaseLoader::GetBasePersistentUrl(), "file://" + one.saved);
    EXPECT_EQ(BaseLoader::GetStreamingAssetsFullPath("a"),
              "/game/shipped/AssetBundles/" + one.shipped + "a");
  }
  // Puts the default profile back for the tests that follow.
  scenix::Device::SetProfile({});
}

}  // namespace
}  // namespace Druv::Base
