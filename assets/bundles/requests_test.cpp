/*
 * Checks asset requests from the call to the answer, in a game that has its own small set of files
 * and a server that can be told to misbehave. Most tests send requests through AssetLoader, run
 * frames until enough answers are noted, then compare these answers and the reference counts in
 * the manager's records. Taking the noted answers empties the list, so each wait sees what came
 * since the last one. The server's handlers run beside the main thread, so the counters and
 * switches they share with a test are atomic. Static settings reach beyond one test, which is why
 * several tests put them back.
 */
#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <cstdint>
#include <limits>
#include <optional>
#include <stdexcept>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/asset_loader.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/event_recorder.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/test_game.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/download/bg_download_mgr.h"
#include "core/runtime/static_cleanup.h"
#include "core/runtime/test_statics.h"
#include "engine/asset/asset.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/device/device.h"
#include "engine/device/input.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/lua/lua_env.h"
#include "engine/object/register.h"
#include "engine/scene/component.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"

namespace Druv::Base {
namespace {

using scenix::Ref;
using scenix::SceneObject;
using scenix::TestServer;
using scenix::Value;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using M = AssetBundleManager;

class Portrait : public scenix::Component {
 public:
  Ref<scenix::Object> picture;
};
// Lets a template's JSON name the class and fill its field. The picture is a reference into
// another bundle, and that is what gives the hero and the lord a bundle that they need.
const auto kPortrait = scenix::Register<Portrait, scenix::Component>().Field<&Portrait::picture>();

constexpr char kHero[] = "art/hero";   // shows the face, so its bundle needs that one
constexpr char kLord[] = "late/lord";  // the same, and comes from the server
constexpr char kPage[] = "late/page.txt";
constexpr char kFace[] = "art/face.txt";
constexpr char kPair[] = "pair";            // has two assets
constexpr char kHall[] = "hall";            // has a scene and no asset
constexpr char kSecret[] = "my/luascript";  // a protected one

// What an answer brought: "none", an asset's text or name, or the number of assets.
std::string Describe(const Value& answer) {
  // A list is told by its size, a text by its content and any other object by its name, so the
  // first asset of "pair" reads "first" and the hero reads "Hero".
  if (const auto* list = answer.AsList()) return std::to_string(list->size()) + " assets";
  const auto* object = answer.As<Ref<scenix::Object>>();
  if (object == nullptr) return "none";
  const auto* text = dynamic_cast<const scenix::TextAsset*>(object->Get());
  return text != nullptr ? text->GetText() : (*object)->GetName();
}

class Requests : public testing::Test {
 protected:
  void SetUp() override { ASSERT_TRUE(game_.Start()); }

  // Answers are added in the order in which they are given, so a test can compare the order too.
  LoadConfig::Callback Note() {
    return [this](const Value& answer) { answers_.push_back(Describe(answer)); };
  }
  std::vector<std::string> WaitForAnswers(size_t count) {
    // A wait that fails doesn't stop the test: what has come is still returned, and the caller's
    // comparison shows what is lacking. Surplus answers are returned as well, so one too many
    // fails an exact comparison.
    EXPECT_TRUE(TestGame::RunUntil([&] { return answers_.size() >= count; })) << count;
    return std::exchange(answers_, {});
  }
  static void RunFrames(int count) {
    while (count-- > 0) scenix::FrameLoop::Step(0.03);
  }
  static int CountOf(const char* bundle) {
    const auto record = M::GetLoadState(bundle);
    // -1 means that the manager has no record of the bundle, while 0 is a record that nobody uses
    // now.
    return record ? record->m_ReferencedCount : -1;
  }
  static bool IsInMemory(const char* bundle) {
    const auto record = M::GetLoadState(bundle);
    return record && record->IsMem();
  }
  // Holds back what the server has until `isHeld_` is false.
  void HoldServer() {
    // The loop blocks the server's side and not the frames, so a test can go on running frames
    // while its download hangs. The empty result then lets the server answer as usual. A test that
    // holds the server has to clear the flag before it ends, or the handler never returns.
    game_.misbehave = [this](const scenix::TestServer::Request& request) {
      while (isHeld_ && request.target.find("late/") != std::string::npos) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
      }
      return std::optional<scenix::TestServer::Answer>();
    };
  }

  // Stands before game_, so it is destroyed after it: the handler may read the flag for as long as
  // the server lives.
  std::atomic<bool> isHeld_ = true;
  // What lies under "late/" is only on the server, and the rest comes with the game. The face is
  // stored under another name, x1, so loading it also tests the way from a bundle's name to its
  // file.
  TestGame game_{{{"bundles/art/hero.template.json",
                   R"({"name": "Hero", "components": [
                       {"class": "Portrait", "fields": {"picture": "art/face.txt"}}]})"},
                  {"bundles/late/lord.template.json",
                   R"({"name": "Lord", "components": [
                       {"class": "Portrait", "fields": {"picture": "art/face.txt"}}]})"},
                  {"bundles/art/face.txt", "smiles"},
                  {"bundles/late/page.txt", "words"},
                  {"bundles/pair/bundle.json", "{}"},
                  {"bundles/pair/a.txt", "first"},
                  {"bundles/pair/b.txt", "second"},
                  {"bundles/hall/bundle.json", "{}"},
                  {"bundles/hall/throne.scene.json", R"({"objects": [{"name": "Throne"}]})"},
                  {"bundles/my/luascript/bundle.json", "{}"},
                  {"bundles/my/luascript/a.lua", "return 1"},
                  {"bundles/late/luascript/bundle.json", "{}"},
                  {"bundles/late/luascript/a.lua", "return 2"},
                  {"bundles/flag.red/bundle.json", R"({"variant": true})"},
                  {"bundles/flag.red/a.txt", "red"},
                  {"bundles/flag.blue/bundle.json", R"({"variant": true})"},
                  {"bundles/flag.blue/a.txt", "blue"},
                  {"resources/game_config.json", R"({"RESOURCE_PASS_PHRASE": "test"})"}},
                 R"({"onlyOnServer": ["late/"], "storedNames": {"art/face.txt": "x1"}})"};
  std::vector<std::string> answers_;
};

