/*
 * Tests a loaded layout through its hub: event delivery, camera and canvas scaling, node
 * placement, sound groups, taps and jump nodes. The fixture loads a battle with one role on each
 * side, and the tests then drive the hub's components directly. Results are read from the recorded
 * events and errors or from the components' fields.
 */
#include <gmock/gmock.h>

#include "battle/playback/layout/battle_actor_manager.h"
#include "battle/playback/layout/battle_audio.h"
#include "battle/playback/layout/battle_input.h"
#include "battle/playback/layout/battle_jumpout_manager.h"
#include "battle/playback/layout/battle_weapon_manager.h"
#include "battle/playback/test_battle.h"
#include "engine/animation/animator.h"
#include "engine/audio/audio_mixer.h"
#include "engine/audio/audio_source.h"
#include "engine/device/device.h"
#include "engine/device/input.h"
#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"

namespace Druv::Battle {
namespace {

using namespace scenix;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Runs a callback given by the test when a role dies, so that the order of delivery can be
// recorded.
struct Listening : BattleComponent {
  void NotifyDead(uint32_t) override { hear(); }
  std::function<void()> hear;
};
const auto kListening = Register<Listening, BattleComponent>("TestListening");

class Layout : public TestBattle {
 protected:
  void SetUp() override {
    TestBattle::SetUp();
    Describe({0, 7});
    Load();
    // Taken after Load, because the player gets its hub when the layout arrives.
    hub = player->hub;
  }

  Ref<BattleComponentHub> hub;
};

TEST_F(Layout, TellsItsComponentsInOrderWhateverBecomesOfOne) {
  const auto add = [&](std::function<void()> hear) {
    const auto component = hub->GetSceneObject()->AddComponent<Listening>();
    component->hear = std::move(hear);
    return component;
  };
  add([&] { events.push_back("first"); });
  // Destroyed before the event, so "gone" must not be heard.
  DestroyImmediate(add([&] { events.push_back("gone"); }));
  // The throwing component sits between two others: its error is reported, and "last" is still
  // told.
  add([] { throw Error("broken"); });
  add([&] { events.push_back("last"); });
  RoleOf(7)->SetState(Role::State::Dead);
  EXPECT_THAT(events, ElementsAre("first", "last"));
  EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("broken")));
}

TEST_F(Layout, ANarrowScreenSeesMoreAndAWideOneExpandsTheCanvases) {
  EXPECT_FLOAT_EQ(hub->battleCamera->orthographicSize, 7.8f);  // 1080 by 2340
  ASSERT_EQ(hub->scalers.size(), 4u);
  EXPECT_EQ(hub->scalers[3]->screenMatch, ScreenMatch::WidthOrHeight);

  const DeviceProfile phone = Device::Profile();
  DeviceProfile tablet = phone;
  // 1080 by 1440 is much wider in proportion than the phone's 1080 by 2340, which gives the
  // smaller camera size and the other canvas mode.
  tablet.screenHeight = 1440;
  Device::SetProfile(tablet);
  hub->UpdateScaler();
  hub->IniatilaizeAfterLoad();
  // The phone's profile is put back before the checks, so a failing check can't leave the tablet's
  // profile in place.
  Device::SetProfile(phone);
  EXPECT_FLOAT_EQ(hub->battleCamera->orthographicSize, 6.4f);
  EXPECT_EQ(hub->scalers[3]->screenMatch, ScreenMatch::Expand);
}

