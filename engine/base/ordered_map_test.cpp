/*
 * Runs random operations on the map and on a plain vector of pairs, and compares content, order
 * and size after each step.
 */
#include "engine/base/ordered_map.h"

#include <algorithm>
#include <random>
#include <utility>
#include <vector>

#include <gtest/gtest.h>

namespace scenix {
namespace {

TEST(OrderedMap, AgreesWithAListThroughGrowthErasureCopiesAndMoves) {
  using Entries = std::vector<std::pair<int, int>>;
  OrderedMap<int, int> map;
  Entries list;
  // The fixed seed makes a failure repeatable.
  std::mt19937 random(1);
  for (int step = 0; step < 5000; ++step) {
    // The low 16 bits of these 200 keys are zero, so buckets chosen by unmixed low bits would
    // collide.
    const int key = static_cast<int>(random() % 200) << 16;
    const auto place = std::ranges::find(list, key, &std::pair<int, int>::first);
    ASSERT_EQ(map.Contains(key), place != list.end());
    const auto choice = random() % 1000;
    // Clearing gets only 2 draws in 1000, which leaves the map time to fill.
    if (choice < 600) {
      map.Set(key, step);
      (place == list.end() ? list.emplace_back(key, 0) : *place).second = step;
    } else if (choice < 950) {
      ASSERT_EQ(map.Erase(key), place != list.end());
      if (place != list.end()) list.erase(place);
    } else if (choice < 998) {
      OrderedMap<int, int> moved(std::move(map));
      map = moved;
    } else {
      map.Clear();
      list.clear();
    }
    ASSERT_EQ(Entries(map.begin(), map.end()), list);
    ASSERT_EQ(map.Size(), list.size());
  }
}

}  // namespace
}  // namespace scenix
