#pragma once

#include "engine/base/event.h"

namespace Druv::Script {

// Who hears of one event of the world's view: native listeners, and after them one function of the
// scripts.
template <class... A>
struct Listeners {
  using Listener = scenix::Delegate<void(A...)>;

  void SetOnlyNative(const Listener& listener) {
    native.Clear();
    native.Add(listener);
  }

  // An error of the scripts' function reaches the caller.
  void Raise(A... arguments) const {
    native(arguments...);
    if (script && !script.HasEnded()) script(arguments...);
  }
  scenix::Event<A...> native;
  Listener script;
};

}  // namespace Druv::Script
