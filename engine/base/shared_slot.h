#pragma once

#include <memory>
#include <mutex>
#include <utility>

namespace scenix {

// A shared pointer that any thread may take and replace. The standard library's own, in the version
// that we build with, lets a thread that takes it race with one that replaces it.
template <class T>
class SharedSlot {
 public:
  SharedSlot() = default;
  explicit SharedSlot(std::shared_ptr<T> value) noexcept : value_(std::move(value)) {}

  std::shared_ptr<T> Get() const {
    std::lock_guard lock(mutex_);
    return value_;
  }
  void Set(std::shared_ptr<T> value) {
    std::lock_guard lock(mutex_);
    value_.swap(value);  // the former one ends after the lock
  }

 private:
  mutable std::mutex mutex_;
  std::shared_ptr<T> value_;
};

}  // namespace scenix
