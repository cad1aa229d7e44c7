/*
 * Tests floating texts from end to end in a small test battle with one role. The fixture loads the
 * battle and takes the text manager from the player's hub; the tests then float texts over role 7,
 * let time pass and look at the labels, images and lists that result. Several tests change a style
 * in place before floating a text, which works because the manager uses the same style objects.
 * Waiting about 1.1 seconds lets a text end, so that the next one reuses its objects.
 */
#include <gmock/gmock.h>

#include "battle/playback/test_battle.h"
#include "battle/presentation/hud/battle_hud.h"
#include "battle/presentation/texts/float_text_manager.h"
#include "engine/math/test_near.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/label.h"

namespace Druv::Battle {
namespace {

using namespace scenix;
using testing::ElementsAre;

class FloatTexts : public TestBattle {
 protected:
  void SetUp() override {
    TestBattle::SetUp();
    Describe({7});
    Load();
    Pass(kFrame);
    manager = player->hub->textManager;
  }
  // FloatText returns an id, which is looked up at once. The result is null when nothing was
  // shown, as with an unknown style.
  SharedRef<BattleFloatText> Float(const std::string& style, const std::string& text,
                                   const std::string& colors = "", float delay = 0) {
    return manager->FindFloatText(manager->FloatText(style, text, RoleOf(7)->node->GetTransform(),
                                                     delay, false, {0, 10}, RoleOf(7), colors));
  }
  // Inactive labels are included, so those that a reused text has hidden are found as well.
  static std::vector<Ref<UILabel>> Labels(const BattleFloatText& text) {
    return text.root->GetComponentsInChildren<UILabel>(Include::Inactive);
  }

