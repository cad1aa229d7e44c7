#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <string_view>

#include "engine/base/ordered_map.h"
#include "engine/object/value.h"

namespace Wexel {

// A record whose fields are made up while the client runs. Objects, integers and booleans are kept
// apart: one name may stand for one of each. Main thread.
class DynamicDataStructure {
 public:
  // A name that is taken keeps its value, with a log line, unless `isCanCovered`.
  void SetObject(std::string_view fieldName, const scenix::Value& value, bool isCanCovered);
  void SetInt(std::string_view fieldName, int32_t value, bool isCanCovered);
  void SetBool(std::string_view fieldName, bool value, bool isCanCovered);

  // None, 0 or false for a missing name; the latter two with a log line.
  scenix::Value GetObject(std::string_view fieldName) const;
  int32_t GetInt(std::string_view fieldName) const;
  bool GetBool(std::string_view fieldName) const;

  void Clear();  // the objects; integers and booleans stay
  void Reset();  // the same

 private:
  scenix::OrderedMap<std::string, scenix::Value> _fields;
  scenix::OrderedMap<std::string, int32_t> _intFields;
  scenix::OrderedMap<std::string, bool> _boolFields;
};

// Keeps records for their next user. Main thread.
class DynamicDataPool {
 public:
  using Record = scenix::SharedRef<DynamicDataStructure>;

  static void PreAllocate(int32_t count);
  static Record Get();  // empty; the one that has waited longest, or a new one
  static void Return(const Record& obj);

 private:
  static inline std::deque<Record> _availableObjects;
  static constexpr size_t maxPoolSize = 20;
};

}  // namespace Wexel
