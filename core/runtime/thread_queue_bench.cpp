#include <deque>
#include <mutex>
#include <thread>

#include "benchmark/compare.h"
#include "core/runtime/thread_queue.h"

namespace Druv::Base {
namespace {

constexpr int kItems = 10'000'000;

// Sends the numbers 1 to kItems from a second thread to this one.
template <class Push, class Pop>
void Send(Push push, Pop pop) {
  std::thread producer([&] {
    for (int i = 1; i <= kItems; ++i) push(i);
  });
  int64_t sum = 0;
  for (int received = 0; received < kItems;) {
    if (const int item = pop()) {
      sum += item;
      ++received;
    }
  }
  producer.join();
  scenix::bench::Use(sum);
}

// Nodes that come back from the consumer are used again.
struct Circle {
  ThreadQueue<int> items;
  ThreadQueue<int> nodes;

  Circle() {
    items.Create();
    nodes.Create();
  }
  void Push(int item) {
    auto node = nodes.Pop();
    if (node == nullptr) node = std::make_unique<QueueNode<int>>();
    node->item = item;
    items.Push(std::move(node));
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

  void Push(int item) {
    std::lock_guard lock(mutex);
    items.push_back(item);
  }
  int Pop() {
    std::lock_guard lock(mutex);
    if (items.empty()) return 0;
    const int item = items.front();
    items.pop_front();
    return item;
  }
};

template <class Queue>
std::function<void()> Run() {
  auto queue = std::make_shared<Queue>();
  return [queue] { Send([&](int i) { queue->Push(i); }, [&] { return queue->Pop(); }); };
}

const scenix::bench::Row kQueue{"ThreadQueue, 10 million items between two threads",
                                "a mutex and a deque", 0.2, [] {
                                  return scenix::bench::Pair{Run<Circle>(), Run<LockedDeque>()};
                                }};

}  // namespace
}  // namespace Druv::Base
