/*
 * Checks the order, emptiness and thread handover of ThreadQueue, ThreadQueueEx and SwitchQueue.
 * The tests on one thread pin down which node or buffer an item is in. Two more send numbered
 * items between threads, so that a lost, repeated or reordered one shows up as a wrong number.
 */
#include "core/runtime/thread_queue.h"

#include <string>
#include <thread>
#include <vector>

#include <gmock/gmock.h>

#include "core/runtime/switch_queue.h"
#include "engine/object/shared_ref.h"

namespace Druv::Base {
namespace {

using testing::ElementsAre;

TEST(ThreadQueue, GivesTheItemsInOrderInOtherNodes) {
  ThreadQueue<std::string> queue;
  EXPECT_THROW(queue.Push(std::make_unique<QueueNode<std::string>>("x")), scenix::Error);
  ASSERT_TRUE(queue.Create());
  EXPECT_EQ(queue.Pop(), nullptr);
  std::vector<QueueNode<std::string>*> pushed;
  for (const char* item : {"A", "B", "C"}) {
    auto node = std::make_unique<QueueNode<std::string>>(item);
    pushed.push_back(node.get());
    queue.Push(std::move(node));
  }
  EXPECT_EQ(queue.Size(), 3);
  // "A" moved into the empty node that Create made, and its own node became the end, which then
  // took "B". So it's the second Pop, not the first, that gives back pushed[0].
  EXPECT_NE(queue.Pop().get(), pushed[0]);
  const auto second = queue.Pop();
  EXPECT_EQ(second.get(), pushed[0]);
  EXPECT_EQ(second->item, "B");
  EXPECT_EQ(second->next, nullptr);
  EXPECT_EQ(queue.Pop()->item, "C");
  EXPECT_EQ(queue.Pop(), nullptr);
}

TEST(ThreadQueue, ReleaseEmptiesItForFurtherUse) {
  ThreadQueue<int> queue;
  queue.Create();
  for (int i = 0; i < 5; ++i) queue.Push(std::make_unique<QueueNode<int>>(i));
  queue.Release();
  EXPECT_EQ(queue.Size(), 0);
  EXPECT_TRUE(queue.IsEmpty());
  queue.Push(std::make_unique<QueueNode<int>>(6));
  EXPECT_EQ(queue.Pop()->item, 6);
}

TEST(ThreadQueueEx, CarriesEveryItemOnceAndInOrderBetweenTwoThreads) {
  constexpr int kItems = 50'000;
  ThreadQueueEx<scenix::SharedRef<int>> queue;
  queue.Create();
  std::thread producer([&] {
    for (int i = 0; i < kItems; ++i) queue.Push(std::make_shared<int>(i));
  });
  int next = 0;
  while (next < kItems) {
    // Null stands for an empty queue here, so next moves on only for a real item.
    if (const auto item = queue.Pop()) {
      ASSERT_EQ(*item, next++);
    } else {
      std::this_thread::yield();
    }
  }
  producer.join();
  EXPECT_TRUE(queue.IsEmpty());
  EXPECT_EQ(queue.Size(), 0);
  EXPECT_EQ(queue.Pop(), nullptr);
}

std::vector<int> Drain(SwitchQueue<int>& queue) {
  std::vector<int> items;
  while (!queue.Empty()) items.push_back(queue.Pop());
  return items;
}

TEST(SwitchQueue, ADrainEndsWithWhatWasThereAtTheSwitch) {
  SwitchQueue<int> queue(1);
  queue.Push(1);
  queue.Push(2);
  EXPECT_THROW(queue.Pop(), scenix::Error);
  queue.Switch();
  // Goes to the producers' buffer, out of reach of the Drain until the next Switch.
  queue.Push(3);
  EXPECT_THAT(Drain(queue), ElementsAre(1, 2));
  queue.Switch();
  EXPECT_THAT(Drain(queue), ElementsAre(3));
  queue.Push(4);
  queue.Clear();
  queue.Switch();
  EXPECT_TRUE(queue.Empty());
}

TEST(SwitchQueue, TakesItemsFromSeveralThreads) {
  constexpr int kEach = 5'000;
  SwitchQueue<int> queue;
  std::vector<std::thread> producers;
  for (int p = 0; p < 3; ++p) {
    producers.emplace_back([&, p] {
      for (int i = 0; i < kEach; ++i) queue.Push(p * kEach + i);
    });
  }
  std::vector<int> next{0, kEach, 2 * kEach};
  for (int received = 0; received < 3 * kEach;) {
    // Drain has emptied the consumer's buffer by the time this runs again. Items left there would
    // be swapped to the producers' side.
    queue.Switch();
    if (queue.Empty()) std::this_thread::yield();
    for (const int item : Drain(queue)) {
      // Order holds for each producer alone: item 5003 comes from producer 1, as 5003 / 5000 is 1,
      // and has to match next[1].
      ASSERT_EQ(item, next[static_cast<size_t>(item / kEach)]++);
      ++received;
    }
  }
  for (std::thread& producer : producers) producer.join();
}

}  // namespace
}  // namespace Druv::Base
