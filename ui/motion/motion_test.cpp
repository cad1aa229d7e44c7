/*
 * Tests the small motion components on a test screen, each by setting up a few objects, stepping
 * frames and comparing places or active states. Most set their fields after adding the component,
 * so the order of set-up, first step and checks matters. Scripts take part in one test, to call
 * and to replace a function that a component uses.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/effects/particle_system.h"
#include "engine/frame/time.h"
#include "engine/lua/lua_env.h"
#include "engine/math/test_near.h"
#include "engine/ui/test_screen.h"
#include "ui/motion/children_manager.h"
#include "ui/motion/circle_group.h"
#include "ui/motion/layout_rebuild_immediate.h"
#include "ui/motion/pos_a_syn.h"
#include "ui/motion/simple_move.h"
#include "ui/motion/ui_particle_scale.h"

namespace Druv::Script {
namespace {

using namespace scenix;
using MotionTest = ScreenTest;

Ref<Transform> Make(const Vector3& position = Vector3(0), Ref<Transform> parent = {}) {
  const Ref<Transform> made = SceneObject::Create("thing")->GetTransform();
  made->SetParent(parent);
  // Set after the parent, so `position` is meant in the world.
  made->SetPosition(position);
  return made;
}

TEST_F(MotionTest, AFrameShowsFromTheSecondChildOnAndChildrenByPages) {
  const auto manager = canvas->AddComponent<ChildrenManager>();
  manager->parentTrans = Make();
  manager->autoHide = true;
  manager->PageItemCount = 1;
  const Ref<SceneObject> frame = manager->parentTrans->GetSceneObject();
  const auto first = Make(), second = Make();
  // The frame and `autoHide` were set after the component was added; clearing the empty list
  // applies them and hides the frame.
  manager->Clear();
  manager->Add(first);
  EXPECT_FALSE(frame->IsActiveSelf());
  manager->Add(second);
  EXPECT_TRUE(frame->IsActiveSelf());
  manager->ShowPage(2);
  EXPECT_FALSE(first->GetSceneObject()->IsActiveSelf());
  EXPECT_TRUE(second->GetSceneObject()->IsActiveSelf());
  manager->Remove(first);
  EXPECT_FALSE(frame->IsActiveSelf());
}

TEST_F(MotionTest, ACarouselTurnsTheShortWayToTheChosenObject) {
  const auto ring = SceneObject::Create("ring")->AddComponent<CircleGroup>();
  for (const Vector3 place :
       {Vector3(1, 0, 0), Vector3(0, 1, 0), Vector3(-1, 0, 0), Vector3(0, -1, 0)}) {
    ring->posGroup.push_back(Make(place, ring->GetTransform()));
    ring->objectList.push_back(Make()->GetSceneObject());
  }
  // Lets Start count the four objects, which makes the anchors 90 degrees apart.
  Step();
  ring->GoBack();
  EXPECT_EQ(ring->nextAngle, 90);
  Step(2);
  // Comes in mid-turn: the ring jumps to 90, and the new turn goes from there to 180.
  ring->GoBack();
  EXPECT_EQ(ring->tempAngle, 90);
  EXPECT_EQ(ring->nextAngle, 180);
  Step(100);
  // After half a turn the third anchor, which began at -1, stands at the first one's place.
  EXPECT_TRUE(Near(ring->objectList[2]->GetTransform()->GetPosition(), {1, 0, 0}));
  // The second call completes the first one's turn to 90 at once, then wraps from index 3 to 0 and
  // ends at 0.
  ring->GodAhead();
  ring->GodAhead();
  EXPECT_EQ(ring->GetCurIndex(), 0);
  EXPECT_EQ(ring->nextAngle, 0);
  EXPECT_THAT(log.Take(), testing::Contains(testing::HasSubstr("300042.mp3")));  // there is no game
}

// Four units at one place and four labels, which differ only in what happens next: the first is
// left alone, the second is destroyed, the third is made inactive and the fourth loses its
// follower.
TEST_F(MotionTest, LabelsFollowWhatIsThereAndActive) {
  const auto camera = Make({0, 0, -10})->GetSceneObject()->AddComponent<Camera>();
  camera->orthographic = true;  // 40 pixels for a unit
  const auto followers = canvas->AddComponent<PosASyn>();
  std::vector<Ref<Transform>> units;
  std::vector<Ref<UIRectangle>> labels;
  int32_t lastId = 0;
  for (int i = 0; i < 4; ++i) {
    units.push_back(Make({1, 2, 0}));
    labels.push_back(Add("label", {-5, -5, 10, 10})->GetComponent<UIRectangle>());
    lastId = followers->SyncPosUI(units.back(), camera, {}, labels.back(), {0, 7});
  }
  DestroyImmediate(units[1]->GetSceneObject());
  units[2]->GetSceneObject()->SetActive(false);
  followers->RemoveId(lastId);
  Step(2);
  // The unit is at 1 and 2, so 40 and 80 pixels, and the offset adds 7.
  EXPECT_TRUE(Near(labels[0]->GetAnchoredPosition(), {40, 87}));
  for (size_t i = 1; i < 4; ++i) EXPECT_TRUE(Near(labels[i]->GetAnchoredPosition(), {0, 0}));
}

TEST_F(MotionTest, ScriptsPlaceALabelOnceOrChangeHowAllFollow) {
  const auto camera = Make({0, 0, -10})->GetSceneObject()->AddComponent<Camera>();
  camera->orthographic = true;
  const auto label = Add("label", {-5, -5, 10, 10})->GetComponent<UIRectangle>();
  LuaEnv env;
  const LuaFunction place = env.Load(R"(local unit, camera, label = ...
      return CS.Druv.Script.Utility.SyncPosUI(unit, camera, nil, label, {0, 7}))");
  // An empty unit gives false, which tells a follower to stop.
  EXPECT_FALSE(place.Call<bool>(Ref<Transform>(), camera, label));
  EXPECT_TRUE(place.Call<bool>(Make({1, 2, 0}), camera, label));
  EXPECT_TRUE(Near(label->GetAnchoredPosition(), {40, 87}));

  // The replacement returns false, so the follower is dropped after its first call and three steps
  // count only one.
  env.Run(R"(calls = 0
      hotfix(CS.Druv.Script.Utility, 'SyncPosUI', function() calls = calls + 1 return false end))");
  canvas->AddComponent<PosASyn>()->SyncPosUI(Make(), camera, {}, label);
  Step(3);
  EXPECT_EQ(env.GetGlobals().Get<int>("calls"), 1);
}

TEST_F(MotionTest, AMoveTakesItsHeightFromTheStepBefore) {
  Time::SetManual(true);
  const auto mover = Make({0, 1, 0})->GetSceneObject()->AddComponent<SimpleMove>();
  // Rises by 100 for each unit of time: 2 at 0.02 and 4 at 0.04.
  mover->heightCurve = Curve::Linear(0, 0, 1, 100);
  int arrived = 0;
  mover->MoveTo({-9, 0, 0}, 0.01f, [&] { arrived += 10; });
  // Replaces the first move before a step has run; had that one's callback come too, `arrived`
  // would be 11.
  mover->MoveTo({8, 0, 0}, 0.08f, [&] { ++arrived; });
  Step(2);
  EXPECT_TRUE(Near(mover->GetTransform()->GetPosition(), {4, 2, 0}));
  Step(3);
  EXPECT_EQ(arrived, 1);
  // Without a duration the object is there at once, with no step, and the callback may be empty.
  mover->MoveTo({3, 3, 3}, 0, {});
  EXPECT_TRUE(Near(mover->GetTransform()->GetPosition(), {3, 3, 3}));
  // The clock's mode is shared, so it is put back for other tests.
  Time::SetManual(false);
}

TEST_F(MotionTest, EffectsShrinkOnANarrowScreen) {
  DeviceProfile narrow;
  narrow.screenHeight = 2400;
  Device::SetProfile(narrow);
  const auto root = Make();
  const auto effect = Make({}, root)->GetSceneObject()->AddComponent<ParticleSystem>();
  // An inactive effect must be scaled as well.
  effect->GetSceneObject()->SetActive(false);
  root->GetSceneObject()->AddComponent<global::UIParticleScale>();
  Step();
  EXPECT_TRUE(Near(effect->GetTransform()->GetLocalScale(), Vector3(0.8f)));
}

TEST_F(MotionTest, ALayoutIsRebuiltUntilItHasAWidth) {
  const auto rebuild =
      Add("list", {0, 0, 0, 10})->AddComponent<global::UI::LayoutRebuildImmediate>();
  // It is true from the start, so it has to be cleared for the end of the routine to show.
  rebuild->bNeedsUpdate = false;
  rebuild->StartRoutine(rebuild->UpdateLayout(rebuild->GetRectangle()));
  Step(3);
  EXPECT_FALSE(rebuild->bNeedsUpdate);
  // Three frames without a width have left the routine waiting; the width of 5 ends it in the next
  // one.
  rebuild->GetRectangle()->SetSizeDelta({5, 10});
  Step();
  EXPECT_TRUE(rebuild->bNeedsUpdate);
}

}  // namespace
}  // namespace Druv::Script
