#include "luahost/bridge/dynamic_data.h"

#include <utility>

#include "engine/base/error.h"
#include "engine/base/limits.h"
#include "engine/base/log.h"
#include "engine/object/register.h"

namespace Wexel {

using scenix::Log;

namespace {

template <class T>
void Set(scenix::OrderedMap<std::string, T>& fields, const char* operation,
         std::string_view fieldName, const T& value, bool isCanCovered) {
  if (isCanCovered || !fields.Contains(fieldName))
    fields.Set(fieldName, value);
  else
    Log::Error("{0}, fieldName 已存在: {1}", operation, fieldName);
}

template <class T>
T Get(const scenix::OrderedMap<std::string, T>& fields, const char* operation,
      std::string_view fieldName) {
  if (const T* value = fields.Find(fieldName)) return *value;
  Log::Error("{0}, fieldName 不存在: {1}", operation, fieldName);
  return T();
}

}  // namespace

void DynamicDataStructure::SetObject(std::string_view fieldName, const scenix::Value& value,
                                     bool isCanCovered) {
  Set(_fields, "SetObject", fieldName, value, isCanCovered);
}
void DynamicDataStructure::SetInt(std::string_view fieldName, int32_t value, bool isCanCovered) {
  Set(_intFields, "SetInt", fieldName, value, isCanCovered);
}
void DynamicDataStructure::SetBool(std::string_view fieldName, bool value, bool isCanCovered) {
  Set(_boolFields, "SetBool", fieldName, value, isCanCovered);
}

scenix::Value DynamicDataStructure::GetObject(std::string_view fieldName) const {
  const scenix::Value* value = _fields.Find(fieldName);
  return value == nullptr ? scenix::Value() : *value;
}
int32_t DynamicDataStructure::GetInt(std::string_view fieldName) const {
  return Get(_intFields, "GetInt", fieldName);
}
bool DynamicDataStructure::GetBool(std::string_view fieldName) const {
  return Get(_boolFields, "GetBool", fieldName);
}

void DynamicDataStructure::Clear() {
  _fields.Clear();
}
void DynamicDataStructure::Reset() {
  Clear();
}

void DynamicDataPool::PreAllocate(int32_t count) {
  if (count > 0) scenix::CheckedCount(count, "records in a pool");
  for (int32_t i = 0; i < count; ++i) {
    _availableObjects.push_back(std::make_shared<DynamicDataStructure>());
  }
}

DynamicDataPool::Record DynamicDataPool::Get() {
  if (_availableObjects.empty()) return std::make_shared<DynamicDataStructure>();
  Record record = std::move(_availableObjects.front());
  _availableObjects.pop_front();
  return record;
}

void DynamicDataPool::Return(const Record& obj) {
  if (obj == nullptr) throw scenix::NullReference("no record was given back to the pool");
  // Numbers left behind would refuse those of the next user.
  *obj = DynamicDataStructure();
  if (_availableObjects.size() <= maxPoolSize) _availableObjects.push_back(obj);
}

namespace {
const auto kDynamicDataStructure = scenix::Register<DynamicDataStructure>()
                                       .Method<&DynamicDataStructure::SetObject>()
                                       .Method<&DynamicDataStructure::SetInt>()
                                       .Method<&DynamicDataStructure::SetBool>()
                                       .Method<&DynamicDataStructure::GetObject>()
                                       .Method<&DynamicDataStructure::GetInt>()
                                       .Method<&DynamicDataStructure::GetBool>()
                                       .Method<&DynamicDataStructure::Clear>()
                                       .Method<&DynamicDataStructure::Reset>();
const auto kDynamicDataPool = scenix::Register<DynamicDataPool>()
                                  .Method<&DynamicDataPool::PreAllocate>()
                                  .Method<&DynamicDataPool::Get>()
                                  .Method<&DynamicDataPool::Return>();
}  // namespace

}  // namespace Wexel
