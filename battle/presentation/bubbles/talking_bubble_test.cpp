/*
 * Plays a small battle to check the speech bubbles: spoken lines, introductions opened by taps,
 * static bubbles and skill panels. The fixture describes the actors 0, 7 and 8, gives bubble data
 * to the first two, loads, and keeps the hub's bubble manager. The tests then act through Show, a
 * tap or a script, let time go by with Pass, and read the result from the manager's fields.
 * Templates in the collection are prepared before the Show that uses them.
 */
#include "battle/presentation/bubbles/talking_bubble.h"

#include <gmock/gmock.h>

#include "battle/playback/player/battle_random.h"
#include "battle/playback/test_battle.h"
#include "battle/presentation/bubbles/introduction_bubble.h"
#include "battle/presentation/bubbles/skill_detail_bubble.h"
#include "battle/presentation/bubbles/static_bubble.h"
#include "battle/presentation/bubbles/talking_bubble_manager.h"
#include "core/config/utility_tool.h"
#include "engine/draw/camera.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/text/font.h"
#include "engine/ui/text/text.h"
#include "pools/game_object_info.h"
#include "ui/sprites/sprite_assets.h"

namespace Druv::Battle {
namespace {

using namespace scenix;
using testing::ElementsAre;
using testing::IsEmpty;
using State = BattleIntroductionBubble::BubbleState;

// Actor 8 is described without bubble data, which the introduction test relies on for its tap that
// changes nothing. Descriptions and data have to be in place before Load.
class Bubbles : public TestBattle {
 protected:
  void SetUp() override {
    TestBattle::SetUp();
    Describe({0, 7, 8});
    player->SetActorBubbleData(0, "Ada", 3, "brave", "quick", 9, "Onward");
    player->SetActorBubbleData(7, "Bo", 7, "", "", 0, "");
    player->RoundStart(1, 0, 100);
    player->AppendCountDamage(0, 0, 0, 0);
    Load();
    Pass(kFrame);
    manager = player->hub->bubbleManager;
  }
  // Null while no introduction is open, so it serves as a condition as well as for reading fields.
  Ref<BattleIntroductionBubble> Open() const {
    return manager->bubbleGo
               ? manager->bubbleGo->gameObject->GetComponent<BattleIntroductionBubble>()
               : nullptr;
  }
  // Projects the node's world position through the battle's camera, so the tap lands where the
  // actor stands at that moment.
  void TapOn(uint32_t id) {
    Tap(player->hub->battleCamera->WorldToScreen(RoleOf(id)->node->GetTransform()->GetPosition()));
  }

