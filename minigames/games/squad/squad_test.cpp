/*
 * Runs the squad's targeting, bullets, pooled objects and joystick frame by frame in a small
 * scene. A search begins in a frame, but its targets appear only when the jobs are done and
 * OnLateUpdate has handed them back, so tests call Frames and Deliver apart to act in between. The
 * bullet and pool tests drive Lua in frames of 0.25 seconds, which makes positions and times come
 * out as exact numbers.
 */
#include <random>

#include <gmock/gmock.h>

#include "engine/frame/jobs.h"
#include "engine/math/test_near.h"
#include "minigames/games/squad/bullet_system.h"
#include "minigames/games/squad/joystick.h"
#include "minigames/games/squad/look_at_target_system.h"
#include "minigames/test_mini_scene.h"

namespace hxsquadsally {
namespace {

using namespace scenix;
using testing::IsEmpty;

class SquadTest : public zerk::MiniScene {
 protected:
  static Ref<Transform> Unit(const Vector3& position) {
    const Ref<Transform> place = SceneObject::Create("Unit")->GetTransform();
    place->SetPosition(position);
    return place;
  }
  // One whole search.
  static void Search() {
    Frames();
    Deliver();
  }
  static void Deliver() {
    Jobs::CompleteAll();
    Vegetation::JobHandleManger::Instance().OnLateUpdate();
  }

