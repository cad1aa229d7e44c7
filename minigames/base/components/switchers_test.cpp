/*
 * Runs the switchers from a Lua script in a small scene and checks both the assets shown and the
 * errors logged.
 */
#include <gmock/gmock.h>

#include "minigames/test_mini_scene.h"

namespace zerk::MiniGameBase {
namespace {

using testing::ElementsAre;
using SwitchersTest = MiniScene;

TEST_F(SwitchersTest, AFailedLookUpClearsASpriteAndLeavesAMaterial) {
  AddAsset("coin", R"({"class": "Sprite"})");
  AddAsset("gold", R"({"class": "Material"})");
  // The renderer of Gone is listed before that of Coin, so the material reaches Coin only if the
  // destroyed one is passed over.
  Place(R"({"name": "Gone", "id": "gone", "components": [{"class": "MeshRenderer"}]},
    {"name": "Coin", "id": "coin", "components": [{"class": "SpriteRenderer"}, {"class": "UIImage"},
      {"class": "zerk.MiniGameBase.SpriteSwitcher", "fields": {"spriteList": ["coin"]}},
      {"class": "SpriteRendererSwitcher", "fields": {"spriteList": ["coin"]}},
      {"class": "MaterialSwitcher", "fields": {"renderers": ["#gone", "#coin"], "materials": ["gold"]}}]})");
  // Index -1 clears the sprite, and index 0 through the other switcher brings it back. The unknown
  // name lead must leave gold in place.
  Lua(R"(local both, shown = Find("Coin", Base.SpriteSwitcher), Find("Coin", "SpriteRenderer")
         both:SwitchByName("coin"); Same(both.image.sprite, coin); Same(shown.sprite, coin)
         both:SwitchByIndex(-1); Same(shown.sprite, nil)
         Find("Coin", Base.SpriteRendererSwitcher):SwitchByIndex(0); Same(shown.sprite, coin)
         CS.scenix.Object.DestroyImmediate(Find("Gone"))
         local materials = Find("Coin", Base.MaterialSwitcher)
         materials:SwitchByName("gold"); materials:SwitchByName("lead")
         Same(shown.sharedMaterials[1], gold))");
  // Index -1 is reported twice, once for the image and once for the sprite renderer.
  EXPECT_THAT(TakeProblems(), ElementsAre("Error: 索引值不正确: -1", "Error: 索引值不正确: -1",
                                          "Error: 找不到对应名字的Sprite: lead"));
}

}  // namespace
}  // namespace zerk::MiniGameBase
