/*
 * Checks texts from their layout to their pixels. The first tests call TextGenerator directly,
 * mostly with the default font, whose even character size lets counts and positions be worked out
 * by hand. The later ones put UIText and UILabel on a test screen, where Step runs before pixels
 * or links are looked at, or ask a TextMesh for its bounds.
 */
#include "engine/base/text.h"

#include <numeric>

#include "engine/base/file.h"
#include "engine/draw/render_target.h"
#include "engine/ui/test_screen.h"
#include "engine/ui/text/label.h"
#include "engine/ui/text/text_mesh.h"

namespace scenix {
namespace {

// At size 20 the default font has characters of 10 by 20.
class TextTest : public ScreenTest {
 protected:
  static Ref<Font> RealFont() {
    return Create<Font>(FontFace::FromFile(ReadFile(DeviceProfile().font)));
  }

  TextSettings settings{.font = {}, .fontSize = 20, .color = kWhite, .box = {0, -40, 100, 40}};
  TextGenerator generator;
};

TEST_F(TextTest, FourVerticesForEachUnitThatIsShown) {
  struct Case {
    const char* text;
    size_t quads;
    int lines;
    int visible;
  };
  // The closing tags of the fourth text are obeyed though nothing was opened, while its last tag
  // isn't a known one and shows its three characters. The emoji counts as two units. A letter of
  // size 50 is higher than the box, so its only line is dropped; the empty text keeps one.
  for (const Case& each : {Case{"a b\tc", 3, 1, 5},
                           {"<b>a</b><color=red>b</color>", 2, 1, 28},
                           {"<quad size=20 width=2 />x", 2, 1, 25},
                           {"</b></color><u>", 3, 1, 15},
                           {"\U0001F600\u00A0", 3, 1, 3},
                           {"aaaa bbbbbbb", 11, 2, 12},
                           {"aaaaaaaaaaaa", 12, 2, 12},
                           {"一二三四五六", 6, 2, 6},
                           {"a\nb\ncut", 2, 2, 4},
                           {"<size=50>a</size>", 0, 0, 0},
                           {"", 0, 1, 0}}) {
    SCOPED_TRACE(each.text);
    generator.Generate(each.text, settings);
    EXPECT_EQ(generator.GetVertices().size(), each.quads * 4);
    EXPECT_EQ(generator.GetLineCount(), each.lines);
    EXPECT_EQ(generator.GetVisibleCharacterCount(), each.visible);
  }
}

TEST_F(TextTest, WithoutAFontItIsSetInTheDevices) {
  const auto widthOnDevice = [&](const std::string& font) {
    DeviceProfile profile = Device::Profile();
    profile.font = font;
    Device::SetProfile(profile);
    return TextGenerator::GetPreferredWidth("iiii", settings);
  };
  EXPECT_NEAR(widthOnDevice(DeviceProfile().font), 4 * RealFont()->GetAdvance('i', 20), 1);
  // A missing file leaves letters of 10 each, and one message in the log.
  EXPECT_EQ(widthOnDevice("/no/such.ttf"), 40);
  EXPECT_EQ(log.Take().size(), 1u);
}

TEST_F(TextTest, GlyphsStandWhereAlignmentAndTagsPutThem) {
  settings.alignment = Alignment::LowerRight;
  // The quad is 2 times 20 wide, so with the letter the line takes 50 and begins at x 50. Lower
  // alignment puts it between -20 and -40. Vertex 6 is the lower right corner of the quad.
  generator.Generate("a<color=#f00><quad size=20 width=2/></color>", settings);
  const std::vector<UIVertex>& vertices = generator.GetVertices();
  EXPECT_EQ(vertices[0].position, Vector3(50, -20, 0));
  EXPECT_EQ(vertices[2].position, Vector3(60, -40, 0));
  EXPECT_EQ(vertices[6].position, Vector3(100, -40, 0));
  EXPECT_EQ(vertices[6].color, (Pixel{255, 0, 0, 255}));
  // The box binds neither result: twelve letters of 10 in one line, then three lines of 20.
  EXPECT_EQ(TextGenerator::GetPreferredWidth("aaaa bbbbbbb", settings), 120);
  EXPECT_EQ(TextGenerator::GetPreferredHeight("a\nb\nc", settings), 60);

  settings.bestFit = true;
  generator.Generate(std::string(26, 'a'), settings);  // two lines of 13 at size 15
  EXPECT_EQ(generator.GetBounds().height, 30);
}

TEST_F(TextTest, RealGlyphsReachTheScreenAndOutliveAFullAtlas) {
  const Ref<Font> font = RealFont();
  EXPECT_LT(font->GetAdvance('i', 20), font->GetAdvance('W', 20));
  EXPECT_FALSE(font->HasCharacter(U'一'));
  const auto text = Add("Block", {0, 0, 100, 100})->AddComponent<UIText>();
  text->SetFont(font);
  text->SetFontSize(60);
  text->SetText("█");
  Step();
  EXPECT_EQ(RenderTarget::GetScreen().GetPixel(20, 70), kWhite);
  EXPECT_NE(RenderTarget::GetScreen().GetPixel(80, 70), kWhite);

  const int version = font->GetAtlasVersion();
  const auto large = Add("Large", {400, 0, 9000, 400})->AddComponent<UIText>();
  large->SetFont(font);
  large->SetFontSize(200);
  large->SetText("ABCDEFGHIJKLMNOP");
  // With the new color, the pixel below can't be left over from the first step: the text must be
  // drawn right from the renewed atlas.
  text->SetColor({1, 0, 0, 1});
  Step();
  EXPECT_GT(font->GetAtlasVersion(), version);
  EXPECT_EQ(RenderTarget::GetScreen().GetPixel(20, 70), text->GetColor());

  EXPECT_THROW(FontFace::FromFile(Bytes(100, 7)), Error);
}

// Either would fill the largest atlas alone.
TEST_F(TextTest, HugeTextsDoNotPushEachOtherOutOfTheAtlasForEver) {
  const Ref<Font> font = Create<Font>();
  for (const char16_t first : {u'\u4E00', u'\u5E00'}) {
    std::u16string characters(100, 0);
    std::iota(characters.begin(), characters.end(), first);
    const auto text = Add("Huge", {400, 0, 100, 40})->AddComponent<UIText>();
    text->SetFont(font);
    // Otherwise the lines, far higher than the box, would be dropped and no glyph drawn.
    text->SetTruncate(false);
    text->SetText("<size=1000>" + FromUtf16(characters));
  }
  // The version may rise while both texts settle. If they went on displacing each other, it would
  // rise in the next three steps too.
  Step(3);
  const int version = font->GetAtlasVersion();
  Step(3);
  EXPECT_EQ(font->GetAtlasVersion(), version);
}

TEST_F(TextTest, LabelFindsItsLinks) {
  const auto label = Add("Label", {0, 0, 60, 40})->AddComponent<UILabel>();
  label->SetFontSize(20);
  // The sprite takes 20 and the blank 10, so "go" stands from 30 to 50 in the upper line. "now"
  // would pass the edge at 60 and goes to the lower line, from 0 to 30. The link is thus hit in
  // both lines, while the third point lies on the sprite.
  label->SetText("<sprite name=\"a\"> <link=\"shop\">go now</link>");
  Step();
  EXPECT_EQ(label->FindLink({35, 30}, nullptr), "shop");
  EXPECT_EQ(label->FindLink({5, 10}, nullptr), "shop");
  EXPECT_EQ(label->FindLink({5, 30}, nullptr), std::nullopt);
  log.Take();  // there is no sprite "a"
}

TEST_F(TextTest, LabelDrawsTheSpritesOfItsTagsAndStepsThroughThem) {
  const auto label = Add("Label", {0, 0, 100, 40})->AddComponent<UILabel>();
  label->SetFontSize(20);
  label->spriteSheet = Create<SpriteAtlas>();
  for (const auto& [name, color] :
       {std::pair("smile", Color{1, 0, 0, 1}), {"wink", {0, 1, 0, 1}}}) {
    auto* picture = Create<Texture>(1, 1);
    picture->SetPixel(0, 0, color);
    const Ref<Sprite> sprite = Sprite::Create(picture, {0, 0, 1, 1});
    sprite->SetName(name);
    label->spriteSheet->sprites.push_back(sprite);
  }
  // The letter ends at 10, so the three sprites have their middles at 20, 40 and 60. The second
  // steps between both pictures at ten frames a second; the third leaves a gap.
  label->SetText(R"(a<sprite name="wink"><sprite name="smile" anim=0,1,10><sprite name="none">)");
  Step();
  const auto at = [](int x) { return RenderTarget::GetScreen().GetPixel(x, 30); };
  EXPECT_EQ(at(20), (Color{0, 1, 0, 1}));
  EXPECT_NE(at(40), at(60));
  std::vector<Color> seen;
  for (int frame = 0; frame < 20; ++frame, Step()) {
    if (seen.empty() || seen.back() != at(40)) seen.push_back(at(40));
  }
  EXPECT_GE(seen.size(), 4u);

  // It lacks the same sprite as the text before, yet the log gets a single message for both.
  label->SetText(R"(b<sprite name="none">)");
  Step();
  const std::string gap =
      R"(Warning: the text of "Label" has a gap: its spriteSheet has no sprite "none")";
  EXPECT_EQ(log.Take(), std::vector{gap}) << "once, however often the text is built";
}

TEST_F(TextTest, TextInTheWorldCanBeMeasuredAtOnce) {
  const auto text = SceneObject::Create("Name")->AddComponent<TextMesh>();
  text->fontSize = 20;
  text->text = "abcd\nef";
  text->anchor = Alignment::MiddleCenter;
  // No step comes between, so the bounds must be made when asked for. The text is 40 by 40 pixels:
  // half of it, at a tenth, is 2. At double size and hung on its lower left corner, it reaches to
  // 8.
  EXPECT_TRUE(Near(text->GetBounds().Min(), {-2, -2, 0}));
  text->characterSize = 2;
  text->anchor = Alignment::LowerLeft;
  EXPECT_TRUE(Near(text->GetBounds().Max(), {8, 8, 0}));
}

}  // namespace
}  // namespace scenix
