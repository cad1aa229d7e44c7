/*
 * Checks the three packers against one shared rule, that placed and free rectangles tile the area,
 * and then each one's own way of joining what comes back. The expected lists follow from the cuts,
 * often in the exact order of the free list, so a change of that order shows up here too. The last
 * test is about the order in which atlas slots are evicted.
 */
#include <random>

#include <gmock/gmock.h>

#include "engine/base/error.h"
#include "world/atlas/native_lru.h"
#include "world/atlas/packing/binned_pack.h"
#include "world/atlas/packing/bsp_pack.h"
#include "world/atlas/packing/plain_pack.h"

namespace Vendar::DynamicAtlas {
namespace {

using Rect = NativeIntRect;
using testing::ElementsAre;
using testing::IsEmpty;

template <class Pack>
struct Packed : Pack {
  explicit Packed(int side) { this->Initialize(side, side, 0); }
  Rect Insert(int w, int h) {
    Rect placed;
    EXPECT_TRUE(this->TryInsert(w, h, placed));
    return placed;
  }
  std::vector<Rect> Free() const {
    std::vector<Rect> free;
    this->CopyFreeRects(free);
    return free;
  }
};

using Packs =
    testing::Types<NativeBspGuillotinePack, NativeBinnedGuillotinePack, NativeGuillotinePack>;
template <class Pack>
class EachPackerTest : public testing::Test {};
TYPED_TEST_SUITE(EachPackerTest, Packs);

// About two steps in five take a random rectangle back, the others insert one. Each insertion must
// succeed exactly when some free rectangle holds it unturned. The tiling is looked at when an
// insertion falls on a hundredth step.
TYPED_TEST(EachPackerTest, PlacedAndFreeRectanglesAlwaysTileTheAreaAndWhatFitsIsTaken) {
  constexpr int kSide = 96;
  Packed<TypeParam> pack(kSide);
  std::mt19937 random(5);
  std::vector<Rect> placed;
  for (int step = 0; step < 6000; ++step) {
    if (!placed.empty() && random() % 5 < 2) {
      std::swap(placed[random() % placed.size()], placed.back());
      pack.Remove(placed.back());
      placed.pop_back();
      continue;
    }
    const int w = 1 + random() % 12, h = 1 + random() % 12;
    const bool fits =
        std::ranges::any_of(pack.Free(), [&](Rect r) { return r.w >= w && r.h >= h; });
    Rect r;
    ASSERT_EQ(pack.TryInsert(w, h, r), fits) << step;
    if (fits) placed.push_back(r);
    if (step % 100 != 0) continue;

    std::vector<int> covered(kSide * kSide);
    int free = 0;
    for (const Rect& each : pack.Free()) free += AreaOf(each);
    for (const auto& list : {placed, pack.Free()}) {
      for (const Rect& each : list) {
        for (int i = 0; i < AreaOf(each); ++i)
          ++covered.at((each.y + i / each.w) * kSide + each.x + i % each.w);
      }
    }
    // Each pixel covered once means neither a gap nor an overlap.
    ASSERT_EQ(std::ranges::count(covered, 1), kSide * kSide) << step;
    ASSERT_EQ(pack.FreeArea(), free);
  }
  Rect none;
  EXPECT_FALSE(pack.TryInsert(0, 1, none) || pack.TryInsert(1 << 30, 1 << 30, none));
}

TEST(TreePackerTest, HalvesJoinAgainUnlessAStripHadNoRest) {
  Packed<NativeBspGuillotinePack> pack(4096);
  const Rect square = pack.Insert(100, 100);
  // Both leftovers are 3996, and a tie cuts upwards: the right part gets the full height, the part
  // above the square just its width.
  EXPECT_THAT(pack.Free(), ElementsAre(Rect{100, 0, 3996, 4096}, Rect{0, 100, 100, 3996}));
  // Its height has the same low 16 bits as the placed square's, but it was not placed, so nothing
  // may be freed.
  pack.Remove({0, 0, 100, 100 + 65536});
  EXPECT_EQ(pack.Free().size(), 2u);
  pack.Remove(square);
  pack.Remove(square);
  EXPECT_THAT(pack.Free(), ElementsAre(Rect{0, 0, 4096, 4096}));

  const Rect strip = pack.Insert(4096, 100);
  EXPECT_THAT(pack.Free(), ElementsAre(Rect{0, 100, 4096, 3996}));
  pack.Remove(strip);
  EXPECT_THAT(pack.Free(), testing::UnorderedElementsAre(strip, Rect{0, 100, 4096, 3996}));
  EXPECT_EQ(pack.FreeArea(), 4096 * 4096);
  // Both free rectangles have more than 32768 pixels and share the last class, where the strip of
  // 4096 x 100 is the smaller.
  EXPECT_EQ(pack.Insert(50, 50), (Rect{0, 0, 50, 50}));  // the smaller host
}

TEST(BinnedPackerTest, EverySixteenthCallJoinsOneStepAndDropsDoubles) {
  Packed<NativeBinnedGuillotinePack> pack(64);
  const Rect square = pack.Insert(32, 32);
  pack.Remove(square);
  for (int calls = 2; calls < 15; ++calls) pack.Remove({});
  // The insertion, the removal and 13 empty removals make 15 calls, so nothing is joined yet.
  EXPECT_EQ(pack.Free().size(), 3u);
  pack.Remove({});
  EXPECT_THAT(pack.Free(), ElementsAre(Rect{32, 0, 32, 64}, Rect{0, 0, 32, 64}));
  EXPECT_THROW(pack.Remove({32, 0, 1'000'000'000, 3}), scenix::Error);
  // Lies in the right half, which is free already. The calls up to the 48th leave two more rounds
  // to drop it and to join the halves.
  pack.Remove({32, 0, 32, 32});
  for (int calls = 17; calls < 48; ++calls) pack.Remove({});
  EXPECT_THAT(pack.Free(), ElementsAre(Rect{0, 0, 64, 64}));
}

TEST(PlainPackerTest, OnlyALaterRectangleThatContinuesAnEarlierOneIsJoined) {
  Packed<NativeGuillotinePack> pack(64);
  pack.Remove(pack.Insert(32, 32));
  // The square comes back as the last of the list but lies to the left of one and below the other,
  // so it continues neither.
  EXPECT_EQ(pack.FreeCount(), 3);
  EXPECT_EQ(pack.LargestFreeRectArea(), 32 * 64);

  pack.Initialize(64, 64, 0);
  const Rect lower = pack.Insert(64, 32), upper = pack.Insert(64, 32);
  EXPECT_THAT(pack.Free(), IsEmpty());
  // The lower one has to come back first: the upper one then continues it.
  pack.Remove(lower);
  pack.Remove(upper);
  EXPECT_THAT(pack.Free(), ElementsAre(Rect{0, 0, 64, 64}));
}

TEST(EvictionOrderTest, TheLatestReleasedGoesFirstThenTheNewThenTheReusedButNoPinnedOne) {
  NativeLru order(4);
  for (int slot = 0; slot < 6; ++slot) order.OnNew(slot);
  for (const int slot : {0, 1, 2, 3}) order.OnDemoteToProbation(slot);
  order.OnHit(1);
  order.OnHit(1);
  // Slot 1 left from the middle, and the last one, 3, took its place.
  EXPECT_THAT(order.Probation, ElementsAre(0, 3, 2));
  std::vector<int> victims;
  for (int victim; order.TryEvict({false, false, false, true, true}, victim);)
    victims.push_back(victim);
  // Slots 3 and 4 are pinned, and 5, which lies beyond the flags, counts as not pinned.
  EXPECT_THAT(victims, ElementsAre(2, 0, 5, 1));
}

}  // namespace
}  // namespace Vendar::DynamicAtlas
