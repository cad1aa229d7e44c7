/*
 * Checks the text components with sizes that can be counted by hand. A test puts a text into a
 * window of 100 by 20, adds the component, lets frames pass with Step and then reads the
 * rectangle, the shown string or the mesh. Where a component works during frames, the order is
 * change, Step, expectation.
 */
#include "engine/base/text.h"
#include "engine/ui/test_screen.h"
#include "ui/richtext/links/link_image_text.h"
#include "ui/texts/fitted_texts.h"
#include "ui/texts/moving_texts.h"
#include "ui/texts/subtitle_player.h"
#include "ui/texts/text_settings.h"
#include "ui/texts/text_size_fitter.h"
#include "ui/texts/ui_text.h"

namespace Druv::UI {
namespace {

using namespace scenix;

// Characters are 10 by 20.
class TextsTest : public ScreenTest {
 protected:
  template <class T = scenix::UIText>
  Ref<T> AddText(const Vector2& size, const std::string& content) {
    const auto object = Add("Text", {0, 0, size.x, size.y}, Add("Window", {0, 0, 100, 20}));
    const Ref<T> text = object->template AddComponent<T>();
    text->SetFontSize(20);
    text->SetText(content);
    return text;
  }
  static float LeftOf(const Ref<scenix::UIText>& text) {
    return text->GetRectangle()->GetWorldCorners()[0].x;
  }
};

TEST_F(TextsTest, FlowTextSlidesToItsEndAndBack) {
  // The text is 130 wide in a window of 100, so it can slide by 30 until its end stands at the
  // window's right edge.
  const auto text = AddText({130, 20}, "");
  text->GetSceneObject()->AddComponent<FlowText>();
  Step(38);
  EXPECT_EQ(LeftOf(text), 0);
  Step(70);  // a second on its way, and in the pause
  EXPECT_NEAR(LeftOf(text), -30, 1);
  Step(90);
  EXPECT_NEAR(LeftOf(text), 0, 1);
}

TEST_F(TextsTest, TextScrollWaitsScrollsAndJumpsBack) {
  const auto text = AddText({200, 20}, std::string(20, 'a'));
  text->GetRectangle()->SetPivot({0, 0});
  text->GetRectangle()->SetAnchoredPosition({0, 0});
  const auto scroll = text->GetSceneObject()->AddComponent<TextScroll>();
  scroll->InitRunText();
  // Twenty characters are 200 wide, so 100 has to pass. After 95 frames the text still waits, 110
  // later it is at its end, 90 later it pauses there, and 20 more have it back at the start.
  for (const auto& [frames, left] : {std::pair(95, 0), {110, -100}, {90, -100}, {20, 0}}) {
    Step(frames);
    EXPECT_NEAR(LeftOf(text), left, 1.5);
  }
  text->SetText("fits");
  scroll->InitRunText();
  EXPECT_FALSE(scroll->isRunning);
}

TEST_F(TextsTest, FitterShrinksWrapsAndCuts) {
  const auto text = AddText({80, 20}, "abc");
  const auto fitter = text->GetSceneObject()->AddComponent<TextSizeFitter>();
  fitter->textSizeMaxWidth = 50;
  Step();
  EXPECT_EQ(text->GetRectangle()->GetSize(), Vector2(30, 20));
  // Eight characters need 80, over the limit of 50, so they wrap after five and take two lines of
  // 20.
  text->SetText("abcdefgh");
  Step();
  EXPECT_EQ(text->GetRectangle()->GetSize(), Vector2(50, 40));

  fitter->showEllipsis = true;
  // The rectangle of 50 by 40 holds ten characters, so nine stay and the tenth place goes to the
  // ellipsis.
  text->SetText("abcdefghijklm");
  Step(3);
  EXPECT_EQ(text->GetText(), "abcdefghi…");
}

TEST_F(TextsTest, FitterShowsAllLinesOrSaysThatThereAreMore) {
  const auto text = AddText({100, 50}, "hi");
  const auto fitter = text->GetSceneObject()->AddComponent<TextSizeFitter>();
  fitter->textSizeMaxWidth = 50;
  Step();
  text->SetText("one\ntwo\nthree");
  Step();
  EXPECT_EQ(text->GetRectangle()->GetSize(), Vector2(50, 60));

  fitter->showEllipsis = true;
  // Two lines of five fit. In the second case `cc` would need a third line, so the last `b` gives
  // way to the ellipsis; in the third the tag takes no room, and nine of the ten `a` stay.
  for (const auto& [content, shown] : {
           std::pair("one\ntwo\nfour", "one\ntwo…"),
           {"aaa bbbbb cc", "aaa bbbb…"},
           {"<color=red>aaaaaaaaaa</color>bbb", "<color=red>aaaaaaaaa…"},
           {"fits", "fits"},
       }) {
    // Puts the two lines back, as an earlier fit may have changed the size.
    text->GetRectangle()->SetSizeDelta({50, 40});
    text->SetText(content);
    Step(3);
    EXPECT_EQ(text->GetText(), shown);
  }
}

TEST_F(TextsTest, FitterCutsALinkByWhatItShows) {
  const auto text = AddText<LinkImageText>({50, 20}, "");
  const auto fitter = text->GetSceneObject()->AddComponent<TextSizeFitter>();
  fitter->textSizeMaxWidth = 50;
  fitter->showEllipsis = true;
  // The tags don't count: `Shop` takes 40 of the 50, while `Shopping` would take 80 and keeps four
  // characters before the ellipsis.
  for (const auto& [content, shown] :
       {std::pair("<a href=shop>Shop</a>", "Shop"), {"<a href=shop>Shopping</a>", "Shop…"}}) {
    text->SetText(content);
    Step(3);
    EXPECT_EQ(GetVisibleText(text->GetLaidOutText(), Markup::Basic), shown);
    // The ellipsis is several bytes but one UTF-16 unit, so `Shop…` counts as 5 and is 50 wide.
    EXPECT_EQ(text->GetRectangle()->GetSize().x, 10.0f * Utf16Length(shown));
  }
}

TEST_F(TextsTest, DotsStandOnTheLineThatTheyEnd) {
  const auto text = AddText<UIText>({55, 60}, "a");
  text->ellipsis = true;
  text->SetWrap(false);
  text->SetAlignment(Alignment::MiddleLeft);
  text->SetText("ab\nabcdefg");
  Step();
  const UIMesh& mesh = text->GetMesh();
  // On the second line `f` sticks out, and `e` goes too to make room. Six characters remain with 6
  // vertices each, and the three dots have 4 each.
  ASSERT_EQ(mesh.GetVertexCount(), (2 + 4) * 6 + 3 * 4);
  // The first dot starts where `e` did, 40 to the right of the edge at -27.5; y 0 is the top of
  // the second line.
  EXPECT_EQ(mesh.GetVertex(6 * 6).position, Vector3(12.5f, 0, 0));
}

TEST_F(TextsTest, DotsReplaceWhatReachesOut) {
  const auto text = AddText<UIText>({55, 20}, "abcde");
  text->ellipsis = true;
  text->SetWrap(false);
  text->RefreshUnderLineSetting();
  Step();
  EXPECT_EQ(text->GetMesh().GetVertexCount(), 5 * 4);

  text->SetText("abcdefg");
  Step();
  ASSERT_EQ(text->GetMesh().GetVertexCount(), 4 * 6 + 3 * 4);
  EXPECT_EQ(text->GetMesh().GetVertex(4 * 6).position, Vector3(12.5f, 10, 0));
}

TEST_F(TextsTest, FitTextTakesTheLargestSizeThatHoldsAllAndCanBeSlanted) {
  const auto text = AddText<Common_Util::UIFitText>({60, 30}, "<b>aaa</b> bbbb cc");
  text->SetBestFit(true);
  text->GetSceneObject()->AddComponent<global::TextPointMove>()->spacing = 2;
  Step();
  EXPECT_EQ(text->GetVisibleLines(), 2);
  EXPECT_EQ(text->GetMesh().GetVertex(0).position - text->GetMesh().GetVertex(3).position,
            Vector3(2, 15, 0));
}

TEST_F(TextsTest, UnbreakableBlanksFillTheLine) {
  const auto text = AddText({50, 100}, "aaa bbb cc");
  EXPECT_EQ(text->GetPreferredHeight(), 60);
  text->GetSceneObject()->AddComponent<EnglishWrapText>()->SetWarpText("aaa bbb cc");
  // Ten characters without a place to break fill two lines of five, where whole words took three.
  EXPECT_EQ(text->GetPreferredHeight(), 40);
}

TEST_F(TextsTest, SubtitlesFollowTheFilmFromItsFirstMoment) {
  const auto object = SceneObject::Create("Film");
  // Inactive until all is assigned, so that the player, the text and the data are in place when
  // the components are enabled.
  object->SetActive(false);
  const auto subtitles = object->AddComponent<SubtitlePlayer>();
  subtitles->player = object->AddComponent<VideoPlayer>();
  subtitles->player->clip = Create<VideoClip>();
  subtitles->player->clip->length = 10;
  subtitles->text = AddText({100, 20}, "");
  subtitles->subtitle = Create<SubtitleData>();
  subtitles->subtitle->data = {{0, 500, "first"}, {500, 1000, "second"}};
  object->SetActive(true);
  Step(4);
  EXPECT_EQ(subtitles->text->GetText(), "first");
  EXPECT_NEAR(subtitles->text->GetColor().a, 0.5f, 0.2f);
  Step(32);
  EXPECT_EQ(subtitles->text->GetText(), "second");
  EXPECT_EQ(subtitles->text->GetColor().a, 1);
  Step(20);
  EXPECT_EQ(subtitles->text->GetText(), "");
}

}  // namespace
}  // namespace Druv::UI
