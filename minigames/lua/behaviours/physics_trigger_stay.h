#pragma once

#include <array>

#include "engine/lua/lua_env.h"
#include "engine/physics/contact.h"
#include "engine/scene/component.h"

namespace global {

// Tells the bound table of lasting contacts, in every physics step, where a switch asks for it. A
// function that was found is kept, also when another table is bound.
class PhysicsTriggerStay : public scenix::Component, public scenix::ContactReceiver {
 public:
  bool isOnTriggerStay = false;
  bool isOnTriggerStay2D = false;
  bool isOnCollisionStay = false;
  bool isOnCollisionStay2D = false;

  void BindLuaTable(const scenix::LuaReference& obj);  // anything but a table unbinds

  bool Hears(scenix::ContactKind kind) const override;
  void OnContact(const scenix::Contact& contact) override;

 private:
  scenix::LuaTable curLuaTable;
  std::array<scenix::LuaFunction, scenix::kContactKinds> functions_;
};

}  // namespace global
