/*
 * Checks pools of reusable items: first a bare pool of ints, then both managers in a small scene
 * driven by Lua. Start must come first in a scene test, as it places the manager and sets the
 * globals the scripts use. Status reads the counts back from the log.
 */
#include <gmock/gmock.h>

#include "engine/device/preferences.h"
#include "minigames/casualgame/pools/tulm_object_pool.h"
#include "minigames/test_mini_scene.h"

namespace CasualGame::lib_Pelvar::TulmG {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

// The factory counts up, so an item's value is also its slot here. The search steps before it
// looks: from lastIndex 0 it gives 1, 2, 3. With 2 released it goes on to 4, wraps to 0, passes 1
// and takes 2. Then nothing is free and item 5 is made.
TEST(TulmObjectPoolTest, TheSearchGoesOnAfterTheLastSlotAndGrowsWhenAllAreUsed) {
  TulmObjectPool<int> pool([made = 0]() mutable { return made++; }, 5);
  std::vector<int> taken = {pool.GetItem(), pool.GetItem(), pool.GetItem()};
  pool.ReleaseItem(2);
  for (int i = 0; i < 4; ++i) taken.push_back(pool.GetItem());
  EXPECT_THAT(taken, ElementsAre(1, 2, 3, 4, 0, 2, 5));
  pool.Dispose();
  EXPECT_EQ(pool.CountUsedItems(), 0);
}

class ScenePoolsTest : public zerk::MiniScene {
 protected:
  // Removed here so that a later test doesn't find the asynchronous pools switched on.
  ~ScenePoolsTest() override { scenix::Preferences::Delete("sw_instantiate_async"); }

  void Start(const std::string& manager) {
    AddTemplate("bullet", R"({"name": "Bullet", "components": [{"class": "TulmLevel"}]})");
    AddAsset("pools", R"({"class": "TulmReferSo", "fields": {"data": [
      {"key": "bullet", "gameObject": "bullet"}, {"key": "bullet", "gameObject": "bullet"}, {"key": "empty"}]}})");
    PlaceGame(R"({"class": ")" + manager + R"(", "fields": {"poolRefer": "pools", "root": "#root",
                  "poolDefaultParent": "#back"}})",
              R"({"name": "Root", "id": "root"}, {"name": "Back", "id": "back"})");
    Lua("Game, root, pools = TulmG.TulmGame, Find('Root').transform, Find('Game', '" + manager +
        "')");
  }
  std::string Status() {
    log.Take();
    Lua("pools:PrintStatus()");
    const std::string line = log.Take().back();
    return line.substr(line.find("In Use"));
  }
};

TEST_F(ScenePoolsTest, CopiesAreHandedOutAndComeBackInThreeWays) {
  Start("TulmPoolMgr");
  Lua(R"(Same(root.childCount, 10); assert(not root:GetChild(0).sceneObject.activeSelf)
         assert(pools.isAsyncInited and Game.InPool("bullet") and not Game.InPool("empty"))
         a = Game.PoolObject("bullet", {1, 2, 3}, {0, 0, 0, 1})
         b, c = Game.PoolObject("bullet"), Game.PoolObject(TulmG.TulmLevel, "bullet")
         Same(a.transform.position.y, 2); assert(a.activeSelf); Same(c.levelPrefix, "level")
         Same(Game.PoolObject("none"), nil))");
  EXPECT_THAT(TakeProblems(), ElementsAre("Error: no pool : none"));
  EXPECT_EQ(Status(), "In Use: 3 Total 10");
  // The copy a goes back twice: the first return leaves it active under Back, the second finds it
  // no longer in use, and it is expected to end. b ends because it isn't returned to the pool.
  Lua(R"(Game.ReturnObject(a); Same(a.parent.name, "Back"); assert(a.activeSelf)
         Game.ReturnObject(c, true, false); assert(not c.sceneObject.activeSelf)
         Game.ReturnObject(b, false)
         Game.ReturnObject(a))");
  EXPECT_EQ(Status(), "In Use: 0 Total 10");
  Frames();
  Lua("assert(IsNull(a) and IsNull(b) and not IsNull(c))");
}

