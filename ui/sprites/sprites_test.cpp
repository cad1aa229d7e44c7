/*
 * Tests the sprite and prefab catalogues and the components that switch sprites. Sprites are made
 * on the spot and told apart by name. The catalogue tests also compare the log, and the switcher
 * test reads back which sprite the image holds after each step.
 */
#include <gmock/gmock.h>

#include "engine/scene/stored.h"
#include "engine/ui/test_screen.h"
#include "ui/sprites/prefab_assets.h"
#include "ui/sprites/sprite_switcher.h"

namespace Druv::UI {
namespace {

using namespace scenix;
using SpritesTest = ScreenTest;

// Also the lookup for the loader below. Each call makes a new sprite, so two of the same name are
// still different objects.
SpriteRef Named(std::string_view name) {
  const SpriteRef sprite = Create<Sprite>();
  sprite->SetName(name);
  return sprite;
}

TEST_F(SpritesTest, FirstSpriteOfANameCounts) {
  const Ref<Object> loaded =
      ReadDataAsset(R"({"class": "SpriteAssets", "fields": {"m_SpriteList": ["a", "", "b", "a"]}})",
                    "icons", &Named);
  auto& icons = static_cast<SpriteAssets&>(*loaded);
  // Of the four entries a and b stay; the repeated a is dropped, so index 2 already lies outside.
  EXPECT_EQ(icons.GetSpriteCount(), 2);
  EXPECT_EQ(icons.GetSpriteByName("a"), icons.GetSpriteByIndex(0));
  EXPECT_THROW(icons.GetSpriteByIndex(2), Error);
  icons.AddSpriteList({Named("c")});
  EXPECT_FALSE(icons.GetSpriteByName("c"));
  icons.OnLoaded();
  EXPECT_TRUE(icons.GetSpriteByName("c"));

  icons.AddSubSpriteAssets("k", "first");
  // The value added first stays, and the second attempt only logs a warning.
  icons.AddSubSpriteAssets("k", "second");
  EXPECT_EQ(icons.GetSubSpriteAssetsValue("k"), "first");
  EXPECT_THAT(log.Take(), testing::ElementsAre("Warning: Key 'k' already exists!"));
}

TEST_F(SpritesTest, TemplatesThatCannotBeEnteredAreReported) {
  PrefabAssets& catalogue = *Create<PrefabAssets>();
  catalogue.SetName("fx");
  // Unlike the sprites, the null and the repeated template stay in the list and count; they are
  // only missing from the lookup by name.
  catalogue.AddPrefabList({SceneObject::Create("a"), nullptr, SceneObject::Create("a")});
  catalogue.OnLoaded();
  EXPECT_EQ(catalogue.GetPrefabCount(), 3);
  EXPECT_EQ(catalogue.GetPrefabByName("a"), catalogue.GetPrefabByIndex(0));
  EXPECT_THAT(log.Take(), testing::ElementsAre("Error: [fx]PrefabAssets中有Prefab为空！",
                                               "Error: [fx]PrefabAssets中已存在名叫[a]的Prefab！"));
}

TEST_F(SpritesTest, SwitchersStayInsideTheirLists) {
  const auto object = AddImage("Icon", {});
  const auto shown = [&] { return object->GetComponent<UIImage>()->GetSprite()->GetName(); };
  const auto switcher = object->AddComponent<SpriteSwitcher>();
  switcher->SpriteList = {Named("a"), Named("b"), Named("c")};
  // Index 1 shows b; 3 and -1 lie outside the list of three and leave it there.
  for (const int index : {1, 3, -1}) switcher->Switch(index);
  EXPECT_EQ(shown(), "b");
  switcher->SwitchSpriteByName("a");
  EXPECT_EQ(shown(), "a");
  EXPECT_EQ(switcher->UseIndex, 1);

  const auto ring = object->AddComponent<SpriteChange>();
  ring->spriteList = switcher->SpriteList;
  ring->offset = 2;
  // Runs the ring's Start, which reads the list and offset set above: 0 + 2 shows c.
  Step();
  EXPECT_EQ(shown(), "c");
  ring->Change(1);
  EXPECT_EQ(shown(), "a");
  // The position goes from 1 to -3, and with the offset to -1, in front of the first sprite.
  EXPECT_THROW(ring->Change(-4), Error);
}

}  // namespace
}  // namespace Druv::UI
