#pragma once

#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "engine/base/delegate.h"

namespace scenix {

// An ordered list of callbacks. The list is replaced on every change and raising walks the list as
// it was at the start, so listeners may add and remove while it is raised. Add and Remove are safe
// from any thread; the listeners run on the thread that raises.
//
// A listener may be added twice and is then called twice; Remove takes the latest equal one.
template <class... A>
class Event {
 public:
  using Listener = Delegate<void(A...)>;
  using List = std::vector<Listener>;

  Event() = default;
  Event(const Event& other) : list_(other.Listeners()) {}
  Event& operator=(const Event& other) {
    auto list = other.Listeners();
    std::lock_guard lock(mutex_);
    list_ = std::move(list);
    return *this;
  }

  void Add(Listener listener) {
    if (!listener) return;
    std::lock_guard lock(mutex_);
    auto next = list_ ? std::make_shared<List>(*list_) : std::make_shared<List>();
    next->push_back(std::move(listener));
    list_ = std::move(next);
  }

  bool Remove(const Listener& listener) {
    std::lock_guard lock(mutex_);
    if (!list_) return false;
    for (size_t i = list_->size(); i-- > 0;) {
      if (!((*list_)[i] == listener)) continue;
      auto next = std::make_shared<List>(*list_);
      next->erase(next->begin() + static_cast<std::ptrdiff_t>(i));
      list_ = std::move(next);
      return true;
    }
    return false;
  }

  void Clear() {
    std::lock_guard lock(mutex_);
    list_ = nullptr;
  }

  bool Empty() const {
    auto list = Listeners();
    return !list || list->empty();
  }

  // The list as it is now, for callers that guard each listener on its own. May be null.
  std::shared_ptr<const List> Listeners() const {
    std::lock_guard lock(mutex_);
    return list_;
  }

  // Calls the listeners in order. A failing one ends the call, and its failure reaches the caller.
  void operator()(A... args) const {
    auto list = Listeners();
    if (!list) return;
    for (const Listener& listener : *list) listener(args...);
  }

 private:
  mutable std::mutex mutex_;
  std::shared_ptr<const List> list_;
};

}  // namespace scenix
