#pragma once

#include <algorithm>
#include <exception>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/base/listener_list.h"

namespace scenix {

namespace detail {
void LogFailedListener(const std::exception& error) noexcept;
}

// An ordered list of callbacks. Raising walks the list as it was at the start, so listeners may add
// and remove while it is raised. Add and Remove are safe from any thread; the listeners run on the
// thread that raises.
//
// A listener may be added twice and is then called twice; Remove takes the latest equal one. A
// function of a script is dropped once its environment has ended.
template <class... A>
class Event {
 public:
  using Listener = Delegate<void(A...)>;
  using List = std::vector<Listener>;

  Event() = default;
  Event(const Event& other) { *this = other; }
  Event& operator=(const Event& other) {
    const auto listeners = other.Listeners();
    std::lock_guard lock(mutex_);
    list_.reset();
    if (listeners == nullptr || listeners->empty()) return *this;
    list_ = std::make_unique<ListenerList<Listener>>();
    for (const Listener& listener : *listeners) list_->Add(listener);
    return *this;
  }

  void Add(Listener listener) {
    if (!listener) return;
    std::lock_guard lock(mutex_);
    if (list_ == nullptr) list_ = std::make_unique<ListenerList<Listener>>();
    list_->Add(std::move(listener));
  }

  bool Remove(const Listener& listener) {
    std::lock_guard lock(mutex_);
    return list_ != nullptr && list_->Remove(listener);
  }

  void Clear() {
    std::unique_ptr<ListenerList<Listener>> dropped;  // ends after the lock
    std::lock_guard lock(mutex_);
    dropped.swap(list_);
  }

  bool Empty() const {
    auto list = Listeners();
    return !list || list->empty();
  }

  // The list as it is now. May be null.
  std::shared_ptr<const List> Listeners() const {
    std::lock_guard lock(mutex_);
    if (list_ == nullptr) return nullptr;
    if (std::ranges::any_of(*list_->Get(), &Listener::HasEnded)) DropEnded();
    return list_->Get();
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
  void DropEnded() const {
    const std::shared_ptr<const List> all = list_->Get();
    for (const Listener& listener : *all) {
      if (listener.HasEnded()) list_->Remove(listener);
    }
  }

  mutable std::mutex mutex_;
  std::unique_ptr<ListenerList<Listener>> list_;
};

namespace detail {
template <class Function>
struct EventFor;
template <class... A>
struct EventFor<void(A...)> {
  using Type = Event<A...>;
};
template <class Function>
struct EventFor<Delegate<Function>> : EventFor<Function> {};
}  // namespace detail

// The event of such listeners, for headers that name what it passes: EventOf<void(int round)> is an
// Event<int>, as is EventOf<RoundHandler> of a Delegate.
template <class Function>
using EventOf = typename detail::EventFor<Function>::Type;

}  // namespace scenix
