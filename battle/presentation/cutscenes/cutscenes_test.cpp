/*
 * Plays the three kinds of cutscene on a test stage, by setting up their parts in code, passing
 * time in frames and tapping through the battle's real input object. The checks follow what is on
 * show, which text keys are reported, and whether the scene still counts as playing, since the
 * battle waits for that. Several tests also compare the number of tap handlers before and after,
 * to show that a scene leaves none behind.
 */
#include "battle/playback/layout/battle_input.h"
#include "battle/presentation/cutscenes/cartoon.h"
#include "battle/presentation/cutscenes/dialog.h"
#include "battle/presentation/cutscenes/narration.h"
#include "battle/presentation/test_stage.h"
#include "core/util/game_scheme_proxy.h"
#include "engine/animation/animation_clip.h"
#include "engine/draw/texture.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text/text.h"
#include "ui/texts/text_settings.h"

namespace Druv::Battle {
namespace {

using Common::GameSchemeProxy;
using scenix::Curve;
using scenix::Ref;
using scenix::SceneObject;
using testing::ElementsAre;

class CutscenesTest : public TestStage {
 protected:
  void SetUp() override {
    TestStage::SetUp();
    BattleEvent::OnBattleDialog.Add([this](int32_t key) { reported.push_back(key); });
  }
  // The language callback is static, so one set by a test would otherwise reach the tests after
  // it.
  void TearDown() override { GameSchemeProxy::OnGetUseLang = nullptr; }

  template <class T>
  static Ref<T> New() {
    return SceneObject::Create("Part")->AddComponent<T>();
  }
  // Only a line with a key other than 0 gets the localization component, and so is reported.
  static Ref<scenix::UIText> Line(const char* text, int key = 0) {
    const auto line = New<scenix::UIText>();
    scenix::UIRectangle::GetOrAdd(line->GetSceneObject());
    line->SetText(text);
    if (key != 0) line->GetSceneObject()->AddComponent<UI::LocalizationText>()->TextKey = key;
    return line;
  }
  // Takes the steps in the order an episode does. `player` must be set before `Play`, because a
  // dialogue looks up the input through it in its first step.
  void Begin(Ref<BattleCutscene> cutscene) {
    cutscene->CaptureInput(player->hub->input);
    cutscene->player = player;
    cutscene->Play();
  }
  void Click() {
    player->hub->input->ExcuteOnClick({0, 0});
    // A tap merely raises a flag; the routine sees it when it resumes in the next frame.
    Pass(kFrame);
  }
  size_t Handlers() const { return player->hub->input->clickHandlers.size(); }

