/*
 * Runs the copier of shipped bundles in a game in miniature and checks the files, events and
 * completion flag it leaves. Shipped starts the game and can alter its packed bundles; a test then
 * damages, moves or prepares files before it starts the copy. Await steps frames until a named
 * event has been recorded, after which the cache is compared with the shipped list. Changes made
 * between two waits show how later tries take up what failed.
 */
#include <filesystem>

#include <gmock/gmock.h>

#include "assets/bundles/base_loader.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/event_recorder.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/test_game.h"
#include "assets/copier/streaming_asset_copier.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/device/device.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/lua/lua_env.h"
#include "engine/scene/scene_object.h"

namespace Druv::Caching {
namespace {

using Base::BundlePaths;
using Base::HashLists;
using Base::TestGame;
using scenix::Value;
namespace fs = std::filesystem;

constexpr int kBundles = 40;  // more than a frame submits, and than the queue holds

// Each art bundle holds its own number as text, so a test knows what to expect: art/7.txt reads
// "7".
std::vector<TestGame::File> Sources() {
  std::vector<TestGame::File> files = {
      {"resources/game_config.json", R"({"RESOURCE_PASS_PHRASE": "test"})"},
      {"bundles/luascript/bundle.json", "{}"},
      {"bundles/luascript/init.lua", ""}};
  for (int i = 0; i < kBundles; ++i)
    files.push_back({scenix::Format("bundles/art/{0}.txt", i), scenix::ToText(i)});
  return files;
}

// A started game that ships its bundles in some form.
struct Shipped {
  // Each byte at a multiple of `inverted` is inverted; the manager itself can't read that.
  explicit Shipped(std::string_view settings = "{}", int32_t inverted = 0)
      : game(Sources(), settings) {
    EXPECT_TRUE(game.Start());
    // Set only after Start, together with the change of the files, so that the game starts with
    // bundles it can read.
    BundlePaths::m_workparam = inverted;
    // A step of 0 would keep the loop over the bytes below from ending.
    if (inverted == 0) return;
    for (const std::string& name : HashLists::hashStreamingAssets->GetListKeys()) {
      std::string path;
      // A bundle may be stored under another name than its own, so the path is asked for.
      BundlePaths::GetMixedRealABPath(Source(name), path);
      scenix::Bytes content = scenix::ReadFile(path);
      // With 3, the bytes 0, 3, 6 and so on are flipped; flipping them once more gives the content
      // back.
      for (size_t i = 0; i < content.size(); i += static_cast<size_t>(inverted)) content[i] ^= 0xff;
      scenix::WriteFileAtomic(path, content);
    }
  }
  // The device profile belongs to the process, and one test below replaces it.
  ~Shipped() { scenix::Device::SetProfile({}); }

  static scenix::Ref<StreamingAssetCopier> Copier() { return StreamingAssetCopier::Instance(); }
  static fs::path Source(const std::string& name) {
    return Base::BaseLoader::GetStreamingAssetsPath() + name;
  }
  static std::string Target(const std::string& name) {
    return StreamingAssetCopier::GetCacheTargetPath(HashLists::hashStreamingAssets->GetHash(name),
                                                    name);
  }
  // With the game's clock running fast.
  bool Await(const std::string& event, size_t count = 1) const {
    // Looks before it steps, so an event already recorded ends the wait at once. Events are
    // counted from the start of this game; to wait for a second one of the same name takes a count
    // of 2.
    return TestGame::RunUntil([&] {
      if (events.Count(event) >= count) return true;
      scenix::FrameLoop::Step(0.3);
      return false;
    });
  }
  // Compares the sums of the copied files with the list, so a file that merely exists isn't
  // enough. A leftover .temp file would mean that a copy wasn't brought to its end.
  static void ExpectAllInTheCache() {
    for (const std::string& name : HashLists::hashStreamingAssets->GetListKeys()) {
      EXPECT_EQ(HashLists::GetFileSum(Target(name)),
                HashLists::hashStreamingAssets->GetCheckSumStr(name))
          << name;
      EXPECT_FALSE(fs::exists(Target(name) + ".temp"));
    }
    EXPECT_EQ(Copier()->GetCopyCompleteFlag(), 1);
  }

