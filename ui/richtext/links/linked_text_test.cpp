/*
 * Puts texts into a box of 100 by 40 and checks what taps raise, where images stand and which
 * vertices the mesh holds. AddText steps once before it returns, because links have no boxes until
 * a mesh is built. Heights count from the bottom: 30 is on the upper line, 10 on the lower.
 */
#include "engine/ui/test_screen.h"
#include "ui/richtext/links/link_image_text.h"
#include "ui/richtext/links/link_image_text_ex.h"
#include "ui/sprites/sprite_switcher.h"

namespace Druv::UI {
namespace {

using namespace scenix;

// Two lines of ten characters of 10 by 20.
class LinkedTextTest : public ScreenTest {
 protected:
  LinkedTextTest() {
    // Only "coin" is known; any other name stands for a missing sprite.
    const SpriteRef coin = Create<Sprite>();
    coin->SetName("coin");
    object->AddComponent<SpritePools>()->m_SpriteList = {coin};
  }
  template <class T>
  Ref<T> AddText(const std::string& content) {
    const Ref<T> text = object->AddComponent<T>();
    text->SetFontSize(20);
    text->SetText(content);
    text->m_OnHrefClick->AddListener([this](const std::string& href) { clicks += href; });
    Step();
    return text;
  }
  static std::string Quad(const std::string& name) {
    return "<quad name=" + name + " size=20% width=1/>";
  }

  const Ref<SceneObject> object = Add("Text", {0, 0, 100, 40});
  std::string clicks;
};

TEST_F(LinkedTextTest, WrappedLinkIsClickedOnBothLines) {
  const std::string markup = "see <a href=\"s\">our shops</a> <a href=a b>";
  const auto text = AddText<LinkImageText>(markup);
  EXPECT_EQ(text->GetText(), markup);
  // "shops" wraps to the second line. The link covers 40 to 70 above and 0 to 50 below, so only
  // the two taps at 45 hit it. Its value keeps the quotes.
  for (const Vector2 point : {Vector2(15, 30), {45, 30}, {45, 10}, {75, 10}}) Tap(point);
  EXPECT_EQ(clicks, "\"s\"\"s\"");
}

TEST_F(LinkedTextTest, AQuadCountsAsOneCharacterBeforeAndInALink) {
  const std::string markup =
      "a" + Quad("coin") + "<a href=x>b" + Quad("coin") + "c</a><a href=y>d</a>";
  const auto tapAlong = [&](const Ref<LinkedText>& text) {
    // The letters are 10 wide and the quads 20: "a" ends at 10, the first quad at 30, link x at 70
    // and link y at 80. The first two taps and the last hit no link.
    for (const float x : {5, 20, 35, 50, 65, 75, 85}) {
      Tap({x, 30});
      clicks += ",";
    }
    DestroyImmediate(text);
    // Both kinds of text use the same object, so the images of the first must go before the second
    // is added.
    while (object->GetTransform()->GetChildCount() > 0)
      DestroyImmediate(object->GetTransform()->GetChild(0)->GetSceneObject());
    return std::exchange(clicks, {});
  };
  EXPECT_EQ(tapAlong(AddText<LinkImageText>(markup)), ",,x,x,x,y,,");
  EXPECT_EQ(tapAlong(AddText<LinkImageTextEx>(markup)), ",,x,x,x,y,,");
}

TEST_F(LinkedTextTest, ImagesCoverTheirQuadsAndAreUsedAgain) {
  // With pivot and position in the corner, places can be read from the lower left of the screen.
  object->GetComponent<UIRectangle>()->SetPivot({0, 0});
  object->GetComponent<UIRectangle>()->SetAnchoredPosition({0, 0});
  const auto text = AddText<LinkImageText>("a" + Quad("x") + " b" + Quad("y"));
  ASSERT_EQ(text->m_ImagesPool.size(), 2u);
  EXPECT_EQ(*text->GetImageVertex(), (std::vector{7, 15}));
  // "a", a quad, a blank and "b" take 50, so the second quad spans 50 to 70 with its middle at 60.
  EXPECT_EQ(text->m_ImagesPool[1]->GetTransform()->GetPosition(), Vector3(60, 30, 0));
  // Opposite corners of the first quad coincide: it has no area left.
  EXPECT_EQ(text->GetMesh().GetVertex(6).position, text->GetMesh().GetVertex(4).position);

  text->SetText(Quad("x"));
  EXPECT_FALSE(text->m_ImagesPool[1]->IsEnabled());
  text->SetText(Quad("x") + Quad("x"));
  EXPECT_TRUE(text->m_ImagesPool[1]->IsEnabled());
  // Going from two quads to one and back made no third image.
  EXPECT_EQ(object->GetTransform()->GetChildCount(), 2u);
}

TEST_F(LinkedTextTest, UnknownSpriteShiftsNoOtherAndSpareImagesEnd) {
  const auto text = AddText<LinkImageTextEx>(Quad("nothing") + Quad("coin") + Quad("coin"));
  // The unknown sprite still takes 0 to 20, so the first coin has its middle at 30.
  EXPECT_EQ(text->m_ImagesPool[1]->GetTransform()->GetPosition(), Vector3(30, 30, 0));
  EXPECT_EQ(text->m_ImagesPool[1]->GetSprite()->GetName(), "coin");
  const Ref<UIImage> last = text->m_ImagesPool[2];
  text->SetText(Quad("coin"));
  Step();
  // The image put aside last is the first to be taken again; the other ended with the mesh that
  // Step built.
  EXPECT_EQ(text->m_ImagesPool[0], last);
  EXPECT_EQ(object->GetTransform()->GetChildCount(), 1u);
}

TEST_F(LinkedTextTest, EachLineOfALinkIsUnderlinedInItsColour) {
  const auto text = AddText<LinkImageTextEx>("");
  // Set before the text, as the colour is written into the output text when that is made.
  text->colorHex = "#ff0000";
  text->SetAlignment(Alignment::UpperCenter);
  text->SetLineSpacing(2);
  // With double spacing the second line lies below the box and would otherwise be cut off.
  text->SetTruncate(false);
  text->SetText("<a href=x>abcdefghij kl</a>");
  Step();
  const UIMesh& mesh = text->GetMesh();
  // Twelve letters, as the blank has no vertices, and one underline for each of the two lines. The
  // second underline begins at vertex 13 * 4 = 52.
  ASSERT_EQ(mesh.GetVertexCount(), (12 + 2) * 4);
  EXPECT_EQ(mesh.GetVertex(52).position, Vector3(-10, -38.5f, 0));
  EXPECT_EQ(mesh.GetVertex(54).position, Vector3(10, -41.5f, 0));
  EXPECT_EQ(mesh.GetVertex(54).color, mesh.GetVertex(0).color);
  EXPECT_EQ(mesh.GetVertex(0).color, (Pixel{255, 0, 0, 255}));
}

}  // namespace
}  // namespace Druv::UI
