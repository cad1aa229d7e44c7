#pragma once

#include "core/runtime/static_group.h"

namespace Druv::Base {

// The groups of the static variables of the bundle manager and of the classes around it.
struct BundleState {
  static inline StaticGroup perStart;    // reset at the manager's end
  static inline StaticGroup perProcess;  // last through a restart
};

}  // namespace Druv::Base
