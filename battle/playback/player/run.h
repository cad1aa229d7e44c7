#pragma once

#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

#include "engine/base/guard.h"
#include "engine/frame/routine.h"

namespace Druv::Battle {

// Loading and playing call the scripts all the time, and these may cancel the work from inside any
// such call. Stopping its routine isn't enough then: that would still go on up to its next wait.
//
// So such a routine is no method, and holds what it works on only by leases. Each use of a lease
// throws RunCancelled once the run is over, and the routine is left without asking:
//
//   Routine Work(Lease<Ref<BattlePlayer>> player) {
//     const auto step = player.Of(player->episodes[0]);
//     step->Play(true);      // a script clears the battle in here
//     step->PlayComplete();  // not reached
//   }
//   co_await UntilCancelled(Work(runs.Begin(player)));
//
// Main thread.
struct RunCancelled {};

template <class Pointer>
class Lease {
 public:
  Lease(scenix::SharedRef<const bool> isOver, Pointer held)
      : isOver_(std::move(isOver)), held_(std::move(held)) {}

  const Pointer& operator->() const { return Get(); }
  const Pointer& Get() const {  // to pass on, not to keep
    ThrowIfOver();
    return held_;
  }

  // A lease of the same run on something else.
  template <class Other>
  Lease<Other> Of(Other other) const {
    return {isOver_, std::move(other)};
  }

  // Calls a method inside a boundary: its error is logged, and the answer is false.
  template <class Method, class... A>
  bool Try(Method method, const A&... arguments) const {
    ThrowIfOver();
    return scenix::Guard([&] { std::invoke(method, *held_, arguments...); });
  }

  template <class... A>
  void Raise(const scenix::Event<A...>& event, std::type_identity_t<A>... arguments) const {
    ThrowIfOver();
    event(arguments...);
  }

 private:
  void ThrowIfOver() const {
    if (*isOver_) throw RunCancelled();
  }

  scenix::SharedRef<const bool> isOver_;
  Pointer held_;
};

// The runs of one kind of work, of which only the latest goes on.
class Runs {
 public:
  template <class Pointer>
  Lease<Pointer> Begin(Pointer held) {
    Cancel();
    isOver_ = std::make_shared<bool>(false);
    return {isOver_, std::move(held)};
  }
  void Cancel() noexcept {
    if (isOver_) *isOver_ = true;
  }

 private:
  scenix::SharedRef<bool> isOver_;
};

// Ends silently when `work` is cancelled.
inline scenix::Routine UntilCancelled(scenix::Routine work) {
  try {
    co_await std::move(work);
  } catch (const RunCancelled&) {
  }
}

}  // namespace Druv::Battle
