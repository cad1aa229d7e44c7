/*
 * Tests texts with sprite and link tags on a screen with one sheet: what the tags turn into, which
 * sprites reach the sheet's mesh, where links take clicks, and how a script takes over. The
 * fixture sets up the sheet, its graphic and the manager before any text is added. CountSprites
 * steps two frames, as a text reports its sprites while its own mesh is made and the graphic
 * collects them after that.
 */
#include "ui/richtext/inline/inline_text.h"

#include "engine/draw/material.h"
#include "engine/lua/lua_env.h"
#include "engine/scene/stored.h"
#include "engine/ui/test_screen.h"

namespace EmojiText::Lurnip {
namespace {

using namespace scenix;

// Characters are 10 by 20, the sprite is 30 by 20.
class InlineTextTest : public ScreenTest {
 protected:
  InlineTextTest() {
    const Ref<Object> sheet = ReadDataAsset(
        R"({"class": "EmojiText.Lurnip.SpriteAsset", "fields": {"Id": 1, "Column": 4, "PLeft": 20,
            "TexSource": "sheet", "ListSpriteGroup": [{"Tag": "empty"},
              {"Tag": "smile", "Size": 20, "Width": 1.5,
               "ListSpriteInfor": [{"Uv": [[0, 1], [0.5, 1], [0.5, 0], [0, 0]]}]}]}})",
        "sheet", [](std::string_view) { return Create<Texture>(100, 10); });
    graphic->m_spriteAsset = static_cast<SpriteAsset*>(sheet.Get());
    graphic->raycastTarget = false;
    const auto manager = canvas->AddComponent<InlineManager>();
    manager->_spriteGraphics = {nullptr, graphic};
    manager->Initialize();
  }
  Ref<InlineText> AddText(const std::string& content) {
    const auto text = Add("Text", {0, 0, 100, 40})->AddComponent<InlineText>();
    text->SetFontSize(20);
    text->SetText(content);
    return text;
  }
  int CountSprites() {
    Step(2);
    return graphic->GetMesh().GetVertexCount() / 4;
  }

  const Ref<SpriteGraphic> graphic = Add("Sprites", {0, 0, 0, 0})->AddComponent<SpriteGraphic>();
};

// Unknown tags stay as they are: there is no sheet 7, "empty" has no frames, and the third has no
// key. -99999999999 doesn't fit an int, and -2147483648 has no positive counterpart for the link's
// id.
TEST_F(InlineTextTest, TagsBecomeTheEnginesOrStay) {
  const auto text = AddText("");
  for (const auto& [input, output] : {
           std::pair("a[1&smile]b", "a<quad size=20 width=1.5 />b"),
           {"[1 EAB&smile:x]", "<quad size=20 width=1.5 />"},
           {"x [-2&Go:here] y", "x <color=blue>[Go]</color> y"},
           {"[-2&a:]", "<color=blue>[a:]</color>"},
           {"[7&nope][1&empty][&smile]", "[7&nope][1&empty][&smile]"},
           {"[-99999999999&a][-2147483648&a][-1&", "[-99999999999&a][-2147483648&a][-1&"},
           {"", ""},
       }) {
    text->SetText(input);
    EXPECT_EQ(text->GetText(), output);
  }
}

TEST_F(InlineTextTest, SpritesOfAllTextsAreOneMesh) {
  const auto first = AddText("<b>a</b> [1&smile]b");
  EXPECT_EQ(CountSprites(), 1);
  // Two visible characters of 10 and the sprite's 30 put the right edge near 50; 20 is the bottom
  // of the first line in a box 40 high.
  EXPECT_TRUE(Near(graphic->GetMesh().GetVertex(2).position, {50.8333f, 20, 0}));
  EXPECT_EQ(graphic->GetMesh().GetVertex(2).uv, Vector2(0.5f, 0));
  // Less the left margin, 80 pixels for 4 columns are 20 each, or 0.2 of the texture's 100.
  EXPECT_EQ(graphic->GetMaterial()->GetFloat("_CellSize"), 0.2f);

  const auto copy = SceneObject::Instantiate(first->GetSceneObject(), canvas->GetTransform());
  EXPECT_EQ(CountSprites(), 2);
  first->SetEnabled(false);
  EXPECT_EQ(CountSprites(), 1);
  first->SetEnabled(true);
  Destroy(copy);
  Step();
  EXPECT_EQ(CountSprites(), 1);
  first->SetText("a\nb\n[1&smile]");  // cut off
  EXPECT_EQ(CountSprites(), 0);
}

// Ten characters fit a line, so "abcdef[castle]" breaks after "[cas" and the link has two boxes,
// hence 14 letters and 2 underlines. Taps at x 70 above and x 20 below hit it; the other two land
// before its start and past its end.
TEST_F(InlineTextTest, WrappedLinkIsUnderlinedAndClickedOnBothLines) {
  const auto text = AddText("abcdef[-2&castle:open]");
  std::string clicks;
  text->OnHrefClick->AddListener(
      [&](const std::string& value, int id) { clicks += Format("{0}{1}", id, value); });
  Step();
  EXPECT_EQ(text->GetMesh().GetVertexCount(), (14 + 2) * 4);
  for (const Vector2 point : {Vector2(30, 30), {70, 30}, {20, 10}, {70, 10}}) Tap(point);
  EXPECT_EQ(clicks, "2:open2:open");
}

TEST_F(InlineTextTest, ScriptCanTakeTheSettingOver) {
  LuaEnv env;
  env.Run(R"(CS.EmojiText.Lurnip.InlineText.textInlineSetHandle = function(text, value)
               text:SetShownText(value .. text:GetSquadContent(1, "smile"))
               text:AddSpriteTagInfo(1, "smile", 4 * #value)
             end)");
  const auto text = AddText("hi");
  EXPECT_EQ(CountSprites(), 1);
  // The handle is static, so it would outlive env and serve later tests too.
  InlineText::textInlineSetHandle = nullptr;
  EXPECT_EQ(text->GetPreferredWidth(), 50);
  EXPECT_FALSE(text->AutoLF());
}

}  // namespace
}  // namespace EmojiText::Lurnip
