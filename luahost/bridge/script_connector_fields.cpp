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
  // Keeps a reference to the list and not a copy, so the list must outlive the reader and must not
  // change while it is being read.
  Stored(const std::vector<T>& values, const char* name) : values_(values), name_(name) {}

  // Gives the value at the current place and steps past it. A used-up list throws with the list's
  // name, so a short list stops the reading instead of giving a field some default.
  T Take() {
    if (next_ >= values_.size()) {
      throw scenix::Error(std::string("ScriptConnector: more fields than values in ") + name_);
    }
    return values_[next_++];
  }
  // Looks at the next value without using it up, and gives null at the end of the list. It can't
  // be called on a reader of bools, because a std::vector<bool> has no elements whose address
  // could be taken. Only the array list is peeked at.
  const T* Peek() const { return next_ < values_.size() ? &values_[next_] : nullptr; }
  // The number of values taken so far, which is also the index of the next one. PrepareFieldData
  // compares it with ArrayInfo::Next to see where a list begins.
  size_t Place() const { return next_; }

 private:
  const std::vector<T>& values_;
  const char* name_;
  size_t next_ = 0;
};

}  // namespace

// Walks the field names once with one reader for each stored list, and the type of a field decides
// which reader moves. With the types Int32, String, Int32 the first field gets int 0, the second
// string 0 and the third int 1. A change to the order of the fields therefore needs the same
// change in the value lists.
void ScriptConnector::PrepareFieldData() {
  _dicFieldData.Clear();
  // Absent names count as no fields. Items that are there already stay and are filled again in
  // place, and new places are null until the loop below gives them an object.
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
    const scenix::SharedRef<FieldData> field = ListFieldData[i];
    field->fieldName = (*fieldNames)[i];
    // The type has to be read before any value, since it picks the list that the value comes from.
    // Fewer types than names throws here.
    field->typeName = types.Take();
    // The map and the list share one FieldData, so the value read below is seen by name and by
    // place alike.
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
      // Asset names share strValue with ordinary strings but come from a list of their own, so
      // they don't move the place in fieldStringValues.
      field->strValue = abNames.Take();
    } else if (const ArrayInfo* list = arrays.Peek();
               list != nullptr && static_cast<size_t>(list->Next) == objects.Place()) {
      // The field is a list when the next unused ArrayInfo begins at the object that is next in
      // line. With the info {0, 2} and no object taken yet, 0 equals 0 and the field takes objects
      // 0 and 1, after which the place is 2. The list is made before it is filled, so a Count of 0
      // gives an empty list and not an absent one.
      field->arr.emplace();
      // The info is taken once, when the loop starts, so that the next list field is compared with
      // the info after it.
      for (int32_t n = arrays.Take().Count; n > 0; --n) field->arr->push_back(objects.Take());
    } else {
      field->obj = objects.Take();
    }
  }
}

// Null items are dropped here because the lookup by place reads the type of an item without a null
// check.
void ScriptConnector::SetListFieldData(FieldList fields) {
  std::erase(fields, nullptr);
  ListFieldData = std::move(fields);
}

// Asks about four types and leaves out the asset names, which is why IsTextType has to ask about
// those itself.
bool ScriptConnector::IsBaseType(std::string_view typeName) {
  return IsTypeInt32(typeName) || IsTypeSingle(typeName) || IsTypeString(typeName) ||
         IsTypeBoolean(typeName);
}

// Does not compare the type, so the caller reads whichever member it wants from the field found.
// The noun goes into the warning and has no part in the search. The pointer belongs to the
// connector.
const FieldData* ScriptConnector::FindField(std::string_view fieldName, const char* noun) {
  OnAfterDeserialize(false);
  if (const auto* field = _dicFieldData.Find(fieldName)) return field->get();
  Log::Warning("{0} ScriptConnector: Can not find {1} by the key[{2}]", GetName(), noun, fieldName);
  return nullptr;
}

// Place 1 is item 0 of the list. The range is checked on the signed number first, so zero and
// negative places never reach the conversion to size_t. A place outside the range and a field
// whose type doesn't fit end in the same warning and null.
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

// Object fields carry the name of their own class, such as "Part", so there is no fixed name to
// compare with and the test is made by exclusion.
bool IsObjectType(std::string_view typeName) {
  return !ScriptConnector::IsBaseType(typeName);
}
bool IsTextType(std::string_view typeName) {
  return ScriptConnector::IsTypeString(typeName) || ScriptConnector::IsTypeAssetAbName(typeName);
}