TEST_F(Requests, CountForTheBundleAndForAllItNeeds) {
  AssetLoader::LoadAssetAsync(kHero, "", Note());
  // A name that the bundle doesn't have brings the first asset as well, and the request counts
  // like the other one.
  AssetLoader::LoadAssetAsync(kHero, "no such asset", Note());
  // No answer comes from inside the call that asks; it takes at least a frame.
  EXPECT_THAT(answers_, IsEmpty());
  EXPECT_THAT(WaitForAnswers(2), ElementsAre("Hero", "Hero"));
  AssetLoader::LoadAssetAsync(kFace, "", Note());
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("smiles"));
  EXPECT_EQ(CountOf(kHero), 2);
  // One for each of the two requests for the hero, which needs the face, and one for the face's
  // own request: 2 + 1 = 3.
  EXPECT_EQ(CountOf(kFace), 3);

  AssetLoader::UnloadAssetBundle(kHero, true);
  EXPECT_EQ(CountOf(kHero), 1);
  EXPECT_EQ(CountOf(kFace), 2);
  AssetLoader::UnloadAssetBundle(kHero, true);
  // The hero's count stops at 0. The three calls together take the face's from 3 to 0.
  AssetLoader::UnloadAssetBundle(kHero, true);  // once too often
  EXPECT_EQ(CountOf(kHero), 0);
  EXPECT_EQ(CountOf(kFace), 0);
}

TEST_F(Requests, ForAMisspeltNameSayWhichIsNear) {
  scenix::LogRecorder log;
  AssetLoader::LoadAssetAsync("art/face", "", Note());
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("none"));
  EXPECT_THAT(log.Take(), Contains(HasSubstr("did you mean art/face.txt?")));
}

TEST_F(Requests, AreAnsweredInOrderAndOneThatFailsStopsNoOther) {
  AssetLoader::LoadAssetAsync(kFace, "", Note());
  // This callback throws before it notes anything, so two answers are awaited for three requests.
  AssetLoader::LoadAssetAsync(kFace, "", [](const Value&) { throw std::runtime_error("failed"); });
  AssetLoader::LoadAssetAsync(kFace, "", [this](const Value&) { answers_.push_back("last"); });
  EXPECT_THAT(WaitForAnswers(2), ElementsAre("smiles", "last"));
}

TEST_F(Requests, MadeInAnAnswerAreAnsweredToo) {
  int rounds = 0;
  // The callback names itself by reference, so the variable has to live until the last answer has
  // been given.
  LoadConfig::Callback again;
  again = [&](const Value& answer) {
    answers_.push_back(Describe(answer));
    AssetLoader::UnloadAssetBundle(kPair, false);
    // The first two rounds ask for the pair and the face again and the third stops, which makes
    // three lists and two texts. Their order isn't compared, since two different bundles needn't
    // be ready in the order they were asked for.
    if (++rounds == 3) return;
    AssetLoader::LoadAssetBundleLoadAllAssetsAsync(kPair, again);
    AssetLoader::LoadAssetAsync(kFace, "", Note());
  };
  AssetLoader::LoadAssetBundleLoadAllAssetsAsync(kPair, again);
  EXPECT_THAT(WaitForAnswers(5), testing::UnorderedElementsAre("2 assets", "2 assets", "2 assets",
                                                               "smiles", "smiles"));
}

// The record keeps its last asset request, which may have brought one asset, a list or an asset of
// some type. Each step here asks for something else than the step before, so a kept result may be
// used only where it fits.
TEST_F(Requests, GetWhatTheyAskForWhateverWasAskedBefore) {
  AssetLoader::LoadAssetAsync(kPair, "", Note());
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("first"));
  AssetLoader::LoadAssetBundleLoadAllAssetsAsync(kPair, Note());
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("2 assets"));
  AssetLoader::LoadAssetAsync(kPair, "", Note());
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("first"));
  // Both assets are texts, so nothing fits this type. The next request must not be given this
  // empty result again.
  AssetLoader::LoadAssetAsyncByType(kPair, "", &scenix::ClassOf<SceneObject>(), Note());
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("none"));
  AssetLoader::LoadAssetAsyncByType(kPair, "", &scenix::ClassOf<scenix::TextAsset>(), Note());
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("first"));
}

