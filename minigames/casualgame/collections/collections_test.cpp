/*
 * Checks the borrowed containers, BetterList, ObjWrap, UDictionary and the weighted random choice,
 * the last from scripts too. The pools are static and outlive a test, so the tests that check
 * which object comes back rely on element types or lengths that no other test here has left idle.
 * The random checks count over many draws and allow a wide margin.
 */
#include <set>
#include <thread>

#include <gmock/gmock.h>

#include "minigames/casualgame/collections/better_list.h"
#include "minigames/casualgame/collections/obj_wrap.h"
#include "minigames/casualgame/collections/pooled_collections.h"
#include "minigames/casualgame/collections/random_helper.h"
#include "minigames/casualgame/collections/u_dictionary.h"
#include "minigames/test_mini_scene.h"

namespace CasualGame::lib_Pelvar {
namespace {

using namespace TulmG::Pool;
using scenix::Error;
using testing::ElementsAre;
using testing::StartsWith;
using testing::ThrowsMessage;

TEST(PooledCollectionsTest, TheLastThatCameBackIsLentFirstAndEmpty) {
  // XListPool and TulmListPool<short> share one pool. As b comes back after a, it is lent before
  // it.
  const auto a = XListPool::ToListPooled(std::vector<short>{1, 2}), b = TulmListPool<short>::New();
  XListPool::Free(a);
  TulmListPool<short>::Free(b);
  // The first Free took a out of the lent items, so a second one finds nothing to take back. Null
  // fails the same lookup.
  EXPECT_THAT([&] { XListPool::Free(a); },
              ThrowsMessage<Error>(StartsWith("The list to free is not in use by the pool.")));
  EXPECT_THAT([] { HashSetPool<int>::Free(nullptr); },
              ThrowsMessage<Error>(StartsWith("The polyh set to free")));
  EXPECT_EQ(TulmListPool<short>::New(), b);
  EXPECT_EQ(TulmListPool<short>::New(), a);
  EXPECT_TRUE(a->empty());
}

TEST(PooledCollectionsTest, EachKindIsFilledInItsOwnWay) {
  const std::vector<int> source = {1, 1, 3};
  const auto stack = XStackPool::ToStackPooled(source);
  EXPECT_EQ(stack->top(), 3);
  XStackPool::Free(stack);
  EXPECT_TRUE(stack->empty());
  EXPECT_EQ(XQueuePool::ToQueuePooled(source)->front(), 1);
  EXPECT_EQ(XHashSetPool::ToHashSetPooled(source)->size(), 2u);

  const auto array = XArrayPool::ToArrayPooled(source);
  EXPECT_EQ(*array, source);
  XArrayPool::Free(array);
  // Idle arrays are kept by length: one of 3 can't serve a request for 4. Free empties it and New
  // resizes it, hence the zeros.
  EXPECT_NE(ArrayPool<int>::New(4), array);
  EXPECT_EQ(ArrayPool<int>::New(3), array);
  EXPECT_THAT(*array, ElementsAre(0, 0, 0));
  EXPECT_THROW(ArrayPool<int>::New(-1), Error);

  SlotMap<int, int> entries;
  entries.Add(4, 5);
  EXPECT_EQ(*(DictionaryPool<int, int>::New(&entries))->Find(4), 5);
}

TEST(PooledCollectionsTest, ItemsAreToldOfEachLoanOnAnyThread) {
  // Each flag flips once per loan, so an item lent twice at a time, or freed twice, fails the
  // test.
  struct Item : IPoolable {
    void New() override { EXPECT_FALSE(std::exchange(isLent, true)); }
    void Free() override { EXPECT_TRUE(std::exchange(isLent, false)); }
    bool isLent = false;
  };
  // A plain int is enough, since the maker runs while the pool's mutex is held.
  int made = 0;  // under the pool's lock
  const auto work = [&] {
    for (int i = 0; i < 2000; ++i) {
      GenericPool<Item>::Free(
          GenericPool<Item>::New([&] { return ++made, std::make_shared<Item>(); }));
    }
  };
  std::thread other(work);
  work();
  other.join();
  // Each thread holds one item at most, and a new one is made only when none is idle, so two
  // always suffice.
  EXPECT_LE(made, 2);

  const auto kept = TulmG::ManualPool<int>::New([] { return std::make_shared<int>(7); });
  TulmG::ManualPool<int>::Free(kept);
  // A maker that gives null would make New throw, so getting 7 shows that the idle item was used
  // and its value kept.
  EXPECT_EQ(*TulmG::ManualPool<int>::New([] { return nullptr; }), 7);
}

TEST(BetterListTest, ItsArrayGrowsInStepsAndStaysOpen) {
  global::BetterList<int> list;
  EXPECT_THROW(list[0], Error);
  EXPECT_EQ(list.Pop(), 0);
  // The first Add makes 32 slots and the 33rd doubles them to 64.
  for (int i = 1; i <= 33; ++i) list.Add(i);
  EXPECT_EQ(list.Capacity(), 64);
  list.Clear();
  // Indexing is checked against the capacity and not the size, so the old element can still be
  // read after Clear.
  EXPECT_EQ(list[0], 1);

  // The list is empty, so 9 is past the end and 5 lands at 0; -1 appends 6. Then 6 goes in front
  // and 7 after it: 6, 7, 5, 6.
  for (const auto& [index, item] : {std::pair(9, 5), {-1, 6}, {0, 6}, {1, 7}})
    list.Insert(index, item);
  EXPECT_THAT(*list.ToArray(), ElementsAre(6, 7, 5, 6));
  // No element has index 7, so nothing happens. Remove then takes only the first 6, and the freed
  // last slot is reset to 0.
  list.RemoveAt(7);
  EXPECT_TRUE(list.Remove(6));
  EXPECT_THAT(*list.buffer, ElementsAre(7, 5, 6, 0));
  int visited = 0;
  for (const int item : list) {
    // Three elements lie in four slots: 8 fills the last, and 9 forces a new array of 32. The walk
    // goes on because it holds the list and an index, not a place in the array.
    if (++visited, item == 5) list.Add(8), list.Add(9);
  }
  EXPECT_EQ(visited, 5);
  EXPECT_EQ(list.Capacity(), 32);
}

TEST(BetterListTest, SortingKeepsTheOrderOfEquals) {
  global::BetterList<int> list;
  for (const int item : {11, 21, 31, 41, 12, 32, 2}) list.Add(item);
  // Compares only the tens, so 11 and 12 are equal, as are 31 and 32, and must stay in the order
  // they were added.
  list.Sort([](int left, int right) { return left / 10 - right / 10; });
  EXPECT_THAT(*list.ToArray(), ElementsAre(2, 11, 12, 21, 31, 32, 41));
}

TEST(ObjWrapTest, KeepsItsValueWhenGivenAnotherType) {
  ObjWrap<int> holder;
  holder.SetObj(7);
  EXPECT_THROW(holder.SetObj(1.5f), Error);
  // An empty value is no number, so it passes the check for fractions and is refused by the
  // conversion, before obj is assigned.
  EXPECT_THROW(holder.SetObj({}), Error);
  EXPECT_EQ(holder.GetObj(), scenix::Value(7));
}

TEST(UDictionaryTest, IsStoredInItsOrder) {
  TulmG::UDictionary<std::string, int> first, second;
  // Added out of alphabetical order. Only the two stored sequences are handed to the second
  // dictionary, which must rebuild itself from them.
  first.Set("b", 1);
  first.Set("a", 2);
  first.OnBeforeSerialize();
  second.keyData = first.keyData, second.valueData = first.valueData;
  second.OnAfterDeserialize();
  EXPECT_TRUE(first == second);
}

TEST(RandomHelperTest, ChoosesByWeight) {
  const auto own = [](int weight) { return weight; };
  EXPECT_EQ(RandomHelper::WeightRandom(std::vector{-4, 2}, own, 3), 2);
  EXPECT_EQ(RandomHelper::WeightRandom(std::vector{1, 1}, own, -1), 0);
  int heavy = 0;
  for (int i = 0; i < 4000; ++i) {
    // The weights add up to more than an int32_t can hold. They stand 3 to 1, so about 3000 of
    // 4000 draws should give the heavy one.
    heavy += RandomHelper::WeightRandom(std::vector{INT32_MAX, 0, INT32_MAX / 3}, own) == INT32_MAX;
  }
  EXPECT_NEAR(heavy, 3000, 250);

  const auto list = std::make_shared<std::vector<int>>(std::vector{1, 2, 3, 4, 1000});
  EXPECT_EQ(RandomHelper::GetRandomList(list, 5, own), list);
  EXPECT_EQ(RandomHelper::GetRandomList(list, 0, own), nullptr);
  heavy = 0;
  for (int i = 0; i < 200; ++i) {
    const auto two = RandomHelper::GetRandomList(list, 2, own);
    // Two distinct values show that no element is chosen twice; the assertion also ends the test
    // before front() is read from a wrong list.
    ASSERT_EQ(std::set(two->begin(), two->end()).size(), 2u);
    heavy += two->front() == 1000;
  }
  EXPECT_GT(heavy, 180);
  EXPECT_THROW(RandomHelper::GetRandomList(list, 2, [](int) { return -5; }), Error);
}

using RandomListTest = zerk::MiniScene;

// The heavy element must come first and either weightless one second. For a count of 0 the two
// forms differ: without a function the list itself comes back, with one nil. Plain numbers have no
// Weight to read, so that call fails.
TEST_F(RandomListTest, ScriptsChooseByAFunctionOrByEachElementsOwnWeight) {
  Lua(R"(local Choose = Pelvar.RandomHelper.GetRandomList
         local list = {{Weight = 0}, {Weight = 2^30}, {Weight = 0}}
         local function Weigh(element) return element.Weight end
         for _, chosen in ipairs{Choose(list, 2), Choose(list, 2, Weigh)} do
           Same(#chosen, 2); Same(chosen[1], list[2])
           assert(chosen[2] == list[1] or chosen[2] == list[3])
         end
         Same(Choose(list, 3), list); Same(Choose(list, 3, Weigh), list)
         Same(Choose(list, 0), list); Same(Choose(list, 0, Weigh), nil)
         Same(Choose(nil, 1), nil); Same(Choose(nil, 1, Weigh), nil)
         Fails(function() Choose({1, 2}, 1) end, "Weight"))");
}

}  // namespace
}  // namespace CasualGame::lib_Pelvar
