/*
 * Checks a fog kit by what it leaves behind: the recorded blits, the textures and matrix of its
 * materials, and whether its renderer is enabled. The fixture wires the kit to bare renderers and
 * hands it to the scripts, which feed it cells and step the frames. The last test needs no scene
 * and exercises the cell grid alone.
 */
#include "world/fog/fog_kit.h"

#include "engine/draw/drawing.h"
#include "world/fog/fog_mask_data.h"
#include "world/test_map.h"

namespace Fog {
namespace {

using namespace scenix;

class FogKitTest : public MapTest {
 protected:
  FogKitTest() {
    Create<Shader>("FogMap/GaussianBlur");
    kit->meshRenderer = Make<MeshRenderer>();
    kit->meshRenderer->SetSharedMaterial(Create<Material>());
    kit->planeRoot = Make<MeshRenderer>()->GetSceneObject();
    kit->planeRoot->GetComponent<MeshRenderer>()->SetSharedMaterial(plane);
    Give("kit", kit);
  }

  Ref<FogKit> kit = Make<FogKit>();
  Ref<Material> plane = Create<Material>();
};

TEST_F(FogKitTest, FadesFromTheOldCellsToTheNewForTwoSeconds) {
  Run("kit:CreateFogMap(2, 2) kit:UpdateFogMap {1, 0, 1, 0} Step(75) kit:UpdateFogMap {0, 1, 1, 2} "
      "Step(99)");
  ASSERT_EQ(Drawing::GetBlits().size(), 2u);
  // Blue holds the old cell and alpha the new one, each times 255 in a byte. Cell 3 goes from 0 to
  // 2, and 2 * 255 = 510 leaves 254.
  const auto pixels = Drawing::GetBlits()[0].source->GetPixels();
  EXPECT_EQ(std::vector(pixels.begin(), pixels.end()),
            (std::vector<Pixel>{{0, 0, 255, 0}, {0, 0, 0, 255}, {0, 0, 255, 255}, {0, 0, 0, 254}}));
  const Blit& last = Drawing::GetBlits()[1];
  EXPECT_EQ(last.destination, plane->GetTexture("_FogMaskMap"));
  EXPECT_EQ(last.destination, kit->meshRenderer->GetSharedMaterial()->GetTexture("_AlphaTex"));
  // 99 steps of 0.02 seconds make 1.98, so the two further steps below pass 2 seconds and no blit
  // is left.
  EXPECT_NEAR(last.properties.GetVector("_FadeTime").y - last.properties.GetVector("_FadeTime").x,
              1.98, 1e-3);
  Step(2);
  EXPECT_TRUE(Drawing::GetBlits().empty());

  // The low byte of 257 is 1, so all four cells are 1 and the renderer goes off; a single 0 brings
  // it back.
  Run("kit:UpdateFogMap {1, 1, 1, 257} Step()");
  EXPECT_FALSE(kit->meshRenderer->IsEnabled());
  Run("kit:UpdateFogMap {1, 1, 1, 0} Step()");
  EXPECT_TRUE(kit->meshRenderer->IsEnabled());
}

TEST_F(FogKitTest, ThePlanesFollowTheKit) {
  kit->CreateFogMap(1, 1);
  for (const auto& [x, bound] : {std::pair(0.005f, 0.f), {0.02f, -0.02f}}) {
    kit->GetTransform()->SetPosition({x, 0, 0});
    Step();
    EXPECT_EQ(plane->GetMatrix("_FogMapMatrix")[3].x, bound);
  }
  kit->ClearFogMap();
  EXPECT_FALSE(plane->GetTexture("_FogMaskMap"));
}

TEST_F(FogKitTest, RefusesUpdatesThatItHasNoRoomOrCellsFor) {
  Run(R"(
    assert(not pcall(kit.UpdateFogMap, kit, {1}))
    kit:CreateFogMap(2, 2)
    assert(not pcall(kit.UpdateFogMap, kit, Array(3)))
    kit:ClearFogMap()
    assert(not pcall(kit.UpdateFogMap, kit, {1, 1, 1, 1}))
    Step())");
}

TEST(FogMaskData, KeepsToItsGrid) {
  FogMaskData data(2, 2);
  data.SetMapData({1, 258, 3, 4, 5});
  // Unchecked, (2, 0) would land on index 2 and overwrite the 3, and (-1, 1) below would read
  // index 1.
  data.SetMapDataNode(2, 0, 9);
  EXPECT_EQ(data.GetMapData(), (Bytes{1, 2, 3, 4}));
  EXPECT_EQ(data.GetMapDataNode(-1, 1), 0);
  EXPECT_EQ(FogDebug::GetSize(4, 250) + FogDebug::GetSize(4, 384), "1000 B1.5 KB");
}

}  // namespace
}  // namespace Fog