  const Ref<LookAtTargetSystem> targets = LookAtTargetSystem::Instance();
};

TEST_F(SquadTest, TargetsAreThoseOfThePlainSearch) {
  std::minstd_rand random(5);
  // On a small grid, so that many are equally far and exactly at the lock distance.
  const auto anywhere = [&] { return Unit({random() % 24, random() % 2, random() % 24}); };
  std::vector<Ref<Transform>> soldiers, enemies;
  // One soldier more than the 256 a team holds, so the last gets no slot. The lock distances run
  // through 0, 1, 2 and 3; at 0 only an enemy on the very same spot counts.
  for (int i = 0; i < 257; ++i) targets->RegisterSoldier(soldiers.emplace_back(anywhere()), i % 4);
  for (int i = 0; i < 90; ++i) targets->RegisterEnemy(enemies.emplace_back(anywhere()), 100);
  Frames(2);
  EXPECT_FALSE(targets->GetEnemyTarget(enemies[0]));  // nobody has handed the job back
  Deliver();

  for (int i = 0; i < 256; ++i) {
    Ref<Transform> nearest;
    float limit = i % 4;
    for (const auto& enemy : enemies) {
      const float distance = glm::distance(enemy->GetPosition(), soldiers[i]->GetPosition());
      // With <= a later enemy replaces an equally near one, and later means a higher slot here, as
      // none was freed. At lock distance 3, enemies at 3, 2 and 2 leave the third.
      if (distance <= limit) nearest = enemy, limit = distance;
    }
    ASSERT_EQ(targets->GetSoldierTarget(soldiers[i]), nearest) << i;
  }
  EXPECT_TRUE(targets->GetEnemyTarget(enemies[0]));
  EXPECT_FALSE(targets->GetSoldierTarget(soldiers[256]));
}

TEST_F(SquadTest, ResultsGoToWhoHasTheSlotWhenTheyCome) {
  // Slot 0 goes to leaving and near, slot 1 to other and fleeing. Both pairs are 1 apart, within
  // the lock distance of 2.
  const auto leaving = Unit({0, 0, 0}), other = Unit({9, 0, 0}), newcomer = Unit({50, 0, 0});
  const auto near = Unit({1, 0, 0}), fleeing = Unit({8, 0, 0});
  for (const auto& soldier : {leaving, other}) targets->RegisterSoldier(soldier, 2);
  for (const auto& enemy : {near, fleeing}) targets->RegisterEnemy(enemy, 2);
  Frames();
  targets->UnregisterSoldier(leaving);
  targets->RegisterSoldier(newcomer, 2);
  targets->UnregisterEnemey(fleeing);
  Deliver();
  EXPECT_FALSE(targets->GetSoldierTarget(leaving));
  EXPECT_FALSE(targets->GetSoldierTarget(other));
  // The newcomer took the freed slot 0, whose result was found for the unit at 0, so until the
  // next search it has a target 49 away. The target of other has left its slot and is dropped.
  EXPECT_EQ(targets->GetSoldierTarget(newcomer), near);

  Frames();
  // A search that is out when the system is switched off must still come back, as only one runs at
  // a time and the next has to start.
  targets->SetEnabled(false);
  Deliver();
  targets->SetEnabled(true);
  Search();
  EXPECT_FALSE(targets->GetSoldierTarget(newcomer));
  Frames();
  DestroyImmediate(targets);  // under its job
  Deliver();
}

TEST_F(SquadTest, ABulletFliesUntilItsTimeAndGoesBackOnce) {
  AddTemplate("bullet", R"({"name": "Bullet", "components": [{"class": "LuaBehv"}]})");
  PlaceGame(R"({"class": "TulmPoolMgr", "fields": {"poolDefaultParent": "#back"}})",
            R"({"name": "Back", "id": "back"})");
  Lua(R"(bullets = CS.hxsquadsally.BulletSystem.Instance
         TulmG.TulmGame.AddNewObjectPool("bullet", bullet)
         timed, endless = TulmG.TulmGame.PoolObject("bullet"), TulmG.TulmGame.PoolObject("bullet")
         bullets:RegisterBullet(timed.transform, 4, CS.scenix.Time.time + 0.6)
         bullets:RegisterBullet(endless.transform, 4, CS.scenix.Vector3(2, 0, 0)))");
  // The timed bullet moves in the frames at 0.25 and 0.5 only, 4 * 0.5 = 2, as 0.75 is past its
  // 0.6. The endless one goes 4 * 2 * 1.5 = 12, so the length of the direction counts too.
  Frames(6, 0.25);
  Lua(R"(Same(timed.transform.position.z, 2); assert(not timed.activeSelf)
         Same(endless.transform.position.x, 12)
         Same(TulmG.TulmGame.PoolObject("bullet"), timed)
         bullets:RegisterBullet(endless.transform, 1 / 0, CS.scenix.Vector3(1, 0, 0)))");
  // The old flight would carry the endless bullet on to 16; the new one, of infinite speed, must
  // not move it. The timed one is out of the pool again and must not be sent back by its finished
  // flight.
  Frames(2, 0.25);
  Lua("assert(timed.activeSelf); Same(endless.transform.position.x, 12)");
  EXPECT_THAT(TakeProblems(), IsEmpty());
}

TEST_F(SquadTest, AgentsCallTheirScriptAndReturnTheirObject) {
  AddTemplate(
      "puff",
      R"({"name": "Puff", "components": [{"class": "LuaBehv"}, {"class": "AutoRecyclePoolHepler"}]})");
  // Back is inactive, so an object returned under it is not active in the hierarchy, which is how
  // the script notices the return.
  PlaceGame(R"({"class": "TulmPoolMgr", "fields": {"poolDefaultParent": "#back"}})",
            R"({"name": "Back", "id": "back", "active": false})");
  Lua(R"(TulmG.TulmGame.AddNewObjectPool("puff", puff)
         shown = TulmG.TulmGame.PoolObject("puff")
         CS.hxsquadsally.BehvAgent.Instance:BindLua{Update = function(seconds)
           Note(seconds, shown.activeInHierarchy)
           if not shown.activeInHierarchy then CS.hxsquadsally.BehvAgent.Instance:Destroy() end
         end})");
  // Four updates see the object and the fifth sees it gone and destroys the agent, so the last
  // three frames leave no note.
  Frames(8, 0.25);
  EXPECT_EQ(TakeNotes(), "0.25:true 0.25:true 0.25:true 0.25:true 0.25:false");
  EXPECT_FALSE(SceneObject::Find("BehvAgent"));
}

TEST_F(SquadTest, WhatWentBackEarlyIsNotReturnedOnceMore) {
  AddTemplate("puff", R"({"name": "Puff", "components": [{"class": "LuaBehv"},
                                                         {"class": "AutoRecyclePoolHepler"}]})");
  PlaceGame(R"({"class": "TulmPoolMgr", "fields": {"poolDefaultParent": "#back"}})",
            R"({"name": "Back", "id": "back"})");
  // The reused object goes back and out again at once, idle goes back before its bullet's time and
  // is then switched off and on, and kept is left alone.
  Lua(R"(local Game = TulmG.TulmGame
         Game.AddNewObjectPool("puff", puff)
         reused, idle, kept = Game.PoolObject("puff"), Game.PoolObject("puff"), Game.PoolObject("puff")
         CS.hxsquadsally.BulletSystem.Instance:RegisterBullet(idle.transform, 1, CS.scenix.Time.time + 0.5)
         Game.ReturnObject(reused); Same(Game.PoolObject("puff"), reused)
         Game.ReturnObject(idle)
         idle:SetActive(false); idle:SetActive(true))");
  Frames(8, 0.25);
  Lua(R"(assert(not IsNull(idle)); Same(reused.parent, nil)
         Same(kept.parent.name, "Back"))");  // this one woke before it was handed out
}

