/*
 * Runs the start-up against the local server of a TestGame and checks where its update file comes
 * from: hosts that all fail, an encrypted file, and a reviewed build that needs no server. RunOnce
 * drives Initialize alone, so that a failed run isn't followed by another and its requests can be
 * counted. The other tests go through TestGame::Start and the loader. The settings are static and
 * shared by the whole process, so each test has to leave them as it found them.
 */
#include <optional>
#include <string>

#include <gmock/gmock.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/base_loader.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/event_recorder.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/test_game.h"
#include "assets/versions/update_info.h"
#include "core/logging/log_help_base.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/frame/dispatcher.h"

namespace Druv::Base {
namespace {

using M = AssetBundleManager;
using scenix::TestServer;
using testing::ElementsAre;

class StartUp : public testing::Test {
 protected:
  // Runs after the test's own TestGame is gone, and puts back the statics that a test or the
  // start-up may have changed.
  ~StartUp() override {
    BundleAddresses::UPDATE_CONFIG = "update.json";
    BundleAddresses::DNS_IND = 0;
    BundleAddresses::URL_LENGTH = 2;
    global::LogHelpBase::bPrintT = true;  // a reviewed build switches it off
  }
  // One run of the manager's start-up, without the loader that tries again.
  static bool RunOnce() {
    // Initialize looks for its files under these two folders, so they have to be set first.
    BundlePaths::SetBaseDownloadingURL(BaseLoader::GetBasePersistentUrl());
    BundlePaths::SetBaseInternalPath(BaseLoader::GetStreamingAssetsPath());
    const auto run = scenix::Dispatcher::StartRoutine(M::Initialize("Android"));
    // False when the run doesn't end within RunUntil's time.
    return TestGame::RunUntil([&] { return !run.IsRunning(); });
  }
};

TEST_F(StartUp, AsksTheHostsForTheUpdateFileInTurnAndThenStops) {
  TestGame game({{"bundles/a.txt", "a"}}, "{}");
  const scenix::LogRecorder log;
  const EventRecorder events;
  game.misbehave = [](const TestServer::Request&) {
    return std::optional(TestServer::Answer{.status = 503});
  };
  // The server's address is known only at run time, so it is taken from the update file that was
  // packed with it.
  const auto shipped = UpdateInfo::FromJson(
      *scenix::TryReadText(game.Package() / "AssetBundles/Android/update.json"));
  const std::string server = BundleAddresses::GetDNS(*shipped->UpdateUrl).value();
  // TakeLocalUpdate tries the saved copy first, so these hosts win over the shipped ones. The
  // address ending in /x is not asked, because DNS_IND 0 points into the list of hosts.
  scenix::WriteFileAtomic(game.Data() / "AssetBundles/Android/update.json",
                          R"({"update_url": ")" + server + R"(/x", "update_urls": [")" + server +
                              R"(/0", ")" + server + R"(/1", ")" + server + R"(/2"]})");
  for (const bool isReviewing : {false, true}) {
    // A run leaves the index where it stopped: after 11 moves over three hosts that is 2. Both
    // rounds must begin at /0.
    BundleAddresses::DNS_IND = 0;
    HashLists::s_IsLocalReviewing = isReviewing;
    game.TakeRequests();
    ASSERT_TRUE(RunOnce());
    // URL_LENGTH 2 times 6 rounds makes 12 requests, which is four times through the three hosts.
    EXPECT_THAT(game.TakeRequests(), ElementsAre("/0", "/1", "/2", "/0", "/1", "/2", "/0", "/1",
                                                 "/2", "/0", "/1", "/2"));
    EXPECT_EQ(HashLists::hashPersistent, nullptr) << "it went on without an update file";
  }
  // The attempts count from 0, so the twelfth failure reports 11.
  EXPECT_EQ(events["update_config_error"]["times"].ToInt(), 11);
  HashLists::s_IsLocalReviewing = false;
}

TEST_F(StartUp, ReadsTheEncryptedUpdateFileOfADisguisedPackage) {
  TestGame game({{"bundles/a.txt", "hello"},
                 {"resources/game_config.json", R"({"UPDATE_CONFIG_PASS_PHRASE": "phrase"})"}},
                R"({"storedNames": {"update.json": "u.dat"}})");
  // Has to match the stored name above. Any name but update.json also makes ReadLocalUpdate
  // decrypt the content.
  BundleAddresses::UPDATE_CONFIG = "u.dat";
  ASSERT_TRUE(game.Start());
  EXPECT_EQ(game.LoadText("a.txt"), "hello");
  // There is a remote list, so the decrypted file did lead to the server.
  EXPECT_FALSE(HashLists::isLocal);
}

TEST_F(StartUp, WithoutAServerAReviewedBuildHasItsPackage) {
  TestGame game({{"bundles/a.txt", "hello"}}, "{}");
  HashLists::s_IsLocalReviewing = true;
  // Neither missing nor empty, so Initialize looks for no update file and asks no host. The local
  // review keeps PrepareHashCheck from fetching a list as well.
  BundleAddresses::serverUpdateJson = "{}";
  ASSERT_TRUE(game.Start());
  EXPECT_TRUE(HashLists::isLocal);
  EXPECT_EQ(game.LoadText("a.txt"), "hello");
  EXPECT_THAT(game.TakeRequests(), ElementsAre());
}

}  // namespace
}  // namespace Druv::Base
