// Links are tapped and sprites stand where the player sees them, whatever else a text holds.
#include <gtest/gtest.h>

#include "engine/draw/texture.h"
#include "engine/lua/lua_env.h"
#include "engine/ui/test_screen.h"
#include "ui/richtext/inline/inline_text.h"
#include "ui/richtext/links/link_image_text.h"
#include "ui/richtext/links/link_image_text_ex.h"
#include "ui/sprites/sprite_switcher.h"

namespace Druv::UI {
namespace {

using namespace scenix;
using EmojiText::Lurnip::InlineManager;
using EmojiText::Lurnip::InlineText;
using EmojiText::Lurnip::SpriteAsset;
using EmojiText::Lurnip::SpriteGraphic;

// Characters are 10 by 20, the sprite "smile" is a square of 20.
class ShownTexts : public ScreenTest {
 protected:
  ShownTexts() {
    // The sprites must not catch taps meant for the texts.
    graphic->raycastTarget = false;
    graphic->m_spriteAsset = Create<SpriteAsset>();
    graphic->m_spriteAsset->Id = 1;
    const auto smile = std::make_shared<EmojiText::Lurnip::SpriteInforGroup>();
    smile->Tag = "smile";
    smile->Size = 20;
    smile->ListSpriteInfor.resize(1);
    smile->ListSpriteInfor[0].Uv = {{0, 1}, {1, 1}, {1, 0}, {0, 0}};
    graphic->m_spriteAsset->ListSpriteGroup = {smile};
    const auto manager = canvas->AddComponent<InlineManager>();
    // The graphics are listed before Initialize is called, so that it finds the sheet.
    manager->_spriteGraphics = {graphic};
    manager->Initialize();
  }

  template <class T>
  Ref<T> AddText(const std::string& content, const Vector2& size) {
    const auto object = Add("Text", {0, 0, size.x, size.y}, window);
    // LinkImageTextEx shows nothing without a SpritePools; an empty one is enough for it to work
    // out its links.
    object->AddComponent<SpritePools>();
    const Ref<T> text = object->AddComponent<T>();
    text->SetFontSize(20);
    text->SetText(content);
    return text;
  }
  // The left edges of the sprites on the screen.
  std::vector<float> SpritesFrom(float x) const {
    std::vector<float> lefts;
    const UIMesh& mesh = graphic->GetMesh();
    // Each sprite has four vertices, the first of them at its left edge. Taking x off makes the
    // result relative to the text, wherever the window stands.
    for (int i = 0; i < mesh.GetVertexCount(); i += 4) {
      lefts.push_back(graphic->GetTransform()->TransformPoint(mesh.GetVertex(i).position).x - x);
    }
    return lefts;
  }

