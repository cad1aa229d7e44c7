#pragma once

#include <mutex>
#include <vector>

#include "net/message/net_data.h"

namespace Druv::Script {

// Nodes whose messages have been sent, kept for the next ones. Any thread: the sender of a retired
// connection may still hand one back when that of the next one begins.
class SpareNodes {
 public:
  using Node = Base::NodePtr<Base::NetData>;

  explicit SpareNodes(size_t most) : most_(most) {}

  Node TakeOrMake() {
    std::unique_lock lock(mutex_);
    if (nodes_.empty()) {
      lock.unlock();
      return Base::MakeNode<Base::NetData>();
    }
    Node node = std::move(nodes_.back());
    nodes_.pop_back();
    return node;
  }

  // Drops the node when there are enough.
  void Keep(Node node) {
    std::lock_guard lock(mutex_);
    if (nodes_.size() < most_) nodes_.push_back(std::move(node));
  }

  size_t Size() const {
    std::lock_guard lock(mutex_);
    return nodes_.size();
  }

  void Release() {
    std::lock_guard lock(mutex_);
    nodes_.clear();
  }

 private:
  const size_t most_;
  mutable std::mutex mutex_;
  std::vector<Node> nodes_;
};

}  // namespace Druv::Script
