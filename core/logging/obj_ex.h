#pragma once

#include <optional>

#include "engine/object/value.h"

namespace global {

// A print for any object; what StringEx::print does, and nothing without a list.
class ObjEx {
 public:
  static void Print(const scenix::Value& a, const std::optional<scenix::ValueList>& str);
};

}  // namespace global
