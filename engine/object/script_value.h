#pragma once

#include <memory>
#include <optional>
#include <string>

#include "engine/object/type_info.h"
#include "engine/object/value.h"

namespace scenix {

// Something of a script that C++ holds as it is; there is one for each table, vector or function.
// Reading it enters the script's environment, and throws Error when that has ended.
class ScriptValue : public ScriptFunction {
 public:
  // A Value that holds it; none for null.
  static Value Wrap(std::shared_ptr<ScriptValue> held) noexcept;

  // See Value::OpenTable. Nothing when it is no table, list, map, view or vector.
  virtual std::optional<Value> Open() const = 0;
  // What the script's tostring says. Nothing for what is just data, which Open gives: a table
  // without a metatable, a list or a map.
  virtual std::optional<std::string> GetText() const = 0;
};

}  // namespace scenix
