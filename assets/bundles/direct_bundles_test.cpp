#include "assets/bundles/direct_bundles.h"

#include <gmock/gmock.h>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/base_loader.h"
#include "assets/bundles/test_game.h"
#include "assets/download/bg_download_file_mgr.h"
#include "engine/asset/asset_bundle.h"
#include "engine/base/file.h"
#include "engine/base/log_recorder.h"
#include "engine/frame/dispatcher.h"

namespace Druv::Base {
namespace {

using testing::Contains;
using testing::HasSubstr;
using testing::StartsWith;
using Direct = DirectBundles;

std::string TextOf(const Direct::Asset& asset) {
  return asset ? dynamic_cast<scenix::TextAsset&>(*asset).GetText() : "none";
}

// The text, and after it the path that it came from.
std::string LoadByRoutine(const std::string& name) {
  std::string answer;
  scenix::Dispatcher::StartRoutine(
      Direct::LoadAssetFileAsync(name, "a", [&](auto asset, auto path, auto bundle) {
        answer = TextOf(asset) + " " + path;
        if (bundle) bundle->Unload(true);
      }));
  EXPECT_TRUE(TestGame::RunUntil([&] { return !answer.empty(); }));
  return answer;
}

TEST(DirectBundles, ComeOutOfThePackageHoweverItStoresThem) {
  for (const std::string settings :
       {"{}", R"({"abBaseOffset": 9, "abNameMod": 4})", R"({"storedNames": {"a.txt": "x1"}})"}) {
    scenix::LogRecorder log;
    TestGame game({{"bundles/a.txt", "shipped"}}, settings);
    ASSERT_TRUE(game.Start());
    const std::string shipped = BaseLoader::GetStreamingAssetsPath() + "a.txt";
    std::string path;
    Direct::Bundle bundle;
    EXPECT_EQ(TextOf(Direct::LoadAssetFile("a.txt", "a", nullptr, path, bundle)), "shipped")
        << settings;
    bundle->Unload(true);
    EXPECT_EQ(LoadByRoutine("a.txt"), "shipped " + shipped);

    bool isCalledBack = false;
    Direct::LoadStreamingAssetsByWWW(
        shipped, [&](Direct::Bundle loaded) { isCalledBack = bool(loaded); }, "a.txt");
    EXPECT_EQ(isCalledBack, settings.find("abNameMod") != std::string::npos);

    EXPECT_EQ(TextOf(Direct::LoadAssetFile("b.txt", "b", nullptr, path, bundle)), "none");
    EXPECT_THAT(log.Take(), Contains("Error: Load File failed:" + path));
    EXPECT_EQ(LoadByRoutine("b.txt"), "none " + path);
    Direct::initAndroidAssetLoader = false;
    Direct::m_StreamingAssetsPath.clear();
  }
}

TEST(DirectBundles, ComeOutOfTheCacheFirst) {
  scenix::LogRecorder log;
  TestGame game({{"bundles/a.txt", "shipped"}, {"bundles/other/a.txt", "cached"}}, "{}");
  ASSERT_TRUE(game.Start());
  const std::string cached = BgDownloadFileMgr::GetCurNewCachingDataPath("a.txt");
  scenix::WriteFileAtomic(cached,
                          scenix::ReadFile(BaseLoader::GetStreamingAssetsPath() + "other/a.txt"));
  EXPECT_EQ(LoadByRoutine("a.txt"), "cached file:///" + cached);

  size_t count = 0;
  scenix::Dispatcher::StartRoutine(Direct::LoadAllAssetAsync(
      "a.txt", [&](auto assets, auto, auto) { count = assets.value().size(); }, nullptr));
  EXPECT_TRUE(TestGame::RunUntil([&] { return count == 1; }));
}

}  // namespace
}  // namespace Druv::Base
