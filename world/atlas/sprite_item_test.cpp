/*
 * Runs items in a small game with a real atlas and counts the references that each sprite has.
 * Pins gives -1 for a name that the atlas doesn't hold and 0 for one that it holds without a user.
 * Opened with true, the atlas has a manager that watches what is in view; opened with false, items
 * load without one.
 */
#include "world/atlas/test_atlas.h"
#include "world/atlas/visibility_manager.h"

namespace Vendar::DynamicAtlas {
namespace {

using Watcher = DynamicAtlasVisibilityManager;

class SpriteItemTest : public TestAtlas {
 protected:
  using Item = scenix::Ref<DynamicAtlasSpriteItem>;

  bool Await(Item item) {
    return game.RunUntil([&] { return item->IsLoaded(); });
  }
  static void Move(Item item, float y) { item->GetTransform()->SetPosition({0, y, 0}); }
};

TEST_F(SpriteItemTest, AnItemHoldsItsSpriteOnlyWhileItIsInView) {
  const Item early = MakeItem("green");
  Manager::Open(true);
  const Item item = MakeItem("red", 7);
  Step(3);
  // Out of view, so it has not even been asked for.
  EXPECT_EQ(Pins("red"), -1);
  Move(item, 6);  // its sphere reaches in
  ASSERT_TRUE(Await(item));
  const Sprite shown = item->SpriteRenderer()->sprite;
  EXPECT_EQ(ColorOf(shown), kRed);
  EXPECT_FALSE(early->IsLoaded());

  const Item other = MakeItem("red");
  // No frame has passed: the sprite is live, so the new item gets it while it is being enabled.
  EXPECT_EQ(Pins("red"), 2);
  Move(item, 7);
  Step(3);
  // The other item still pins red, but the sprite object that this one was given ends with its own
  // reference.
  EXPECT_FALSE(item->IsLoaded() || shown);
  item->SetEnabled(false);
  // The item let go when it left the view, so disabling it must not release a second time.
  EXPECT_EQ(Pins("red"), 1);
  scenix::DestroyImmediate(other->GetSceneObject());
  EXPECT_EQ(Pins("red"), 0);
}

TEST_F(SpriteItemTest, AnAnswerThatComesTooLateGivesItsReferenceBack) {
  Manager::Open(false);
  const Item renamed = MakeItem("red"), ended = MakeItem("red");
  renamed->SetAssetName("green");
  // Two answers for green will come, and one of them has to be given back.
  renamed->RequestLoadIfNeeded();  // a second time
  scenix::DestroyImmediate(ended);
  ASSERT_TRUE(game.RunUntil([&] { return Pins("red") >= 0 && Pins("green") >= 0; }));
  EXPECT_EQ(ColorOf(renamed->SpriteRenderer()->sprite), kGreen);
  // Red was asked for twice, by an item that wants green now and by one that is gone, so nobody
  // holds it.
  EXPECT_EQ(std::pair(Pins("red"), Pins("green")), std::pair(0, 1));
}

TEST_F(SpriteItemTest, AnItemInViewSwitchesItsSpriteAndARefusedOneIsWatchedNoLonger) {
  Manager::Open(true);
  const Item item = MakeItem("");
  item->SetEnabled(false);
  item->SpriteSwitcherUrlList = {"red", "", "plain"};
  item->SetEnabled(true);
  Step(2);
  Manager::SwitchSprite(item->SpriteRenderer(), 0);
  ASSERT_TRUE(Await(item));
  // Two indices outside of the list and an empty name: each leaves red in place.
  for (const int index : {-1, 1, 3}) item->Switch(index);
  EXPECT_EQ(Pins("red"), 1);
  item->Switch(2);
  EXPECT_EQ(ColorOf(item->SpriteRenderer()->sprite), kRed);  // until the other is there
  ASSERT_TRUE(Await(item));
  EXPECT_EQ(Pins("red"), 0);
  EXPECT_FALSE(item->IsUsingAtlas());
  // The atlas refused this one, so the item has left the manager's list.
  EXPECT_EQ(item->visibilityIndex, -1);
  const Sprite loaded = item->SpriteRenderer()->sprite;
  item->SetEnabled(false);
  EXPECT_TRUE(loaded);  // it is its bundle's
}

TEST_F(SpriteItemTest, ThirtyTwoSpheresFollowInAFrameAlsoWhenItemsLeaveTheList) {
  Manager::Open(true);
  ASSERT_TRUE(Await(MakeItem("red")));
  for (const bool usesJobs : {false, true}) {
    Watcher::Instance->useJobSystem = usesJobs;
    std::vector<Item> items;
    for (int i = 0; i < 41; ++i) items.push_back(MakeItem("red"));
    Step(2);
    for (const Item& item : items) Move(item, 50);
    while (Pins("red") == 42) Step();
    // The 41 items and the first one make 42. One frame handles 32 of those that moved, which
    // leaves 9 and the first.
    EXPECT_EQ(Pins("red"), 10);
    const int index = items[3]->visibilityIndex;
    items[3]->SetEnabled(false);
    // The last item of the list moves into the gap and must learn its new index.
    EXPECT_EQ(items.back()->visibilityIndex, index);
    Step();
    EXPECT_EQ(Pins("red"), 1);
  }
}

TEST_F(SpriteItemTest, AWatcherThatWasDisabledGoesOnAndItemsOutliveTheAtlas) {
  Manager::Open(true);
  const Item item = MakeItem("red");
  ASSERT_TRUE(Await(item));
  Watcher::Instance->SetEnabled(false);
  // Nobody watches now, so the move has to be noticed after the manager is enabled again.
  Move(item, 50);
  Step(3);
  Manager::EnableVisibilityManager();
  Step();
  EXPECT_FALSE(item->IsLoaded());
  Move(item, 0);
  ASSERT_TRUE(Await(item));

  atlas->SetEnabled(false);
  atlas->SetEnabled(true);
  Manager::Open(true);
  ASSERT_TRUE(Await(MakeItem("red")));
  item->SetEnabled(false);
  // The old item's reference ended with the former atlas; disabling it must not take the one that
  // the new item holds.
  EXPECT_EQ(Pins("red"), 1);
}

TEST_F(SpriteItemTest, AnItemWhoseSpriteEndedWithTheAtlasCanLoadItAgain) {
  Manager::Open(false);
  const Item item = MakeItem("red");
  ASSERT_TRUE(Await(item));
  atlas->SetEnabled(false);
  atlas->SetEnabled(true);
  Manager::Open(false);
  // The item was not told of the end. It notices because its sprite is gone.
  EXPECT_FALSE(item->IsLoaded());
  item->RequestLoadIfNeeded();
  ASSERT_TRUE(Await(item));
  EXPECT_EQ(ColorOf(item->SpriteRenderer()->sprite), kRed);
}

}  // namespace
}  // namespace Vendar::DynamicAtlas