  Ref<BattleFloatTextManager> manager;
};

// The cases sit on the limits: 99999 is the last number in full and 1000000 the last in thousands.
// A lone sign stays, spaces after a sign are kept, and a number too large for int64_t is capped
// before it is shortened.
TEST_F(FloatTexts, SignedNumbersAreShortenedEachInItsPlace) {
  const std::pair<const char*, const char*> cases[] = {
      {"-99999", "-99999"},
      {"-100000", "-100k"},
      {"+1000000", "+1000k"},
      {"+2500000 hp", "+2m hp"},
      {"-12.5", "-12"},
      {"250000 - +", "250000 - +"},
      {"+  250000", "+  250k"},
      {"-100000-1000001", "-100k-1m"},
      {"-99999999999999999999999", "-9223372036854m"}};
  for (const auto& [text, shortened] : cases) {
    // A new list for each case, since FormatByUnits appends.
    std::vector<double> numbers;
    EXPECT_EQ(manager->FormatByUnits(text, numbers), shortened);
  }
  Float("damage", "+300 and -1200.5");
  EXPECT_THAT(manager->numberSet, ElementsAre(300, -1200.5));
}

// With a delay of 0.5, the text is still hidden at 0.45, visible at 1.0 and gone by 1.6.
TEST_F(FloatTexts, ATextWaitsRisesOverItsActorAndIsUsedAgain) {
  const auto text = Float("damage", "-5", "", 0.5f);
  const auto root = text->root;
  const int32_t id = text->uuid;
  Pass(0.45);
  EXPECT_FALSE(root->IsActiveSelf());
  Pass(0.55);
  EXPECT_TRUE(root->IsActiveSelf());
  // The canvas is 1560 high and the camera sees 15.6 units.
  EXPECT_TRUE(Near(text->rect->GetAnchoredPosition(), {0, 150 + 10}, 0.1f));
  // At this point the animation has run for half a second, and the tolerance leaves room for the
  // frame steps.
  EXPECT_NEAR(text->animated->GetTransform()->GetLocalPosition().y, 25, 3);
  Pass(0.6);
  EXPECT_EQ(manager->FindFloatText(id), nullptr);

  EXPECT_EQ(Float("skill", "Fireball")->root, root);
  // The same text object is in use again under a new id, so an id kept from before no longer finds
  // it.
  EXPECT_NE(text->uuid, id);
  EXPECT_EQ(root->GetTransform()->GetParent(), RoleOf(7)->GetHud()->root);
  // The offset of {0, 10} that Float passes does not apply to this style, which hangs on the
  // role's HUD instead.
  EXPECT_EQ(text->offset, Vector2(0));
}

TEST_F(FloatTexts, AFixedTimeHoldsTheLastFrame) {
  using Style = BattleFloatTextStyle;
  manager->styles->GetStyleByName("damage")->animationInfo = {Style::AnimationDuration::FixedTime,
                                                              2};
  manager->styles->GetStyleByName("buff")->animationInfo = {Style::AnimationDuration::FixedTime,
                                                            -1};
  Float("damage", "a");
  const auto lasting = Float("buff", "b");
  // At 1.9 both texts still stand; at 6.9 the one with 2 seconds has ended and only the one with
  // -1 is left.
  Pass(1.9);
  EXPECT_EQ(manager->textList.size(), 2u);
  Pass(5);
  EXPECT_THAT(manager->textList, ElementsAre(lasting));
}

// A duration of -1 never ends by itself, so the replay has to end it. A text with an ordinary
// duration may finish across the replay.
TEST_F(FloatTexts, OneThatWaitsForAFurtherHitEndsWithItsPlay) {
  manager->styles->GetStyleByName("buff")->animationInfo = {
      BattleFloatTextStyle::AnimationDuration::FixedTime, -1};
  const auto held = Float("buff", "-5")->root;
  Pass(1.5);
  const auto passing = Float("damage", "-7");
  player->Replay();
  EXPECT_FALSE(held->IsActiveSelf());
  EXPECT_THAT(manager->textList, ElementsAre(passing));
}

// Tabs part the styles, the texts and the colours, and entries at the same place belong together.
// An empty colour falls back to the style's own, and one that cannot be read leaves the label
// without a gradient.
TEST_F(FloatTexts, SegmentsHaveTheirOwnLabelsAndColours) {
  const auto text =
      Float("buff\tdamage\tbuff", "+100000#fire\t+100000\tx", "ff0000-0000ff80\t\tzzzzzz-000000");
  const auto labels = Labels(*text);
  ASSERT_EQ(labels.size(), 3u);
  EXPECT_EQ(labels[0]->GetText(), "+100k");
  EXPECT_EQ(labels[1]->GetText(), "+100000");
  // The colour after the hyphen is the bottom one; its last two digits, hex 80, are an alpha of
  // 128.
  EXPECT_EQ(ToPixel(labels[0]->GetGradientBottom()), (Pixel{0, 0, 255, 128}));
  EXPECT_EQ(labels[0]->GetOutlineWidth(), 0);
  EXPECT_EQ(labels[1]->GetGradientBottom(), (Color{1, 1, 0, 1}));
  EXPECT_FALSE(labels[2]->HasGradient());

  Pass(1.1);
  Float("damage", "a#b");
  EXPECT_EQ(labels[0]->GetText(), "a#b");
  // A label that the new text does not need is switched off and kept for later.
  EXPECT_FALSE(labels[1]->GetSceneObject()->IsActiveSelf());
  Pass(1.1);
  // Comparing with the old list shows that no label was added or replaced, even with an unknown
  // style in the middle.
  EXPECT_EQ(Labels(*Float("damage\tnone\tdamage", "a\tb\tc")), labels);
}

TEST_F(FloatTexts, AnUnknownStyleShowsNothingAndKeepsNothing) {
  // Floating twice shows that the copy made for a failed text is taken back and used again;
  // otherwise the child count below would grow.
  for (int i = 0; i < 2; ++i) EXPECT_EQ(Float("none", "-5"), nullptr);
  EXPECT_EQ(TakeErrors().at(0), "Error: Battle Float Text can not find style:none");
  EXPECT_EQ(manager->GetTransform()->GetChildCount(), 2u);  // the model and one copy
}

TEST_F(FloatTexts, AStylesIconMayBringItsBackground) {
  manager->identifySet = Create<BattleAssetIdentifyCollection>();
  const Ref sprite(Create<Sprite>());
  const auto icon = std::make_shared<BattleAssetIdentifyCollection::IdentifyingInfo>();
  *icon = {"breakTrend", sprite, sprite};
  manager->identifySet->identifyingMap.Set(icon->name, icon);
  // The style's identifying name has to equal the key in the map.
  manager->styles->GetStyleByName("damage")->identifyingName = "breakTrend";
  const auto animated = Float("damage", "-5")->animated;
  const auto images = animated->GetComponentsInChildren<UIImage>(Include::Inactive);
  ASSERT_EQ(images.size(), 2u);
  EXPECT_EQ(images[0]->GetRectangle()->GetSize(), Vector2(360, 62));
  EXPECT_EQ(images[1]->GetSprite(), sprite);

  Pass(1.1);
  Float("buff", "plain");
  // The new text has no icon, so both images left from the one before must be off.
  EXPECT_FALSE(images[0]->IsEnabled() || images[1]->IsEnabled());
}

// The disabled info is skipped, although its range would fit. The expected scales fit a full
// health of 100: -10 is a share of 0.1 and gets 1.5, -11 passes that limit and gets 2, and -90
// lies beyond all ranges and gets the last. A positive 10 is no loss, so hit 2 decides and gives
// 4.
TEST_F(FloatTexts, AStyleScalesByTheShareOfHealthLostOrByTheHit) {
  using Property = BattleFloatTextStyle::PlayerProperty;
  const auto style = manager->styles->GetStyleByName("damage");
  style->scaleInfos = {{Property::Segment, false, {{9, 9}}},
                       {Property::HP, true, {{0.1f, 1.5f}, {0.5f, 2}}},
                       {Property::Segment, true, {{1, 3}, {2, 4}}}};
  // The first entry fixes the pair's type, which the braced ones then take on.
  for (const auto& [number, scale] : {std::pair(-10, 1.5f), {-11, 2}, {-90, 2}, {10, 4}}) {
    manager->CalculateTextScale(style, {static_cast<double>(number)}, RoleOf(7), 2);
    EXPECT_EQ(style->GetScale(), Vector3(scale)) << number;
  }
}

}  // namespace
}  // namespace Druv::Battle
