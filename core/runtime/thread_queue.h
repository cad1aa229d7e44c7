#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <utility>

#include "engine/base/error.h"

namespace Druv::Base {

// Carries one item through a ThreadQueue. `next` belongs to the queue.
template <class T>
struct QueueNode {
  QueueNode() = default;
  explicit QueueNode(T value) : item(std::move(value)) {}

  T item{};
  std::atomic<QueueNode*> next{nullptr};
};

// A first-in first-out queue from exactly one producer thread to exactly one consumer thread (they
// may be the same), without a lock. The caller supplies the nodes and gets nodes back, so that it
// can send them round again and nothing is allocated for an item:
//
//   producer: queue.Push(std::move(node));                consumer: auto node = queue.Pop();
//
// The list always ends in an empty node. A pushed item moves into that one, and its own node
// becomes the new end; so Pop gives the items in order, but not the nodes that they were pushed
// with.
template <class T>
class ThreadQueue {
 public:
  using Node = QueueNode<T>;

  ThreadQueue() = default;
  ThreadQueue(const ThreadQueue&) = delete;
  ThreadQueue& operator=(const ThreadQueue&) = delete;
  ~ThreadQueue() { DropNodes(); }

  // Makes the queue ready, and empty. Before any other call, while no other thread uses it.
  bool Create() {
    DropNodes();
    m_oHeadNode = m_oTailNode = new Node;
    m_nPushCount = m_nPopCount = 0;
    return true;
  }

  // Producer.
  void Push(std::unique_ptr<Node> n) {
    Node* tail = m_oTailNode;
    if (tail == nullptr) [[unlikely]]
      ThrowNotCreated();
    Node* node = n.release();
    tail->item = std::move(node->item);
    node->next.store(nullptr, std::memory_order_relaxed);
    tail->next.store(node, std::memory_order_release);
    m_oTailNode = node;
    Count(m_nPushCount);
  }

  // Consumer. Null when nothing is queued.
  std::unique_ptr<Node> Pop() {
    Node* head = m_oHeadNode;
    if (head == nullptr) [[unlikely]]
      ThrowNotCreated();
    Node* next = head->next.load(std::memory_order_acquire);
    if (next == nullptr) return nullptr;
    m_oHeadNode = next;
    Count(m_nPopCount);
    head->next.store(nullptr, std::memory_order_relaxed);
    return std::unique_ptr<Node>(head);
  }

  // Consumer.
  bool IsEmpty() const noexcept {
    return m_oHeadNode == nullptr || m_oHeadNode->next.load(std::memory_order_acquire) == nullptr;
  }

  // Either side. Exact while the other side is quiet.
  int Size() const noexcept {
    const uint32_t pops = m_nPopCount.load(std::memory_order_acquire);
    return static_cast<int>(m_nPushCount.load(std::memory_order_acquire) - pops);
  }

  // Consumer, while the producer is quiet: drops what is queued. The queue stays usable.
  void Release() {
    while (m_oHeadNode != nullptr && Pop()) {
    }
  }

 private:
  static constexpr size_t kCacheLine = 64;

  // Each counter has one writer, so that no locked instruction is needed.
  static void Count(std::atomic<uint32_t>& counter) noexcept {
    counter.store(counter.load(std::memory_order_relaxed) + 1, std::memory_order_release);
  }

  [[noreturn]] static void ThrowNotCreated() {
    throw scenix::Error("a ThreadQueue is used before its Create");
  }

  void DropNodes() noexcept {
    while (m_oHeadNode != nullptr) delete std::exchange(m_oHeadNode, m_oHeadNode->next.load());
    m_oTailNode = nullptr;
  }

  // What the consumer writes and what the producer writes lie on lines of their own.
  alignas(kCacheLine) Node* m_oHeadNode = nullptr;
  std::atomic<uint32_t> m_nPopCount{0};
  alignas(kCacheLine) Node* m_oTailNode = nullptr;
  std::atomic<uint32_t> m_nPushCount{0};
};

// A ThreadQueue of plain items that keeps its nodes to itself: emptied ones go back to the
// producer.
template <class T>
class ThreadQueueEx {
 public:
  // Makes the queue ready, and empty. Before any other call, while no other thread uses it.
  bool Create() { return m_queueNormal.Create() && m_queueRecyle.Create(); }

  // Producer.
  void Push(T value) {
    auto node = m_queueRecyle.Pop();
    if (node == nullptr) node = std::make_unique<QueueNode<T>>();
    node->item = std::move(value);
    m_queueNormal.Push(std::move(node));
  }

  // Consumer. T's default when nothing is queued.
  T Pop() {
    auto node = m_queueNormal.Pop();
    if (node == nullptr) return T{};
    T value = std::exchange(node->item, T{});
    m_queueRecyle.Push(std::move(node));
    return value;
  }

  bool IsEmpty() const noexcept { return m_queueNormal.IsEmpty(); }  // consumer
  int Size() const noexcept { return m_queueNormal.Size(); }         // either side

  // Consumer, while the producer is quiet: drops what is queued. The queue stays usable.
  void Release() {
    m_queueNormal.Release();
    m_queueRecyle.Release();
  }

 private:
  ThreadQueue<T> m_queueNormal;
  ThreadQueue<T> m_queueRecyle;
};

}  // namespace Druv::Base
