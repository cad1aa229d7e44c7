/*
 * Packs small bundles in memory and checks what Resources gives from them: assets by path, and
 * scenes by index. The open container is shared by the whole process, so each test closes it at
 * its end.
 */
#include <memory>
#include <string_view>

#include <gtest/gtest.h>

#include "engine/asset/asset.h"
#include "engine/asset/bundle_file.h"
#include "engine/base/error.h"
#include "engine/base/log_recorder.h"
#include "engine/frame/frame_loop.h"
#include "engine/scene/scenes.h"

namespace scenix {
namespace {

SharedRef<const ByteSource> Container(const char* text) {
  const std::string_view content(text);
  return ByteSource::FromMemory(
      PackBundle("resources", {{"text", "i18n/default", Bytes(content.begin(), content.end())}})
          .bytes);
}

TEST(Resources, GiveTheSameAssetAtEveryCall) {
  EXPECT_FALSE(Resources::Load("i18n/default"));
  Resources::Open(Container("\xEF\xBB\xBFhello"));
  const auto text = Resources::Load<TextAsset>("i18n/default");
  ASSERT_TRUE(text);
  EXPECT_EQ(text->GetText(), "hello");
  // The bytes keep the three of the byte order mark before the five of "hello"; GetText leaves the
  // mark out.
  EXPECT_EQ(text->GetBytes().size(), 8u);
  EXPECT_EQ(Resources::Load("i18n/default"), text);
  EXPECT_FALSE(Resources::Load("default"));

  // A container that can't be opened leaves the current one and its assets alone, while the next,
  // valid one ends them.
  EXPECT_THROW(Resources::Open(ByteSource::FromMemory({1, 2, 3})), Error);
  EXPECT_TRUE(text);
  Resources::Open(Container("bye"));
  EXPECT_FALSE(text);
  EXPECT_EQ(Resources::Load<TextAsset>("i18n/default")->GetText(), "bye");
  Resources::Close();
  ObjectTable::EndFrame();
}

TEST(Resources, HoldTheScenesOfThePackageInBuildOrder) {
  const auto scene = [](const char* path) {
    const std::string_view text = R"({"objects": []})";
    return BundleContent{"scene", path, Bytes(text.begin(), text.end())};
  };
  Resources::Open(ByteSource::FromMemory(
      PackBundle("resources", {scene("launch.scene"), scene("battle.scene")}).bytes));
  // Scenes count from 0 in the order of the bundle, so 1 is "battle.scene".
  const auto second = Scenes::LoadAsync(1);
  ASSERT_TRUE(second);
  FrameLoop::Step(0);
  EXPECT_EQ(Scenes::GetActiveSceneName(), "battle");
  Resources::Close();
  LogRecorder log;
  EXPECT_FALSE(Scenes::LoadAsync(0));
  FrameLoop::Reset();
}

}  // namespace
}  // namespace scenix