TEST_F(Layout, AnOccupiedPositionBorrowsTheNodeOfAFreeOneInItsRow) {
  BattleActorManager& actors = *hub->actorManager;
  // In the first row, position 0 has no node and free position 2 has Node2, so Node2 moves to 0.
  // In the second, 4 and 5 both lack one (99 is out of range) and the later gets Node3. Position 6
  // stays empty, since its row has no node to lend.
  actors.descriptor->nodeMap = {-1, 1, 2, 3, -1, 99, -1, -1, -1, 9, 10, 11};
  Occupied layout(kPositions);
  layout[0] = layout[1] = layout[4] = layout[5] = layout[6] = true;
  actors.RemapNodePosition(layout);
  Texts placed;
  for (const auto& [position, node] : actors.nodes) {
    EXPECT_EQ(node->Position, position);
    placed.push_back(Format("{0} at {1}", node->GetName(), position));
  }
  EXPECT_THAT(placed, ElementsAre("Node2 at 0", "Node1 at 1", "Node3 at 5", "Node9 at 9",
                                  "Node10 at 10", "Node11 at 11"));
  EXPECT_EQ(actors.GetFriendNodes(actors.nodes[9]), actors.upNodes);
  // Node0 was placed nowhere by the remap, yet it still heads the list of its side.
  EXPECT_EQ(actors.GetEnemyNodes(actors.nodes[9])->front()->GetName(), "Node0");
  EXPECT_EQ(actors.descriptor->GetMaxSlot(), 6);

  hub->weaponManager->RemapNodePosition(layout);
  // The summons follow the same map, so position 0 gets the third summon just as it got Node2. The
  // 14 is the right weapon's id and not a position.
  EXPECT_EQ(hub->weaponManager->GetSummonedNode(0)->GetName(), "Summon2");
  EXPECT_EQ(hub->weaponManager->GetSummonedNode(14)->GetName(), "Right");
}

TEST_F(Layout, ActorsSoundInTheBattleGroupAndShowOffAtTheEnd) {
  const Ref mixer(Create<AudioMixer>());
  mixer->groups = {"Master", "Master/SFX", "Master/SFX/Battle"};
  BattleAudio::Initialize(mixer);
  EXPECT_FALSE(BattleAudio::ui);
  // The fixture loaded the layout before the mixer was known, so the hub is initialized again for
  // the actors to pick up their group.
  hub->IniatilaizeAfterLoad();
  EXPECT_EQ(RoleOf(7)->audio->group->GetName(), "Master/SFX/Battle");
  player->Play();
  // No frame passes after Play, so the flag has to be set within the call.
  EXPECT_TRUE(RoleOf(7)->GetCard()->animator->GetBool("Show"));
}

TEST_F(Layout, ATapGoesToTheLatestHandlerThatTakesIt) {
  const auto answering = [&](std::string name, bool takes) -> BattleInput::ClickHandler {
    return [this, name, takes](Vector2) { return events.push_back(name), takes; };
  };
  hub->input->RegisterOnClickHandler(answering("first", true));
  hub->input->RegisterOnClickHandler(answering("second", true));
  hub->input->RegisterOnClickHandler(answering("third", false));
  // Registered last and so asked first; its exception must not keep the tap from the others.
  hub->input->RegisterOnClickHandler([](Vector2) -> bool { throw Error("careless"); });
  Tap();
  // "third" declines and "second" takes the tap, so "first" isn't asked.
  EXPECT_THAT(TakeEvents(), ElementsAre("third", "second"));

  // Two fingers at once make no tap. The check at the end covers this and the tap made with input
  // turned off.
  for (const int finger : {0, 1}) Input::PressTouch(finger, {5, 5});
  Pass(kFrame);
  for (const int finger : {0, 1}) Input::ReleaseTouch(finger);
  Pass(3 * kFrame);
  BattleInput::s_EnableInput = false;
  Tap();
  EXPECT_THAT(events, IsEmpty());
}

TEST_F(Layout, JumpNodesAreUsedAgainAndEachSideHasItsBox) {
  BattleJumpoutManager& jumps = *hub->jumpoutManager;
  const auto node = jumps.AllocJumpoutNode();
  EXPECT_NE(jumps.AllocJumpoutNode(), node);
  jumps.ReleaseJumpoutNode(node);
  // The released node is handed out again, while the second one is still in use.
  EXPECT_EQ(jumps.AllocJumpoutNode(), node);

  jumps.upper = {{0, 2, 0}, {1, 1, 0}};
  jumps.GetTransform()->SetLocalScale({-2, 2, 1});
  // The scale (-2, 2, 1) doubles the heights and turns the second vector's x from 1 to -2, sign
  // included. The lower side's box was not set and stays at its default.
  EXPECT_EQ(jumps.GetJumpBounds(RoleOf(7)->node), (Bounds{{0, 4, 0}, {-2, 2, 0}}));
  EXPECT_EQ(jumps.GetJumpBounds(RoleOf(0)->node), Bounds());
}

}  // namespace
}  // namespace Druv::Battle
