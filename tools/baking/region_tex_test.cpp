#include "tools/baking/region_tex.h"

#include "engine/ui/test_screen.h"
#include "tools/baking/eight_ssedt.h"
#include "tools/baking/polygon_decomposer.h"

namespace global {
namespace {

using namespace scenix;
using RegionBakingTest = ScreenTest;

float ShareAt(const Ref<Texture>& field, int x, int y) {
  const Color packed = field->GetPixel(x, y);
  return EightSSEDT::DecodeFloatRG({packed.r, packed.g});
}

TEST_F(RegionBakingTest, DistancesSpreadInAllDirections) {
  const Ref<Texture> regions = Create<Texture>(9, 7);
  regions->SetPixel(3, 4, {0, 1, 0, 1});
  const auto field = EightSSEDT::ComputeEDT(regions, 5, EdgeType::Green, false);
  for (int y = 0; y < 7; ++y) {
    for (int x = 0; x < 9; ++x) {
      const int dx = std::abs(x - 3), dy = std::abs(y - 4);
      const double distance = std::abs(dx - dy) + std::min(dx, dy) * std::sqrt(2);
      EXPECT_NEAR(ShareAt(field, x, y), std::min(distance / 5, 1.0), 2e-5) << x << " " << y;
    }
  }
  EXPECT_NEAR(ShareAt(EightSSEDT::ComputeEDT(regions, 500, EdgeType::Red, false), 3, 4), 1, 2e-5);
  const auto inside = EightSSEDT::ComputeEDT(regions, 4, EdgeType::Green, true);
  EXPECT_NEAR(ShareAt(inside, 3, 4), 0.25, 2e-5);
  EXPECT_EQ(ShareAt(inside, 3, 3), 0);
}

TEST_F(RegionBakingTest, FourChannelsGiveTheNumberBack) {
  for (const float v : {0.f, 0.003f, 0.4567891f, 0.999999f}) {
    EXPECT_NEAR(EightSSEDT::DecodeFloatRGBA(EightSSEDT::EncodeFloatRGBA(v)), v, 2e-7);
  }
}

TEST_F(RegionBakingTest, EarsAreCutAroundANotch) {
  const PolygonDecomposer cutter;
  const PolygonDecomposer::Polygon notched{{0, 0}, {4, 0}, {4, 4}, {2, 1}, {0, 4}};
  EXPECT_EQ(cutter.EarClippingTriangulation(notched), (std::vector{1, 2, 3, 0, 1, 3, 0, 3, 4}));
  EXPECT_EQ(cutter.DecomposeIntoConvexPolygons(notched).at(1),
            (PolygonDecomposer::Polygon{{0, 0}, {4, 0}, {2, 1}}));
  EXPECT_FALSE(cutter.IsPointInTriangle({2, 0}, {0, 0}, {4, 0}, {0, 4}));

  EXPECT_TRUE(cutter.EarClippingTriangulation({{0, 0}, {0, 1}, {1, 1}, {1, 0}}).empty());
  EXPECT_EQ(log.Take().size(), 1u);
}

}  // namespace
}  // namespace global
