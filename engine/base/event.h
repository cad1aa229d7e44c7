#pragma once

#include <exception>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "engine/base/delegate.h"

namespace scenix {

namespace detail {
void LogFailedListener(const std::exception& error) noexcept;
}

// An ordered list of callbacks. The list is replaced on every change and raising walks the list as
// it was at the start, so listeners may add and remove while it is raised. Add and Remove are safe
// from any thread; the listeners run on the thread that raises.
//
// A listener may be added twice and is then called twice; Remove takes the latest equal one. A
// function of a script is dropped once its environment has ended.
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

  // The list as it is now. May be null.
  std::shared_ptr<const List> Listeners() const {
    std::lock_guard lock(mutex_);
    if (!list_) return nullptr;
    for (const Listener& listener : *list_) {
      if (listener.HasEnded()) return DropEnded();
    }
    return list_;
  }

  // Calls the listeners in order. One that fails is logged, and the others go on.
  void operator()(A... args) const noexcept { RaiseReporting(detail::LogFailedListener, args...); }

  // The same for callers that have their own words for a failure: report(const std::exception&).
  template <class F>
  void RaiseReporting(const F& report, const A&... args) const {
    const auto list = Listeners();
    if (!list) return;
    for (const Listener& listener : *list) {
      try {
        if (!listener.HasEnded()) listener(args...);
      } catch (const std::exception& error) {
        report(error);
      }
    }
  }

  // Here a failing listener ends the call, and its failure reaches the caller.
  void RaiseToCaller(A... args) const {
    const auto list = Listeners();
    if (!list) return;
    for (const Listener& listener : *list) {
      if (!listener.HasEnded()) listener(args...);
    }
  }

 private:
  std::shared_ptr<const List> DropEnded() const {
    auto next = std::make_shared<List>();
    for (const Listener& listener : *list_) {
      if (!listener.HasEnded()) next->push_back(listener);
    }
    return list_ = std::move(next);
  }

  mutable std::mutex mutex_;
  mutable std::shared_ptr<const List> list_;
};

}  // namespace scenix
