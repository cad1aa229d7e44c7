/*
 * Times ThreadQueue against a deque under a mutex, and counts the allocations while nodes circle.
 * Send starts a thread that pushes 1 to kItems, while the calling thread receives and checks them.
 * Both queue types offer the same Push and Pop: false from Push means try again, and 0 from Pop
 * means nothing is there, which is why the numbers begin at 1.
 */
#include <cstdlib>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

#include "benchmark/compare.h"
#include "core/runtime/thread_queue.h"

// Numbers from one thread to another.
namespace Druv::Base {
namespace {

constexpr int kItems = 10'000'000;

// Nodes go round through a second queue. There are enough of them for the sender to go on while the
// receiver waits for a processor.
struct CirclingNodes {
  ThreadQueue<int> items;
  // Runs the other way: the receiver produces here and the sender consumes, so each queue keeps
  // its one producer and one consumer.
  ThreadQueue<int> nodes;

  CirclingNodes() {
    items.Create();
    nodes.Create();
    for (int i = 0; i < 1 << 20; ++i) nodes.Push(std::make_unique<QueueNode<int>>());
  }
  bool Push(int item) {
    auto node = nodes.Pop();
    if (node == nullptr) return false;
    node->item = item;
    items.Push(std::move(node));
    return true;
  }
  int Pop() {
    auto node = items.Pop();
    if (node == nullptr) return 0;
    const int item = node->item;
    nodes.Push(std::move(node));
    return item;
  }
};

struct LockedDeque {
  std::mutex mutex;
  std::deque<int> items;

  bool Push(int item) {
    std::lock_guard lock(mutex);
    items.push_back(item);
    return true;
  }
  int Pop() {
    std::lock_guard lock(mutex);
    if (items.empty()) return 0;
    const int item = items.front();
    items.pop_front();
    return item;
  }
};

// Gives the allocations between the first item received and the last.
template <class Queue>
uint64_t Send(Queue& queue) {
  std::thread sender([&] {
    for (int i = 1; i <= kItems; ++i) {
      while (!queue.Push(i)) std::this_thread::yield();
    }
  });
  uint64_t before = 0;
  for (int expected = 1; expected <= kItems;) {
    const int item = queue.Pop();
    if (item == 0) {
      std::this_thread::yield();
      continue;
    }
    // A lost, doubled or misplaced item ends the program rather than yielding a figure.
    if (item != expected++) std::abort();
    // Counting from here leaves out what starting the thread allocates.
    if (item == 1) before = scenix::bench::Allocations();
  }
  const uint64_t allocations = scenix::bench::Allocations() - before;
  sender.join();
  return allocations;
}

template <class Queue>
std::function<void()> Run() {
  // std::function has to be copyable, so the queue is shared. Repeated runs use the same one,
  // which Send leaves empty.
  auto queue = std::make_shared<Queue>();
  return [queue] { Send(*queue); };
}

const scenix::bench::Row kQueue{
    "ThreadQueue, 10 million items", "a mutex and a deque", 0.2, [] {
      return scenix::bench::Pair{Run<CirclingNodes>(), Run<LockedDeque>()};
    }};

const scenix::bench::Figure kAllocations{"ThreadQueue, 10 million items", "allocations", 0, [] {
                                           CirclingNodes queue;
                                           return static_cast<double>(Send(queue));
                                         }};

}  // namespace
}  // namespace Druv::Base
