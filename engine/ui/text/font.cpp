/*
 * Turns characters into advances and into places in a glyph atlas. GetGlyph looks a picture up by
 * character, pixel size and style; on a miss the face draws it, and MakeRoom renews the atlas
 * until TakeRoom finds a place. Advances have a cache of their own and need no atlas. RenewAtlas
 * voids the glyphs and raises the version together, so whoever keeps a Glyph must compare
 * versions.
 */
#include "engine/ui/text/font.h"

#include <algorithm>
#include <utility>

#include "engine/asset/asset_maker.h"
#include "engine/asset/bundle_file.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/draw/image_file.h"
#include "engine/draw/texture.h"
#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

constexpr int kFirstAtlasSide = 256;
constexpr int kLargestAtlasSide = 2048;
constexpr int kLargestPixelsPerEm = 256;  // larger text is drawn enlarged
constexpr int kGap = 1;                   // between glyphs, so that none bleeds into the next
constexpr int kCrowdedFrames = 120;
constexpr float kBoldWidening = 1.0f / 24;

Ref<Font> defaultFont;
std::string defaultFontFile;  // that it was made for

std::unique_ptr<FontFace> OpenDeviceFace(const std::string& file) try {
  return file.empty() ? FontFace::Frames() : FontFace::FromFile(ReadFile(file));
} catch (const Error& error) {
  Log::Error("can't use the device's font {0}: {1}", file, error.what());
  return FontFace::Frames();
}

}  // namespace

Ref<Font> Font::GetDefault() {
  if (!defaultFont || defaultFontFile != Device::Profile().font) {
    // The name is noted before the file is opened, so a font that fails is tried and logged once,
    // not at every call.
    defaultFontFile = Device::Profile().font;
    defaultFont = Create<Font>(OpenDeviceFace(defaultFontFile));
    defaultFont->SetName("Default");
  }
  return defaultFont;
}

float Font::GetAdvance(char32_t character, float size, FontStyle style) {
  const auto [known, isNew] = advances_.try_emplace(character);
  if (isNew) known->second = face_->GetAdvance(face_->FindGlyph(character));
  const bool isBold = style == FontStyle::Bold || style == FontStyle::BoldAndItalic;
  // The cache holds plain advances in ems, whatever the size or style. In bold, size 48 and an
  // advance of 0.5 give 48 * (0.5 + 1/24) = 26; characters without width stay so.
  return size * (known->second + (isBold && known->second > 0 ? kBoldWidening : 0));
}

Font::Glyph Font::GetGlyph(char32_t character, float pixelsPerEm, FontStyle style) {
  const int pixels =
      Clamp(RoundToInt(pixelsPerEm), 1, IsCrowded() ? crowdedPixelsPerEm_ : kLargestPixelsPerEm);
  // Character from bit 32, pixels from bit 2, style in the lowest two.
  const uint64_t key = uint64_t{character} << 32 | pixels << 2 | (static_cast<int>(style) & 3);
  Texture& atlas = *GetAtlas();
  if (const auto known = glyphs_.find(key); known != glyphs_.end()) return known->second;

  const FontFace::Picture picture = face_->Draw(face_->FindGlyph(character), pixels, style);
  // It wouldn't fit even into an empty atlas of the largest side, so the loop below would never
  // end.
  if (std::max(picture.width, picture.height) + 2 * kGap > kLargestAtlasSide) return {};
  glm::ivec2 place;
  while (!TakeRoom(picture.width, picture.height, place)) MakeRoom();
  // Read after the loop, since MakeRoom may have given the texture a larger image.
  const int side = atlas.GetWidth();
  const std::span<Pixel> target = atlas.GetPixels();
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      target[(place.y + y) * side + place.x + x].a = picture.coverage[y * picture.width + x];
    }
  }
  const Vector2 end = place + glm::ivec2(picture.width, picture.height);
  const float pixel = 1.0f / side;
  return glyphs_[key] = {picture.box, Rect::Between(Vector2(place) * pixel, end * pixel)};
}

Ref<Texture> Font::GetAtlas() {
  if (!atlas_) {
    atlas_ = Create<Texture>();
    atlas_->SetName(GetName());
    RenewAtlas(kFirstAtlasSide);
  }
  return atlas_;
}

bool Font::TakeRoom(int width, int height, glm::ivec2& place) {
  const int side = atlas_->GetWidth();
  // A row of height 20 that began at y 1 is followed by one at 1 + 20 + 1 = 22.
  if (pen_.x + width + kGap > side) pen_ = {kGap, pen_.y + std::exchange(rowHeight_, 0) + kGap};
  if (pen_.x + width + kGap > side || pen_.y + height + kGap > side) return false;
  place = pen_;
  pen_.x += width + kGap;
  rowHeight_ = std::max(rowHeight_, height);
  return true;
}

void Font::MakeRoom() {
  const int side = atlas_->GetWidth();
  if (side == kLargestAtlasSide) {
    // Must come before overflowFrame_ is set, or the first overflow would count as a repeated one.
    // Overflows less than 120 frames apart take the limit from 256 to 128, 64 and so on.
    crowdedPixelsPerEm_ = IsCrowded() ? std::max(crowdedPixelsPerEm_ / 2, 1) : kLargestPixelsPerEm;
    overflowFrame_ = Time::FrameCount();
  }
  RenewAtlas(std::min(side * 2, kLargestAtlasSide));
}

bool Font::IsCrowded() const noexcept {
  // The distance counts both ways, so a frame count far below the noted one ends the limit too.
  return overflowFrame_ && std::abs(Time::FrameCount() - *overflowFrame_) < kCrowdedFrames;
}

void Font::RenewAtlas(int side) {
  atlas_->SetImage({side, side, std::vector<Pixel>(side * side, {255, 255, 255, 0})});
  glyphs_.clear();
  // Starts one gap in, which leaves the pixel at (0, 0) clear.
  pen_ = {kGap, kGap};
  rowHeight_ = 0;
  ++atlasVersion_;
}

void Font::OnEnd() {
  DestroyImmediate(atlas_);
}

namespace {

Object* MakeFont(StoredAsset stored) {
  auto* font = Create<Font>(FontFace::FromFile(std::move(stored.bytes)));
  font->SetName(stored.name);
  return font;
}

const bool kMaker = RegisterAssetMaker(asset_kind::kFont, {nullptr, &MakeFont});
const bool kStyles = RegisterEnum<FontStyle, FontStyle::Normal, FontStyle::Bold, FontStyle::Italic,
                                  FontStyle::BoldAndItalic>();
const auto kFont = Register<Font, Asset>()
                       .Method<&Font::GetDefault>()
                       .Method<&Font::HasCharacter>()
                       .Method<&Font::GetAdvance>(FontStyle::Normal);

}  // namespace

}  // namespace scenix
