#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/object/ref.h"

namespace Wexel {

// Where the elements of a list field lie among the stored objects.
struct ArrayInfo {
  int32_t Next = 0;
  int32_t Count = 0;
};

// One field of a logic object as its scene object stores it. Only the value of its type is set.
struct FieldData {
  std::string fieldName;
  std::string typeName;
  std::optional<std::vector<scenix::Ref<scenix::Object>>> arr;
  scenix::Ref<scenix::Object> obj;
  std::string strValue;
  int32_t intValue = 0;
  bool boolValue = false;
  float floatValue = 0;
  bool bRemove = false;
};

using FieldList = std::vector<scenix::SharedRef<FieldData>>;

}  // namespace Wexel
