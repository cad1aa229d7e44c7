#pragma once

#include "engine/base/guard.h"

namespace Druv::Script {

// Who hears of one event of the world's view: native listeners, and after them one function of the
// scripts. One that fails is logged, and the others go on.
template <class... A>
struct Listeners {
  using Listener = scenix::Delegate<void(A...)>;

  void SetOnlyNative(const Listener& listener) {
    native.Clear();
    native.Add(listener);
  }

  void Raise(A... arguments) {
    native(arguments...);
    scenix::Notify(script, arguments...);
  }

  scenix::Event<A...> native;
  Listener script;
};

}  // namespace Druv::Script