  std::vector<int32_t> reported;
};

TEST_F(CutscenesTest, ADialogueTypesWholeCharactersAndGoesOnByTapsOrByItself) {
  const auto dialog = New<BattleCutsceneDialog>();
  const auto first = Line("你好😀!!", 11), second = Line("ab");
  dialog->textSpeed = 0.25f;
  dialog->autoNext = 1;
  dialog->nextButton = New<scenix::UIImage>();
  const Object next = dialog->nextButton->GetSceneObject();
  next->SetActive(false);
  dialog->shotList = {{{}, {}, {first, second}, {}}};
  const size_t handlers = Handlers();
  Begin(dialog);
  // The second call must do nothing while the scene plays, so key 11 is reported just once below.
  dialog->Play();
  EXPECT_THAT(reported, ElementsAre(11));
  // One character is added every 0.25 s, whether it takes one byte or three. After the third pass
  // two exclamation marks are still to come, so the tap below has something to complete.
  for (const char* typed : {"", "你", "你好"}) {
    EXPECT_EQ(first->GetText(), typed);
    Pass(0.25);
  }
  Click();
  EXPECT_EQ(first->GetText(), "你好😀!!");
  EXPECT_FALSE(next->IsActiveSelf());
  // The first tap completed the text, this one ends the short pause after it and brings up the
  // button, and the third ends the wait for the next line.
  Click();
  EXPECT_TRUE(next->IsActiveSelf());
  Click();
  EXPECT_FALSE(next->IsActiveSelf() || first->GetSceneObject()->IsActiveSelf());

  // The second line needs 2 × 0.25 s for its characters, 0.25 s for the pause and 1 s of
  // `autoNext`, 1.75 s in all. One frame less must not be enough.
  Pass(3 * 0.25 + 1 - kFrame);
  EXPECT_TRUE(dialog->IsPlaying());
  Pass(kFrame);
  EXPECT_FALSE(dialog->IsPlaying());
  dialog->ReleaseInput(player->hub->input);
  EXPECT_EQ(Handlers(), handlers);
}

TEST_F(CutscenesTest, ASceneThatFailsDoesNotHoldTheBattleUp) {
  const auto dialog = New<BattleCutsceneDialog>();
  const auto doomed = Line("b", 12);
  dialog->autoNext = 0.25f;
  dialog->shotList = {{{}, {}, {Line("a"), doomed}, {}}};
  // Destroys the line while it is being reported, just before its text is read. The error thus
  // arises after the first line's wait, inside the running routine and not in the call of `Play`.
  BattleEvent::OnBattleDialog.Add([doomed](int32_t) { scenix::DestroyImmediate(doomed); });
  Begin(dialog);
  EXPECT_TRUE(dialog->IsPlaying());
  Pass(1);
  EXPECT_FALSE(dialog->IsPlaying());
  EXPECT_EQ(TakeErrors().size(), 1u);
}

TEST_F(CutscenesTest, OneThatWasHiddenDoesNotHoldTheBattleUpAndCanPlayAgain) {
  const auto dialog = New<BattleCutsceneDialog>();
  dialog->autoNext = 1;
  dialog->shotList = {{{}, {}, {Line("a")}, {}}};
  const size_t handlers = Handlers();
  Begin(dialog);
  // Each hiding cuts a play off before it can remove its own tap handler. The next play has to do
  // that, or the count at the end would be too high.
  for (int i = 0; i < 2; ++i) {
    EXPECT_TRUE(dialog->IsPlaying());
    dialog->GetSceneObject()->SetActive(false);
    dialog->GetSceneObject()->SetActive(true);
    EXPECT_FALSE(dialog->IsPlaying());
    dialog->Play();
  }
  dialog->SetEnabled(false);  // which no routine ends with
  EXPECT_TRUE(dialog->IsPlaying());
  Pass(2);
  EXPECT_FALSE(dialog->IsPlaying());
  dialog->ReleaseInput(player->hub->input);
  EXPECT_EQ(Handlers(), handlers);
}

TEST_F(CutscenesTest, ASelectionWaitsAndAStoppedDialogueLeavesNoHandler) {
  const auto dialog = New<BattleCutsceneDialog>();
  auto* fade = scenix::Create<scenix::AnimationClip>();
  fade->channels = {{"", "", "localPosition", {Curve::Linear(0, 0, 0.5f, 32)}}};
  const Object choice = SceneObject::Create("Choice");
  choice->SetActive(false);
  // The first shot has no lines, so just its first clip plays, for 0.5 s; both in turn would take
  // 1 s. The second uses one object as the choice for both lines.
  dialog->shotList = {{fade, fade, {}, {}}, {{}, {}, {Line("a"), Line("b")}, {choice, choice}}};
  const size_t handlers = Handlers();
  Begin(dialog);
  Pass(0.5);
  // The curve rises by 64 a second, so 31 is its value at 31/64 s, the last frame before the
  // clip's end.
  EXPECT_FLOAT_EQ(dialog->GetTransform()->GetLocalPosition().x, 31);  // never at its very end
  EXPECT_TRUE(choice->IsActiveSelf());
  dialog->OnSelect();
  // The first choice is made and the second line waits for its own, which no amount of time
  // replaces.
  Pass(5);
  EXPECT_TRUE(dialog->IsPlaying());
  dialog->Stop();
  // The second stop must not take away the handler from `Begin`, which is the one still counted
  // below.
  dialog->Stop();
  EXPECT_EQ(Handlers(), handlers + 1);
  dialog->ReleaseInput(player->hub->input);
  EXPECT_EQ(Handlers(), handlers);
  EXPECT_FALSE(dialog->IsPlaying());
}

TEST_F(CutscenesTest, ACartoonShowsThePicturesOfTheLanguageUntilTimeOrButton) {
  for (const bool isChinese : {true, false}) {
    GameSchemeProxy::OnGetUseLang = [=] {
      return isChinese ? GameSchemeProxy::Text("zh") : std::nullopt;
    };
    const auto cartoon = New<BattleCutsceneCartoon>();
    cartoon->waitTime = 2;
    cartoon->image = New<scenix::UIRawImage>();
    const auto group = cartoon->image->GetSceneObject()->AddComponent<scenix::UICanvasGroup>();
    for (auto* pictures : {&cartoon->zh_texs, &cartoon->en_texs}) {
      *pictures = {scenix::Create<scenix::Texture>(), scenix::Create<scenix::Texture>()};
    }
    const auto& pictures = isChinese ? cartoon->zh_texs : cartoon->en_texs;
    Begin(cartoon);
    EXPECT_FALSE(player->hub->input->IsEnabled());
    EXPECT_EQ(cartoon->image->GetTexture(), pictures[0]);
    EXPECT_FLOAT_EQ(group->alpha, 0.3f);
    // The first time by the button, once in the very frame in which the time is up.
    Pass(isChinese ? 2 - kFrame : 2);
    // By the button, the first picture is still on show and long faded in. By time, the second has
    // just begun, so the alpha is back at its start.
    EXPECT_EQ(group->alpha, isChinese ? 1 : 0.3f);
    // The wait is over in the next frame, in which it no longer looks at the input. The press must
    // still count once, and the second picture must not be skipped.
    if (isChinese) cartoon->ShowNext();
    Pass(1);
    EXPECT_EQ(cartoon->image->GetTexture(), pictures[1]);
    if (isChinese)
      cartoon->ShowNext();
    else
      Pass(1);
    // Halfway through the fade-out of 0.5 s the scene still plays; at 0.55 s it is over, whether
    // the button or the time ended it.
    Pass(0.25);
    EXPECT_TRUE(cartoon->IsPlaying());
    Pass(0.3);
    EXPECT_FALSE(cartoon->IsPlaying());
    EXPECT_FLOAT_EQ(group->alpha, 0.1f);
  }
}

TEST_F(CutscenesTest, ANarrationShowsEachLineInItsStyle) {
  using Style = BattleCutsceneNarration::AnimationStyle;
  const auto narration = New<BattleCutsceneNarration>();
  narration->alpha = Curve::Linear(0, 0, 0.5f, 1);
  narration->posy = Curve::Linear(0, 0, 0.25f, 40);
  narration->textSpeed = 0.25f;
  narration->autoNext = 10;
  const auto fading = Line("a", 1), flowing = Line("b", 2), typed = Line("好b");
  const auto heightOf = [](const auto& line) {
    return scenix::UIRectangle::Of(line)->GetAnchoredPosition().y;
  };
  // The lines come one after the other: at 0.25 s the first is at half its alpha, and the second
  // is still unseen.
  narration->shotList = {
      {{{Style(1 | 2), fading}, {Style::Flow, flowing}, {Style::Type, typed, true}}}};
  Begin(narration);
  Pass(0.25);
  EXPECT_FLOAT_EQ(fading->GetColor().a, 0.5f);
  EXPECT_EQ(flowing->GetColor().a, 0);
  Click();  // too early to count
  Pass(0.25 + 0.5 + kFrame + 0.25);
  EXPECT_EQ(heightOf(fading), 0);
  EXPECT_EQ(heightOf(flowing), 40);
  EXPECT_EQ(typed->GetText(), "好");
  Pass(1);
  narration->Stop();
  EXPECT_TRUE(narration->IsPlaying());
  // Ends the scene long before the 10 s of `autoNext`. The third line has no key, so two keys are
  // reported.
  Click();
  EXPECT_FALSE(narration->IsPlaying());
  EXPECT_THAT(reported, ElementsAre(1, 2));

  // With an empty height curve, the play is expected to be over before `Play` returns.
  narration->posy = {};
  narration->shotList = {{{{Style::Flow, flowing, true}, {Style::FadeIn, fading, true}}}};
  narration->Play();
  EXPECT_FALSE(narration->IsPlaying());
}

}  // namespace
}  // namespace Druv::Battle
