#pragma once

#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

#include "core/config/utility.h"
#include "engine/base/error.h"

namespace Druv::Base {

// A first-in first-out queue from any number of threads to one consumer, which takes no lock for an
// item: Switch hands it everything pushed so far.
//
//   queue.Switch();
//   while (!queue.Empty()) Handle(queue.Pop());
//
// Push may come from any thread, everything else from the consumer.
template <class T>
class SwitchQueue {
 public:
  SwitchQueue() : SwitchQueue(16) {}
  explicit SwitchQueue(int capcity) : mProduceQueue(capcity), mConsumeQueue(capcity) {}

  void Push(T obj) {
    std::lock_guard lock(lock_);
    mProduceQueue.Push(std::move(obj));
  }

  void Switch() {
    std::lock_guard lock(lock_);
    Utility::Swap(mProduceQueue, mConsumeQueue);
  }

  bool Empty() const noexcept { return mConsumeQueue.Empty(); }

  // Throws Error when Empty.
  T Pop() { return mConsumeQueue.Pop(); }

  void Clear() {
    std::lock_guard lock(lock_);
    mProduceQueue.Clear();
    mConsumeQueue.Clear();
  }

 private:
  // Keeps its memory while items pass through.
  class Buffer {
   public:
    explicit Buffer(int capacity) { items_.reserve(static_cast<size_t>(std::max(capacity, 0))); }

    void Push(T item) {
      if (first_ > items_.size() / 2 && items_.size() == items_.capacity()) DropPopped();
      items_.push_back(std::move(item));
    }
    T Pop() {
      if (Empty()) throw scenix::Error("Pop of an empty SwitchQueue");
      T item = std::move(items_[first_]);
      if (++first_ == items_.size()) Clear();
      return item;
    }
    bool Empty() const noexcept { return first_ == items_.size(); }
    void Clear() noexcept {
      items_.clear();
      first_ = 0;
    }

   private:
    void DropPopped() {
      items_.erase(items_.begin(), items_.begin() + static_cast<std::ptrdiff_t>(first_));
      first_ = 0;
    }

    std::vector<T> items_;
    size_t first_ = 0;
  };

  std::mutex lock_;
  Buffer mProduceQueue;
  Buffer mConsumeQueue;
};

}  // namespace Druv::Base