TEST_F(Requests, GetNoneWhereNothingFitsAndOthersGoOn) {
  // The lord hangs at the server while the three other requests can't be met: the face is no
  // SceneObject, and the hall has no asset. They must be answered with none without waiting for
  // the lord.
  HoldServer();
  AssetLoader::LoadAssetAsync(kLord, "", Note());
  AssetLoader::LoadAssetAsyncByType(kFace, "", &scenix::ClassOf<SceneObject>(), Note());
  AssetLoader::LoadAssetAsync(kHall, "", Note());
  AssetLoader::LoadAssetAsync("", "", Note());
  EXPECT_THAT(WaitForAnswers(3), ElementsAre("none", "none", "none"));
  // An answer for the lord that came too early would show in these frames.
  RunFrames(3);
  EXPECT_THAT(answers_, IsEmpty());
  isHeld_ = false;
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("Lord"));
}

TEST_F(Requests, EndWithTheLastReference) {
  AssetLoader::LoadAssetAsync(kFace, "", Note());
  AssetLoader::UnloadAssetBundle(kFace, false);
  EXPECT_TRUE(TestGame::RunUntil([] {
    // The record stays although its last reference is gone, so it can be read without a check. The
    // load runs to its end, and only the answer is dropped.
    const auto& asset = M::GetLoadState(kFace)->m_LoadAssetRequest;
    return asset && asset->IsDone();
  }));
  // The asset is ready by now, so these frames give an unwanted answer the time to show itself.
  RunFrames(2);
  EXPECT_THAT(answers_, IsEmpty());
  AssetLoader::LoadAssetAsync(kFace, "", Note());
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("smiles"));

  // Taken again while it is still on its way.
  AssetLoader::LoadAssetAsync(kPair, "", nullptr);
  // The count goes from 1 to 0 and back to 1 before the load can end. The new request must be
  // answered all the same.
  AssetLoader::UnloadAssetBundle(kPair, false);
  AssetLoader::LoadAssetAsync(kPair, "", Note());
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("first"));
}

TEST_F(Requests, OfProtectedBundlesGetWhatTheDecryptorLeaves) {
  AssetLoader::LoadAssetAsync(kPair, "", Note());
  WaitForAnswers(1);
  const scenix::Bytes pair = scenix::ReadFile(game_.ServerFiles() / "resource/1/pair");
  // The decryptor hands back the bytes of "pair", so the answer "first" shows that its result was
  // opened and not the stored script bundle. It throws for any other name, which shows that the
  // bundle's own name is passed to it.
  EncryptResourceWorker::SetDecryptor(
      [&](const scenix::Bytes&, const std::string& name) -> scenix::Bytes {
        if (name != kSecret) throw std::runtime_error("asked for " + name);
        return pair;
      });
  AssetLoader::LoadAssetAsync(kSecret, "", Note());
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("first"));
}

// A script bundle is code: what a server sends must be what the list names, before it is saved or
// used.
TEST_F(Requests, TakeNoProtectedBundleThatDiffersFromItsList) {
  constexpr char kLate[] = "late/luascript";
  const scenix::Bytes sent =
      scenix::ReadFile(game_.ServerFiles() / "resource/1/late/luascript.zip");
  std::atomic<int> asked = 0;
  game_.misbehave = [&](const scenix::TestServer::Request& request) {
    // The second test is skipped for other targets, so asked counts requests for script bundles
    // alone. The first of them gets the changed file, and later ones get the server's own.
    if (request.target.find("luascript") == std::string::npos || asked++ > 0) {
      return std::optional<scenix::TestServer::Answer>();
    }
    std::string changed(sent.begin(), sent.end());
    // Inverting the last byte keeps the length, so a check of the size alone would let this file
    // through.
    changed.back() = static_cast<char>(~changed.back());
    return std::optional(scenix::TestServer::Answer{.body = changed});
  };
  const auto decrypt = [&](const scenix::Bytes& content, const std::string&) {
    answers_.push_back(content == sent ? "as listed" : "changed");
    return scenix::ReadFile(game_.ServerFiles() / "resource/1/pair");
  };
  EncryptResourceWorker::SetDecryptor(decrypt);
  EXPECT_EQ(TestGame::LoadText(kLate), "first");
  // One entry means that the changed bytes never reached the decryptor: they were refused first,
  // and the second download was the one that was decrypted and saved.
  EXPECT_THAT(answers_, ElementsAre("as listed"));
  EXPECT_EQ(scenix::ReadFile(game_.Data() / "AssetBundles/Android/late/luascript.zip"), sent);

  game_.Stop();
  ASSERT_TRUE(game_.Start());
  EncryptResourceWorker::SetDecryptor(decrypt);
  EXPECT_EQ(TestGame::LoadText(kLate), "first");
  EXPECT_EQ(asked, 2);  // the second life had it already
}

TEST_F(Requests, GetTheVariantThatScriptsPrefer) {
  // There is no green flag, so blue is the first preference that exists, and it wins over the red
  // one that was named in the request.
  M::m_Variants = {"green", "blue", "red"};
  EXPECT_EQ(TestGame::LoadText("flag.red"), "blue");
  EXPECT_EQ(CountOf("flag.blue"), 1);
  // The name is mapped to the preferred variant here too, so the reference has to be given back
  // while the preferences are still the same. After the clear, "flag.red" means itself.
  AssetLoader::UnloadAssetBundle("flag.red", false);
  EXPECT_EQ(CountOf("flag.blue"), 0);
  M::m_Variants.clear();
  EXPECT_EQ(TestGame::LoadText("flag.red"), "red");
}

