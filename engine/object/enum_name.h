#pragma once

#include <string>
#include <type_traits>

#include "engine/object/class.h"

namespace scenix {

// The name of a value of a registered enumeration; its number when it has none.
template <class E>
requires std::is_enum_v<E> std::string EnumName(E value) {
  for (const Constant& constant : ClassOf<E>().GetConstants()) {
    if (constant.value.ToInt() == static_cast<int64_t>(value)) return std::string(constant.name);
  }
  return ToText(static_cast<int64_t>(value));
}

}  // namespace scenix
