#pragma once

#include <cstdint>
#include <cstdlib>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "engine/asset/asset.h"
#include "engine/draw/formats.h"
#include "engine/math/color.h"

namespace scenix {

struct Image;

enum class TextureFormat {
  Rgba32,
  Rgb24,  // opaque: alpha is always 255
  R8      // red alone, in one byte; in pictures it tells how much of the tint shows
};

enum class TextureFilter { Point, Bilinear };
enum class TextureWrap { Repeat, Clamp };

// A picture with real pixels. Row 0 is the lowest one. Main thread.
class Texture : public Asset {
 public:
  static constexpr int kLargestSide = 8192;

  // Black. Throws Error for a size that no phone takes.
  explicit Texture(int width = 2, int height = 2, TextureFormat format = TextureFormat::Rgba32);

  int GetWidth() const noexcept { return width_; }
  int GetHeight() const noexcept { return height_; }
  TextureFormat GetFormat() const noexcept { return format_; }

  // The pixel of column x and row y is number x + y * width. Throws Error once they are unreadable,
  // and for R8, of which only CopyPixels makes whole ones.
  std::span<const Pixel> GetPixels() const;
  std::span<Pixel> GetPixels();
  std::vector<Pixel> CopyPixels() const;
  // Outside of the picture the nearest pixel is read, and none is written.
  Color GetPixel(int x, int y) const;
  void SetPixel(int x, int y, const Color& color);

  // The colour at a place from (0, 0) to (1, 1), as `filter` and `wrap` say. This is how drawing
  // reads, so it works on unreadable pixels too.
  Color Sample(const Vector2& place) const noexcept;

  // Pixels take memory only from their first use on, and until this makes them black again.
  void Discard() noexcept;
  bool IsBlank() const noexcept { return !IsInMemory() && !source_; }

  // A picture as it came out of its bundle can let go of its pixels: whoever still holds it loses
  // nothing, as they are read again at their next use. One that was written to keeps them.
  void SetSource(std::function<Image()> source);
  void Unload() noexcept;
  bool IsInMemory() const noexcept { return !pixels_.empty() || reds_; }

  // Leaves the pixels to the drawing alone.
  void MakeUnreadable() noexcept { readable_ = false; }

  // Becomes the picture of a PNG or JPEG file, with its size. False when it is none; then nothing
  // changes.
  bool LoadImage(const Bytes& file);
  void SetImage(Image image) noexcept;
  Bytes EncodePng() const;

  // Copies a part of what was drawn, out of the current render target, to (toX, toY). What either
  // picture doesn't have is left out.
  void ReadPixels(int fromX, int fromY, int width, int height, int toX = 0, int toY = 0);
  // Copies all of `source` to there, also between unreadable ones. Throws Error when it doesn't
  // fit.
  void CopyFrom(const Texture& source, int toX, int toY);

  GraphicsFormat graphicsFormat = GraphicsFormat::R8G8B8A8_SRGB;
  TextureFilter filter = TextureFilter::Bilinear;
  TextureWrap wrap = TextureWrap::Clamp;

 private:
  friend class RenderTarget;

  struct Free {
    void operator()(uint8_t* memory) const noexcept { std::free(memory); }
  };

  void CheckReadable() const;
  void Reload() const noexcept;
  void MakeBlankPixels() const;
  void BeginWriting();
  Pixel At(int x, int y) const noexcept;
  void Put(int x, int y, Pixel pixel) noexcept;  // after BeginWriting
  Pixel Fitted(Pixel pixel) const noexcept;

  int width_;
  int height_;
  TextureFormat format_;
  bool readable_ = true;
  mutable std::vector<Pixel> pixels_;
  // Those of R8. A part of it that nobody has written to takes no memory, and no time.
  mutable std::unique_ptr<uint8_t[], Free> reds_;
  mutable std::function<Image()> source_;
};

}  // namespace scenix
