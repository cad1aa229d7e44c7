#pragma once

#include <memory>
#include <utility>

#include "engine/base/delegate.h"
#include "engine/object/shared_ref.h"

namespace Druv::Base {

// For a callback that refers to its maker's local variables and goes to a method that scripts can
// replace: they may keep it for longer than the method would. Once this has ended, calls do
// nothing.
//
//   const ScopedCallback<Answer> keep([&](bool ok) { isGood = ok; });
//   co_await Ask(keep);
template <class D>
class ScopedCallback;
template <class... A>
class ScopedCallback<scenix::Delegate<void(A...)>> {
 public:
  using Callback = scenix::Delegate<void(A...)>;

  explicit ScopedCallback(Callback callback)
      : callback_(std::make_shared<Callback>(std::move(callback))) {}

  operator Callback() const {
    return [weak = std::weak_ptr(callback_)](A... arguments) {
      if (const auto callback = weak.lock()) (*callback)(std::forward<A>(arguments)...);
    };
  }

 private:
  scenix::SharedRef<Callback> callback_;
};

}  // namespace Druv::Base
