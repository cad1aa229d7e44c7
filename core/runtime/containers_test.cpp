#include <string>
#include <thread>
#include <vector>

#include <gmock/gmock.h>

#include "core/runtime/count_dictionary.h"
#include "core/runtime/fast_list.h"
#include "core/runtime/safe_dictionary.h"

namespace {

using Common::SafeDictionary;
using global::CountDictionary;
using System::Collections::Generic::FastList;

TEST(SafeDictionary, FailsForAMissingKeyAndStaysUsable) {
  SafeDictionary<std::string, int> map(-5);
  EXPECT_THROW(map.Get("a"), scenix::Error);
  std::thread([&] { map.Set("a", 1); }).join();
  int value = 7;
  EXPECT_TRUE(map.TryGetValue("a", value));
  EXPECT_EQ(value, 1);
  map.Remove("a");
  EXPECT_FALSE(map.TryGetValue("a", value));
  EXPECT_EQ(value, 0);
}

TEST(SafeDictionary, AWalkMayReadButNotAddOrRemove) {
  SafeDictionary<int, int> map;
  for (int i = 3; i > 0; --i) map.Set(i, i);
  std::vector<int> seen;
  map.IterExe([&](int key, int) {
    seen.push_back(key);
    map.Set(key, map.Get(key) * 2);
  });
  EXPECT_THAT(seen, testing::ElementsAre(3, 2, 1));
  EXPECT_EQ(map.Get(3), 6);
  EXPECT_THROW(map.IterExe([&](int key, int) { map.Remove(key); }), scenix::Error);
  EXPECT_THROW(map.IterExe([&](int key, int) { map.Set(key + 9, 0); }), scenix::Error);
  map.Remove(3);
  EXPECT_FALSE(map.ContainsKey(3));
}

TEST(CountDictionary, CountsEachKeyOnce) {
  CountDictionary<std::string> loaded;
  loaded.Add("a", true);
  loaded.Add("a", true);
  EXPECT_EQ(loaded.initCount, 1);
  loaded.Remove("a");
  loaded.Remove("b");
  EXPECT_EQ(loaded.initCount, 0);
  EXPECT_FALSE(loaded["a"]);
  loaded.Add("c", false);
  EXPECT_EQ(loaded.initCount, 1);
  EXPECT_FALSE(loaded["c"]);
}

TEST(FastList, SwapsTheLastElementIn) {
  FastList<std::string> list;
  for (const char* item : {"a", "b", "c"}) list.Add(item);
  EXPECT_THROW(list.RemoveAtSwap(3), scenix::Error);
  EXPECT_THROW(list[-1], scenix::Error);
  EXPECT_EQ(list.RemoveAtSwap(0), "c");
  EXPECT_EQ(list[0], "c");
  EXPECT_EQ(list.RemoveAtSwap(1), "");
  EXPECT_EQ(list.Count(), 1);
  list.Add("d");
  list.RemoveAt(0);
  EXPECT_EQ(list[0], "d");
}

}  // namespace
