/*
 * Checks Texture through its public methods: PNG and JPEG files, the one-channel format, and
 * copies between screen, render target and picture. The tests destroy the textures they create,
 * and the one that changes the device profile puts it back, since that state is shared.
 */
#include "engine/draw/texture.h"

#include <algorithm>

#include <gtest/gtest.h>

#include "engine/base/error.h"
#include "engine/device/device.h"
#include "engine/draw/render_target.h"
#include "engine/object/class.h"

#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#define STBI_WRITE_NO_STDIO
#include <stb_image_write.h>

namespace scenix {
namespace {

constexpr Color kRedTexel{1, 0, 0, 1};
// An alpha of 0.2 is exactly 51 of 255, so it comes back unchanged from a pixel of bytes.
constexpr Color kHalfGreen{0, 1, 0, 0.2f};

TEST(Texture, PictureSurvivesItsFile) {
  const Ref<Texture> texture = Create<Texture>(3, 2);
  texture->SetPixel(0, 0, kRedTexel);
  texture->SetPixel(2, 1, kHalfGreen);
  // Column 3 is one past the edge. Written without a bounds check, it would be pixel number 3 + 0
  // * 3 = 3, which is (0, 1).
  texture->SetPixel(3, 0, kRedTexel);
  texture->SetPixel(0, -1, kRedTexel);
  const Bytes file = texture->EncodePng();
  const Ref<Texture> loaded = Create<Texture>();
  ASSERT_TRUE(loaded->LoadImage(file));
  EXPECT_EQ(loaded->GetWidth(), 3);
  EXPECT_TRUE(std::ranges::equal(loaded->GetPixels(), texture->GetPixels()));
  // Reads outside are clamped for each axis: (-5, -5) becomes (0, 0), and (9, 9) becomes (2, 1).
  EXPECT_EQ(loaded->GetPixel(-5, -5), kRedTexel);
  EXPECT_EQ(loaded->GetPixel(9, 9), kHalfGreen);
  EXPECT_EQ(loaded->GetPixel(1, 0), (Color{0, 0, 0, 0}));

  Bytes damaged = file;
  damaged.resize(damaged.size() / 2);
  Bytes huge = file;
  // PNG stores the width with its highest byte first, so 3 becomes 0x7F000003, far above
  // kLargestSide.
  huge[16] = 0x7F;  // the first byte of the width
  for (const Bytes& bad : {damaged, huge, Bytes()}) {
    EXPECT_FALSE(loaded->LoadImage(bad));
    EXPECT_EQ(loaded->GetWidth(), 3);
  }
  DestroyImmediate(texture);
  DestroyImmediate(loaded);
}

TEST(Texture, OneChannelKeepsRedAlone) {
  const Ref<Texture> texture = Create<Texture>(3, 2, TextureFormat::R8);
  const Ref<Texture> other = Create<Texture>(1, 1);
  other->SetPixel(0, 0, {0.2f, 1, 1, 0.4f});
  // The single pixel lands in the last corner, (2, 1). Green, blue and alpha are dropped on the
  // way, so they read back as 0, 0 and 1.
  texture->CopyFrom(*other, 2, 1);
  texture->SetPixel(0, 0, kRedTexel);
  EXPECT_EQ(texture->GetPixel(2, 1), (Color{0.2f, 0, 0, 1}));
  EXPECT_EQ(texture->GetPixel(1, 0), kBlack);
  EXPECT_THROW(texture->GetPixels(), Error);
  // Encoding works for R8 although GetPixels throws, and loading gives `other` the size 3 x 2 in
  // place of 1 x 1.
  ASSERT_TRUE(other->LoadImage(texture->EncodePng()));
  EXPECT_EQ(other->GetPixel(2, 1), (Color{0.2f, 0, 0, 1}));
  DestroyImmediate(texture);
  DestroyImmediate(other);
}

TEST(Texture, ReadsPhotos) {
  const std::vector<uint8_t> blue = {0, 0, 255, 0, 0, 255};
  Bytes file;
  stbi_write_jpg_to_func(
      [](void* to, void* data, int size) {
        // The writer may hand over the file in several pieces, so each is appended.
        const auto* bytes = static_cast<const uint8_t*>(data);
        static_cast<Bytes*>(to)->insert(static_cast<Bytes*>(to)->end(), bytes, bytes + size);
      },
      &file, 2, 1, 3, blue.data(), 100);
  const Ref<Texture> texture = Create<Texture>(1, 1);
  ASSERT_TRUE(texture->LoadImage(file));
  EXPECT_EQ(texture->GetWidth(), 2);
  // JPEG is lossy even at quality 100, hence bounds and not equal values.
  EXPECT_GT(texture->GetPixel(1, 0).b, 0.9f);
  EXPECT_LT(texture->GetPixel(1, 0).r, 0.1f);
  DestroyImmediate(texture);
}

TEST(Texture, ScreenIsReadThroughATemporaryTarget) {
  DeviceProfile profile;
  profile.screenWidth = 4;
  profile.screenHeight = 3;
  Device::SetProfile(profile);
  RenderTarget::GetScreen().SetPixel(3, 2, kHalfGreen);
  const Ref<Texture> shot = Create<Texture>(4, 3, TextureFormat::Rgb24);
  shot->ReadPixels(0, 0, 4, 3);
  EXPECT_EQ(shot->GetPixel(3, 2), (Color{0, 1, 0, 1}));

  const Ref<RenderTarget> target = RenderTarget::GetTemporary(4, 3);
  target->Draw(*shot);
  RenderTarget::SetActive(target);
  const Ref<Texture> copy = Create<Texture>(4, 3);
  // Pixel (x, y) of the target goes to (x + 1, y - 1), so the green one at (3, 2) would land at
  // (4, 1), outside the copy, and (3, 1) gets the black of (2, 2). With this height, fromY +
  // height doesn't fit an int.
  copy->ReadPixels(-1, 1, 100, INT32_MAX, 0, 0);  // one column to the right, one row down
  EXPECT_EQ(copy->GetPixel(3, 1), (Color{0, 0, 0, 1}));
  copy->ReadPixels(3, 2, 1, 1, 1, 0);
  EXPECT_EQ(copy->GetPixel(1, 0), (Color{0, 1, 0, 1}));
  RenderTarget::ReleaseTemporary(target);
  // Releasing the active target makes the screen current again.
  EXPECT_EQ(&RenderTarget::GetCurrent(), &RenderTarget::GetScreen());

  shot->MakeUnreadable();
  EXPECT_THROW(shot->EncodePng(), Error);
  EXPECT_THROW(Create<Texture>(0, 5), Error);
  DestroyImmediate(shot);
  DestroyImmediate(copy);
  Device::SetProfile({});
}

}  // namespace
}  // namespace scenix
