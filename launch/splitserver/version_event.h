#pragma once

#include "engine/object/value.h"

namespace Druv::Res {

// The values of an analytics event, followed by what all of these end with: the versions that are
// in use, and the seconds of real time since `startTime`.
scenix::ValueMap WithVersionTail(scenix::ValueMap values, double startTime);

}  // namespace Druv::Res