TEST_F(Requests, GetANewAssetWhenSomebodyEndedTheOldOne) {
  Ref<scenix::Object> hero;
  const auto keep = [&](const Value& asset) { hero = *asset.As<Ref<scenix::Object>>(); };
  AssetLoader::LoadAssetAsync(kHero, "", keep);
  ASSERT_TRUE(TestGame::RunUntil([&] { return static_cast<bool>(hero); }));
  // The bundle stays loaded and used, but its asset is gone. The kept result of the earlier
  // request points to the ended object, so a fresh one has to be loaded.
  scenix::DestroyImmediate(hero);
  AssetLoader::LoadAssetAsync(kHero, "", Note());
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("Hero"));
}

TEST_F(Requests, OutliveACancelledDownload) {
  HoldServer();
  M::CHECK_FAKE_AB_SEC = 0;
  AssetLoader::LoadAssetAsync(kLord, "", Note());
  // Lets the download begin, so that there is a task to cancel. The request isn't told of this and
  // must still get its answer.
  RunFrames(2);
  BgDownloadMgr::Instance()->CancleTask(kLord);
  isHeld_ = false;
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("Lord"));
  M::CHECK_FAKE_AB_SEC = 3;
}

TEST_F(Requests, OutliveTheDownloader) {
  HoldServer();
  // The lord also needs another bundle and the page doesn't, so both kinds of record lose their
  // download here.
  for (const char* bundle : {kLord, kPage}) {
    isHeld_ = true;
    AssetLoader::LoadAssetAsync(bundle, "", Note());
    RunFrames(2);
    scenix::LuaEnv().Run("CS.Druv.Base.BgDownloadMgr.Instance:Dispose()", "test");
    isHeld_ = false;
    // The comparison is one of addresses, which works because the list holds the pointer to kLord
    // itself.
    EXPECT_THAT(WaitForAnswers(1), ElementsAre(bundle == kLord ? "Lord" : "words"));
    EXPECT_TRUE(M::IsIdle());
  }
}

// With nobody left to wait, a failure must end the load instead of leading to another try. The
// page goes through the background downloader and the script bundle through a web request, so both
// ways are covered.
TEST_F(Requests, ThatWereGivenBackLeaveNothingWaitingWhenTheirLoadFails) {
  game_.misbehave = [](const auto&) { return scenix::TestServer::Answer{.status = 500}; };
  for (const char* bundle : {kPage, "late/luascript"}) {
    AssetLoader::LoadAssetAsync(bundle, "", Note());
    AssetLoader::UnloadAssetBundle(bundle, false);
    // Giving the reference back doesn't stop the load that has begun, so the manager is still busy
    // here.
    EXPECT_FALSE(M::IsIdle());
    EXPECT_TRUE(TestGame::RunUntil(&M::IsIdle)) << bundle;
    EXPECT_TRUE(M::GetLoadState(bundle)->IsIdle());
    EXPECT_EQ(M::GetLoadState(bundle)->m_bgId, 0u);
  }
}

TEST_F(Requests, WaitForADownloadThatAScriptHasStarted) {
  HoldServer();
  BgDownloadMgr::Instance()->Request(kPage);
  const uint32_t download = BgDownloadMgr::Instance()->GetTask(kPage);
  AssetLoader::LoadAssetAsync(kPage, "", Note());
  RunFrames(200);  // longer than the check of idle records waits
  // The same number means that the request has joined the script's download and that nothing has
  // replaced it in the meantime.
  EXPECT_EQ(BgDownloadMgr::Instance()->GetTask(kPage), download);
  EXPECT_FALSE(M::IsIdle());
  isHeld_ = false;
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("words"));
}

TEST_F(Requests, GetABundleAgainThatSomebodyElseUnloaded) {
  EXPECT_EQ(TestGame::LoadText(kPair), "first");
  // Goes past the manager: the record is still there and in use, but its bundle is gone.
  M::GetLoadState(kPair)->m_AssetBundle->Unload(true);
  // Forgets what was asked of the server so far. The pair comes with the game, so loading it again
  // must add nothing.
  game_.TakeRequests();
  EXPECT_EQ(TestGame::LoadText(kPair), "first");
  EXPECT_THAT(game_.TakeRequests(), IsEmpty());
}

TEST_F(Requests, AreAnsweredWhenTheListenerOfNetworkLoadsFails) {
  M::OnTryLoad = [](const std::string&) { throw std::runtime_error("failed"); };
  AssetLoader::LoadAssetAsync(kPage, "", Note());
  // The listener is removed as soon as the request is made, so it is met only by a call from
  // within the request. Its error must not reach the caller or end the load.
  M::OnTryLoad = nullptr;
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("words"));
}