  const Ref<SceneObject> window = Add("Window", {0, 0, 300, 100});
  // The graphic is not a child of the window, so sprites don't move along by themselves when the
  // window does.
  const Ref<SpriteGraphic> graphic = Add("Sprites", {0, 0, 0, 0})->AddComponent<SpriteGraphic>();
};

TEST_F(ShownTexts, InlineLinksAndSpritesStandAmongTheLetters) {
  struct Case {
    const char* markup;
    std::vector<float> sprites;  // their left edges
    std::vector<float> taps;     // in the middle of letters and gaps
    const char* clicks;
  };
  // Each case puts something before a sprite or link that could upset the count. "Hi" at size 24
  // is 24 wide, and with a blank the sprite begins at 34. Stray closing tags take no room, while
  // the unfinished "<color=" is shown as seven letters: 20 for the first sprite and 70 for these
  // put the second at 90. The emoji takes two widths, so its sprite begins at 20; the three Thai
  // code points take four, so theirs begins at 40.
  for (const Case& each : {
           // Links are shown in brackets: "a" ends at 10, the sprite at 30, "b" at 40, and "[c]"
           // spans 40 to 70. The taps at 45 and 65 hit its brackets, which belong to the link.
           Case{"a[1&smile]b[-1&c:1]", {10}, {5, 35, 45, 65}, "--11"},
           {"[-3&Iron Sword:3] [1&smile] [-4&Go:4]", {130}, {5, 115, 165, 195}, "3344"},
           {"<size=24>Hi</size> [1&smile] [-2&x:2]", {34}, {45, 70, 90}, "-22"},
           {"</b></size>a <i>[1&smile]</i> [-2&x:2]", {20}, {15, 55, 75}, "-22"},
           {"a <quad size=20 width=2 />[1&smile]<b>[-2&x:2]</b>", {60}, {85, 105}, "22"},
           {"<quad size=0>[1&smile]<color=[1&smile][-2&x:2]", {0, 90}, {115, 135}, "22"},
           {"\U0001F600[1&smile][-2&\U0001F600:2][-5&y:5]", {20}, {45, 75, 85, 105}, "2255"},
           {"\u0E1B\u0E48\u0E33[1&smile][-2&\u0E1B\u0E48\u0E33:2][-5&y:5]",
            {40},
            {65, 115, 125, 145},
            "2255"},
       }) {
    SCOPED_TRACE(each.markup);
    const auto text = AddText<InlineText>(each.markup, {300, 40});
    std::string clicks;
    text->OnHrefClick->AddListener([&](const std::string&, int id) { clicks += ToText(id); });
    // Takes the lower left corner of the text on the screen and expects the same result for each
    // place of the window.
    const auto check = [&](const Vector2& corner) {
      Step();
      const std::vector<float> sprites = SpritesFrom(corner.x);
      ASSERT_EQ(sprites.size(), each.sprites.size());
      // Lines begin with their first glyph's ink.
      for (size_t i = 0; i < sprites.size(); ++i) EXPECT_NEAR(sprites[i], each.sprites[i], 2);
      clicks.clear();
      for (const float x : each.taps) {
        const size_t before = clicks.size();
        Tap(corner + Vector2(x, 30));
        // A tap that raises nothing leaves a "-", so the result shows which tap missed.
        if (clicks.size() == before) clicks += "-";
      }
      EXPECT_EQ(clicks, each.clicks);
    };
    check({0, 0});
    // The window's middle goes from (150, 50) to (190, 90), which takes the text's corner to (40,
    // 40). Neither sprites nor link boxes may stay behind.
    window->GetTransform()->SetPosition({190, 90, 0});
    check({40, 40});
    window->GetTransform()->SetPosition({150, 50, 0});
    // The graphic is shared, so a text that ends must take its sprites out of it; the next case
    // would find them otherwise.
    DestroyImmediate(text->GetSceneObject());
    Step();
    EXPECT_EQ(graphic->GetMesh().GetVertexCount(), 0);
  }
}

template <class T>
class LinksInMarkup : public ShownTexts {};
using TextsWithLinks = testing::Types<LinkImageText, LinkImageTextEx>;
TYPED_TEST_SUITE(LinksInMarkup, TextsWithLinks);

TYPED_TEST(LinksInMarkup, AreTappedWhereTheyAreSeen) {
  struct Case {
    const char* markup;
    Alignment alignment;
    std::vector<Vector2> taps;
    const char* clicks;
  };
  for (const Case& each : {
           Case{"<size=30>News</size> <a href=x>Shop</a>",
                Alignment::UpperLeft,
                {{55, 60}, {75, 60}, {105, 60}},
                "-xx"},
           {"<a href=x><quad name=a size=20 width=1/></a> <a href=y>b</a>",
            Alignment::UpperLeft,
            {{10, 70}, {25, 70}, {35, 70}},
            "x-y"},
           {"</color><a href=x><b>a</b> b</a><u><a href=y>c</a>",
            Alignment::UpperLeft,
            {{25, 70}, {45, 70}, {65, 70}},
            "x-y"},
           {"<a href=x>aaaaaaaaaaaa bb</a> <a href=y>c</a>",
            Alignment::UpperCenter,
            {{5, 70}, {45, 50}, {65, 50}, {75, 50}},
            "xx-y"},
       }) {
    SCOPED_TRACE(each.markup);
    const auto text = this->template AddText<TypeParam>(each.markup, {120, 80});
    text->SetAlignment(each.alignment);
    std::string clicks;
    text->m_OnHrefClick->AddListener([&](const std::string& href) { clicks += href; });
    this->Step();
    for (const Vector2& point : each.taps) {
      const size_t before = clicks.size();
      this->Tap(point);
      if (clicks.size() == before) clicks += "-";
    }
    EXPECT_EQ(clicks, each.clicks);
    // The next text is put in the same place, so this one must not be left to catch its taps.
    DestroyImmediate(text->GetSceneObject());
  }
}

TYPED_TEST(LinksInMarkup, TakeNoMoreRoomThanTheyShow) {
  const auto text = this->template AddText<TypeParam>(
      "<a href=https://example.com/a/long/way>go</a> on", {50, 40});
  // "go on" is five characters, 50 wide, however long the link's value is. The inactive round
  // matters because the text is then worked out only when it is measured.
  for (const bool isActive : {true, false, true}) {
    text->GetSceneObject()->SetActive(isActive);
    EXPECT_EQ(text->GetPreferredWidth(), 50);
    EXPECT_EQ(text->GetPreferredHeight(), 20);
    // GetText gives back the markup, not the output text, so the link survives being set again;
    // the line break adds a second line of 20.
    text->SetText(text->GetText() + "\n");
    EXPECT_EQ(text->GetPreferredHeight(), 40);
    text->SetText("<a href=https://example.com/a/long/way>go</a> on");
  }
}

}  // namespace
}  // namespace Druv::UI
