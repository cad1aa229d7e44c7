#pragma once

#include <cstdint>
#include <mutex>

#include "net/message/net_data.h"

namespace Druv::Script {

// A queue of message nodes for any number of threads on both sides: those of a retired connection
// may still be at work when those of the next one begin. Each side has a lock of its own, so
// neither waits for the other.
class MessageQueue {
 public:
  using Node = Base::NodePtr<Base::NetData>;

  MessageQueue() { nodes_.Create(); }

  // Drops the node when `limit` are there already.
  void Push(Node node, int32_t limit = INT32_MAX) {
    std::lock_guard lock(pushing_);
    if (nodes_.Size() < limit) nodes_.Push(std::move(node));
  }

  // Null when there is none.
  Node Pop() {
    std::lock_guard lock(popping_);
    return nodes_.Pop();
  }

  Node PopOrMake() {
    Node node = Pop();
    return node ? std::move(node) : Base::MakeNode<Base::NetData>();
  }

  int32_t Size() const noexcept { return nodes_.Size(); }

  void Release() {
    std::scoped_lock lock(pushing_, popping_);
    nodes_.Release();
  }

 private:
  std::mutex popping_;
  Base::NodeQueue<Base::NetData> nodes_;  // keeps the two locks on different cache lines
  std::mutex pushing_;
};

}  // namespace Druv::Script
