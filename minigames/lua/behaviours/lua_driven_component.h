#pragma once

#include <array>
#include <string>
#include <string_view>

#include "engine/lua/lua_env.h"
#include "engine/physics/colliders.h"
#include "engine/physics/contact.h"
#include "engine/scene/component.h"
#include "minigames/base/script_table.h"

namespace global {

// The base of components that hand their callbacks to scripts of the main environment, in one of
// two ways:
//
//   static     to the global function of the callback's name after a prefix, with the component
//   instance   to the bound table's function of that name, with the table and the component
//
// For a contact that begins or ends, the other collider or the collision comes second. A missing
// function or table is passed over, as is one whose environment has ended. Errors of scripts reach
// the caller.
class LuaDrivenComponent : public scenix::Component, public scenix::ContactReceiver {
 public:
  bool isStaticType = true;
  std::string AwakeStartLuaSrcName;
  // Which callbacks are handed on; contacts always are.
  bool isLuaHaveLifeCycle = false;
  bool isUpdate = false;
  bool isFixedUpdate = false;
  bool isLateUpdate = false;
  bool isInit = false;  // it has been set up
  scenix::LuaTable curLuaTable;

  // Anything but a table unbinds. The first call makes up for the OnEnable that the table missed,
  // if the object's own flag is active.
  void BindLuaTable(const scenix::LuaReference& obj);
  scenix::LuaTable GetBindLuaTable() const;
  // The static way looks for it in the global table named AwakeStartLuaSrcName.
  void CallLuaFunction(const std::string& funtionName);

  void Awake() override;
  void OnEnable() override;
  void Start() override;
  void FixedUpdate() override;
  void Update() override;
  void LateUpdate() override;
  void OnDisable() override;
  void OnDestroy() override;
  void OnContact(const scenix::Contact& contact) override;

 protected:
  enum class Callback {
    Awake,
    OnEnable,
    Start,
    OnDisable,
    OnDestroy,
    Update,
    FixedUpdate,
    LateUpdate
  };
  enum class LookUp {
    EveryCall,
    UntilFound,  // and then kept, also when another table is bound
    AtBinding
  };

  explicit LuaDrivenComponent(std::string_view globalPrefix) : globalPrefix_(globalPrefix) {}

  // In Awake, once, before luaTable is taken. An Error is logged as a warning.
  virtual void Fill() = 0;
  virtual LookUp GetLookUp(Callback) const { return LookUp::UntilFound; }
  virtual void OnBound() {}
  virtual void ForwardLifeCycle(Callback callback);

  void Forward(Callback callback);
  void LookUpBothWays(Callback callback);
  void CallWithContact(scenix::LuaFunction function, const scenix::Contact& contact);

 private:
  static constexpr size_t kCallbacks = static_cast<size_t>(Callback::LateUpdate) + 1;

  scenix::LuaFunction Find(std::string_view name, bool isGlobal) const;
  void Call(scenix::LuaFunction function);

  const std::string_view globalPrefix_;
  scenix::LuaTable luaTable;  // the globals
  bool isCarryEnableFunDone = false;
  std::array<scenix::LuaFunction, kCallbacks> globalFunctions_;
  std::array<scenix::LuaFunction, kCallbacks> tableFunctions_;
};

// Calls a function with `first` and what scripts get of a contact.
template <class First>
void CallForContact(scenix::LuaFunction function, const First& first,
                    const scenix::Contact& contact) {
  if (!zerk::IsLive(function)) return;
  if (contact.collision)
    function.Call(first, contact.collision);
  else
    function.Call(first, contact.other);
}

}  // namespace global
