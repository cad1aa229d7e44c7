#pragma once

#include "engine/object/class.h"

namespace zerk {

// The class of an enumeration has constants and nothing else.
inline bool IsEnumeration(const scenix::Class& type) noexcept {
  return type.GetConstants().size() > 0 && type.GetFields().size() == 0 &&
         type.GetMethods().size() == 0 && !type.IsObject();
}

}  // namespace zerk
