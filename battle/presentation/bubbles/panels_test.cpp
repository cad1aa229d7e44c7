// The bubbles that stand in the layout, the panel about a skill, and the texts' pictures.
#include "battle/presentation/bubbles/identify_collection.h"
#include "battle/presentation/bubbles/skill_detail_bubble.h"
#include "battle/presentation/bubbles/static_bubble.h"
#include "battle/presentation/bubbles/talking_bubble_manager.h"
#include "battle/presentation/test_stage.h"
#include "engine/scene/stored.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text/text.h"

namespace Druv::Battle {
namespace {

using scenix::Ref;
using testing::ElementsAre;

class PanelsTest : public TestStage {
 protected:
  // Does by hand what the manager's Show does with a template: it gives the panel its manager and
  // puts it into the manager's `skillDetailBubble`. A second call takes that slot over from the
  // first panel.
  Ref<BattleSkillDetailBubble> Open() {
    const auto panel =
        scenix::SceneObject::Create("Panel")->AddComponent<BattleSkillDetailBubble>();
    panel->SkillName = panel->GetSceneObject()->AddComponent<scenix::UIText>();
    panel->manager = player->hub->bubbleManager;
    return panel->manager->skillDetailBubble = panel;
  }

  // Three entries are the fewest that the panel accepts, so leaving out one is enough to be
  // refused.
  const scenix::OrderedMap<std::string, std::string> texts = {
      {"name", "Ann"}, {"skill", "Slash"}, {"image", "ann"}};
};

TEST_F(PanelsTest, APanelSlidesInStaysAndDestroysItself) {
  const auto panel = Open();
  panel->Show(texts, scenix::Create<scenix::Sprite>());
  EXPECT_EQ(panel->SkillName->GetText(), "Slash");
  // The slide starts at -500; the bound leaves room for a first step that may already have been
  // made.
  EXPECT_LT(panel->ThisRect->GetOffsetMin().y, -400);
  while (panel->ThisRect->GetOffsetMin().y < -0.01f) Pass(kFrame);
  // Opened while the first panel still stays, so that the slot holds another panel when the first
  // one ends.
  const auto newer = Open();
  // The two passes bracket the stay: the panel is still there after 0.375 and gone after 0.475.
  Pass(0.375);
  EXPECT_TRUE(panel);
  Pass(0.1);
  EXPECT_FALSE(panel);
  EXPECT_EQ(player->hub->bubbleManager->skillDetailBubble, newer);
}

TEST_F(PanelsTest, APanelWithoutItsTextsOrPictureEndsAtOnce) {
  // The second panel holds the slot. The first ends without touching it, and only the refusal of
  // the second empties it.
  const auto first = Open(), second = Open();
  first->Show({{"name", "Ann"}, {"skill", "Slash"}}, scenix::Create<scenix::Sprite>());
  second->Show(texts, nullptr);
  EXPECT_FALSE(player->hub->bubbleManager->skillDetailBubble);
  EXPECT_TRUE(first->GetSceneObject()->IsMarkedDestroyed());
  EXPECT_THAT(TakeErrors(),
              ElementsAre("Error: 技能详情文本信息缺失！", "Error: 技能详情图片信息缺失！"));
}

TEST_F(PanelsTest, ABubbleThatWasStoredHiddenShowsItsFirstText) {
  const Object object =
      scenix::SceneObject::Instantiate(Template(R"({"name": "Bubble", "active": false,
      "components": [{"class": "BattleStaticBubble"}],
      "children": [{"name": "Text", "components": [{"class": "scenix.UIText"}]}]})"));
  const auto bubble = object->GetComponent<BattleStaticBubble>();
  // The label can be found only after Show has switched the object on, so this fails if Show
  // writes the text first.
  bubble->Show("Charge!");
  EXPECT_EQ(object->GetComponentInChildren<scenix::UIText>()->GetText(), "Charge!");
  bubble->Show(std::nullopt);
  EXPECT_FALSE(object->IsActiveSelf());
}

TEST_F(PanelsTest, OfTwoPicturesOfANameTheLaterCounts) {
  const auto asset = scenix::ReadDataAsset(R"({"class": "BattleAssetIdentifyCollection",
      "fields": {"identifyingSet": [{"name": "crit"}, {"name": "crit"}]}})",
                                           "icons", {});
  const auto& icons = dynamic_cast<BattleAssetIdentifyCollection&>(*asset);
  // Both entries have the same name but are separate objects, so comparing the pointers tells
  // which one the map kept.
  EXPECT_EQ(icons.GetAssetByName("crit"), icons.identifyingSet[1]);
  EXPECT_EQ(icons.GetAssetByName("miss"), nullptr);
}

}  // namespace
}  // namespace Druv::Battle
