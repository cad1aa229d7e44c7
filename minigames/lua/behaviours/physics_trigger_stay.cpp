/*
 * Passes lasting contacts to the functions of one bound Lua table. Hears tells which kinds are
 * wanted, from the table and the four switches, and OnContact finds the function by the callback
 * name of the kind, keeps it in a slot for that kind and calls it with the table.
 */
#include "minigames/lua/behaviours/physics_trigger_stay.h"

#include "engine/object/register.h"
#include "minigames/base/script_table.h"
#include "minigames/lua/behaviours/lua_driven_component.h"

namespace global {

using namespace scenix;

void PhysicsTriggerStay::BindLuaTable(const LuaReference& obj) {
  curLuaTable = zerk::AsTable(obj);
}

// False for every kind while no table is bound, and for contacts that begin or end whatever the
// switches say.
bool PhysicsTriggerStay::Hears(ContactKind kind) const {
  return curLuaTable && ((kind == ContactKind::TriggerStay && isOnTriggerStay) ||
                         (kind == ContactKind::TriggerStay2D && isOnTriggerStay2D) ||
                         (kind == ContactKind::CollisionStay && isOnCollisionStay) ||
                         (kind == ContactKind::CollisionStay2D && isOnCollisionStay2D));
}

void PhysicsTriggerStay::OnContact(const Contact& contact) {
  LuaFunction& function = functions_[static_cast<size_t>(contact.kind)];
  // An empty slot is filled at the first contact that finds a function; until then each contact
  // looks again.
  if (!function) function = zerk::FindFunction(curLuaTable, GetCallbackName(contact.kind));
  CallForContact(function, curLuaTable, contact);
}

namespace {
const auto kStay = Register<PhysicsTriggerStay, Component>()
                       .Field<&PhysicsTriggerStay::isOnTriggerStay>()
                       .Field<&PhysicsTriggerStay::isOnTriggerStay2D>()
                       .Field<&PhysicsTriggerStay::isOnCollisionStay>()
                       .Field<&PhysicsTriggerStay::isOnCollisionStay2D>()
                       .Method<&PhysicsTriggerStay::BindLuaTable>();
}

}  // namespace global
