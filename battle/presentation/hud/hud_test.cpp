/*
 * Lets a test battle run frame by frame and checks what its bars show: sizes, fills, texts,
 * colors, materials and icons. The fixture Bars loads the battle and keeps the manager and the bar
 * of role 7; the tests change that bar, let time pass and read the result back. BossBar builds a
 * layered bar by hand and puts it in the place of role 7's, so the inherited helpers act on it.
 * The main bar is read right after a change, while lagging bars, icons and fades need Pass first.
 */
#include <gmock/gmock.h>

#include "battle/playback/test_battle.h"
#include "battle/presentation/hud/boss_hud.h"
#include "battle/presentation/hud/hud_manager.h"
#include "core/config/utility_tool.h"
#include "engine/draw/camera.h"
#include "engine/draw/material.h"
#include "engine/math/test_near.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/text.h"

namespace Druv::Battle {
namespace {

using namespace scenix;
using testing::ElementsAre;
using testing::IsEmpty;

float Width(const BattleHud::Image& image) {
  return image->GetRectangle()->GetSize().x;
}

bool IsShown(const Ref<Component>& part) {
  return part->GetSceneObject()->IsActiveSelf();
}

class Bars : public TestBattle {
 protected:
  // Manager and bar are taken only after Load, because both are reached through the loaded player
  // and its role.
  void SetUp() override {
    TestBattle::SetUp();
    Describe({0, 7});
    Load();
    manager = player->hub->hudManager;
    hud = RoleOf(7)->GetHud();
  }
  // The change is relative: from 100 health, Change(-50) leaves 50.
  void Change(int32_t hp) { hud->AnimateHp(hp, 0, 7, 0); }
  // The direction is set before ResetHud, so that the reset already draws with fills.
  void UseFill() {
    hud->directionOverride = BattleHud::Direction::Fill;
    hud->sp_bar->SetFillAmount(0);
    hud->ResetHud();
  }

