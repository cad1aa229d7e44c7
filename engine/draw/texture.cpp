/*
 * Keeps a texture's pixels and reads, writes, samples and converts them. They are stored, left out
 * because a source can read them again, or blank without memory of their own. Reading brings them
 * back through Reload; methods that change single pixels call BeginWriting first and then Put,
 * which relies on it. Blank one-channel textures get a byte a pixel in `reds_` when written to,
 * the others fill `pixels_`.
 */
#include "engine/draw/texture.h"

#include <algorithm>
#include <new>
#include <utility>

#include <fmt/core.h>

#include "engine/base/error.h"
#include "engine/base/log.h"
#include "engine/draw/image_file.h"
#include "engine/draw/render_target.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

const bool kFilters = RegisterEnum<TextureFilter, TextureFilter::Point, TextureFilter::Bilinear>();
const bool kWraps = RegisterEnum<TextureWrap, TextureWrap::Repeat, TextureWrap::Clamp>();
const bool kTextureFormat =
    RegisterEnum<TextureFormat, TextureFormat::Rgba32, TextureFormat::Rgb24, TextureFormat::R8>();
const auto kTexture = Register<Texture, Asset>()
                          .Property<&Texture::GetWidth>("width")
                          .Property<&Texture::GetHeight>("height")
                          .Property<&Texture::IsInMemory>("isInMemory")
                          .Field<&Texture::graphicsFormat>()
                          .Field<&Texture::filter>()
                          .Field<&Texture::wrap>()
                          .Method<&Texture::Sample>()
                          .Method<&Texture::GetPixel>()
                          .Method<&Texture::SetPixel>()
                          .Method<&Texture::LoadImage>()
                          .Method<&Texture::EncodePng>()
                          .Method<&Texture::ReadPixels>(0, 0);

}  // namespace

Texture::Texture(int width, int height, TextureFormat format)
    : width_(width), height_(height), format_(format) {
  if (width < 1 || height < 1 || width > kLargestSide || height > kLargestSide) {
    throw Error(fmt::format("a texture can't have {} x {} pixels", width, height));
  }
}

// Gives the pixel as the format can hold it: from (200, 50, 50, 10), R8 keeps (200, 0, 0, 255) and
// Rgb24 (200, 50, 50, 255).
Pixel Texture::Fitted(Pixel pixel) const noexcept {
  if (format_ == TextureFormat::R8) return {pixel.r, 0, 0, 255};
  if (format_ == TextureFormat::Rgb24) pixel.a = 255;
  return pixel;
}

void Texture::Discard() noexcept {
  pixels_ = std::vector<Pixel>();
  reds_ = nullptr;
  source_ = nullptr;
}

void Texture::SetSource(std::function<Image()> source) {
  source_ = std::move(source);
}

void Texture::Unload() noexcept {
  // Without a source the pixels couldn't be read again, so they stay.
  if (source_) pixels_ = std::vector<Pixel>();
}

void Texture::Reload() const noexcept {
  if (IsInMemory() || !source_) return;
  try {
    Image image = source_();
    // At and Put work out places from the known width, so a picture of another size would be read
    // wrongly or past its end.
    if (image.width != width_ || image.height != height_) throw Error("its size has changed");
    pixels_ = std::move(image.pixels);
  } catch (const std::exception& error) {
    // After one failure it isn't tried again, and the texture reads as blank.
    source_ = nullptr;
    Log::Error("can't read texture \"{0}\" again: {1}", GetName(), error.what());
  }
}

void Texture::MakeBlankPixels() const {
  const auto count = static_cast<size_t>(width_) * static_cast<size_t>(height_);
  if (format_ != TextureFormat::R8) return pixels_.assign(count, Fitted({}));
  reds_.reset(static_cast<uint8_t*>(std::calloc(count, 1)));
  if (!reds_) throw std::bad_alloc();
}

void Texture::BeginWriting() {
  // The order matters: the old pixels come back while the source is still there, since a caller
  // may change just one of them. Then the source goes, or a later Unload would lose the changes.
  Reload();
  source_ = nullptr;
  if (IsBlank()) MakeBlankPixels();
}

void Texture::CheckReadable() const {
  if (!readable_) throw Error(fmt::format("texture \"{}\" is not readable", GetName()));
}

std::span<const Pixel> Texture::GetPixels() const {
  CheckReadable();
  if (format_ == TextureFormat::R8) {
    throw Error(fmt::format("texture \"{}\" has only one channel", GetName()));
  }
  Reload();
  if (IsBlank()) MakeBlankPixels();
  return pixels_;
}

std::span<Pixel> Texture::GetPixels() {
  // Checks first, so that a texture that throws keeps its source. Then BeginWriting drops it, as
  // the caller may write through the span.
  static_cast<void>(std::as_const(*this).GetPixels());
  BeginWriting();
  return pixels_;
}

std::vector<Pixel> Texture::CopyPixels() const {
  if (format_ != TextureFormat::R8) return {GetPixels().begin(), GetPixels().end()};
  CheckReadable();
  std::vector<Pixel> copy;
  for (int y = 0; y < height_; ++y) {
    for (int x = 0; x < width_; ++x) copy.push_back(At(x, y));
  }
  return copy;
}

