/*
 * These tests drive the minigame preloader against a local server held by the fixture, from
 * parsing the manifest to handing bundles on. A test usually calls Start, which publishes a
 * manifest of bundles and waits until the preloader has read it, then Load, whose callbacks write
 * their outcome to arrived. Answer puts faults in front of the normal replies, and the request
 * count shows what was fetched again. Static registries, configuration and loaded bundles outlive
 * a scene, so the fixture resets them around each test. The last tests cover the Lua loader and
 * the host that runs a game class found by name.
 */
#include "minigames/host/preloader.h"

#include <map>
#include <mutex>

#include <gmock/gmock.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/test_game.h"
#include "core/config/game_config.h"
#include "core/runtime/static_cleanup.h"
#include "engine/asset/asset_bundle.h"
#include "engine/asset/bundle_file.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "minigames/host/mini_game_manager.h"
#include "minigames/test_mini_scene.h"

namespace MiniGame::Preload {
namespace {

using namespace scenix;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;
using Preloader = MiniGameAssetBundleManager;

TEST(MiniGameManifestTest, TheHashStandsBeforeTheExtension) {
  const MiniGameManifest manifest(R"({"assetbundles": ["ui/main", "fx/hit.bundle", "a.b/c"],
                                      "versionhashs": ["9f2c", "9f2c", "1"]})");
  // The hash goes before the extension of the last path part, so "fx/hit.bundle" becomes
  // "fx/hit_9f2c.bundle". The dot in "a.b/c" belongs to a directory and must not be taken for one,
  // hence "a.b/c_1".
  EXPECT_EQ(manifest.GetABNameWitchHash("ui/main"), "ui/main_9f2c");
  EXPECT_EQ(manifest.GetABNameWitchHash("fx/hit.bundle"), "fx/hit_9f2c.bundle");
  EXPECT_EQ(manifest.GetABNameWitchHash("a.b/c"), "a.b/c_1");
}

TEST(MiniGameManifestTest, RefusesWhatIsNone) {
  // In order: text that is no JSON, no bundle list, a name listed twice, fewer bundles than
  // hashes, a dependency index past the end (1 with a single bundle), a key that is no index, and
  // two bundles that need each other.
  for (const char* text :
       {"<html>", "{}", R"({"assetbundles": ["a", "a"], "versionhashs": ["1", "2"]})",
        R"({"assetbundles": ["a"], "versionhashs": ["1", "2"]})",
        R"({"assetbundles": ["a"], "dependencies": {"0": [1]}})",
        R"({"assetbundles": ["a"], "dependencies": {"x": []}})",
        R"({"assetbundles": ["a", "b"], "dependencies": {"0": [1], "1": [0]}})"}) {
    EXPECT_THROW(MiniGameManifest{text}, Error) << text;
  }
}

// Its server has every bundle that is asked for, but for what a test has said.
class PreloaderTest : public zerk::MiniScene {
 protected:
  PreloaderTest() {
    // The version hash and the configuration are static, so values left by an earlier test would
    // otherwise decide what this one sees.
    Preloader::miniGameVersionHash.clear();
    Druv::Base::GameConfig::SetCfg("{}");
  }
  ~PreloaderTest() override {
    // The preloader has to go first: when it ends it hands its loaded bundles to the main manager,
    // and clearing that manager earlier would leave those entries behind for the next test.
    DestroyImmediate(preloader);
    Druv::Base::AssetBundleManager::ClearMGRCollection();
    AssetBundle::UnloadAll(true);
    Druv::Base::StaticVariableCleanupManager::CleanupAll();
    Druv::Base::GameConfig::SetCfg(SharedRef<ValueMap>());
  }

