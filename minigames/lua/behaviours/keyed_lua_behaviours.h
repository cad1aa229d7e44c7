#pragma once

#include <cstdint>

#include "engine/object/replaceable.h"
#include "minigames/base/named_objects.h"
#include "minigames/lua/behaviours/injection.h"
#include "minigames/lua/behaviours/lua_driven_component.h"

namespace global {

// For scripts the plain slots of GameLuaBehaviour_3 are classes of their own.
template <class T>
struct KeyedSlot : InjectionSlot<T> {};

// A script-driven component whose named objects are one list. It keeps each function that it has
// found, but for those of contacts.
template <class Variant>
class KeyedLuaBehaviour : public zerk::NamedObjects<Variant, LuaDrivenComponent> {
 public:
  ByName<scenix::Ref<scenix::Object>> objDic;  // as it was at the set-up

  // For editing tools; the running game can't change the list.
  SCENIX_REPLACEABLE void Add(const std::string&, scenix::Ref<scenix::Object>) {}
  SCENIX_REPLACEABLE void Remove(const std::string&) {}
  SCENIX_REPLACEABLE void Clear() {}
  SCENIX_REPLACEABLE void Sort() {}

 protected:
  explicit KeyedLuaBehaviour(std::string_view globalPrefix)
      : KeyedLuaBehaviour::NamedObjects(globalPrefix) {}
  void Fill() override {
    objDic = std::make_shared<typename KeyedLuaBehaviour::Map>(this->GetAll());
  }
};

// Its global functions begin with "Zerk_Perfect_Base_New_".
class GameLuaBehaviour_New : public KeyedLuaBehaviour<GameLuaBehaviour_New> {
 public:
  GameLuaBehaviour_New() : KeyedLuaBehaviour("Zerk_Perfect_Base_New_") {}
};

// Makes its table itself: at Awake it calls New of the module AwakeStartLuaSrcName, and then the
// table's Awake. Errors of the script are sent to the analytics instead of the caller, but for
// those of the frame's callbacks and of CallLuaFunction.
class GameLuaBehaviour_3 : public KeyedLuaBehaviour<GameLuaBehaviour_3> {
 public:
  GameLuaBehaviour_3();

  // All named values in one table. Of one name the last counts: objects, then the lists below.
  scenix::LuaTable luaData;
  SharedSlots<KeyedSlot<int64_t>> longObj;
  SharedSlots<KeyedSlot<std::string>> stringObj;
  SharedSlots<KeyedSlot<double>> doubleObj;
  ByName<scenix::SharedRef<KeyedSlot<int64_t>>> longObjDic;
  ByName<scenix::SharedRef<KeyedSlot<std::string>>> stringObjDic;
  ByName<scenix::SharedRef<KeyedSlot<double>>> doubleObjDic;
  bool isShowTableV = false;  // for editing tools

  static void TrackEvent(const std::string& ev, const scenix::SharedRef<scenix::ValueMap>& dic,
                         int32_t jsonModule);

  void Awake() override;
  void OnContact(const scenix::Contact& contact) override;

 private:
  void Fill() override;
  void ForwardLifeCycle(Callback callback) override;
  void MakeInstance();
  template <class Work>
  void Reporting(const Work& work);
};

using GameLuaObjectData = zerk::NamedObject<GameLuaBehaviour_New>;
using GameLuaObjectData_3 = zerk::NamedObject<GameLuaBehaviour_3>;

}  // namespace global
