// The stored values of a connector, and its registration.

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/error.h"
#include "engine/base/log.h"
#include "engine/object/register.h"
#include "luahost/bridge/script_connector.h"

namespace Wexel {

using scenix::Log;

namespace {

// Hands out the stored values of one kind in their order.
template <class T>
class Stored {
 public:
  Stored(const std::vector<T>& values, const char* name) : values_(values), name_(name) {}

  T Take() {
    if (next_ >= values_.size()) {
      throw scenix::Error(std::string("ScriptConnector: more fields than values in ") + name_);
    }
    return values_[next_++];
  }
  const T* Peek() const { return next_ < values_.size() ? &values_[next_] : nullptr; }
  size_t Place() const { return next_; }

 private:
  const std::vector<T>& values_;
  const char* name_;
  size_t next_ = 0;
};

}  // namespace

void ScriptConnector::PrepareFieldData() {
  _dicFieldData.Clear();
  ListFieldData.resize(fieldNames ? fieldNames->size() : 0);
  for (auto& field : ListFieldData) {
    if (!field) field = std::make_shared<FieldData>();
  }
  Stored types(fieldTypes, "fieldTypes");
  Stored ints(fieldIntValues, "fieldIntValues");
  Stored bools(fieldBoolValues, "fieldBoolValues");
  Stored floats(fieldFloatValues, "fieldFloatValues");
  Stored strings(fieldStringValues, "fieldStringValues");
  Stored abNames(fieldAbNames, "fieldAbNames");
  Stored objects(fieldValues, "fieldValues");
  Stored arrays(fieldArrays, "fieldArrays");
  for (size_t i = 0; i < ListFieldData.size(); ++i) {
    const std::shared_ptr<FieldData>& field = ListFieldData[i];
    field->fieldName = (*fieldNames)[i];
    field->typeName = types.Take();
    _dicFieldData.Set(field->fieldName, field);
    if (IsTypeInt32(field->typeName)) {
      field->intValue = ints.Take();
    } else if (IsTypeBoolean(field->typeName)) {
      field->boolValue = bools.Take();
    } else if (IsTypeSingle(field->typeName)) {
      field->floatValue = floats.Take();
    } else if (IsTypeString(field->typeName)) {
      field->strValue = strings.Take();
    } else if (IsTypeAssetAbName(field->typeName)) {
      field->strValue = abNames.Take();
    } else if (const ArrayInfo* list = arrays.Peek();
               list != nullptr && static_cast<size_t>(list->Next) == objects.Place()) {
      field->arr.emplace();
      for (int32_t n = arrays.Take().Count; n > 0; --n) field->arr->push_back(objects.Take());
    } else {
      field->obj = objects.Take();
    }
  }
}

void ScriptConnector::SetListFieldData(FieldList fields) {
  std::erase(fields, nullptr);
  ListFieldData = std::move(fields);
}

bool ScriptConnector::IsBaseType(std::string_view typeName) {
  return IsTypeInt32(typeName) || IsTypeSingle(typeName) || IsTypeString(typeName) ||
         IsTypeBoolean(typeName);
}

const FieldData* ScriptConnector::FindField(std::string_view fieldName, const char* noun) {
  OnAfterDeserialize(false);
  if (const auto* field = _dicFieldData.Find(fieldName)) return field->get();
  Log::Warning("{0} ScriptConnector: Can not find {1} by the key[{2}]", GetName(), noun, fieldName);
  return nullptr;
}

const FieldData* ScriptConnector::FindField(int32_t fieldIndex, const char* noun,
                                            bool (*fits)(std::string_view)) {
  OnAfterDeserialize(false);
  if (fieldIndex >= 1 && fieldIndex <= GetLength()) {
    const FieldData* field = ListFieldData[static_cast<size_t>(fieldIndex) - 1].get();
    if (fits(field->typeName)) return field;
  }
  Log::Warning("{0} ScriptConnector: Can not find {1} by the key[{2}]", GetName(), noun,
               fieldIndex);
  return nullptr;
}

namespace {

constexpr const char* kObject = "ScenixEngine.Object";
constexpr const char* kObjectList = "List<ScenixEngine.Object>";

bool IsObjectType(std::string_view typeName) {
  return !ScriptConnector::IsBaseType(typeName);
}
bool IsTextType(std::string_view typeName) {
  return ScriptConnector::IsTypeString(typeName) || ScriptConnector::IsTypeAssetAbName(typeName);
}

template <class T>
T ValueOf(const FieldData* field, T FieldData::*value) {
  return field == nullptr ? T() : field->*value;
}

}  // namespace

scenix::Ref<scenix::Object> ScriptConnector::GetObject(std::string_view fieldName) {
  return ValueOf(FindField(fieldName, kObject), &FieldData::obj);
}
scenix::Ref<scenix::Object> ScriptConnector::GetObject(int32_t fieldIndex) {
  return ValueOf(FindField(fieldIndex, kObject, &IsObjectType), &FieldData::obj);
}
ScriptConnector::ObjectList ScriptConnector::GetObjectList(std::string_view fieldName) {
  return ValueOf(FindField(fieldName, kObjectList), &FieldData::arr);
}
ScriptConnector::ObjectList ScriptConnector::GetObjectList(int32_t fieldIndex) {
  return ValueOf(FindField(fieldIndex, kObjectList, &IsObjectType), &FieldData::arr);
}
int32_t ScriptConnector::GetInt(std::string_view fieldName) {
  return ValueOf(FindField(fieldName, "int"), &FieldData::intValue);
}
int32_t ScriptConnector::GetInt(int32_t fieldIndex) {
  return ValueOf(FindField(fieldIndex, "int", &IsTypeInt32), &FieldData::intValue);
}
float ScriptConnector::GetFloat(std::string_view fieldName) {
  return ValueOf(FindField(fieldName, "float"), &FieldData::floatValue);
}
float ScriptConnector::GetFloat(int32_t fieldIndex) {
  return ValueOf(FindField(fieldIndex, "float", &IsTypeSingle), &FieldData::floatValue);
}
bool ScriptConnector::GetBool(std::string_view fieldName) {
  return ValueOf(FindField(fieldName, "bool"), &FieldData::boolValue);
}
bool ScriptConnector::GetBool(int32_t fieldIndex) {
  return ValueOf(FindField(fieldIndex, "bool", &IsTypeBoolean), &FieldData::boolValue);
}
std::string ScriptConnector::GetString(std::string_view fieldName) {
  return ValueOf(FindField(fieldName, "string"), &FieldData::strValue);
}
std::string ScriptConnector::GetString(int32_t fieldIndex) {
  return ValueOf(FindField(fieldIndex, "string", &IsTextType), &FieldData::strValue);
}

namespace {

using C = ScriptConnector;
using scenix::Overload;
using ByName = std::string_view;

const auto kArrayInfo =
    scenix::Register<ArrayInfo>().Field<&ArrayInfo::Next>().Field<&ArrayInfo::Count>();
const auto kFieldData = scenix::Register<FieldData>()
                            .Field<&FieldData::fieldName>()
                            .Field<&FieldData::typeName>()
                            .Field<&FieldData::arr>()
                            .Field<&FieldData::obj>()
                            .Field<&FieldData::strValue>()
                            .Field<&FieldData::intValue>()
                            .Field<&FieldData::boolValue>()
                            .Field<&FieldData::floatValue>()
                            .Field<&FieldData::bRemove>();

const auto kScriptConnector =
    scenix::Register<C, scenix::Component>()
        .Field<&C::typeFullName>()
        .Field<&C::fieldNames>()
        .Field<&C::fieldTypes>()
        .Field<&C::fieldValues>()
        .Field<&C::fieldIntValues>()
        .Field<&C::fieldStringValues>()
        .Field<&C::fieldBoolValues>()
        .Field<&C::fieldFloatValues>()
        .Field<&C::fieldArrays>()
        .Field<&C::fieldAbNames>()
        .Field<&C::typeGuid>()
        .Field<&C::typeFileID>()
        .Field<&C::fieldGuids>()
        .Field<&C::fieldFileIDs>()
        .Property<&C::GetListFieldData, &C::SetListFieldData>("ListFieldData")
        .Property<&C::GetFieldAbNames>("FieldAbNames")
        .Property<&C::GetTypeGuid>("TypeGuid")
        .Property<&C::GetTypeFileID>("TypeFileID")
        .Property<&C::GetFieldGuids>("FieldGuids")
        .Property<&C::GetFieldFileIDs>("FieldFileIDs")
        .Property<&C::GetLogicTypeName>("LogicTypeName")
        .Property<&C::GetLogicType>("LogicType")
        .Property<&C::GetLogicObj>("LogicObj")
        .Property<&C::IsDestroy>()
        .Property<&C::GetLength>("Length")
        .Method<Overload<C::Object(ByName)>(&C::GetObject)>()
        .Method<Overload<C::Object(int32_t)>(&C::GetObject)>()
        .Method<Overload<C::ObjectList(ByName)>(&C::GetObjectList)>()
        .Method<Overload<C::ObjectList(int32_t)>(&C::GetObjectList)>()
        .Method<Overload<int32_t(ByName)>(&C::GetInt)>()
        .Method<Overload<int32_t(int32_t)>(&C::GetInt)>()
        .Method<Overload<float(ByName)>(&C::GetFloat)>()
        .Method<Overload<float(int32_t)>(&C::GetFloat)>()
        .Method<Overload<bool(ByName)>(&C::GetBool)>()
        .Method<Overload<bool(int32_t)>(&C::GetBool)>()
        .Method<Overload<std::string(ByName)>(&C::GetString)>()
        .Method<Overload<std::string(int32_t)>(&C::GetString)>()
        .Method<Overload<std::string(ByName)>(&C::GetAssetAbName)>()
        .Method<Overload<std::string(int32_t)>(&C::GetAssetAbName)>()
        .Method<&C::IsBaseType>()
        .Method<&C::IsTypeInt32>()
        .Method<&C::IsTypeSingle>()
        .Method<&C::IsTypeBoolean>()
        .Method<&C::IsTypeString>()
        .Method<&C::IsTypeAssetAbName>()
        .Method<&C::OnAfterDeserialize>()
        .Method<&C::PrepareFieldData>()
        .Method<&C::CreateLogicScriptInstance>()
        .Method<&C::OnCreateFinish>()
        .Method<&C::InvokeAction>()
        .Method<&C::ClearDelegate>()
        .Method<&C::LinkKeyValueInLuaTable>()
        .Method<&C::ClearLuaTable>()
        .Constant<&C::Int32TypeName>()
        .Constant<&C::FloatTypeName>()
        .Constant<&C::StringTypeName>()
        .Constant<&C::BoolTypeName>()
        .Constant<&C::AssetAbNameType>()
        .Constant<&C::ComponentNameInLua>()
        .Constant<&C::LogicObjInLua>();

}  // namespace

}  // namespace Wexel
