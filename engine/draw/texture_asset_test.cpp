/*
 * Packs a bundle of one good picture and one entry of two bytes that is no picture, then loads
 * both asynchronously while stepping frames. The bad entry must cost only itself: the good one
 * still arrives, and the log names the other.
 */
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/asset/asset_bundle.h"
#include "engine/base/log_recorder.h"
#include "engine/draw/image_file.h"
#include "engine/frame/frame_loop.h"

namespace scenix {
namespace {

TEST(TextureAsset, ComesOutOfABundleAsAPicture) {
  LogRecorder log;
  const std::vector<Pixel> pixels = {{255, 0, 0, 255}, {0, 255, 0, 255}};
  const auto bundle = AssetBundle::LoadFromMemory(
      PackBundle("art", {{"texture", "icon", EncodePng(pixels, 2, 1)}, {"texture", "bad", {1, 2}}})
          .bytes);
  const auto request = bundle->LoadAllAssetsAsync();
  while (!request->IsDone()) FrameLoop::Step(0);
  // Stops the test here if the count is wrong, as the next line takes element 0.
  ASSERT_EQ(request->GetAllAssets().size(), 1u);
  const auto& texture = dynamic_cast<const Texture&>(*request->GetAllAssets()[0]);
  EXPECT_EQ(texture.GetName(), "icon");
  EXPECT_THAT(texture.GetPixels(), testing::ElementsAreArray(pixels));
  EXPECT_THAT(log.Take(), testing::ElementsAre(testing::HasSubstr("bad of the bundle art")));
  FrameLoop::Reset();
}

}  // namespace
}  // namespace scenix
