/*
 * Times the tree packer against stb_rect_pack on the same list of sprite sizes. Each run starts
 * with an empty page, so setting up the packer is part of the time.
 */
#include <random>
#include <vector>

#define STB_RECT_PACK_IMPLEMENTATION
#include <stb_rect_pack.h>

#include "benchmark/compare.h"
#include "world/atlas/packing/bsp_pack.h"

namespace Vendar::DynamicAtlas {
namespace {

namespace bench = scenix::bench;

constexpr int kSide = 4096;

bench::Pair FillPage() {
  std::mt19937 random(1);
  std::vector<stbrp_rect> icons(2000);
  for (stbrp_rect& icon : icons) {
    // Sides go from 16 to 124 in steps of 4, 70 on average, so the sprites cover about 9.8 of the
    // page's 16.8 million pixels.
    icon.w = static_cast<int>(16 + random() % 28 * 4);
    icon.h = static_cast<int>(16 + random() % 28 * 4);
  }
  return {[icons] {
            NativeBspGuillotinePack pack;
            pack.Initialize(kSide, kSide, 0);
            NativeIntRect placed;
            for (const stbrp_rect& icon : icons) bench::Use(pack.TryInsert(icon.w, icon.h, placed));
          },
          [icons] {
            stbrp_context pack;
            std::vector<stbrp_node> nodes(kSide);
            stbrp_init_target(&pack, kSide, kSide, nodes.data(), kSide);
            // A copy, because stb writes the place into the rectangle.
            for (stbrp_rect icon : icons) bench::Use(stbrp_pack_rects(&pack, &icon, 1));
          }};
}

const bench::Row kFill{"2,000 sprites placed in an atlas page, one at a time",
                       "stb_rect_pack, which can't take any back", 2.5, FillPage};

}  // namespace
}  // namespace Vendar::DynamicAtlas