// The first answer is an error, so that the next ones come by web request.
TEST_F(Requests, TakeNothingFromARetryThatDiffersFromItsList) {
  const std::string listed = *scenix::TryReadText(game_.ServerFiles() / "resource/1" / kPage);
  const scenix::TestServer::Answer answers[] = {
      {.status = 500},
      {.body = listed + std::string(5000, 'x')},  // the engine would open it
      {.body = *scenix::TryReadText(game_.ServerFiles() / "resource/1" / kPair)},
      {.body = listed + "x", .announced = -1, .holdAfter = listed.size() + 1},
      {.body = listed}};
  std::atomic<size_t> asked = 0;
  // The index stops at 4, so any request beyond the fifth would get the right file again.
  game_.misbehave = [&](const auto&) { return answers[std::min<size_t>(asked++, 4)]; };
  EXPECT_EQ(TestGame::LoadText(kPage), "words");
  // Each of the four wrong answers costs one try, and the fifth ends the load.
  EXPECT_EQ(asked, 5u);
  // What is saved is exactly the listed content, with nothing left over from the longer answers
  // before it.
  EXPECT_EQ(scenix::TryReadText(game_.Data() / "AssetBundles/Android" / kPage), listed);
}

TEST_F(Requests, ForAScriptBundleStopAtItsListedSize) {
  game_.misbehave = [](const auto&) {
    // The server announces 400 MiB, has 1 MiB to send and then holds on, so the wait below ends
    // early only if the fetch stops by itself.
    return scenix::TestServer::Answer{
        .body = std::string(1 << 20, 'x'), .announced = 400 << 20, .holdAfter = 1 << 20};
  };
  AssetLoader::LoadAssetAsync("late/luascript", "", Note());
  // The fetch begins inside the request, so it can be read at once. Sharing it keeps its result
  // readable even if the record lets go of it.
  const auto fetch = M::GetLoadState("late/luascript")->m_cWWW;
  fetch->Wait();
  EXPECT_EQ(fetch->GetResult(), scenix::WebResult::DataError);
}

TEST_F(Requests, CountOnlyAHostsOwnNoWhenTheDownloaderRetries) {
  BundleAddresses::s_IsEnableHttpsocket2Rewww = false;
  std::atomic<int> asked = 0;
  game_.misbehave = [&](const auto&) {
    // 416 and 503 say nothing about whether the host has the file, so each leads to another try.
    // The 404 does, and it ends the load without an asset after the third request.
    return scenix::TestServer::Answer{.status = ++asked == 1 ? 416 : asked == 2 ? 503 : 404};
  };
  EXPECT_EQ(TestGame::LoadText(kPage), std::nullopt);
  EXPECT_EQ(asked, 3);
}

// As when the check of the cache hasn't come to them yet.
TEST_F(Requests, ForWhatLiesWholeInTheCacheNeedNoHost) {
  const scenix::Bytes pair = scenix::ReadFile(game_.ServerFiles() / "resource/1/pair");
  EncryptResourceWorker::SetDecryptor([&](const auto&, const auto&) { return pair; });
  const struct {
    const char* bundle;
    const char* stored;
    int status;
    bool isRetriedByEngine;
    const char* answer;
  } cases[] = {{kPage, kPage, 500, true, "words"},
               {kLord, kLord, 404, false, "Lord"},
               {"late/luascript", "late/luascript.zip", 500, true, "first"}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.bundle);
    // The file goes where new downloads are kept, under its stored name, which has ".zip" added
    // for the script bundle. No answer of the server holds any content, so the asset can only come
    // from this copy.
    scenix::WriteFileAtomic(BgDownloadFileMgr::GetNewCachingDataPath(one.stored),
                            scenix::ReadFile(game_.ServerFiles() / "resource/1" / one.stored));
    game_.misbehave = [&](const auto&) { return TestServer::Answer{.status = one.status}; };
    BundleAddresses::s_IsEnableHttpsocket2Rewww = one.isRetriedByEngine;
    AssetLoader::LoadAssetAsync(one.bundle, "", Note());
    EXPECT_THAT(WaitForAnswers(1), ElementsAre(one.answer));
  }
}

// However many bundles wait: each round of new tries is a line of the log and an event.
TEST(WaitingForTheNetwork, IsQuiet) {
  constexpr int kBundles = 20;
  std::vector<TestGame::File> files;
  const auto nameOf = [](int i) { return "late/" + std::to_string(i) + ".txt"; };
  for (int i = 0; i < kBundles; ++i) files.push_back({"bundles/" + nameOf(i), "text"});
  for (const bool byEngine : {true, false}) {
    TestGame game(files, R"({"onlyOnServer": ["late/"]})");
    ASSERT_TRUE(game.Start());
    BundleAddresses::s_IsEnableHttpsocket2Rewww = byEngine;
    std::atomic<int> asked = 0;
    // Every bundle has its own counter, because the test has to know that each of them is past its
    // first failure before it starts to record.
    std::array<std::atomic<int>, kBundles> attempts{};
    std::atomic<bool> isOffline = true;
    game.misbehave = [&](const auto& request) {
      // The slash keeps "late/17.txt" from being counted as bundle 7, whose requests stand for the
      // rounds.
      asked += request.target.ends_with("/7.txt");
      for (int i = 0; i < kBundles; ++i) attempts[i] += request.target.ends_with(nameOf(i));
      return isOffline ? std::optional(TestServer::Answer{.status = 500}) : std::nullopt;
    };
    int answers = 0;
    for (int i = 0; i < kBundles; ++i) {
      AssetLoader::LoadAssetAsync(nameOf(i), "", [&](const Value&) { ++answers; });
    }
    // First failures have lines of their own.
    ASSERT_TRUE(TestGame::RunUntil([&] {
      return std::ranges::all_of(attempts, [](const auto& times) { return times >= 2; });
    }));
    const EventRecorder events;
    scenix::LogRecorder log;
    const int before = asked;
    // Three more requests for one bundle span about three rounds.
    ASSERT_TRUE(TestGame::RunUntil([&] { return asked >= before + 3; }));
    const auto lines = log.Take();
    const auto rounds = std::ranges::count_if(
        lines, [](const std::string& line) { return line.find(" ReWWW:") != line.npos; });
    // Recording starts and stops somewhere within a round, so the number of rounds may differ from
    // three by one. A line for each of the 20 bundles would give about 60.
    EXPECT_THAT(rounds, testing::AllOf(testing::Ge(2), testing::Le(4))) << byEngine;
    EXPECT_EQ(events.Count("repeat_load"), rounds);
    // For three rounds that makes six lines: one for the round itself and one that its event
    // writes.
    EXPECT_EQ(std::ssize(lines), 2 * rounds) << testing::PrintToString(lines);  // with the event's
    isOffline = false;
    EXPECT_TRUE(TestGame::RunUntil([&] { return answers == kBundles; }));
  }
}

