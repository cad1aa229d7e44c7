#pragma once

#include "engine/object/ref.h"

namespace Druv::Base {

// A copy, which the caller owns, of whatever a bundle has as its main asset: a template of scene
// objects, a text, a picture or a record of authored fields. Absent for a kind that can't be
// copied.
scenix::Ref<scenix::Object> CopyTemplate(scenix::Object& original);

}  // namespace Druv::Base
