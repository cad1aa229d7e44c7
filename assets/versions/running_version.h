#pragma once

#include <string>

#include "engine/base/delegate.h"

namespace Druv::Base {

// The version of the resources that this start runs. Main thread.
struct RunningVersion {
  // For whoever finds that it can't start. It is given up, and the game starts over with the next
  // one on the phone. False when there is none to give up: what ships runs, or a list that the
  // server gave to this start.
  static bool GiveUp(const std::string& reason) { return handler && handler(reason); }

  static inline scenix::Delegate<bool(const std::string& reason)> handler;  // the restart's
};

}  // namespace Druv::Base
