#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <optional>
#include <vector>

namespace Vendar {

struct NativeIntRect {
  int x = 0, y = 0, w = 0, h = 0;

  int xMax() const;
  int yMax() const;
  bool Contains(const NativeIntRect& b) const;
  friend bool operator==(const NativeIntRect&, const NativeIntRect&) = default;
};

struct BinUtil {
  // The size class of a length: 0 up to 2, 1 up to 4, 2 up to 8. One less than its name says.
  static constexpr int Log2Ceil(int v) noexcept {
    return v <= 2 ? 0 : static_cast<int>(std::bit_width(static_cast<uint32_t>(v - 1))) - 1;
  }
};

// Hands out rectangles of an area on shelves, which are stacked from row 0 up. A rectangle takes
// the whole height of its shelf, and goes where it leaves the least of a free run's width over.
class NativeShelfPack {
 public:
  struct Placed {
    int shelf;
    NativeIntRect rect;
  };

  explicit NativeShelfPack(int atlasW = 0, int atlasH = 0) noexcept
      : width_(atlasW), height_(atlasH) {}

  // Up to a multiple of `step`.
  static int QuantizeHeight(int h, int step) noexcept;

  std::optional<Placed> TryAlloc(int wantW, int wantH, int heightStep);
  // Once for each rectangle, with what TryAlloc gave.
  void Free(int shelfIdx, int xPad, int wPad);
  // Gives the rows of the empty shelves on top back, for shelves of any height.
  void ReclaimTopEmptyShelves();

 private:
  static constexpr int kClasses = 31;

  // A free run of a shelf.
  struct Seg {
    int shelf, x, w;
    friend bool operator==(const Seg&, const Seg&) = default;
  };
  struct Shelf {
    int y, h;
    std::vector<Seg> runs;  // from left to right; no two touch
  };

  std::optional<Seg> FindBest(int width, int height) const;
  std::optional<Seg> CreateShelf(int height);
  int GetNextY() const noexcept;
  std::vector<Seg>& BinOf(const Seg& run);
  void Insert(const Seg& run);
  void Remove(Seg run);

  int width_;
  int height_;
  std::vector<Shelf> shelves_;
  // The runs by the classes of their shelf's height and of their width, the newest last.
  std::array<std::array<std::vector<Seg>, kClasses>, kClasses> bins_;
};

}  // namespace Vendar
