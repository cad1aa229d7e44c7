/*
 * Checks the heap, the pools, the enum-keyed map and both kinds of singleton. Objects that record
 * their calls in a string show the order of Init and Reset, or of OnSingletonInit and OnDispose.
 * Pools, singletons and the test mode are static and outlive a test, so a changed capacity or mode
 * is put back.
 */
#include <gmock/gmock.h>

#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "minigames/base/containers/behv_singleton.h"
#include "minigames/base/containers/binary_heap.h"
#include "minigames/base/containers/keyed_maps.h"
#include "minigames/base/containers/object_pool.h"
#include "minigames/base/containers/singleton.h"

namespace zerk::MiniGameBase {
namespace {

using namespace scenix;
using testing::ElementsAre;

struct Scored {
  float SortScore() const { return score; }
  void SetHeapIndex(int slot) { index = slot; }
  float score;
  int index = 0;
};
using Heap = BinaryHeap<Scored>;

// Empties the heap: the loop ends at the null that Pop gives then.
std::vector<float> Drain(Heap& heap) {
  std::vector<float> scores;
  while (const auto top = heap.Pop()) scores.push_back(top->score);
  return scores;
}

TEST(BinaryHeapTest, ElementsKnowTheirSlotsAfterABuildAtOnce) {
  std::vector<Heap::Element> all;
  for (const float score : {1, 2, 3, 4, 5, 6}) all.push_back(std::make_shared<Scored>(score));
  Heap heap(all, BinaryHeapSortMode::kMin);
  // The 5 leaves slot 5 and the 6 moves there from slot 6. Slots 0 and 6 are then out of range, so
  // the next two calls do nothing.
  heap.RemoveAt(all[4]->index);
  heap.RemoveAt(0);
  heap.RemoveAt(6);
  all[5]->score = 0;
  heap.RebuildAtIndex(all[5]->index);
  EXPECT_EQ(heap.Top(), all[5]);
  // The null is found before all[4] goes in, so no 5 turns up in the drain.
  EXPECT_THROW(heap.Insert({all[4], nullptr}, BinaryHeapBuildMode::kN), Error);
  heap.Sort(BinaryHeapSortMode::kMax);
  EXPECT_THAT(Drain(heap), ElementsAre(4, 3, 2, 1, 0));
}

TEST(BinaryHeapTest, GrowsByItsFactor) {
  Heap heap(128, BinaryHeapSortMode::kMin);
  for (int i = 0; i < 128; ++i) heap.Insert(std::make_shared<Scored>(0));
  // 127 elements fill 128 slots, so the last insert grows them: 1.6 * 128 = 204.8, rounded to 205.
  EXPECT_EQ(heap.GetSlotCount(), 205);
  heap.Clear();
  for (int i = 0; i < 42; ++i) heap.Insert(std::make_shared<Scored>(0));
  // Cleared to 10 slots, the heap grows to 16, 26, 42 and, at the 42nd element, 67.
  EXPECT_EQ(heap.GetSlotCount(), 67);
  EXPECT_THROW(heap.ResizeArray((1 << 30) + 1), Error);
}

struct Marble : IPoolable {
  void Init() override { story += "I"; }
  void Reset() override { story += "R"; }
  std::string story;
};

TEST(MiniObjectPoolTest, IsAStackThatDropsItsNewest) {
  auto a = ObjectPool::Acquire<Marble>(), b = ObjectPool::Acquire<Marble>();
  const auto first = a;
  ObjectPool::Release(&a);
  // The first release emptied a, so this one does nothing; released by value below, the null
  // throws.
  ObjectPool::Release(&a);
  ObjectPool::Release(b);
  EXPECT_THROW(ObjectPool::Release(a), NullReference);
  EXPECT_EQ(ObjectPool::Acquire<Marble>(), b);
  EXPECT_EQ(b->story, "IRI");

  auto& pool = ObjectPool::Pool<Marble>();
  const auto capacity = pool.Capacity();
  pool.SetCount(5);
  pool.SetMinCount(3);
  EXPECT_EQ(pool.Count(), 5);
  // Drops the four newest, so the object left is first.
  pool.SetCapacity(1);
  EXPECT_EQ(pool.GetDetails(), "Marble (Count = 1, Capacity = 1)");
  EXPECT_EQ(pool.Acquire(), first);
  pool.SetCapacity(capacity);

  const auto builder = ObjectPool::AcquireStringBuilder();
  *builder = "abc";
  EXPECT_EQ(ObjectPool::ReleaseToString(builder), "abc");
  EXPECT_EQ(ObjectPool::AcquireStringBuilder(), builder);
  EXPECT_EQ(*builder, "");
}

TEST(KeyedMapsTest, TwoNamesOfOneValueAreOneKey) {
  enum class Side { Left, Port = Left, Right };
  EnumDictionary<Side, int> map = {{Side::Left, 1}, {Side::Right, 2}};
  EXPECT_EQ(map.at(Side::Port), 1);
}

std::string story;

struct Plain : Singleton<Plain> {
  void OnSingletonInit() override { story += "init "; }
  void OnDispose() override { story += "dispose "; }
};

class Nested : public BehvSingleton<Nested> {
 public:
  // Instance uses the path only if T::kPath can be named from there, so it has to be public.
  static inline const BehvSingletonPathAttribute kPath{"Managers/Audio"};
  void OnSingletonInit() override { story += "init "; }
  void OnDispose() override { story += "dispose "; }
};
const auto kNested = Register<Nested, Component>();

TEST(MiniSingletonTest, APlainOneIsMadeAgainAfterItsDisposal) {
  story.clear();
  EXPECT_EQ(Plain::Instance(), Plain::Instance());
  Plain::Dispose();
  // Nothing is left to dispose of, so the story gets no second dispose here.
  Plain::Dispose();
  Plain::Instance()->StartUp();
  EXPECT_EQ(story, "init dispose init ");
  Plain::Dispose();
}

TEST(MiniSingletonTest, AComponentIsMadeAtItsPathUntilTheApplicationQuits) {
  story.clear();
  const Ref<Nested> first = Nested::Instance();
  EXPECT_EQ(first->GetSceneObject(), SceneObject::Find("/Managers/Audio"));
  BehvSingletonCreator::IsUnitTestMode = true;
  // In this mode the parent Managers is destroyed too, and at once, so the look-up below can't
  // find it.
  Nested::Dispose();
  BehvSingletonCreator::IsUnitTestMode = false;
  EXPECT_FALSE(SceneObject::Find("Managers"));

  Nested::Instance()->OnApplicationQuit();
  EXPECT_FALSE(Nested::Instance());
  EXPECT_EQ(story, "init dispose init dispose ");
  // Runs the step from NoteQuit, after which an instance can be made again.
  FrameLoop::Reset();
  EXPECT_FALSE(Nested::IsApplicationQuit());
}

}  // namespace
}  // namespace zerk::MiniGameBase