TEST_F(Requests, FindShippedFilesOfOtherNamesOnTheWorkersWayToo) {
  // The face is stored as x1, so the other way of loading has to translate the name as well.
  BundlePaths::m_workparam = 1;
  EXPECT_EQ(TestGame::LoadText(kFace), "smiles");
  BundlePaths::m_workparam = 0;
}

TEST_F(Requests, OfALifeThatEndedAreForgotten) {
  HoldServer();
  int told = 0;
  // The first listener throws, and the second must be told all the same, just once.
  M::OnDestroyAction.Add([] { throw std::runtime_error("failed"); });
  M::OnDestroyAction.Add([&] { ++told; });
  AssetLoader::LoadAssetAsync(kLord, "", Note());
  AssetLoader::LoadAssetAsync(kHero, "", Note());
  // The restart happens while the manager is handing out answers, with the lord still held at the
  // server and the hero asked for too. Neither may leave anything behind for the next life.
  AssetLoader::LoadAssetAsync(kPair, "", [](const Value&) {
    // A restart from inside an answer.
    StaticVariableCleanupManager::CleanupAll();
    for (const char* name : {"AssetLoader", "AssetBundleManager"}) {
      scenix::DestroyImmediate(SceneObject::Find(name));
    }
  });
  EXPECT_TRUE(TestGame::RunUntil([] { return !SceneObject::Find("AssetLoader"); }));
  isHeld_ = false;
  // The hero may have been answered before the restart, so answers of the old life are dropped
  // here. From now on, one for the old request would be a surplus.
  answers_.clear();
  EXPECT_EQ(M::Count(), 0);
  EXPECT_EQ(told, 1);
  EXPECT_TRUE(M::OnDestroyAction.Empty());

  ASSERT_TRUE(game_.Start());
  AssetLoader::LoadAssetAsync(kLord, "", Note());
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("Lord"));
  EXPECT_EQ(CountOf(kLord), 1);
  // The counts belong to the new life alone: nobody has asked for the hero in it, and the face is
  // used once, through the lord.
  EXPECT_EQ(CountOf(kHero), -1);
  EXPECT_EQ(CountOf(kFace), 1);
}

TEST_F(Requests, ForScenesEndWhenTheSceneIsThere) {
  AssetLoader::LoadLevelAsync(kHall, "", true, [this] {
    // The callback gets no argument, so it looks for the scene's object itself. The object has to
    // be there by the time it is called.
    answers_.push_back(SceneObject::Find("Throne") ? "there" : "missing");
  });
  // A scene that can't be had must still end with a call, or whoever waits for it would wait
  // forever.
  AssetLoader::LoadLevelAsync("no/such/hall", "", true, [this] { answers_.push_back("none"); });
  EXPECT_THAT(WaitForAnswers(2), testing::UnorderedElementsAre("there", "none"));
}

TEST_F(Requests, ForScenesThatWereGivenBackBringNothing) {
  const auto load = [this](const char* name) {
    AssetLoader::LoadLevelAsync(kHall, "", true, [this, name] { answers_.emplace_back(name); });
  };
  for (const char* name : {"first", "second"}) {
    load("given back");
    // Given back in the same frame, before the scene is on its way in, so this request must bring
    // neither a scene nor a call. The next one for the same hall must get both.
    AssetLoader::UnloadAssetBundle(kHall, false);
    load(name);
    EXPECT_THAT(WaitForAnswers(1), ElementsAre(name));
    AssetLoader::UnloadAssetBundle(kHall, false);
  }
  RunFrames(3);
  EXPECT_THAT(answers_, IsEmpty());
  // Four requests were made and two were given back. The scenes are added to what is there and
  // outlast their references, so two thrones remain.
  EXPECT_EQ(std::ranges::count(scenix::Scenes::GetRoots(), "Throne",
                               [](const auto& root) { return root->GetName(); }),
            2);
}