  // The recorders stand before the game, so they are there when it starts and still there when it
  // ends.
  scenix::LogRecorder log;
  Base::EventRecorder events;
  TestGame game;
};

constexpr char kComplete[] = "streaming_assets_copy_complete";

TEST(StreamingAssetCopier, UndoesShippingAndCopiesEachVersionOnce) {
  const std::pair<const char*, int32_t> forms[] = {{"{}", 0},
                                                   {R"({"storedNames": {"art/1.txt": "x1"}})", 3},
                                                   {R"({"abBaseOffset": 9, "abNameMod": 4})", 0}};
  // Each form gets a game and folder of its own, so no copy of an earlier one counts as done.
  for (const auto& [settings, inverted] : forms) {
    SCOPED_TRACE(settings);
    Shipped shipped(settings, inverted);
    // Before the first run the progress already stands at 1.
    EXPECT_EQ(shipped.Copier()->GetCopyProgress(), 1);
    shipped.Copier()->StartCopyStreamingasset();
    ASSERT_TRUE(shipped.Await(kComplete));
    shipped.ExpectAllInTheCache();
    EXPECT_EQ(shipped.events[kComplete]["success_rate"].ToDouble(), 100);
    // The second start finds the version complete and reports that instead of copying again.
    shipped.Copier()->StartCopyStreamingasset();
    EXPECT_EQ(shipped.events.Count("streaming_assets_copy_already_completed"), 1u);
  }
}

TEST(StreamingAssetCopier, LeavesBundlesThatTheManagerFindsAtTheNextStart) {
  Shipped shipped;
  shipped.Copier()->StartCopyStreamingasset();
  ASSERT_TRUE(shipped.Await(kComplete));
  shipped.game.Stop();
  // With the shipped file gone, the text read below can't come from the package.
  fs::remove(shipped.Source("art/7.txt"));
  ASSERT_TRUE(shipped.game.Start());
  ASSERT_TRUE(TestGame::RunUntil([] { return HashLists::IsNewCaching("art/7.txt"); }));
  EXPECT_EQ(TestGame::LoadText("art/7.txt"), "7");
}

TEST(StreamingAssetCopier, GoesOnWhereAnInterruptedRunStopped) {
  Shipped shipped;
  // Leaves four states behind: art/1 is whole in its .temp file but too short at its target, art/2
  // has a cut .temp file, art/3 is finished, and the other bundles aren't begun.
  scenix::WriteFileAtomic(shipped.Target("art/1.txt") + ".temp",
                          scenix::ReadFile(shipped.Source("art/1.txt")));
  scenix::WriteFileAtomic(shipped.Target("art/1.txt"), std::string_view("too short"));
  scenix::WriteFileAtomic(shipped.Target("art/2.txt") + ".temp", std::string_view("cut"));
  scenix::WriteFileAtomic(shipped.Target("art/3.txt"),
                          scenix::ReadFile(shipped.Source("art/3.txt")));
  // Without its source, art/1 can only be completed from the .temp file.
  fs::remove(shipped.Source("art/1.txt"));
  shipped.Copier()->StartCopyStreamingasset();
  ASSERT_TRUE(shipped.Await(kComplete));
  shipped.ExpectAllInTheCache();
  // The two that need no copying are art/1 and art/3; the cut art/2 is copied anew.
  EXPECT_EQ(
      shipped.events["streaming_assets_copy_commit_task_complete"]["streaming_assets_skipped_count"]
          .ToInt(),
      2);
}

TEST(StreamingAssetCopier, TriesOnlyWhatFailedAgainThreeTimes) {
  Shipped shipped;
  const scenix::Bytes late = scenix::ReadFile(shipped.Source("art/1.txt"));
  fs::remove(shipped.Source("art/1.txt"));
  // An empty file fails just as the missing one does.
  scenix::WriteFileAtomic(shipped.Source("art/2.txt"), std::string_view());
  shipped.Copier()->StartCopyStreamingasset();
  ASSERT_TRUE(shipped.Await("streaming_assets_copy_failed_logs"));
  EXPECT_EQ(shipped.events["streaming_assets_copy_failed_logs"]["failed_task_names"],
            Value("art/1.txt, art/2.txt"));

  // From here on art/1 can succeed, while art/2 stays empty and uses up the tries.
  scenix::WriteFileAtomic(shipped.Source("art/1.txt"), late);
  ASSERT_TRUE(shipped.Await("streaming_assets_copy_retry_exceeded"));
  // The first run and three more tries. The last start counts one bundle, since art/1 has been
  // copied by then and isn't taken up again.
  EXPECT_EQ(shipped.events.Count("streaming_assets_copy_start"), 4u);
  EXPECT_EQ(shipped.events["streaming_assets_copy_start"]["streaming_assets_total_count"].ToInt(),
            1);
  EXPECT_TRUE(fs::exists(shipped.Target("art/1.txt")));
  EXPECT_EQ(shipped.Copier()->GetCopyCompleteFlag(), 0);
}

TEST(StreamingAssetCopier, EndsInAScriptWhileItsThreadsWaitForThatScript) {
  Shipped shipped;
  scenix::LuaEnv scripts;
  // The replaced CopyAsset runs in Lua, so the copier's threads have to wait while a script is
  // busy.
  scripts.Run(R"(
    copied = 0
    hotfix(CS.Druv.Caching.StreamingAssetCopyWorker, "CopyAsset", function() copied = copied + 1 end))");
  shipped.Copier()->StartCopyStreamingasset();
  // Makes sure that the threads have begun to call the script before it destroys the copier.
  ASSERT_TRUE(TestGame::RunUntil([&] { return *scripts.GetGlobals().Get<int>("copied") > 0; }));
  // The loop keeps Lua busy while more calls pile up, and the copier is then destroyed from the
  // same script. If its end waited for threads that wait for this script, neither would go on.
  scripts.Run(R"(
    for i = 1, 1e7 do end  -- the next ones are asked for meanwhile
    CS.scenix.Object.DestroyImmediate(CS.Druv.Caching.StreamingAssetCopier.Instance.sceneObject))");
  EXPECT_FALSE(scenix::SceneObject::Find("StreamingAssetCopier"));
}

TEST(StreamingAssetCopier, NeverCallsAVersionCopiedWhileABundleIsWrongOrMissing) {
  Shipped shipped;
  const scenix::Bytes good = scenix::ReadFile(shipped.Source("art/1.txt"));
  // The length no longer matches the list, so nothing may appear at the target.
  scenix::WriteFileAtomic(shipped.Source("art/1.txt"), std::string_view("another length"));
  const fs::path obstacle = shipped.Target("art/2.txt") + ".temp";  // fails at submission
  // A directory in the place of the .temp file keeps that file from being written.
  fs::create_directories(obstacle);
  shipped.Copier()->StartCopyStreamingasset();
  ASSERT_TRUE(shipped.Await("streaming_assets_copy_failed"));
  EXPECT_FALSE(fs::exists(shipped.Target("art/1.txt")));

  // One of the two causes is gone and the other remains, so the version must still not count as
  // copied.
  scenix::WriteFileAtomic(shipped.Source("art/1.txt"), good);
  ASSERT_TRUE(shipped.Await("streaming_assets_copy_has_failed_tasks"));
  EXPECT_EQ(shipped.Copier()->GetCopyCompleteFlag(), 0);
  fs::remove(obstacle);
  ASSERT_TRUE(shipped.Await(kComplete));
  shipped.ExpectAllInTheCache();
}

TEST(StreamingAssetCopier, TakesAnotherListOutOfTheInstallTimePackInTheMiddleOfARun) {
  // The bundle art/1.txt has its stored name under both paths, as the files move into the folder
  // VC/1 below.
  Shipped shipped(R"({"storedNames": {"art/1.txt": "x1", "VC/1/art/1.txt": "VC/1/x1"}})", 2);
  const scenix::TestFolder installed;
  const fs::path versions = installed / "split_assetbundles.apk/AssetBundles/Android/VC";
  fs::create_directories(versions);
  // Moves the files instead of copying them, so the package has none left and the pack must serve
  // them. The parent folder has to exist by now.
  fs::rename(shipped.game.Package() / "AssetBundles/Android", versions / "1");
  scenix::DeviceProfile profile;
  // The application's path names base.apk, and the pack lies beside it in the same folder.
  profile.java =
      *scenix::ParseJson(R"({"android.content.pm.ApplicationInfo": {"fields": {"sourceDir": ")" +
                         (installed / "base.apk").string() + R"("}}})")
           .AsMap();
  scenix::Device::SetProfile(profile);

  shipped.Copier()->StartCopyStreamingasset();
  // Through JSON and back the list becomes an object of its own with the same bundles.
  const auto list = Base::hashCheck::Parse(HashLists::hashStreamingAssets->ToJson(), "", "");
  // No frame runs between the two starts, so this list arrives while the first run is still open.
  // The completion below has to carry its version, 77.
  shipped.Copier()->StartCopyStreamingassetWithHashCheck(list, 77);
  ASSERT_TRUE(shipped.Await(kComplete));
  shipped.ExpectAllInTheCache();
  EXPECT_EQ(shipped.events[kComplete]["version"].ToInt(), 77);
  EXPECT_EQ(shipped.events.Count("streaming_assets_copy_failed"), 0u);
  // The path leads into the pack, which shows where the second list took its bundles from.
  EXPECT_EQ(list->pathFunc("art/2.txt"), versions / "1/art/2.txt");
}

}  // namespace
}  // namespace Druv::Caching