Color Texture::GetPixel(int x, int y) const {
  CheckReadable();
  return ToColor(At(std::clamp(x, 0, width_ - 1), std::clamp(y, 0, height_ - 1)));
}

Pixel Texture::At(int x, int y) const noexcept {
  if (!IsInMemory()) [[unlikely]]
    Reload();
  // Rows follow one another from y = 0. The place isn't checked: callers keep it inside.
  const auto index = static_cast<size_t>(x + y * width_);
  if (!pixels_.empty()) return pixels_[index];
  return Fitted({.r = reds_ ? reds_[index] : uint8_t{0}});
}

// Needs BeginWriting before it, once for a whole run of pixels; without it there may be no memory
// to write to.
void Texture::Put(int x, int y, Pixel pixel) noexcept {
  const auto index = static_cast<size_t>(x + y * width_);
  if (reds_)
    reds_[index] = pixel.r;
  else
    pixels_[index] = Fitted(pixel);
}

Color Texture::Sample(const Vector2& place) const noexcept {
  const auto inside = [this](int64_t index, int64_t count) {
    // The remainder keeps its sign in C++, hence the second step: index -1 of 4 gives -1, then 3,
    // the last pixel. Clamping gives 0.
    return static_cast<int>(wrap == TextureWrap::Repeat ? (index % count + count) % count
                                                        : Clamp<int64_t>(index, 0, count - 1));
  };
  const auto read = [&](int64_t x, int64_t y) {
    return ToColor(At(inside(x, width_), inside(y, height_)));
  };
  Vector2 at = place * Vector2(width_, height_);
  if (filter == TextureFilter::Point) return read(FloorToInt(at.x), FloorToInt(at.y));
  // Pixel centres lie at halves. On a width of 4, x = 0.5 gives 2, then 1.5: pixels 1 and 2 in
  // equal parts. Rounding down and fract agree below 0 too.
  at -= 0.5f;
  const int64_t x = FloorToInt(at.x);
  const int64_t y = FloorToInt(at.y);
  const Vector2 part = glm::fract(at);
  return Lerp(Lerp(read(x, y), read(x + 1, y), part.x),
              Lerp(read(x, y + 1), read(x + 1, y + 1), part.x), part.y);
}

void Texture::SetPixel(int x, int y, const Color& color) {
  CheckReadable();
  // Tested before BeginWriting, so a place outside costs the texture neither its source nor
  // memory.
  if (x < 0 || y < 0 || x >= width_ || y >= height_) return;
  BeginWriting();
  Put(x, y, ToPixel(color));
}

bool Texture::LoadImage(const Bytes& file) {
  auto image = DecodeImage(file, kLargestSide);
  // A file that can't be decoded leaves the texture as it was.
  if (!image) return false;
  SetImage(std::move(*image));
  return true;
}

void Texture::SetImage(Image image) noexcept {
  width_ = image.width;
  height_ = image.height;
  format_ = TextureFormat::Rgba32;
  pixels_ = std::move(image.pixels);
  reds_ = nullptr;
  source_ = nullptr;
}

Bytes Texture::EncodePng() const {
  if (format_ == TextureFormat::R8) return scenix::EncodePng(CopyPixels(), width_, height_);
  return scenix::EncodePng(GetPixels(), width_, height_);
}

void Texture::CopyFrom(const Texture& source, int toX, int toY) {
  // Subtracts, since a sum with a large toX could overflow. For a source 300 wide and 256 here the
  // limit is -44, which even 0 exceeds.
  if (toX < 0 || toY < 0 || toX > width_ - source.width_ || toY > height_ - source.height_) {
    throw Error(fmt::format("texture \"{}\" doesn't fit into \"{}\" at {}, {}", source.GetName(),
                            GetName(), toX, toY));
  }
  BeginWriting();
  for (int y = 0; y < source.height_; ++y) {
    for (int x = 0; x < source.width_; ++x) Put(toX + x, toY + y, source.At(x, y));
  }
}

void Texture::ReadPixels(int fromX, int fromY, int width, int height, int toX, int toY) {
  const Texture& source = RenderTarget::GetCurrent();
  CheckReadable();
  BeginWriting();
  // The columns of this picture that both have, as the rows; wide, since any number may come in.
  const auto range = [](int64_t from, int64_t to, int64_t count, int64_t ofSource, int64_t own) {
    // With from -2, to 0, count 4, a source of 10 and 8 here, it gives 2 and 4: columns 2 and 3
    // take the source's 0 and 1. Without an overlap the start isn't below the end, and the loops
    // do nothing.
    return std::pair(std::max({to, int64_t{0}, to - from}),
                     std::min({to + count, own, to - from + ofSource}));
  };
  const auto [left, right] = range(fromX, toX, width, source.width_, width_);
  const auto [bottom, top] = range(fromY, toY, height, source.height_, height_);
  for (int64_t y = bottom; y < top; ++y) {
    for (int64_t x = left; x < right; ++x) {
      Put(static_cast<int>(x), static_cast<int>(y),
          source.At(static_cast<int>(x - toX + fromX), static_cast<int>(y - toY + fromY)));
    }
  }
}

}  // namespace scenix