TEST_F(Requests, ComeFromScriptsToo) {
  scenix::LuaEnv lua;
  lua.Run(R"(
    heard = {}
    local IO, Loader = CS.Druv.Script.IOSystem, CS.Druv.Base.AssetLoader
    IO.LoadAssetAsync("art/face.txt", "", function(face) heard.face = face.text end)
    IO.LoadAssetAsync("art/face.txt", "", function(face) error("broken") end)
    IO.LoadAssetAsync("art/face.txt", "", nil)
    IO.LoadAssetBundleAllObjects("pair", function(all) heard.count = #all end)
    IO.LoadLevelAsync("hall", "throne", true, function(...) heard.arguments = select("#", ...) end)
    Loader.LoadAssetAsyncByType("pair", "", nil, function() end)
  )",
          "test");
  const auto isHeard = [&] {
    // A field that isn't set yet makes the expression nil, and the "or false" turns that into a
    // bool, without which there would be nothing to read the value from.
    return *lua.Run(
                   "return heard.face == 'smiles' and heard.count and heard.arguments == 0 or "
                   "false",
                   "test")[0]
                .As<bool>();
  };
  EXPECT_TRUE(TestGame::RunUntil(isHeard));
  lua.Run(R"(
    local IO, Manager = CS.Druv.Script.IOSystem, CS.Druv.Base.AssetBundleManager
    local face = Manager.GetLoadState("art/face.txt")
    assert(face.m_ReferencedCount == 3 and face:IsMem())
    IO.UnloadAssetBundle("art/face.txt", false)
    assert(face.m_ReferencedCount == 2)
    assert(Manager.ToObj('{"a": [1]}').a[1] == 1 and not pcall(Manager.ToObj, "{"))
  )",
          "test");
  // The environment is local and ends before the fixture's game does, while the game may still
  // hold functions that live in it.
  game_.Stop();  // before the environment
}

TEST_F(Requests, AreListedInTheLogWhenTheCodeIsTapped) {
  HoldServer();
  AssetLoader::LoadAssetAsync(kLord, "", Note());
  RunFrames(1);
  scenix::LogRecorder log;
  const auto width = static_cast<float>(scenix::Device::Profile().screenWidth);
  for (const int third : {3, 3, 2, 2, 3, 2, 3, 3}) {
    // Touches the middle of a third of the screen: on a width of 900, the 3 is at 750 and the 2 at
    // 450. The frames between press and release make each touch a tap of its own.
    scenix::Input::PressTouch(1, {(static_cast<float>(third) - 0.5f) * width / 3, 100});
    RunFrames(1);
    scenix::Input::ReleaseTouch(1);
    RunFrames(1);
  }
  RunFrames(3);
  const std::vector<std::string> lines = log.Take();
  EXPECT_EQ(std::count(lines.begin(), lines.end(), "Log: ***** dump done ******"), 1);
  // The lord is still held, so the list shows one waiting callback and a record with one user that
  // is neither there nor idle.
  EXPECT_THAT(lines, testing::IsSupersetOf({"Log: m_abCallbackDic:late/lord cbs:1",
                                            "Log: Loading-late/lord,IsResValid:False,:rc:1,"
                                            "IsIdle:False"}));
  isHeld_ = false;
}

TEST(BundleManagerState, EveryStaticVariableSaysWhetherTheRestartResetsIt) {
  for (const char* owner : {"AssetBundleManager", "BundleAddresses", "BundlePaths", "HashLists"}) {
    EXPECT_THAT(FindUngroupedStatics(std::string("Druv::Base::") + owner), IsEmpty());
  }
}

TEST_F(Requests, OfTheNextStartFindTheSettingsThatLast) {
  // The exchange below puts the old list back even when the comparison fails, so later tests don't
  // get the 7.
  const auto timeouts = std::exchange(BundleAddresses::time_list, {7});
  M::MAJOR_UNLOAD_TYPE = false;
  M::AddLoadAbSynSet(kFace);
  game_.Stop();
  EXPECT_THAT(std::exchange(BundleAddresses::time_list, timeouts), ElementsAre(7));
  // These go back to their first state with the stop, unlike the list of timeouts above.
  EXPECT_TRUE(M::MAJOR_UNLOAD_TYPE);
  EXPECT_FALSE(M::IsInLoadAbSynSet(kFace) || HashLists::GetHashRemote() || HashLists::hashLocal);
}

