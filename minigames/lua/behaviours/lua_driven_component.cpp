/*
 * Hands the engine callbacks of a component on to Lua functions. Life-cycle and frame callbacks
 * first pass a switch; Forward then picks the static or the instance slot, looks the function up
 * when the policy of the derived class asks for it, and leaves the arguments to Call. Contacts use
 * neither the switches nor the slots. Awake takes the globals that the static way searches, and
 * BindLuaTable supplies the table for the instance way, so neither way finds a function before its
 * own step has run.
 */
#include "minigames/lua/behaviours/lua_driven_component.h"

#include <utility>

#include "engine/base/log.h"
#include "engine/lua/static_undo.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "minigames/base/script_table.h"
#include "minigames/lua/lua_env_handle.h"

namespace global {

using namespace scenix;
using zerk::FindFunction;

namespace {

// In the order of Callback.
constexpr std::string_view kNames[] = {"Awake",     "OnEnable", "Start",       "OnDisable",
                                       "OnDestroy", "Update",   "FixedUpdate", "LateUpdate"};

}  // namespace

void LuaDrivenComponent::Awake() {
  try {
    // isInit may already be true here, and Fill is then left out. It is set below even after an
    // Error, so a failed Fill is not tried again by a later Awake.
    if (!isInit) Fill();
  } catch (const Error& error) {
    Log::Warning(error.what());
  }
  isInit = true;
  if (LuaEnv* environment = Druv::Script::LuaEnvHandle::GetMain()) {
    luaTable = environment->GetGlobals();
  }
}

void LuaDrivenComponent::BindLuaTable(const LuaReference& obj) {
  curLuaTable = zerk::AsTable(obj);
  if (StaticUndo::IsNoting()) {  // what OnDestroy sets would come too late to be taken back
    StaticUndo::Note(this, [self = Ref<LuaDrivenComponent>(this)] {
      if (self) self->curLuaTable = {};
    });
  }
  // Comes before the OnEnable below, so that an override that fills the slots with LookUpBothWays
  // has them ready for it.
  OnBound();
  // The first call spends the flag even when the object is inactive or `obj` was no table; later
  // calls never make up for OnEnable.
  if (!std::exchange(isCarryEnableFunDone, true) && GetSceneObject()->IsActiveSelf()) OnEnable();
}

LuaTable LuaDrivenComponent::GetBindLuaTable() const {
  return curLuaTable;
}

void LuaDrivenComponent::CallLuaFunction(const std::string& funtionName) {
  if (!isStaticType) return Call(FindFunction(curLuaTable, funtionName));
  if (!zerk::IsLive(luaTable)) return;
  if (const auto table = luaTable.Get<LuaTable>(AwakeStartLuaSrcName)) {
    Call(FindFunction(*table, funtionName));
  }
}

// The prefix counts for globals only: with the prefix `Door`, Update is sought as the global
// `DoorUpdate`, but in a bound table as plain `Update`.
LuaFunction LuaDrivenComponent::Find(std::string_view name, bool isGlobal) const {
  if (!isGlobal) return FindFunction(curLuaTable, name);
  return FindFunction(luaTable, std::string(globalPrefix_).append(name));
}

void LuaDrivenComponent::LookUpBothWays(Callback callback) {
  const auto index = static_cast<size_t>(callback);
  globalFunctions_[index] = Find(kNames[index], true);
  tableFunctions_[index] = Find(kNames[index], false);
}

void LuaDrivenComponent::Forward(Callback callback) {
  if (!isStaticType && !curLuaTable) return;
  const auto index = static_cast<size_t>(callback);
  // A reference, so that what is found below stays in the slot for the next call.
  LuaFunction& function = (isStaticType ? globalFunctions_ : tableFunctions_)[index];
  const LookUp lookUp = GetLookUp(callback);
  // Under UntilFound a missing function is sought again at each call, so one defined later is
  // still picked up. Under AtBinding nothing is sought here, and the slot holds what
  // LookUpBothWays put there.
  if (lookUp == LookUp::EveryCall || (lookUp == LookUp::UntilFound && !function)) {
    function = Find(kNames[index], isStaticType);
  }
  Call(function);
}

// By value, as the function may bind another table.
void LuaDrivenComponent::Call(LuaFunction function) {
  if (!zerk::IsLive(function)) return;
  const Ref<Component> self = this;
  // With the table first, a script can define its function with a colon and get the table as
  // `self`.
  if (isStaticType)
    function.Call(self);
  else
    function.Call(curLuaTable, self);
}

// Unlike in Call, the instance way leaves the component out: the function gets the table and then
// the contact.
void LuaDrivenComponent::CallWithContact(LuaFunction function, const Contact& contact) {
  if (isStaticType)
    CallForContact(std::move(function), Ref<Component>(this), contact);
  else
    CallForContact(std::move(function), curLuaTable, contact);
}

void LuaDrivenComponent::OnContact(const Contact& contact) {
  CallWithContact(Find(GetCallbackName(contact.kind), isStaticType), contact);
}

void LuaDrivenComponent::ForwardLifeCycle(Callback callback) {
  if (isLuaHaveLifeCycle) Forward(callback);
}

void LuaDrivenComponent::OnEnable() {
  ForwardLifeCycle(Callback::OnEnable);
}

void LuaDrivenComponent::Start() {
  ForwardLifeCycle(Callback::Start);
}

void LuaDrivenComponent::OnDisable() {
  ForwardLifeCycle(Callback::OnDisable);
}

void LuaDrivenComponent::OnDestroy() {
  ForwardLifeCycle(Callback::OnDestroy);
}

// The three frame callbacks have a switch each and do not ask isLuaHaveLifeCycle, so Update can be
// handed on while Start is not.
void LuaDrivenComponent::FixedUpdate() {
  if (isFixedUpdate) Forward(Callback::FixedUpdate);
}

void LuaDrivenComponent::Update() {
  if (isUpdate) Forward(Callback::Update);
}

void LuaDrivenComponent::LateUpdate() {
  if (isLateUpdate) Forward(Callback::LateUpdate);
}

namespace {
const auto kDriven = Register<LuaDrivenComponent, Component>()
                         .Field<&LuaDrivenComponent::AwakeStartLuaSrcName>()
                         .Field<&LuaDrivenComponent::isLuaHaveLifeCycle>()
                         .Field<&LuaDrivenComponent::isUpdate>()
                         .Field<&LuaDrivenComponent::isFixedUpdate>()
                         .Field<&LuaDrivenComponent::isLateUpdate>()
                         .Field<&LuaDrivenComponent::isInit>()
                         .NotStored()
                         .Method<&LuaDrivenComponent::BindLuaTable>()
                         .Method<&LuaDrivenComponent::GetBindLuaTable>()
                         .Method<&LuaDrivenComponent::CallLuaFunction>()
                         .Method<&LuaDrivenComponent::Awake>()
                         .Method<&LuaDrivenComponent::Start>()
                         .Method<&LuaDrivenComponent::OnDestroy>();
}

}  // namespace global
