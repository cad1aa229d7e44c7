/*
 * Checks the queue against a multiset that holds the same ranks, through a repeatable random mix
 * of adding and taking, then its text and its errors when empty.
 */
#include "core/runtime/priority_queue.h"

#include <random>
#include <set>

#include <gtest/gtest.h>

namespace global {
namespace {

struct Task {
  int rank;
  // The difference can't overflow here, as the ranks run from 0 to 49.
  int CompareTo(const Task& other) const { return rank - other.rank; }
};

TEST(PriorityQueue, GivesTheSmallestFirst) {
  std::mt19937 random(3);
  PriorityQueue<Task> queue;
  std::multiset<int> expected;
  for (int i = 0; i < 500; ++i) {
    // About two steps in three add, so the queue tends to grow, and an empty one is never asked
    // for an element.
    if (random() % 3 != 0 || expected.empty()) {
      const int rank = static_cast<int>(random() % 50);
      queue.Enqueue({rank});
      expected.insert(rank);
    } else {
      EXPECT_EQ(queue.Peek().rank, *expected.begin());
      EXPECT_EQ(queue.Dequeue().rank, *expected.begin());
      expected.erase(expected.begin());
    }
    ASSERT_TRUE(queue.IsConsistent());
    ASSERT_EQ(queue.Count(), static_cast<int>(expected.size()));
  }
}

TEST(PriorityQueue, ShowsItsList) {
  PriorityQueue<int> queue;
  EXPECT_EQ(queue.ToString(), "count = 0");
  EXPECT_THROW(queue.Peek(), scenix::Error);
  EXPECT_THROW(queue.Dequeue(), scenix::Error);
  queue.Enqueue(3);
  queue.Enqueue(1);
  EXPECT_EQ(queue.ToString(), "1 3 count = 2");
  // 9 now stands above its child 3.
  queue.GetData()[0] = 9;
  EXPECT_FALSE(queue.IsConsistent());
}

}  // namespace
}  // namespace global