  Ref<BattleHudManager> manager;
  Ref<BattleHud> hud;
};

TEST_F(Bars, OnlyActorsHaveABarAndItFollowsThem) {
  // The manager's list also holds bars that are not in use, so the shown ones are counted and not
  // the list's length.
  EXPECT_EQ(std::ranges::count_if(manager->huds, IsShown), 2);
  EXPECT_EQ(hud->level->GetText(), "1");
  RoleOf(7)->roleGO->GetTransform()->SetPosition({1, -2, 0});
  Pass(2 * kFrame);
  const Camera& camera = *player->hub->battleCamera;
  const Vector3 head = RoleOf(7)->GetCard()->GetAnchorPoint() + Vector3(0, 1, 0);
  // Compared on the screen, where the bar has to sit; Vector2 drops the depth.
  EXPECT_TRUE(Near(Vector2(camera.WorldToScreen(hud->GetTransform()->GetPosition())),
                   Vector2(camera.WorldToScreen(head)), 0.5f));
}

TEST_F(Bars, HealthJumpsAndASecondBarLagsBehind) {
  Change(-50);
  // A whole bar is 200 wide, so 50 of 100 health is 100. After half a second at 0.5 bars a second
  // the lagging bar has gone a quarter of the way: 200 - 50 = 150. The other 50 take half a second
  // more.
  Pass(0.5);
  EXPECT_EQ(Width(hud->hp_bar), 100);
  EXPECT_NEAR(Width(hud->hp_di), 150, 0.01);
  Pass(1);
  EXPECT_EQ(Width(hud->hp_di), 100);

  // One of 1000 would be 0.2 wide, so the expected 2 comes from a lower bound.
  hud->data->hp_max = 1000;
  hud->ModifyHp(7, 1);
  EXPECT_EQ(Width(hud->hp_bar), 2);  // never empty while he lives
  // Five from one health goes below zero, which has to give an empty bar and no negative width.
  Change(-5);
  EXPECT_EQ(Width(hud->hp_bar), 0);

  hud->directionOverride = BattleHud::Direction::Vertical;
  Change(450);
  EXPECT_EQ(hud->hp_bar->GetRectangle()->GetSize().y, 5);
}

TEST_F(Bars, LargeHealthIsHeldInThousandsAndFollowsItsMaximum) {
  hud->data->isLargeHp = true;
  // 100 - 20 = 80 in thousands. The new maximum counts as 150, which is 50 more than before, and
  // health rises by the same 50 to 130. ModifyHp sets the value instead of adding to it, and a
  // maximum of 0 is held as 1.
  Change(-20'000);
  EXPECT_DOUBLE_EQ(hud->hp, 80);
  hud->ModifyMaxHp(7, 150'000);
  EXPECT_DOUBLE_EQ(hud->hp, 130);
  hud->ModifyHp(7, 4000);
  EXPECT_DOUBLE_EQ(hud->hp, 4);
  hud->ModifyMaxHp(7, 0);
  EXPECT_EQ(hud->data->hp_max, 1);
}

TEST_F(Bars, ALowerMaximumTakesOnlyTheHealthAboveIt) {
  // Each round raises the maximum before it sets the health, since a raise adds health too.
  // Lowering from 1000 to 400 then cuts 1000 to 400 but leaves 300 alone, although the maximum
  // fell by 600.
  RunScript(R"(
    local bar = player:GetRole(7).node.Hud
    for _, case in ipairs{{1000, 400}, {400, 400}, {300, 300}, {0, 0}} do
      bar:ModifyMaxHp(7, 1000)
      bar:ModifyHp(7, case[1])
      bar:ModifyMaxHp(7, 400)
      assert(bar.hp == case[2] and bar.data.hp_max == 400, case[1] .. " became " .. bar.hp)
    end)");
}

TEST_F(Bars, FullEnergyIsAnnouncedOnceAndShieldsStayInBounds) {
  int announced = 0;
  // The event is shared by all bars, so only calls that name this one count.
  BattleEvent::OnBattleMpMaxCallback.Add([&](Ref<BattleHud> full) { announced += full == hud; });
  hud->AnimateMp(120);
  hud->AnimateMp(10);
  EXPECT_EQ(announced, 1);
  EXPECT_EQ(hud->mp_size, 200);
  // The -2 in the error is 120 + 10 - 132: energy above the full bar is held, though the drawn
  // size stops at 200. Below zero it is reported and set to 0.
  hud->AnimateMp(-132);
  EXPECT_THAT(TakeErrors(), ElementsAre("Error: 异常扣除能量，能量为负:-2"));
  EXPECT_EQ(hud->mp, 0);
  EXPECT_FALSE(hud->effect);

  hud->AnimateSp(500);
  EXPECT_EQ(hud->sp, 100);
  EXPECT_TRUE(IsShown(hud->sp_bar) && !IsShown(hud->sp_bg));
  hud->AnimateSp(-100);
  EXPECT_TRUE(!IsShown(hud->sp_bar) && IsShown(hud->sp_bg));
}

TEST_F(Bars, AFilledShieldSticksOutOrCoversTheFarEnd) {
  UseFill();
  Change(-20);
  const auto shield = [&](int32_t change) {
    hud->AnimateSp(change);
    Pass(3);
    // A later sibling is drawn over an earlier one, so the index tells which of the two covers the
    // other.
    const bool isInFront = hud->sp_bar->GetTransform()->GetSiblingIndex() >
                           hud->hp_bar->GetTransform()->GetSiblingIndex();
    return Format("{0:F1} {1} {2}", hud->sp_bar->GetFillAmount(), hud->sp_bar->GetFillOrigin(),
                  isInFront);
  };
  // Health 0.8 and shield 0.1 fit into the bar: the shield fills to 0.9 behind the health, and
  // only its last tenth is seen.
  EXPECT_EQ(shield(10), "0.9 0 False");
  // Now 0.8 + 0.4 would pass the end, so the shield fills 0.4 from the other side, in front of the
  // health.
  EXPECT_EQ(shield(30), "0.4 1 True");
}

TEST_F(Bars, AFilledLaggingBarWaitsAndMovesAgainAfterARevival) {
  UseFill();
  Change(-25);
  Pass(0.45);
  EXPECT_EQ(hud->hp_di->GetFillAmount(), 1);
  // Death comes while the lagging fill still waits at 1 and switches the bar off. After the
  // revival it must still find its way to 0.75.
  RoleOf(7)->NotifyDead();
  EXPECT_FALSE(IsShown(hud));
  RoleOf(7)->NotifyRevive();
  Pass(2);
  EXPECT_EQ(hud->hp_di->GetFillAmount(), 0.75f);
}

TEST_F(Bars, LowHealthWarnsAndClearingSparesSharedMaterials) {
  const Ref plain(Create<Material>()), authored(Create<Material>());
  plain->SetFloat("_UseUIBlink", 0);
  hud->hp_bar->SetMaterial(plain);
  hud->hp_bg->SetMaterial(plain);
  hud->hpBlinkGraphics = {{BattleHud::ShowModel::Always, hud->hp_bar, {}, {}},
                          {BattleHud::ShowModel::Trigger, hud->hp_bg, {}, authored}};
  manager->style->enableHpWarningBlink = true;
  // 30 of 100 is just the limit of 0.3 and does not warn yet; 29 does.
  Change(-70);
  EXPECT_FALSE(hud->hpWarningEffect);
  Change(-1);
  EXPECT_TRUE(hud->hpWarningEffect);
  // Both images share one material, so the keyword may only be set on a copy. The copy is kept
  // when the warning ends and is used again for the next one.
  const auto copy = hud->hp_bar->GetMaterial();
  EXPECT_TRUE(copy->IsKeywordOn("UI_BLINK") && !plain->IsKeywordOn("UI_BLINK"));
  Change(1);
  EXPECT_EQ(hud->hp_bar->GetMaterial(), plain);
  Change(-1);
  EXPECT_EQ(hud->hp_bar->GetMaterial(), copy);

  // Clear destroys the copy that the bar made, which shows a frame later, but spares the authored
  // material. Change(0) then warns again at 29 health and needs it.
  hud->Clear();
  Pass(kFrame);
  EXPECT_TRUE(authored && !copy && !IsShown(hud->hp_bg));
  Change(0);
  EXPECT_EQ(hud->hp_bg->GetMaterial(), authored);
}

TEST_F(Bars, IconsCountInTheRowOfTheirPosition) {
  const auto row = manager->GetBuffRow(7);
  const auto icons = [&] {
    Pass(kFrame);
    Texts shown;
    // A text without a count is switched off, so inactive ones are included; otherwise icons
    // without a number would be missed.
    for (const auto& count :
         row->GetSceneObject()->GetComponentsInChildren<UIText>(Include::Inactive)) {
      shown.push_back(IsShown(count) ? count->GetText() : "plain");
    }
    return shown;
  };
  for (const char* icon : {"fire", "ice"}) {
    hud->AddBuff(RoleOf(7), 1, icon);
    hud->AddBuffArray(RoleOf(7), 2, icon);
  }
  // Two buffs at position 1 share an icon that counts 2, while the array keeps an icon for each
  // name.
  EXPECT_THAT(icons(), ElementsAre("2", "plain", "plain"));
  hud->RemoveBuff(7, 1);
  hud->RemoveBuff(8, 1);
  hud->RemoveBuffArray(0, 2, "ice");
  EXPECT_THAT(icons(), ElementsAre("plain", "plain"));

  Change(-10);
  // With the skip set, the manager's reset empties the row but leaves the health at 90.
  hud->SetIsSkipResetHud(true);
  manager->Reset();
  EXPECT_THAT(icons(), IsEmpty());
  EXPECT_EQ(hud->hp, 90);
}

TEST_F(Bars, TheManagerSpreadsAndFadesThem) {
  const auto upper = manager->huds[1]->GetTransform(), middle = manager->huds[2]->GetTransform();
  upper->SetLocalPosition({0, 300, 0});
  Base::UtilityTool::HasNotchScreen = [] { return true; };
  // Half of the extra 280 is 140. With a notch reported, the upper bar rises by 50 less than that,
  // from 300 to 390.
  EXPECT_NEAR(manager->MatchingScreen(), 140, 0.01);  // 1560 against 1280
  // The hook is static and would otherwise reach the tests that follow.
  Base::UtilityTool::HasNotchScreen = nullptr;
  EXPECT_NEAR(upper->GetLocalPosition().y, 390, 0.01);
  EXPECT_NEAR(middle->GetLocalPosition().y, -140, 0.01);

  Pass(kFrame);
  manager->FadeInBar();
  Pass(1);
  EXPECT_NEAR(hud->hp_bar->GetColor().a, 0.5, 0.02);
  Pass(1);
  EXPECT_EQ(hud->hp_bar->GetColor().a, 1);
}

class BossBar : public Bars {
 protected:
  // 3000 health in three layers makes 1000 a layer. The frame at the end lets the new component
  // start before a test resets it.
  void SetUp() override {
    Bars::SetUp();
    const auto object = SceneObject::Create("Boss");
    object->GetTransform()->SetParent(manager->GetTransform(), false);
    const auto add = [&](const std::string& name) {
      const auto child = SceneObject::Create(name);
      child->GetTransform()->SetParent(object->GetTransform(), false);
      return child;
    };
    hud = boss = object->AddComponent<BattleHudBoss>();
    boss->layerText = add("count")->AddComponent<UIText>();
    for (const std::string layer : {"0", "1", "2"}) {
      boss->bar.push_back(add("hp" + layer)->AddComponent<UIImage>());
      boss->bar_di.push_back(add("lag" + layer)->AddComponent<UIImage>());
    }
    boss->SetData(std::make_shared<BattleHudData>());
    boss->data->hp = boss->data->hp_max = 3000;
    boss->data->layerCount = 3;
    Pass(kFrame);
  }
  // No time passes here, so it gives the targets and not what is drawn yet.
  std::string After(int32_t change) {
    Change(change);
    return Format("{0} {1} {2}", boss->targetLayer, boss->targetPercent,
                  boss->layerText->GetText());
  }

  Ref<BattleHudBoss> boss;
};

TEST_F(BossBar, ShowsWhatIsLeftInLayers) {
  boss->ResetHud();
  EXPECT_EQ(After(0), "2 1 x3");
  // 2000 left is a full layer 1 and not an empty layer 2. At zero the text stays at x1, and 2500
  // is two full layers and a half. That gain shows at once, without animation.
  EXPECT_EQ(After(-1000), "1 1 x2");
  EXPECT_EQ(After(-9000), "0 0 x1");
  EXPECT_EQ(After(2500), "2 0.5 x3");
  EXPECT_EQ(boss->currentPercent, 0.5f);

  // 1250 left is a quarter of layer 1. The drawn bar first has to empty the half of layer 2, where
  // it still is after 0.25 seconds, and arrives within the second that the style allows.
  EXPECT_EQ(After(-1250), "1 0.25 x2");
  Pass(0.25);
  EXPECT_EQ(boss->currentLayer, 2);
  Pass(0.8);
  EXPECT_EQ(std::pair(boss->currentLayer, boss->currentPercent), std::pair(1, 0.25f));
  Texts drawn;
  for (const auto& part : boss->GetSceneObject()->GetComponentsInChildren<UIGraphic>()) {
    drawn.push_back(part->GetName());
  }
  // The parts were made in another order: each lagging bar must end up below its own bar, higher
  // layers above lower ones and the text on top. Layer 2 is empty and hidden.
  EXPECT_THAT(drawn, ElementsAre("lag0", "hp0", "lag1", "hp1", "count"));
}

TEST_F(BossBar, ShowsTheDamageDealtAgainstBands) {
  BattleEvent::OnBattleBossHpChange.Add([&](int32_t change, double value, double full) {
    events.push_back(Format("{0} {1} {2}", change, value, full));
  });
  *boss->data->bossHpData = {true, {{0, 1000}, {1000, 5000}}};
  boss->ResetHud();
  EXPECT_EQ(After(-500), "0 0.5 ");
  EXPECT_EQ(After(500), "1 1 x1");
  EXPECT_EQ(After(-6000), "1 1 x1");
  // Each event gives the change as asked for, the damage dealt so far and the full health. The
  // -6000 is passed on uncut, while the damage stops at 3000.
  EXPECT_THAT(events, ElementsAre("-500 500 3000", "500 0 3000", "-6000 3000 3000"));
}

TEST_F(BossBar, TheLevelThatBandsHideIsBackForTheNextTeamsBoss) {
  // The level's parent is what gets hidden, so the test looks at the badge and not at the number.
  const auto badge = SceneObject::Create("Badge"), number = SceneObject::Create("Level");
  number->GetTransform()->SetParent(badge->GetTransform());
  boss->level = number->AddComponent<UIText>();
  *boss->data->bossHpData = {true, {{0, 1000}}};
  boss->ResetHud();
  EXPECT_FALSE(badge->IsActiveSelf());
  boss->data->bossHpData->isBoss = false;
  boss->ResetHud();
  EXPECT_TRUE(badge->IsActiveSelf());
}

}  // namespace
}  // namespace Druv::Battle
