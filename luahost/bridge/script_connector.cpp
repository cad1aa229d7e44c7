#include "luahost/bridge/script_connector.h"

#include <exception>
#include <utility>

#include "core/logging/trace_log.h"
#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "luahost/bridge/aot_object_container.h"

namespace Wexel {

using scenix::Log;

void ScriptConnector::OnAfterDeserialize(bool isInEditor) {
  if (!fieldNames) return;
  const bool isPrepared = !_dicFieldData.Empty() || fieldNames->empty();
  if (_isOnAfterDeserialize && !isInEditor && isPrepared) return;
  _isOnAfterDeserialize = true;
  PrepareFieldData();
  if (!isInEditor && !typeFullName.empty()) CreateLogicScriptInstance();
}

std::string ScriptConnector::IdOf(std::string_view method) const {
  return std::string(_logicType->GetShortName()) + "_" + std::string(method);
}

void ScriptConnector::CreateLogicScriptInstance() {
  _logicType = AotObjectContainer::GetTypeByName(typeFullName);
  if (_logicType == nullptr) {
    Log::Error("LogicType is null in ScriptConnector, typeName: " + typeFullName);
    return;
  }
  const std::string id = IdOf("CreateInstance");
  if (!AotObjectContainer::IsExist(id)) {
    Log::Error("LogicType({0}) is not exist static method({1})!", typeFullName, id);
    return;
  }
  const scenix::Value creator = AotObjectContainer::GetDelegate(id);
  if (IsOfKind<Func<1>>(creator) && CountScriptParameters(creator) < 2) {
    _isAsync = false;
    _logicObj = scenix::FromValue<Func<1>>(creator)(scenix::Ref<ScriptConnector>(this));
    OnCreateFinish();
  } else if (IsOfKind<Func<2>>(creator)) {
    CreateLater(scenix::FromValue<Func<2>>(creator));
  } else {
    Log::Error("CreateInstance method params mismatch for type:{0}", _logicType->GetShortName());
  }
}

void ScriptConnector::CreateLater(const Func<2>& creator) {
  const scenix::Ref<ScriptConnector> self(this);
  const Action<0> finish = [self] {
    if (self) self->OnCreateFinish();
  };
  _isAsync = true;
  finishedEarly_ = false;
  _logicObj = creator(self, scenix::ToValue(finish));
  if (finishedEarly_) OnCreateFinish();
}

void ScriptConnector::OnCreateFinish() {
  finishedEarly_ = _logicObj.IsNone();
  if (finishedEarly_ || _isDestroy) return;
  const auto toAction = [](const scenix::Value& callable) {
    return scenix::FromValue<Action<0>>(callable);
  };
  const auto awakeAction = toAction(AotObjectContainer::CreateDelegate(IdOf("Awake"), _logicObj));
  _onEnableAction = toAction(AotObjectContainer::GetDelegate(IdOf("OnEnable"), _logicObj));
  _onDisableAction = toAction(AotObjectContainer::GetDelegate(IdOf("OnDisable"), _logicObj));
  _onDestroyAction = toAction(AotObjectContainer::CreateDelegate(IdOf("OnDestroy"), _logicObj));
  _startAction = toAction(AotObjectContainer::CreateDelegate(IdOf("Start"), _logicObj));
  InvokeAction(awakeAction);
  if (!_isAsync || !IsActiveAndEnabled()) return;
  InvokeAction(_onEnableAction);
  _isCallStart = true;
  InvokeAction(_startAction);
}

void ScriptConnector::InvokeAction(const Action<0>& action) {
  if (!action || _logicObj.IsNone()) return;
  try {
    action();
  } catch (const std::exception& error) {
    Log::Error("Invoke action error for type:{0}, error: {1}", typeFullName,
               Druv::Base::TraceLog::TextOf(error));
  }
}

const scenix::Class* ScriptConnector::GetLogicType() {
  OnAfterDeserialize(false);
  return _logicType;
}

scenix::Value ScriptConnector::GetLogicObj() {
  OnAfterDeserialize(false);
  return _logicObj;
}

void ScriptConnector::Awake() {
  OnAfterDeserialize(false);
}

void ScriptConnector::OnEnable() {
  InvokeAction(_onEnableAction);
}

void ScriptConnector::Start() {
  if (_isCallStart || !_startAction) return;
  _isCallStart = true;
  InvokeAction(_startAction);
}

void ScriptConnector::OnDisable() {
  InvokeAction(_onDisableAction);
}

void ScriptConnector::OnDestroy() {
  _isDestroy = true;
  InvokeAction(_onDestroyAction);
  ClearDelegate();
  ClearLuaTable();
}

void ScriptConnector::ClearDelegate() {
  if (!_logicObj.IsNone()) AotObjectContainer::RemoveDelegates(_logicObj);
}

void ScriptConnector::LinkKeyValueInLuaTable(const scenix::LuaTable& luaScript) {
  OnAfterDeserialize(false);
  _luaTable = luaScript;
  luaScript.Set(ComponentNameInLua, scenix::Ref<ScriptConnector>(this));
  luaScript.Set(LogicObjInLua, _logicObj);
  for (const auto& field : scenix::Walk(ListFieldData)) {
    const std::string& name = field->fieldName;
    const std::string& type = field->typeName;
    if (IsTypeInt32(type))
      luaScript.Set(name, field->intValue);
    else if (IsTypeBoolean(type))
      luaScript.Set(name, field->boolValue);
    else if (IsTypeSingle(type))
      luaScript.Set(name, field->floatValue);
    else if (IsTypeString(type) || IsTypeAssetAbName(type))
      luaScript.Set(name, field->strValue);
    else if (field->arr)
      luaScript.Set(name, *field->arr);
    else
      luaScript.Set(name, field->obj);
  }
}

void ScriptConnector::ClearLuaTable() {
  const scenix::LuaTable table = std::exchange(_luaTable, {});
  if (!table || table.GetEnvironment() == nullptr) return;
  table.Set(ComponentNameInLua, scenix::Value());
  table.Set(LogicObjInLua, scenix::Value());
  for (const auto& field : scenix::Walk(ListFieldData)) {
    if (IsTypeString(field->typeName))
      table.Set(field->fieldName, std::string());
    else if (!IsBaseType(field->typeName))
      table.Set(field->fieldName, scenix::Value());
  }
}

std::string ScriptConnector::GetAssetAbName(std::string_view fieldName) {
  return GetString(fieldName);
}

std::string ScriptConnector::GetAssetAbName(int32_t fieldIndex) {
  return GetString(fieldIndex);
}

bool ScriptConnector::IsTypeInt32(std::string_view typeName) {
  return typeName == Int32TypeName;
}

bool ScriptConnector::IsTypeSingle(std::string_view typeName) {
  return typeName == FloatTypeName;
}

bool ScriptConnector::IsTypeBoolean(std::string_view typeName) {
  return typeName == BoolTypeName;
}

bool ScriptConnector::IsTypeString(std::string_view typeName) {
  return typeName == StringTypeName;
}

bool ScriptConnector::IsTypeAssetAbName(std::string_view typeName) {
  return typeName == AssetAbNameType;
}

}  // namespace Wexel
