#pragma once

#include "engine/base/base64.h"

namespace Druv::Common {

using scenix::FromBase64;
using scenix::ToBase64;

}  // namespace Druv::Common