TEST_F(SquadTest, TheStickBelongsToOneFinger) {
  Place(R"({"name": "Stick", "components": [{"class": "hxsquadsally.Joystick",
              "fields": {"backGround": "#pad", "knob": "#knob", "arrow": "#arrow"}}],
            "children": [{"name": "Pad", "id": "pad", "position": [5, 5, 0], "children": [
              {"name": "Knob", "id": "knob"}, {"name": "Arrow", "id": "arrow", "active": false}]}]})");
  const auto stick = Find<Joystick>("Stick");
  const auto finger = [](int id, const Vector2& position) {
    auto event = std::make_shared<PointerEvent>();
    event->pointerId = id;
    event->position = position;
    return event;
  };
  Vector2 value(9);
  stick->OnValueChanged->AddListener([&](Vector2 now) { value = now; });
  Lua("Find('Stick', CS.hxsquadsally.Joystick).OnPointerUp:AddListener(function(at) Note(at.x) "
      "end)");
  Frames();
  stick->OnPointerDown(finger(0, {100, 100}));
  stick->OnPointerDown(finger(1, {300, 300}));
  // 76 up is beyond the stick's reach and counts as 1. What finger 1 does in between must change
  // neither the value nor the pad's place.
  stick->OnDrag(finger(0, {100, 176}));
  stick->OnDrag(finger(1, {0, 0}));
  stick->OnPointerUp(finger(1, {0, 0}));
  Frames();
  EXPECT_TRUE(Near(value, {0, 1}));
  EXPECT_TRUE(Near(stick->backGround->GetPosition(), {100, 100, 0}));
  EXPECT_NEAR(Find<Transform>("Arrow")->GetLocalEulerAngles().z, 90, 1e-3);

  stick->activatedAxis = Joystick::Direction::Horizontal;
  // 19 to the left is half of a reach of 38, and the 10 up is dropped, as only the horizontal axis
  // is active.
  stick->OnDrag(finger(0, {81, 110}));
  Frames();
  EXPECT_TRUE(Near(value, {-0.5f, 0}));
  stick->OnPointerUp(finger(0, {7, 7}));
  Frames();
  // Only the release of finger 0 at x = 7 is passed on; that of finger 1 would have noted a 0
  // before it.
  EXPECT_EQ(TakeNotes(), "7");
  EXPECT_TRUE(Near(value, {0, 0}));
  EXPECT_TRUE(Near(stick->backGround->GetPosition(), {5, 5, 0}));
  EXPECT_FALSE(SceneObject::Find("Arrow"));
}

}  // namespace
}  // namespace hxsquadsally
