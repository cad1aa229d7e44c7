/*
 * Drives a SkillEditHelper through choosing roles, playing and unloading, and checks the hud, the
 * reactions and the slot buttons that result. The fixture fills two teams and gives the helper its
 * buttons and timelines. Pass moves the stage's time forward, and TakeErrors hands over the logged
 * messages for comparison. A last test covers how BattleLayoutPreview swaps a card's material.
 */
#include "battle/presentation/editor/skill_edit_helper.h"

#include "battle/presentation/editor/layout_preview.h"
#include "battle/presentation/hud/battle_hud.h"
#include "battle/presentation/test_stage.h"
#include "battle/presentation/tracks/event_track.h"
#include "engine/draw/material.h"
#include "engine/draw/renderer.h"
#include "engine/ui/graphics/image.h"
#include "engine/ui/widgets/dropdown.h"

namespace Druv::Battle {
namespace {

using scenix::Ref;
using scenix::SceneObject;
using testing::ElementsAre;
using testing::HasSubstr;

// Its teams stand at the slots 3, 4 and 9, 10, which the battle leaves free, and at 6.
class SkillEditorTest : public TestStage {
 protected:
  void SetUp() override {
    TestStage::SetUp();
    const Object object = SceneObject::Create("Editor");
    editor = object->AddComponent<SkillEditHelper>();
    editor->battlePlayer = player;
    editor->team_1[3] = editor->team_1[4] = CardOf(0);
    // A place in `team_2` is the slot less 6, so 0, 3 and 4 are the slots 6, 9 and 10.
    editor->team_2[0] = editor->team_2[3] = editor->team_2[4] = CardOf(0);
    editor->skillDropdown = object->AddComponent<scenix::UIDropdown>();
    editor->skillDropdown->options = {"attack", "ultimate"};
    for (int slot = 0; slot < SkillEditHelper::kSlots; ++slot) {
      const Object button = SceneObject::Create("Slot");
      button->AddComponent<scenix::UIImage>();
      editor->posButton.push_back(button->AddComponent<scenix::UIButton>());
    }
    editor->AttackTimeline = skill;
    // Each reaction gets a timeline of its own, so that comparing the references tells a hit from
    // a death.
    for (auto* reaction : {&editor->OnHitTimeline, &editor->OnDeadTimeline}) {
      *reaction = scenix::Create<scenix::Timeline>();
      (*reaction)->fixedDuration = 1;
    }
    // What is logged up to the first frame is taken out here, so that it can't mix with the
    // messages a test compares.
    Pass(kFrame);
    log.Take();
  }

  Ref<scenix::Timeline> ReactionOf(int slot) const {
    return editor->node_sum[slot]
        ->GetSceneObject()
        ->GetComponent<scenix::Director>()
        ->GetTimeline();
  }

  Ref<SkillEditHelper> editor;
};

TEST_F(SkillEditorTest, HitsWearTheDefendersDownOneByOne) {
  // The last hit ends at 0.35, inside the half second that is played below.
  for (const double time : {0.1, 0.2, 0.3})
    Add<EventTrack, EventClip>(time, 0.05)->eventName = "OnHit";
  editor->onebyone = true;
  editor->OnDamageChange(400);
  editor->SelectRole(3);
  // With an attacker but no defender this logs the first of the two errors; the second comes from
  // slot 11, which holds no card.
  editor->PlayDirector();
  for (const int slot : {11, 9, 10}) editor->SelectRole(slot);
  EXPECT_THAT(TakeErrors(), ElementsAre("Error: 请先选择攻击者和受击者", "Error: 选择的位置为空"));
  EXPECT_EQ(editor->posButton[9]->GetImage()->GetColor(), (scenix::Color{1, 0, 0, 1}));

  editor->PlayDirector();
  Pass(0.5);
  EXPECT_FALSE(editor->posButton[0]->GetInteractable());
  EXPECT_EQ(editor->node_sum[9]->Hud->hp, 0);
  EXPECT_EQ(editor->node_sum[10]->Hud->hp, 600);
  EXPECT_EQ(ReactionOf(9), editor->OnDeadTimeline);
  EXPECT_EQ(ReactionOf(10), editor->OnHitTimeline);

  // Kept before Unload, so that the check reads the card itself and not its slot: the reference
  // turns false once the card has ended.
  const auto card = editor->node_sum[9]->card;
  editor->Unload();
  EXPECT_FALSE(card);
  EXPECT_TRUE(editor->posButton[0]->GetInteractable());
}

TEST_F(SkillEditorTest, WithoutAChoiceAPairIsChosenAndAHiddenBodyComesBack) {
  const auto event = Add<EventTrack, EventClip>(0, 0.1);
  event->eventName = "OnLuaCallback";
  event->param = "hideBody#1";
  // 1 is the place of "ultimate" in the dropdown's options, hence the file name in the error.
  editor->SelectAndPlay(1);
  EXPECT_EQ(editor->attackerPos, 4);
  EXPECT_THAT(editor->defenderPos, ElementsAre(6));
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("characters/Hero/ultimate.data.json")));
  const Object body = editor->node_sum[6]->card->GetSceneObject();
  // Still hidden after 2.9 seconds and back by 3.1, so the return lies between the two.
  Pass(2.9);
  EXPECT_FALSE(body->IsActiveSelf());
  Pass(0.2);
  EXPECT_TRUE(body->IsActiveSelf());
}

TEST_F(SkillEditorTest, APreviewFreezesACardInAnotherMaterial) {
  const auto preview = editor->GetSceneObject()->AddComponent<BattleLayoutPreview>();
  preview->tempMat = scenix::Create<scenix::Material>();
  const auto skin = caster->roleGO->GetComponentInChildren<scenix::Renderer>();
  // With true first, the second round shows that the temporary material comes off again.
  for (const bool useTemp : {true, false}) {
    preview->ChangeMaterial(CardOf(kCaster), useTemp);
    EXPECT_EQ(skin->GetSharedMaterial() == preview->tempMat, useTemp);
    EXPECT_EQ(CardOf(kCaster)->animator->speed, useTemp ? 0 : 1);
  }
}

}  // namespace
}  // namespace Druv::Battle