// Turns a failed lookup into an empty T: 0, false, empty text, a null reference or an absent list.
// The result is returned by value, so the caller's copy of a list doesn't follow later changes to
// the field.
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
// The type can't tell a list from a single object. A place that holds a single object passes the
// check, and its absent arr is returned without a warning.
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
// Accepts both kinds of text, since both are kept in strValue. An asset name can be read by its
// place here too.
std::string ScriptConnector::GetString(int32_t fieldIndex) {
  return ValueOf(FindField(fieldIndex, "string", &IsTextType), &FieldData::strValue);
}

namespace {

using Connector = ScriptConnector;
using scenix::Overload;
using ByName = std::string_view;

// Constants of one source file are initialised from top to bottom, so the two value types are
// registered ahead of the connector that holds them.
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

// The getters exist by name and by place, so Overload says which of the two is meant; a bare
// address of GetInt would be ambiguous. Scripts see one name and the argument decides, as in
// GetInt("count") and GetInt(1). ListFieldData is the one property with a setter.
const auto kScriptConnector =
    scenix::Register<Connector, scenix::Component>()
        .Field<&Connector::typeFullName>()
        .Field<&Connector::fieldNames>()
        .Field<&Connector::fieldTypes>()
        .Field<&Connector::fieldValues>()
        .Field<&Connector::fieldIntValues>()
        .Field<&Connector::fieldStringValues>()
        .Field<&Connector::fieldBoolValues>()
        .Field<&Connector::fieldFloatValues>()
        .Field<&Connector::fieldArrays>()
        .Field<&Connector::fieldAbNames>()
        .Field<&Connector::typeGuid>()
        .Field<&Connector::typeFileID>()
        .Field<&Connector::fieldGuids>()
        .Field<&Connector::fieldFileIDs>()
        .Property<&Connector::GetListFieldData, &Connector::SetListFieldData>("ListFieldData")
        .Property<&Connector::GetFieldAbNames>("FieldAbNames")
        .Property<&Connector::GetTypeGuid>("TypeGuid")
        .Property<&Connector::GetTypeFileID>("TypeFileID")
        .Property<&Connector::GetFieldGuids>("FieldGuids")
        .Property<&Connector::GetFieldFileIDs>("FieldFileIDs")
        .Property<&Connector::GetLogicTypeName>("LogicTypeName")
        .Property<&Connector::GetLogicType>("LogicType")
        .Property<&Connector::GetLogicObj>("LogicObj")
        .Property<&Connector::IsDestroy>()
        .Property<&Connector::GetLength>("Length")
        .Method<Overload<Connector::Object(ByName)>(&Connector::GetObject)>()
        .Method<Overload<Connector::Object(int32_t)>(&Connector::GetObject)>()
        .Method<Overload<Connector::ObjectList(ByName)>(&Connector::GetObjectList)>()
        .Method<Overload<Connector::ObjectList(int32_t)>(&Connector::GetObjectList)>()
        .Method<Overload<int32_t(ByName)>(&Connector::GetInt)>()
        .Method<Overload<int32_t(int32_t)>(&Connector::GetInt)>()
        .Method<Overload<float(ByName)>(&Connector::GetFloat)>()
        .Method<Overload<float(int32_t)>(&Connector::GetFloat)>()
        .Method<Overload<bool(ByName)>(&Connector::GetBool)>()
        .Method<Overload<bool(int32_t)>(&Connector::GetBool)>()
        .Method<Overload<std::string(ByName)>(&Connector::GetString)>()
        .Method<Overload<std::string(int32_t)>(&Connector::GetString)>()
        .Method<Overload<std::string(ByName)>(&Connector::GetAssetAbName)>()
        .Method<Overload<std::string(int32_t)>(&Connector::GetAssetAbName)>()
        .Method<&Connector::IsBaseType>()
        .Method<&Connector::IsTypeInt32>()
        .Method<&Connector::IsTypeSingle>()
        .Method<&Connector::IsTypeBoolean>()
        .Method<&Connector::IsTypeString>()
        .Method<&Connector::IsTypeAssetAbName>()
        .Method<&Connector::OnAfterDeserialize>()
        .Method<&Connector::PrepareFieldData>()
        .Method<&Connector::CreateLogicScriptInstance>()
        .Method<&Connector::OnCreateFinish>()
        .Method<&Connector::InvokeAction>()
        .Method<&Connector::ClearDelegate>()
        .Method<&Connector::LinkKeyValueInLuaTable>()
        .Method<&Connector::ClearLuaTable>()
        .Constant<&Connector::Int32TypeName>()
        .Constant<&Connector::FloatTypeName>()
        .Constant<&Connector::StringTypeName>()
        .Constant<&Connector::BoolTypeName>()
        .Constant<&Connector::AssetAbNameType>()
        .Constant<&Connector::ComponentNameInLua>()
        .Constant<&Connector::LogicObjInLua>();

}  // namespace

}  // namespace Wexel