  Ref<BattleTalkingBubbleManager> manager;
};

// Two lines are shown a frame apart and must both be gone at the end, the second one a frame
// younger than the first.
TEST_F(Bubbles, ALineFitsItsTextAndLivesAsLongAsItsLongerCurve) {
  const auto line = manager->collection->bubbles.at(0)->GetSceneObject();
  // The font is put on the collection's template, so this has to come before the first Show.
  line->GetComponentInChildren<UIText>(Include::Inactive)->SetFont(Create<Font>());  // of frames
  const auto size = [&](size_t letters) {  // each is 10 wide and 20 high
    manager->Show(RoleOf(0)->node, std::string(letters, 'a'));
    Pass(kFrame);
    return manager->dynamicBubbles.back()->image->GetRectangle()->GetSize();
  };
  // 20 letters still fit on one row: 20 * 10 = 200 wide and 20 high, plus a margin of 20 by 10.
  EXPECT_EQ(size(20), Vector2(200 + 20, 20 + 10));
  // Letter 21 starts a second row. The width stays at 200, and the height is two rows, 1 between
  // them and the margin: 51.
  EXPECT_EQ(size(21), Vector2(200 + 20, 2 * 20 + 1 + 10));
  const auto first = manager->dynamicBubbles.front();
  // The first line has now lived 1.9 seconds and two frames, and is still there at its scale of 2.
  // The next 0.2 seconds take it past its end.
  Pass(1.9);
  EXPECT_EQ(first->GetTransform()->GetLocalScale(), Vector3(2));
  Pass(0.2);
  EXPECT_FALSE(first);
  EXPECT_THAT(manager->dynamicBubbles, IsEmpty());
}

// Two words need 12 + 1 + 12 = 25 letters, more than a row of 20, so each word gets a row of its
// own. A bubble measured too low would lose the last rows.
TEST_F(Bubbles, ALineOfWordsIsSeenToItsEnd) {
  const auto line = manager->collection->bubbles.at(0)->GetSceneObject();
  line->GetComponentInChildren<UIText>(Include::Inactive)->SetFont(Create<Font>());  // of frames
  const std::string word(12, 'a');  // one fits on a line of 20, though there is room for more
  for (const int words : {1, 3, 5}) {
    std::string text = word;
    for (int i = 1; i < words; ++i) text += " " + word;
    manager->Show(RoleOf(0)->node, text);
    Pass(2 * kFrame);
    const UIText& shown = *manager->dynamicBubbles.back()->text;
    // Four vertices for each letter and none for the spaces: 5 words give 5 * 12 * 4 = 240. A
    // smaller count means that letters were cut off.
    EXPECT_EQ(shown.GetMesh().GetVertexCount(), words * 12 * 4);
  }
}

// The random state is compared as well, because a draw made for a line that is not shown would
// shift the numbers the battle draws after it.
TEST_F(Bubbles, NothingIsDrawnForACornerWithoutATemplate) {
  const auto before = player->random->core->GetState();
  RoleOf(0)->node->bubbleStyle = BubbleStyle::BottomRight;
  manager->Show(RoleOf(0)->node, "hello");
  EXPECT_THAT(manager->dynamicBubbles, IsEmpty());
  EXPECT_EQ(player->random->core->GetState(), before);
}

// The first tap opens nothing, since no actor counts as hit until the script replaces Intersect.
// From then on a tap within 1 of a node's position in x and y hits it.
TEST_F(Bubbles, TapsLeadThroughAnIntroductionOnceScriptsSayWhatIsHit) {
  player->Play();
  TapOn(0);
  EXPECT_FALSE(Open());
  RunScript(R"(hotfix(CS.Druv.Battle.BattleActorNode, "Intersect", function(node, point)
    local at = node.transform.position
    return math.abs(at.x - point.x) < 1 and math.abs(at.y - point.y) < 1
  end))");
  // Gives back the key as the text, so the stars can be checked by their key, 60043. The function
  // is static and would outlive this test, so it is cleared right after the tap that needs it.
  Base::UtilityTool::GetLanguage = [](int32_t key) { return ToText(key); };
  TapOn(0);
  Base::UtilityTool::GetLanguage = nullptr;
  ASSERT_TRUE(Open());
  EXPECT_EQ(Open()->_info2->GetText(), "quick");
  EXPECT_EQ(Open()->info1->GetFontSize(), 26);
  EXPECT_EQ(Open()->stars->GetSceneObject()->GetComponent<UIText>()->GetText(), "60043");
  EXPECT_FALSE(Open()->words->IsActiveAndEnabled());
  // The second tap turns to the words and hides the hero's name, and the third closes the
  // introduction.
  TapOn(0);
  EXPECT_TRUE(Open()->words->IsActiveAndEnabled() && !Open()->heroName->IsActiveAndEnabled());
  TapOn(0);
  EXPECT_FALSE(Open());