TEST_F(ScenePoolsTest, SlotsOfCopiesThatEndedAreFilledAgain) {
  Start("TulmPoolMgr");
  for (int round = 0; round < 3; ++round) {
    // Eleven requests a round, 33 in all: the ten warm copies serve the first ten, the other 23
    // are new and refill slots whose copies have ended or are marked.
    Lua(R"(for _ = 1, 10 do
             local copy = Game.PoolObject("bullet")
             assert(not copy:IsMarkedDestroyed())
             Game.ReturnObject(copy, false)
           end
           CS.scenix.Object.DestroyImmediate(Game.PoolObject("bullet")))");
    Frames();
  }
  EXPECT_THAT(Status(), testing::EndsWith("Total 10"));
  // No slot holds a live copy by now, so the request needs the template.
  Lua(R"(CS.scenix.Object.DestroyImmediate(bullet)
         Fails(function() Game.PoolObject("bullet") end, ""))");
}

TEST_F(ScenePoolsTest, ATemplateThatHoldsTheRootOfItsCopiesIsRefused) {
  Start("TulmPoolMgr");
  // A copy under root would become part of the template, and the next copy would contain it. The
  // refusal comes before anything is made, hence still ten children.
  Lua(R"(Fails(function() Game.WarmPool("all", root, 100) end, "lies in their template Root")
         Fails(function() Game.WarmPool("all", Find "Game", 100) end, "lies in their template Game")
         Same(root.childCount, 10); assert(not Game.InPool("all")))");
}

TEST_F(ScenePoolsTest, TheCopyOfAComponentIsAlwaysPutInItsPlace) {
  Start("TulmPoolMgr");
  Lua(R"(Game.WarmPool("level", bullet:GetComponent(TulmG.TulmLevel))
         Same(root.childCount, 12)
         Same(pools:spawnObject("level", {4, 0, 0}, {0, 0, 0, 1}, nil, false).transform.position.x, 4)
         Same(pools:spawnObject("bullet", {4, 0, 0}, {0, 0, 0, 1}, nil, false).transform.position.x, 0))");
}

TEST_F(ScenePoolsTest, AsynchronousPoolsAreFilledOnlyWhereThePreferenceSaysSo) {
  Start("TulmAsyncPoolMgr");
  Lua("assert(not Game.InAsyncPool('bullet') and not Game.InPool('bullet'))");
  // Three copies are still under way when the manager is destroyed. The transform starts none, as
  // it is no scene object.
  Lua(R"(Game.AddNewObjectAsyncPool("few", bullet, 3)
         pools:warmPool("parts", bullet.transform)
         assert(not Game.InAsyncPool("parts"))
         CS.scenix.Object.DestroyImmediate(pools))");
  EXPECT_THAT(TakeProblems(), Contains("Warning: Async operation canceled: 3"));
  Frames(2);
  Lua("Same(root.childCount, 0)");
}

TEST_F(ScenePoolsTest, AFreeCopyComesAtOnceAndANewOneLater) {
  // Awake reads the preference, so it has to be set before Start.
  scenix::Preferences::SetInt("sw_instantiate_async", 1);
  Start("TulmAsyncPoolMgr");
  EXPECT_THAT(TakeProblems(), ElementsAre("Warning: Tulm game init same pool object bullet"));
  Lua(R"(function Ask() Game.PoolObjectAsync("bullet", function(copy)
           got = copy; Note(copy.activeSelf, copy.transform.position.x) end) end
         Ask())");
  EXPECT_EQ(TakeNotes(), "");
  Frames();
  EXPECT_EQ(TakeNotes(), "true:1000");
  EXPECT_EQ(Status(), "In Use: 1 Total 11");
  // Passing the transform returns nothing, so got stays in use. One free copy is destroyed, but
  // others are left and one comes inside the call: two in use, no new slot.
  Lua(R"(Game.ReturnObjectAsync(got.transform)
         CS.scenix.Object.DestroyImmediate(root:GetChild(1).sceneObject)
         Ask())");
  EXPECT_EQ(TakeNotes(), "true:1000");
  EXPECT_EQ(Status(), "In Use: 2 Total 11");
  EXPECT_THAT(TakeProblems(), IsEmpty());
}

}  // namespace
}  // namespace CasualGame::lib_Pelvar::TulmG