// Each template needs two pictures and shares each with a neighbour; "top" needs the last template.
TEST(UnloadingAChain, LeavesNoBundleThatHasLostWhatItNeeds) {
  // Writes a template with two portraits, each showing an asset of another bundle.
  const auto showing = [](const std::string& one, const std::string& other) {
    return R"({"name": "T", "components": [{"class": "Portrait", "fields": {"picture": ")" + one +
           R"("}}, {"class": "Portrait", "fields": {"picture": ")" + other + "\"}}]}";
  };
  constexpr int kLinks = 5;
  const auto link = [](int i) { return "link" + std::to_string(i); };
  const auto picture = [](int i) { return "picture" + std::to_string(i) + ".txt"; };
  std::vector<TestGame::File> files = {
      {"bundles/top.template.json", showing(link(kLinks - 1), picture(kLinks))},
      {"bundles/" + picture(kLinks), "p"}};
  for (int i = 0; i < kLinks; ++i) {
    // Link 0 needs pictures 0 and 1, link 1 needs 1 and 2, and so on, so pictures 1 to 4 have two
    // links that need them and unloading one link must not take them away.
    files.push_back({"bundles/" + link(i) + ".template.json", showing(picture(i), picture(i + 1))});
    files.push_back({"bundles/" + picture(i), "p"});
  }
  TestGame game(files);
  ASSERT_TRUE(game.Start());
  const auto use = [](const std::string& bundle) {
    Ref<SceneObject> loaded;
    AssetLoader::LoadAssetAsync(bundle, "", [&](const Value& asset) {
      loaded = dynamic_cast<SceneObject*>(asset.As<Ref<scenix::Object>>()->Get());
    });
    ASSERT_TRUE(TestGame::RunUntil([&] { return static_cast<bool>(loaded); }));
    for (const auto& portrait :
         loaded->GetComponentsInChildren<Portrait>(scenix::Include::Inactive))
      EXPECT_TRUE(portrait->picture) << bundle;
    AssetLoader::UnloadAssetBundle(bundle, false);
  };
  const int32_t least = std::exchange(M::MEM_UNLOAD_COUNT, 1);
  for (int round = 0; round < 3; ++round) {
    if (round == 0) use("top");  // later it is gone, but still known as an owner
    // Link 0 is used last, so it is the latest to be given back. Later rounds use all links again
    // and would meet any that was left without its pictures.
    for (int i = kLinks - 1; i >= 0; --i) use(link(i));
    M::UnloadAllUnusedBundle(0);  // the latest, and whatever follows from that
    EXPECT_FALSE(M::GetLoadState(link(0))->IsMem());
  }
  M::MEM_UNLOAD_COUNT = least;
}

class Unloading : public Requests {
 protected:
  void SetUp() override {
    Requests::SetUp();
    // These tests have at most three bundles in memory, so the static count is lowered for them
    // and set to 10 again afterwards.
    M::MEM_UNLOAD_COUNT = 1;
  }
  void TearDown() override { M::MEM_UNLOAD_COUNT = 10; }

  void Hold(const char* bundle) {
    // The reference stays with the test until it unloads the bundle by name. The answer itself is
    // thrown away.
    AssetLoader::LoadAssetAsync(bundle, "", Note());
    WaitForAnswers(1);
  }
};

TEST_F(Unloading, TakesABundleWithWhatOnlyItNeeded) {
  Hold(kHero);
  Hold(kLord);
  AssetLoader::UnloadAssetBundle(kHero, false);
  M::UnloadAllUnusedBundle(100);
  EXPECT_FALSE(IsInMemory(kHero));
  // The lord still needs the face, so it stays when the hero goes. Once the lord is given back as
  // well, one pass takes both.
  EXPECT_TRUE(IsInMemory(kFace));
  AssetLoader::UnloadAssetBundle(kLord, false);
  M::UnloadAllUnusedBundle(100);
  EXPECT_FALSE(IsInMemory(kLord));
  EXPECT_FALSE(IsInMemory(kFace));
  EXPECT_EQ(M::GetToUnLoadAbCount(), 0);

  AssetLoader::LoadAssetAsync(kHero, "", Note());
  EXPECT_THAT(WaitForAnswers(1), ElementsAre("Hero"));
  // Loading the hero again must bring back what it needs too, though that was unloaded along with
  // its users.
  EXPECT_TRUE(IsInMemory(kFace));
}

TEST_F(Unloading, LeavesWhatIsUsedAgainAndKeepsOnePlaceForEach) {
  Hold(kPair);
  AssetLoader::UnloadAssetBundle(kPair, false);
  Hold(kPair);
  AssetLoader::UnloadAssetBundle(kPair, false);
  Hold(kHero);
  AssetLoader::UnloadAssetBundle(kHero, false);
  // The pair, the hero and the face. The pair was given back twice but has a single place.
  EXPECT_EQ(M::GetToUnLoadAbCount(), 3);
  M::TrimBundleToUnLoad();
  EXPECT_EQ(M::GetToUnLoadAbCount(), 2);
  Hold(kPair);
  M::UnloadAllUnusedBundle(100);
  // The pair has a user again by the time of the pass, so having been listed before doesn't
  // matter.
  EXPECT_TRUE(IsInMemory(kPair));
  EXPECT_FALSE(IsInMemory(kHero));
}

TEST_F(Unloading, HappensWhenMemoryRunsLowAndScriptsAskedForIt) {
  // With the largest possible threshold, memory counts as low whatever the device has.
  const int32_t threshold = std::exchange(M::MEM_UNLOAD_SIZE, std::numeric_limits<int32_t>::max());
  Hold(kPair);
  AssetLoader::UnloadAssetBundle(kPair, false);
  // The clock moves by hand, so the check is due without real waiting. Both steps advance it by
  // the same 3 seconds, which leaves the scripts' switch as the only difference between them.
  scenix::Time::SetManual(true);
  scenix::Time::Advance(3);
  RunFrames(1);
  EXPECT_TRUE(IsInMemory(kPair));
  M::isOpenCheckRemoveBundle = true;
  scenix::Time::Advance(3);
  RunFrames(1);
  EXPECT_FALSE(IsInMemory(kPair));
  scenix::Time::SetManual(false);
  M::isOpenCheckRemoveBundle = false;
  M::MEM_UNLOAD_SIZE = threshold;
}

}  // namespace
}  // namespace Druv::Base