  // Bundles "b0", "b1" and so on.
  void Start(int count, std::string_view dependencies = "{}", const std::string& hash = "7") {
    // Every bundle gets the same hash, so with the default "7" the file asked for is "b0_7", which
    // is the name Answer expects. Dependencies are given as indexes: "1": [0] means that b1 needs
    // b0.
    ValueList names;
    for (int i = 0; i < count; ++i) names.push_back(Format("b{0}", i));
    std::unique_lock lock(mutex_);
    manifest_ = WriteJson(ValueMap{{"assetbundles", names},
                                   {"versionhashs", ValueList(names.size(), hash)},
                                   {"dependencies", ParseJson(dependencies)}});
    // Serve takes the same mutex. Holding it while waiting for the manifest would block the very
    // reply that the wait needs.
    lock.unlock();
    Make(server_.Url("/"));
    ASSERT_TRUE(RunUntil([&] { return preloader->assetBundleManifest != nullptr; }));
  }
  void Make(const std::string& url) {
    Place(R"({"name": "Host", "components": [{"class": "MiniGameAssetBundleManager",
                                              "fields": {"CDN_URL": ")" +
          url + "\"}}]}");
    preloader = Preloader::Instance;
  }
  Preloader::Record Load(const std::string& name) {
    // A failed load also calls back, with an empty reference, and is noted as "no b0". Counting
    // arrived therefore counts finished loads, whether or not they succeeded.
    return preloader->LoadAssetBundleAsync(name, [this, name](Ref<AssetBundle> bundle) {
      arrived.push_back(bundle ? name : "no " + name);
    });
  }
  // The next answers for a file.
  void Answer(const std::string& file, int times, TestServer::Answer answer) {
    // This replaces whatever was still pending for the file. Serve uses the answer up to the given
    // number of times and then returns to its normal reply.
    std::lock_guard lock(mutex_);
    faults_[file] = {times, std::move(answer)};
  }
  static bool RunUntil(const std::function<bool()>& condition) {
    return Druv::Base::TestGame::RunUntil(condition);
  }
  bool RunUntilArrived(size_t count) {
    return RunUntil([&] { return arrived.size() >= count; });
  }
  size_t CountRequests() const { return server_.GetRequests().size(); }

  static constexpr char kManifestFile[] = "SorvelPreloadEnter_minigame_manifest_.json";
  Ref<Preloader> preloader;
  std::vector<std::string> arrived;

  std::string Url(std::string_view path) const { return server_.Url(path); }

 private:
  TestServer::Answer Serve(const std::string& file) {
    std::lock_guard lock(mutex_);
    // Looking up a file without a fault creates an entry with a count of zero, which fails the
    // test and falls through to the normal reply. A count of 3 yields the fault for three requests
    // and the real file for the fourth.
    if (auto& [times, answer] = faults_[file]; times-- > 0) return answer;
    if (file.ends_with(".json")) return {.body = manifest_};
    // The bundle name is what stands before the first underscore, so "b0_7" and "b0_8" both give a
    // bundle "b0" holding one empty text asset called "note".
    const Bytes bundle = PackBundle(file.substr(0, file.find('_')), {{"text", "note", {}}}).bytes;
    return {.body = std::string(bundle.begin(), bundle.end())};
  }

  std::string manifest_;
  std::mutex mutex_;
  std::map<std::string, std::pair<int, TestServer::Answer>> faults_;
  // Declared last, so that it is built after and destroyed before the manifest, mutex and faults
  // its handler uses. The handler keeps only the file name, dropping directories such as
  // "/AssetBundles/WebGL/".
  TestServer server_{[this](const TestServer::Request& request) {
    return Serve(request.target.substr(request.target.rfind('/') + 1));
  }};
};

TEST_F(PreloaderTest, ReferencesAreCountedAlongEveryPath) {
  // A diamond: b3 needs b1 and b2, and both need b0. One load of b3 reaches b0 along two paths, so
  // two loads give b0 a count of 2 * 2 = 4.
  Start(4, R"({"3": [1, 2], "1": [0], "2": [0]})");
  EXPECT_TRUE(preloader->IsABExist("b3"));
  EXPECT_FALSE(preloader->IsABExist("b0"));
  const auto top = Load("b3");
  const auto bottom = top->depends[0]->depends[0];
  ASSERT_TRUE(RunUntilArrived(1));
  EXPECT_TRUE(bottom->ab);
  // The bundle is already there, so the callback runs inside this call; no frame passes before the
  // next line checks arrived.
  Load("b3");
  EXPECT_THAT(arrived, ElementsAre("b3", "b3"));
  EXPECT_EQ(bottom->refCount, 4);

  const Ref<Object> asset = bottom->ab->LoadAsset("note");
  // Two unloads match the two loads. The third finds the count used up and only reports an error,
  // as does the name that was never loaded. The asset survives until a frame has run, because the
  // actual unloading comes later than the call.
  preloader->Unload("b3");
  preloader->Unload("b3");
  preloader->Unload("b3");
  preloader->Unload("other");
  EXPECT_TRUE(asset);
  Frames();
  EXPECT_FALSE(asset);
  EXPECT_THAT(AssetBundle::AllLoaded(), IsEmpty());
  EXPECT_THAT(TakeProblems(),
              ElementsAre("Error: UnLoadAssetbundle refCount error ! assetBundleName:b3",
                          "Error: UnLoadAssetbundle error ! assetBundleName:other"));
}

TEST_F(PreloaderTest, TenDownloadsRunAtOnceAndOneThatIsGivenUpGoesWhenItArrives) {
  Start(11);
  std::vector<Preloader::Record> records;
  for (int i = 0; i < 11; ++i) records.push_back(Load(Format("b{0}", i)));
  // The first ten loads get a request at once and the eleventh, b10, has to queue. This way one
  // unload below hits a bundle still waiting and the other hits one already downloading.
  EXPECT_NE(records[9]->request, nullptr);
  EXPECT_EQ(records[10]->request, nullptr);
  preloader->Unload("b10");
  preloader->Unload("b9");
  Load("b9");
  // Twelve is the eleven loads plus the second one of b9, so loads that were given up still get
  // their callback. Asking for b9 again while it is on its way revives the same record.
  ASSERT_TRUE(RunUntilArrived(12));
  EXPECT_FALSE(records[10]->ab);
  EXPECT_TRUE(records[9]->ab);
}

TEST_F(PreloaderTest, ABundleThatIsAskedForAgainOnItsWayStillHasItsDependencies) {
  Start(3, R"({"2": [1], "1": [0]})");
  const auto middle = Load("b1");
  ASSERT_TRUE(RunUntilArrived(1));
  // Three failures are the most a bundle survives, so they keep b2 on its way for as long as
  // possible while its references fall to zero and rise again.
  Answer("b2_7", 3, {.status = 503});  // each try takes a frame
  Load("b2");
  preloader->Unload("b1");
  preloader->Unload("b2");
  Frames();
  Load("b2");
  // One arrival from b1 and two from b2. When b2 is wanted again, b1 and b0 must still be loaded,
  // although everyone had let go of them in between.
  ASSERT_TRUE(RunUntilArrived(3));
  EXPECT_TRUE(middle->ab && middle->depends[0]->ab);
  preloader->Unload("b2");
  Frames();
  EXPECT_THAT(AssetBundle::AllLoaded(), IsEmpty());
}

TEST_F(PreloaderTest, BundlesThatWaitForADependencyLeaveItASlotForItsNewTry) {
  ValueMap dependencies;
  // Thirteen bundles all need b0, more than the ten downloads that run at once. If those waiting
  // for b0 kept their slots, its retry could never start and nothing would arrive.
  for (int i = 1; i < 14; ++i) dependencies.Set(ToText(i), ValueList{0});
  Start(14, WriteJson(dependencies));
  Answer("b0_7", 3, {.raw = "cut"});
  for (int i = 1; i < 14; ++i) Load(Format("b{0}", i));
  EXPECT_TRUE(RunUntilArrived(13));
  EXPECT_TRUE(preloader);
}

TEST_F(PreloaderTest, TheFourthFailureEndsIt) {
  Start(1);
  Answer("b0_7", 99, {.status = 503});
  Load("b0");
  ASSERT_TRUE(RunUntil([&] { return !preloader; }));
  // One request for the manifest and four tries for b0. After the fourth failure the preloader
  // destroys itself, and the callback of the load is never run.
  EXPECT_EQ(CountRequests(), 1u + 4);
  EXPECT_THAT(arrived, IsEmpty());
  EXPECT_THAT(TakeProblems(),
              Contains("Error: Preload MiniGame Error !!! load ab fail assetName:b0 url:" +
                       Url("/AssetBundles/WebGL/b0_7")));
}

TEST_F(PreloaderTest, ABundleThatIsNoneGivesItsDependenciesBack) {
  Start(2, R"({"1": [0]})");
  Answer("b1_7", 1, {.body = "not a bundle"});
  Load("b1");
  Load("b1");
  Load("unknown");
  ASSERT_TRUE(RunUntilArrived(3));
  Frames();
  // An unknown name is answered ahead of the two loads waiting for b1. The bad body is served just
  // once, so "no b1" also shows that a complete but unreadable file is not requested again.
  EXPECT_THAT(arrived, ElementsAre("no unknown", "no b1", "no b1"));
  EXPECT_THAT(AssetBundle::AllLoaded(), IsEmpty());
}

TEST_F(PreloaderTest, AFileThatIsNotTheOneOfItsDigestIsNotOpened) {
  // A hash of 32 characters is compared with the content of the file, unlike the short "7" of the
  // other tests. The served bundle does not match it, so the load ends without a bundle.
  Start(1, "{}", std::string(32, 'a'));
  Load("b0");
  ASSERT_TRUE(RunUntilArrived(1));
  EXPECT_THAT(arrived, ElementsAre("no b0"));
  EXPECT_THAT(AssetBundle::AllLoaded(), IsEmpty());
}

TEST_F(PreloaderTest, AtItsEndTheMainManagerGetsWhatIsLoaded) {
  Start(2);
  const auto record = Load("b0");
  ASSERT_TRUE(RunUntilArrived(1));
  // Still downloading when the preloader ends, so only b0 reaches the main manager and b1 leaves
  // no entry there.
  Load("b1");
  DestroyImmediate(preloader);
  ASSERT_TRUE(record->ab);
  EXPECT_EQ(Druv::Base::AssetBundleManager::GetLoadState("b0")->m_AssetBundle, record->ab);
  EXPECT_EQ(Druv::Base::AssetBundleManager::GetLoadState("b1"), nullptr);
}

TEST_F(PreloaderTest, AssetsOutliveEveryPlayAndTheSameVersionIsLoadedOnce) {
  const auto play = [&](const std::string& hash, bool unloads = false) {
    Start(2, R"({"1": [0]})", hash);
    const auto record = Load("b1");
    // Waits on the record and not on arrived, which keeps growing over the plays and would be
    // satisfied too early.
    EXPECT_TRUE(RunUntil([&] { return record->ab != nullptr; }));
    const Ref<Object> asset = record->ab->LoadAsset("note");
    if (unloads) preloader->Unload("b1");
    Frames();
    DestroyImmediate(preloader->GetSceneObject());
    return asset;
  };
  const Ref<Object> first = play("7");
  EXPECT_EQ(play("7"), first);
  EXPECT_EQ(play("7", true), first);
  // Three manifests, but only two bundle files: the second and third play reuse b0 and b1 from the
  // first, even though the third play unloads in between.
  EXPECT_EQ(CountRequests(), 3u + 2);
  const Ref<Object> newer = play("8");
  EXPECT_NE(newer, first);
  EXPECT_TRUE(first && newer);
  // Two versions of b0 and b1 were opened, yet two bundles remain loaded, while the assets from
  // both versions are still alive.
  EXPECT_EQ(AssetBundle::AllLoaded().size(), 2u);
}

TEST_F(PreloaderTest, WhatCameDamagedIsFetchedAnewByLaterPlays) {
  Bytes damaged = PackBundle("b0", {{"text", "note", {1, 2, 3}}}).bytes;
  // Flipping one bit spoils the content but leaves a bundle that opens: the first round still
  // delivers b1 with this b0 beneath it.
  damaged.back() ^= 1;
  Answer("b0_7", 1, {.body = std::string(damaged.begin(), damaged.end())});
  std::vector<Ref<AssetBundle>> bundles;
  for (const std::string asked : {"b1", "b0", "b1", "b1"}) {  // b1 needs b0
    Start(2, R"({"1": [0]})");
    const auto record = Load(asked);
    ASSERT_TRUE(RunUntilArrived(1));
    // Emptying the list lets the wait for one arrival work anew in each round.
    EXPECT_THAT(std::exchange(arrived, {}), ElementsAre(asked));
    EXPECT_TRUE(record->ab->LoadAsset("note"));
    bundles.push_back(record->ab);
    DestroyImmediate(preloader->GetSceneObject());
  }
  // The first b1 was loaded on top of the damaged b0 and is not reused. The third round loads it
  // again with a good b0, and that one is kept for the fourth. Entry 1 is b0 itself and is left
  // out.
  EXPECT_NE(bundles[2], bundles[0]);
  EXPECT_EQ(bundles[3], bundles[2]);
}

TEST_F(PreloaderTest, LowMemoryTakesWhatPlaysHaveLeftButNothingOfARunningOne) {
  using Manager = Druv::Base::AssetBundleManager;
  // The setting is static, so its old value is kept and put back at the end.
  const int32_t fewest = std::exchange(Manager::MEM_UNLOAD_COUNT, 0);
  for (size_t round = 1; round <= 2; ++round) {
    Ref<Object> asset;
    for (const bool isFirst : {true, false}) {
      Start(2, R"({"1": [0]})");
      const auto record = Load("b1");
      ASSERT_TRUE(RunUntil([&] { return record->ab != nullptr; }));
      const Ref<Object> shared = record->depends[0]->ab->LoadAsset("note");
      if (isFirst) asset = shared;
      EXPECT_EQ(shared, asset);
      if (!isFirst) {  // a script gives back what the first has left
        for (const char* name : {"b0", "b1"}) Manager::UnloadAssetBundle(name, false);
      }
      // While a play is running its bundles stay, even after a script has released them through
      // the main manager. The same call after both plays frees them, which is why the asset is
      // gone at the end of a round.
      Manager::UnloadAllUnusedBundle(100);
      EXPECT_TRUE(asset);
      DestroyImmediate(preloader->GetSceneObject());
    }
    // Each round costs two manifests and two bundles, 4 requests after the first and 8 after the
    // second: the plays of a round share bundles, and the next round has to fetch them again.
    EXPECT_EQ(CountRequests(), round * (2 + 2));  // manifests and bundles
    Manager::UnloadAllUnusedBundle(100);
    EXPECT_FALSE(asset);
  }
  Manager::MEM_UNLOAD_COUNT = fewest;
}

TEST_F(PreloaderTest, WithoutAManifestItEndsItsObject) {
  const auto failure = [&](const std::string& url) {
    Make(url);
    EXPECT_TRUE(RunUntil([] { return !SceneObject::Find("Host"); }));
    return TakeProblems().back();
  };
  const auto kFailed = StartsWith("Error: load minigame_manifest error code:");
  Answer(kManifestFile, 1, {.status = 404});
  // The base address has no trailing slash here, yet the reported one does: the preloader puts the
  // slash in itself.
  EXPECT_EQ(failure(Url("")), "Error: load minigame_manifest error code:404 Not Found url:" +
                                  Url("/") + kManifestFile);
  Answer(kManifestFile, 1, {.body = "<html>"});
  EXPECT_THAT(failure(Url("")), kFailed);
  Answer(kManifestFile, 1, {.body = ""});
  EXPECT_EQ(failure(Url("")), "Error: LoadMiniGameMainfest ab NULL error !");
  EXPECT_THAT(failure(""), kFailed);
  // A host name that merely begins with the loopback address is not local, and in the last case
  // that address is user information before the "@", with "x" as the real host.
  for (const char* url :
       {"http://cdn.invalid", "http://127.0.0.1.invalid", "http://127.0.0.1:1@x"}) {
    EXPECT_THAT(failure(url), HasSubstr("no https address"));
  }
  // With the setting on, the same address passes the check and fails later for another reason.
  Druv::Base::GameConfig::SetCfg(R"({"ALLOW_PLAIN_HTTP": true})");
  EXPECT_THAT(failure("http://cdn.invalid"), Not(HasSubstr("no https address")));
  Druv::Base::GameConfig::SetCfg("{}");
}

using LoadMgrTest = zerk::MiniScene;

TEST_F(LoadMgrTest, HandsOverWhatIsOfTheKindAskedFor) {
  AddText("note", "hello");
  AddTemplate("ball", R"({"name": "Ball"})");
  // Loading "note" as a texture gives nil, but asking for "ball" as text raises an error. The
  // prefab callback receives a copy, so it differs from the template. Create(nil) takes the loader
  // away, and later loads fail.
  Lua(R"(local mgr = Base.LoadMgr.Instance
         mgr:Create(function(path, callback) callback(_G[path]) end)
         mgr:LoadText("note", Note)
         mgr:LoadTexture2D("note", Note)
         mgr:LoadPrefab("ball", function(copy) Note(copy ~= ball) end)
         Fails(function() mgr:LoadText("ball", Note) end, "ball is no TextAsset")
         Fails(function() mgr:LoadPrefab("lost", Note) end, "lost is no SceneObject")
         mgr:Create(nil)
         Fails(function() mgr:LoadAsset("note", Note) end, "empty callback"))");
  EXPECT_EQ(TakeNotes(), "hello nil true");
}

// A log shared by the game and entry classes below; its order is what the host test checks.
std::string calls;

struct NativeGame : zerk::IFGame {
  void Open(int32_t level, Loader, Messager) override { calls += Format("Open{0} ", level); }
  zerk::GAME_STATE State() override { return zerk::GAME_STATE::PLAYING; }
  void Reset() override {}
  void Pause() override {}
  void Resume() override {}
  void Fail() override {}
  void Close() override { calls += "Close "; }
};
struct BaseEntry {
  static SharedRef<zerk::IFGame> Instance() { return std::make_shared<NativeGame>(); }
};
struct NativeEntry : BaseEntry {
  // Hides the Instance of the base and returns no game, so the host has to go on to BaseEntry to
  // find one that does.
  static int Instance() { return 0; }
  static void InitEvent() { calls += "InitEvent "; }
  static void CloseEvent() { calls += "CloseEvent "; }
};
const auto kBase = Register<BaseEntry>().Property<&BaseEntry::Instance>();
const auto kEntry = Register<NativeEntry, BaseEntry>("Tests.NativeEntry")
                        .Property<&NativeEntry::Instance>()
                        .Method<&NativeEntry::InitEvent>()
                        .Method<&NativeEntry::CloseEvent>();

TEST_F(PreloaderTest, TheHostTakesItsGameFromABaseOfTheEntryClass) {
  calls.clear();
  Start(0);
  MiniGameManager::MiniGameEnterCSharp = "Tests.NativeEntry";
  const auto host = preloader->GetSceneObject()->AddComponent<MiniGameManager>();
  // Only one host can exist; adding a second yields nothing and leaves Instance pointing at the
  // first.
  EXPECT_FALSE(preloader->GetSceneObject()->AddComponent<MiniGameManager>());
  EXPECT_EQ(MiniGameManager::Instance, host);
  host->loadGameFinish = [] { calls += "finish"; };
  host->InitGame();
  host->InitGame();
  host->OnMessage("Score", {});
  host->OnMessage("Finish", {});
  Frames();
  MiniGameManager::MiniGameEnterCSharp.clear();
  // Each InitGame raises the level, from 1 to 2. The "Score" message leaves no trace, while
  // "Finish" closes the game, then the entry, then calls loadGameFinish, and the preloader goes
  // with it.
  EXPECT_EQ(calls, "InitEvent Open1 InitEvent Open2 Close CloseEvent finish");
  EXPECT_FALSE(preloader);
}

}  // namespace
}  // namespace MiniGame::Preload