  // Bo's introduction takes the place of Ada's, as there is one at a time. The tap on 8 finds no
  // data and leaves Bo's open.
  TapOn(0);
  TapOn(7);
  TapOn(8);  // the scripts told nothing about him
  EXPECT_EQ(Open()->heroName->GetText(), "Bo");
  Tap();
  EXPECT_FALSE(Open());
  player->Stop();
  TapOn(0);
  EXPECT_FALSE(Open());
}

// The first text is made 30 higher than its default. The whole bubble then grows from 200 to 230,
// the first frame reaches 70, and the second frame moves down by 30. Reset has to undo this, or
// the next text would start from the grown sizes.
TEST_F(Bubbles, AnIntroductionGrowsWithItsTexts) {
  manager->Show(RoleOf(0)->node, static_cast<int32_t>(State::STATE_TIPS_CLICK), "Tap me");
  const auto open = Open();
  open->info1->GetRectangle()->SetSize(Axis::Vertical, open->defaultHeight + 30);
  open->onClick();
  Pass(kFrame);
  EXPECT_NEAR(open->bubbleFrame->GetSize().y, 230, 0.01);
  EXPECT_NEAR(open->textFrame1->GetSize().y, 70, 0.01);
  EXPECT_NEAR(open->textFrame2->GetTransform()->GetLocalPosition().y, -30, 0.01);
  open->Reset();
  EXPECT_EQ(open->bubbleFrame->GetSize().y, 200);
  EXPECT_EQ(open->textFrame2->GetTransform()->GetLocalPosition().y, 0);
}

// The ids run from 1 to 5 in the order of the names. "bubble_1" stays hidden because there is no
// actor 1, while "a_b_1" has one part too many to belong to an actor and is shown. "silent" has id
// 5, for which the script returns nil.
TEST_F(Bubbles, StaticOnesGetTheirTextsFromScriptsAndGoWithTheirActors) {
  const auto canvas = SceneObject::Create("Static");
  // Kept inactive until the bubbles have their names, texts and ids and are all in the list.
  canvas->SetActive(false);
  canvas->GetTransform()->SetParent(player->hub->GetTransform());
  const auto own = canvas->AddComponent<BattleTalkingBubbleManager>();
  for (const char* name : {"bubble_0", "bubble_1", "bubble_7", "a_b_1", "silent"}) {
    const auto object = SceneObject::Create(name);
    object->AddComponent<UIText>();
    own->staticBubbles.push_back(object->AddComponent<BattleStaticBubble>());
    own->staticBubbles.back()->bubbleId = static_cast<int32_t>(own->staticBubbles.size());
  }
  canvas->SetActive(true);
  own->player = player;
  const auto shown = [&] {
    Texts texts;
    for (const auto& bubble : own->staticBubbles) {
      if (bubble->IsActiveAndEnabled()) texts.push_back(bubble->text->GetText());
    }
    return texts;
  };
  // The handler registered last is the one that answers. Both must be there before Load, because
  // the manager asks for the texts when the layout is loaded.
  RunScript(R"(player:RegisterRequireBubbleTextHandler(function() return "overruled" end)
    player:RegisterRequireBubbleTextHandler(function(id) return id < 5 and "t" .. id or nil end))");
  Load();
  EXPECT_THAT(shown(), ElementsAre("t1", "t3", "t4"));
  RoleOf(7)->NotifyDead();
  EXPECT_THAT(shown(), ElementsAre("t1", "t4"));
}

// Adds a panel template and a sprite map that knows one picture, "ada". The template is not a
// child of the manager, so CountPanels does not count it.
class SkillDetails : public Bubbles {
 protected:
  void SetUp() override {
    Bubbles::SetUp();
    const auto panel = manager->collection->skillDetail = SceneObject::Create("Detail");
    const auto bubble = panel->AddComponent<BattleSkillDetailBubble>();
    bubble->CharImg = panel->AddComponent<UIImage>();
    manager->collection->CharImage = Create<UI::SpriteAssets>();
    manager->collection->CharImage->m_SpriteMaps.Set("ada", portrait);
  }
  // The image is pasted in as Lua source: a name needs its own quotes, and nil leaves the field
  // out of the table.
  void Show(const std::string& image) {
    RunScript("player.hub.bubbleManager:Show{name = 'Ada', skill = 'Jab', desc = 'Hits', image = " +
              image + "}");
  }
  // Inactive panels count too, so one that was created and merely hidden would be noticed.
  size_t CountPanels() const {
    return manager->GetSceneObject()
        ->GetComponentsInChildren<BattleSkillDetailBubble>(Include::Inactive)
        .size();
  }

  const Ref<Sprite> portrait = Create<Sprite>();
};

// Without an image nothing is shown and nothing is logged; an unknown image logs one error.
// Neither may leave a panel behind, and the good one is gone after 3 seconds.
TEST_F(SkillDetails, ScriptsShowOneOnlyWithItsPicture) {
  Show("nil");
  Show("'bo'");
  EXPECT_THAT(TakeErrors(), ElementsAre("Error: 获取图片失败，name=bo"));
  EXPECT_EQ(CountPanels(), 0u);

  Show("'ada'");
  const auto open = manager->skillDetailBubble;
  ASSERT_TRUE(open);
  EXPECT_EQ(open->char_skill, "Jab");
  EXPECT_EQ(open->CharImg->GetSprite(), portrait);
  Pass(3);
  EXPECT_EQ(CountPanels(), 0u);
}

}  // namespace
}  // namespace Druv::Battle
