/*
 * Checks through real components that lightmaps join the scene's table, leave it and move on to
 * the next scene. The fixture gives the scene two lightmaps, `own` at place 0 and another at 1, so
 * the first one added gets place 2. Make builds an enabled object with its renderers, and Places
 * reads back where these point.
 */
#include "tools/baking/prefab_lightmap_info.h"

#include <gmock/gmock.h>

#include "engine/ui/test_screen.h"

namespace global {
namespace {

using namespace scenix;
using testing::Contains;
using testing::HasSubstr;

class PrefabLightmapInfoTest : public ScreenTest {
 protected:
  using Baked = PrefabLightmapInfo::LightmapDataBaked;

  PrefabLightmapInfoTest() { scene.table = {{own}, {Create<Texture>()}}; }
  ~PrefabLightmapInfoTest() override {
    // The log is emptied last, so that lines written during the reset go with it.
    FrameLoop::Reset();
    log.Take();
  }

  // With a renderer for each of these lightmaps.
  static Ref<PrefabLightmapInfo> Make(const std::vector<Baked>& lightmaps,
                                      const std::vector<int>& used) {
    const auto object = SceneObject::Create("House");
    // Inactive until its sets are filled, as OnEnable merges at once and would find no renderers.
    object->SetActive(false);
    const auto info = object->AddComponent<PrefabLightmapInfo>();
    info->lightmapBakingSet = lightmaps;
    for (const int index : used)
      info->rendererSet.push_back({object->AddComponent<MeshRenderer>(), index, {1, 2, 3, 4}});
    info->lightBakingSet.push_back({object->AddComponent<Light>(), LightBakeType::Mixed});
    object->SetActive(true);
    return info;
  }
  static std::vector<int> Places(const Ref<PrefabLightmapInfo>& info) {
    std::vector<int> places;
    for (const auto& entry : info->rendererSet) places.push_back(entry.renderer->lightmapIndex);
    return places;
  }

  Lightmaps& scene = Lightmaps::OfScene();
  const Ref<Texture> own = Create<Texture>(), a = Create<Texture>(), b = Create<Texture>();
};

TEST_F(PrefabLightmapInfoTest, NewLightmapsAreAppendedAndKnownOnesShared) {
  const auto info = Make({{a, b}, {own, b}, {}}, {0, 1, 2, 3});
  // `a` is appended at 2 and `own` is found at 0. The third has no texture and index 3 is out of
  // range, so both renderers stay at -1.
  EXPECT_EQ(Places(info), (std::vector{2, 0, -1, -1}));
  EXPECT_EQ(scene.table.size(), 3u);
  EXPECT_TRUE(scene.directional);
  EXPECT_EQ(info->rendererSet[0].renderer->lightmapScaleOffset, Vector4(1, 2, 3, 4));
  EXPECT_TRUE(info->lightBakingSet[0].light->bakingOutput.isBaked);
  const auto lines = log.Take();
  EXPECT_THAT(lines, Contains("Error: PrefabLightmapInfo lightmapColor is null"));
  EXPECT_THAT(lines, Contains(HasSubstr("lightmapIndex:3 越界, max count;3")));

  // `b` comes without a lightmapDir here, which is enough to switch `directional` off.
  Make({{b}}, {0});
  EXPECT_FALSE(scene.directional);
}

TEST_F(PrefabLightmapInfoTest, OneLeavesAndTheOtherKeepsItsLight) {
  const auto first = Make({{a}}, {0});
  const auto second = Make({{b}}, {0});
  first->SetEnabled(false);
  ASSERT_EQ(scene.table.size(), 3u);
  EXPECT_EQ(scene.table[2].color, b);
  // It was at 3 while the first was there, and moved up when it merged again.
  EXPECT_EQ(Places(second), std::vector{2});
  second->SetEnabled(false);
  EXPECT_EQ(scene.table.size(), 2u);
}

TEST_F(PrefabLightmapInfoTest, KeptObjectMergesIntoTheNextScene) {
  const auto kept = Make({{a}}, {0});
  kept->GetSceneObject()->KeepAcrossScenes();
  // This one isn't kept, so its lightmap must be missing from the next scene's table.
  Make({{b}}, {0});
  Scenes::AddSource("next", R"({"objects": []})");
  Scenes::LoadAsync("next");
  Step();
  EXPECT_EQ(scene.table.size(), 1u);
  EXPECT_EQ(Places(kept), std::vector{0});
  kept->SetEnabled(false);
  // The copy saved in the new scene was empty, not the two entries of the old one.
  EXPECT_TRUE(scene.table.empty());

  // Has a renderer but no lightmaps, and the table is empty, so the merge ends with the error as
  // its last line.
  Make({}, {0});
  EXPECT_EQ(log.Take().back(),
            "Error: PrefabLightmapInfo lightmaps is empty, baked lightmap is empty");
}

}  // namespace
}  // namespace global
