/*
 * Tests the life of an engine object as its holders see it: when a Ref turns absent, how long a
 * Keep holds the memory, and what ObjectTable still counts. EndFrame is called by hand to bring
 * about the end of a frame.
 */
#include "engine/object/ref.h"

#include <memory>
#include <unordered_map>

#include <gtest/gtest.h>

namespace scenix {
namespace {

class Thing : public Object {
 public:
  // Counts objects whose destructor hasn't run, so it follows the memory, while a Ref tells only
  // of the end.
  static int living;
  Thing() { ++living; }
  ~Thing() override { --living; }
  int value = 7;
};
int Thing::living = 0;

TEST(Ref, TurnsAbsentAtTheObjectsEndAndKeepsItsIdentity) {
  const int before = Thing::living;
  Ref<Thing> ref = new Thing;
  std::unordered_map<Ref<Object>, int> byObject{{ref, 1}};
  Destroy(ref);
  EXPECT_TRUE(ref);
  EXPECT_EQ(ref->value, 7);
  EXPECT_TRUE(ref->IsMarkedDestroyed());
  ObjectTable::EndFrame();
  EXPECT_FALSE(ref);
  EXPECT_EQ(ref, nullptr);
  EXPECT_THROW(ref->value, NullReference);
  EXPECT_EQ(byObject.erase(ref), 1u);
  EXPECT_EQ(Thing::living, before);
}

TEST(Ref, KeepPutsOffTheMemoryNotTheEnd) {
  const int before = Thing::living;
  Ref<Thing> ref = new Thing;
  Keep<Thing> keep(ref);
  DestroyImmediate(ref);
  EXPECT_FALSE(ref);
  ObjectTable::EndFrame();
  EXPECT_EQ(keep->value, 7);
  // The assignment swaps the object into a temporary, whose destructor drops the last keep and
  // hands the ended object to ObjectTable::Free.
  keep = {};
  ObjectTable::EndFrame();
  EXPECT_EQ(Thing::living, before);
}

TEST(SharedRef, UsingAnAbsentObjectThrows) {
  EXPECT_EQ(*SharedRef(std::make_shared<int>(3)), 3);
  const SharedRef<Thing> absent;
  EXPECT_THROW(*absent, NullReference);
  EXPECT_THROW(absent->value, NullReference);
}

TEST(ObjectTable, HoldsNoMoreThanTheLivingObjectsNeed) {
  Ref<Thing> first = new Thing;
  Ref<Thing> last;
  // 20000 rising ids at 4096 to a page cross at least four page boundaries.
  for (int i = 0; i < 20000; ++i) {
    Ref<Thing> thing = new Thing;
    EXPECT_GT(thing.GetInstanceId(), last.GetInstanceId());
    DestroyImmediate(last);
    last = thing;
  }
  ObjectTable::EndFrame();
  EXPECT_EQ(first->value, 7);
  const auto living = ObjectTable::Living();
  EXPECT_EQ(living.size(), ObjectTable::LivingCount());
  DestroyImmediate(first);
  DestroyImmediate(last);
  ObjectTable::EndFrame();
}

}  // namespace
}  // namespace scenix
