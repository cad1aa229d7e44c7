#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/lua/lua_env.h"
#include "engine/scene/component.h"
#include "luahost/bridge/callable.h"
#include "luahost/bridge/field_data.h"

namespace Wexel {

// Lets a plain object of any registered class live on a scene object like a component. The scene
// stores the class's name and named values; the registry has the class's methods, by its short name
// N: "N_CreateInstance" makes the object, and "N_Awake", "N_OnEnable", "N_Start", "N_OnDisable" and
// "N_OnDestroy" are called at the connector's own callbacks.
//
// A creator of two arguments gets a function as second one, and calls it when the object is ready.
//
// Everything that asks for the object or its values makes them first, so that other components may
// do so before the connector's own Awake. Main thread.
class ScriptConnector : public scenix::Component {
 public:
  using Object = scenix::Ref<scenix::Object>;
  using ObjectList = std::optional<std::vector<Object>>;

  static constexpr std::string_view Int32TypeName = "Int32";
  static constexpr std::string_view FloatTypeName = "Single";
  static constexpr std::string_view StringTypeName = "String";
  static constexpr std::string_view BoolTypeName = "Boolean";
  static constexpr std::string_view AssetAbNameType = "String(AbName)";
  static constexpr std::string_view ComponentNameInLua = "scriptConnector";
  static constexpr std::string_view LogicObjInLua = "logicObj";

  // Stored in scenes. The values of each type stand in the order of the fields.
  std::string typeFullName;
  std::optional<std::vector<std::string>> fieldNames;  // absent: the connector does nothing
  std::vector<std::string> fieldTypes;
  std::vector<Object> fieldValues;
  std::vector<int32_t> fieldIntValues;
  std::vector<std::string> fieldStringValues;
  std::vector<bool> fieldBoolValues;
  std::vector<float> fieldFloatValues;
  std::vector<ArrayInfo> fieldArrays;
  std::vector<std::string> fieldAbNames;
  std::string typeGuid;  // these four are for editing tools
  int64_t typeFileID = 0;
  std::vector<std::string> fieldGuids;
  std::vector<int64_t> fieldFileIDs;

  const std::string& GetLogicTypeName() const { return typeFullName; }
  const scenix::Class* GetLogicType();
  scenix::Value GetLogicObj();
  bool IsDestroy() const { return _isDestroy; }
  const std::vector<std::string>& GetFieldAbNames() const { return fieldAbNames; }
  const std::string& GetTypeGuid() const { return typeGuid; }
  int64_t GetTypeFileID() const { return typeFileID; }
  const std::vector<std::string>& GetFieldGuids() const { return fieldGuids; }
  const std::vector<int64_t>& GetFieldFileIDs() const { return fieldFileIDs; }
  const FieldList& GetListFieldData() const { return ListFieldData; }
  void SetListFieldData(FieldList fields);
  int32_t GetLength() const { return static_cast<int32_t>(ListFieldData.size()); }

  // Values by field name, whatever the field's type is; or by place, 1 being the first, when the
  // field is of the type. A missing one is logged and answered with none, zero or empty text.
  Object GetObject(std::string_view fieldName);
  Object GetObject(int32_t fieldIndex);
  ObjectList GetObjectList(std::string_view fieldName);
  ObjectList GetObjectList(int32_t fieldIndex);
  int32_t GetInt(std::string_view fieldName);
  int32_t GetInt(int32_t fieldIndex);
  float GetFloat(std::string_view fieldName);
  float GetFloat(int32_t fieldIndex);
  bool GetBool(std::string_view fieldName);
  bool GetBool(int32_t fieldIndex);
  std::string GetString(std::string_view fieldName);
  std::string GetString(int32_t fieldIndex);
  std::string GetAssetAbName(std::string_view fieldName);
  std::string GetAssetAbName(int32_t fieldIndex);

  static bool IsBaseType(std::string_view typeName);
  static bool IsTypeInt32(std::string_view typeName);
  static bool IsTypeSingle(std::string_view typeName);
  static bool IsTypeBoolean(std::string_view typeName);
  static bool IsTypeString(std::string_view typeName);
  static bool IsTypeAssetAbName(std::string_view typeName);

  // Makes the fields and the logic object, once. In an editor: the fields, each time.
  void OnAfterDeserialize(bool isInEditor);
  // Reads the stored values into the fields. Throws Error when there are fewer values than fields.
  void PrepareFieldData();
  void CreateLogicScriptInstance();
  // The logic object is ready: takes its methods from the registry and runs those that are due.
  void OnCreateFinish();
  void InvokeAction(const Action<0>& action);
  void ClearDelegate();

  // Copies the values into a script's object, until the connector's end.
  void LinkKeyValueInLuaTable(const scenix::LuaTable& luaScript);
  void ClearLuaTable();

  void Awake() override;
  void OnEnable() override;
  void Start() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  const FieldData* FindField(std::string_view fieldName, const char* noun);
  const FieldData* FindField(int32_t fieldIndex, const char* noun, bool (*fits)(std::string_view));
  void CreateLater(const Func<2>& creator);
  std::string IdOf(std::string_view method) const;

  FieldList ListFieldData;  // without empty items
  scenix::OrderedMap<std::string, scenix::SharedRef<FieldData>> _dicFieldData;
  const scenix::Class* _logicType = nullptr;
  scenix::Value _logicObj;
  Action<0> _onEnableAction;
  Action<0> _startAction;
  Action<0> _onDisableAction;
  Action<0> _onDestroyAction;
  scenix::LuaTable _luaTable;
  bool _isOnAfterDeserialize = false;
  bool _isAsync = false;
  bool _isCallStart = false;
  bool _isDestroy = false;
  bool finishedEarly_ = false;  // before its creator returned
};

}  // namespace Wexel
