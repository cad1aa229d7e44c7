#pragma once

#include "engine/object/object.h"

namespace scenix {

// Gives `to`, an object of the same class, the stored fields of `from`, as Instantiate does for a
// component: lists and records are copied, engine objects are referred to.
void CopyStoredFields(Object& from, Object& to);

}  // namespace scenix
