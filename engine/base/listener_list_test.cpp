/*
 * Runs the same random additions and removals on a ListenerList and on a plain vector, and
 * compares the two after each step.
 */
#include "engine/base/listener_list.h"

#include <algorithm>
#include <random>
#include <vector>

#include <gmock/gmock.h>

namespace scenix {
namespace {

// Whatever comes and goes, it is the plain list that the latest equal one leaves.
TEST(ListenerList, IsInOrderWhateverComesAndGoes) {
  ListenerList<int> list;
  std::vector<int> plain;
  std::minstd_rand random(7);
  for (int step = 0; step < 5000; ++step) {
    // From 1 to 40: zero tests false, which the list takes for an empty place. So few values make
    // equal listeners common.
    const int listener = static_cast<int>(random() % 40) + 1;
    // Phases of 500 steps take turns: three in four steps add, then one in four, so the list also
    // shrinks enough to close its gaps.
    const bool isGrowing = step / 500 % 2 == 0;
    if (random() % 4 < (isGrowing ? 3u : 1u)) {
      list.Add(listener);
      plain.push_back(listener);
    } else {
      const auto latest = std::find(plain.rbegin(), plain.rend(), listener);
      ASSERT_EQ(list.Remove(listener), latest != plain.rend());
      // The base of a reverse iterator lies one past its element, hence the step before the
      // conversion.
      if (latest != plain.rend()) plain.erase(std::next(latest).base());
    }
    ASSERT_EQ(list.Contains(listener), std::ranges::count(plain, listener) > 0);
    ASSERT_EQ(list.IsEmpty(), plain.empty());
    if (step % 7 != 0) continue;
    ASSERT_EQ(*list.Get(), plain);
  }
}

}  // namespace
}  // namespace scenix
