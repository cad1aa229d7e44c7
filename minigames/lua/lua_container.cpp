/*
 * Passes a component's callbacks on to a bound object, which may be a script's table, and lets
 * scripts find or add components on an object or its child. A bound table is wrapped in a
 * TableObject, which turns each callback into a call by the same name. The callbacks go through
 * Forward, which lets go of the object once its environment has ended; those for disabling and
 * destroying go through ForwardQuietly, which also swallows other errors.
 */
#include "minigames/lua/lua_container.h"

#include <exception>

#include "engine/lua/script_table.h"
#include "engine/object/register.h"

namespace zerk::MiniGameBase {

using namespace scenix;

namespace {

class TableObject final : public ILuaGameObject, ScriptTable {
 public:
  using ScriptTable::ScriptTable;

  void OnEnable() override { Call("OnEnable"); }
  void OnDisable() override { Call("OnDisable"); }
  void Update() override { Call("Update"); }
  void FixedUpdate() override { Call("FixedUpdate"); }
  void LateUpdate() override { Call("LateUpdate"); }
  void OnDestroy() override { Call("OnDestroy"); }
};

}  // namespace

void LuaContainer::BindLuaGameObject(const SharedRef<ILuaGameObject>& object) {
  luaGameObject = object;
}

void LuaContainer::Forward(void (ILuaGameObject::*callback)()) try {
  // The local copy keeps the object alive during its callback, which may itself bind another
  // object or clear the field. With nothing bound, nothing happens.
  if (const auto object = luaGameObject) ((*object).*callback)();
} catch (const ScriptEnded&) {
  // The table can't be called any more, so later callbacks find nothing bound and return instead
  // of throwing again.
  luaGameObject = nullptr;
}

// Catches what Forward lets through, so a script's error doesn't interrupt the disabling or
// destroying of the object. Anything not derived from std::exception would end the program here.
void LuaContainer::ForwardQuietly(void (ILuaGameObject::*callback)()) noexcept try {
  Forward(callback);
} catch (const std::exception&) {
}

void LuaContainer::OnEnable() {
  Forward(&ILuaGameObject::OnEnable);
}

void LuaContainer::OnDisable() {
  ForwardQuietly(&ILuaGameObject::OnDisable);
}

void LuaContainer::Update() {
  Forward(&ILuaGameObject::Update);
}

void LuaContainer::FixedUpdate() {
  Forward(&ILuaGameObject::FixedUpdate);
}

void LuaContainer::LateUpdate() {
  Forward(&ILuaGameObject::LateUpdate);
}

void LuaContainer::OnDestroy() {
  ForwardQuietly(&ILuaGameObject::OnDestroy);
  // Let go only after the last callback, so that a script that still holds the destroyed container
  // doesn't keep the table alive through it.
  luaGameObject = nullptr;
}

Ref<Component> GameObjectComs::RegisterCom(Object go, const Class& comType, std::string_view path) {
  const Ref<Transform> child = go->GetTransform()->Find(path);
  return child ? child->GetSceneObject()->GetComponent(comType) : nullptr;
}

// Doesn't look for a component that is already there, unlike AddOrGetLuaContainer.
Ref<Component> GameObjectComs::AddCom(Object go, const Class& comType, std::string_view path) {
  const Ref<Transform> child = go->GetTransform()->Find(path);
  return child ? child->GetSceneObject()->AddComponent(comType) : nullptr;
}

Ref<LuaContainer> GameObjectComs::GetLuaContainer(Object go) {
  return go->GetComponent<LuaContainer>();
}

Ref<LuaContainer> GameObjectComs::AddOrGetLuaContainer(Object go) {
  const Ref<LuaContainer> present = GetLuaContainer(go);
  return present ? present : go->AddComponent<LuaContainer>();
}

namespace {

// TakesTable is what lets a script assign a plain table to luaGameObject.
const auto kInterface = Register<ILuaGameObject>()
                            .NoHotfix()
                            .Method<&ILuaGameObject::OnEnable>()
                            .Method<&ILuaGameObject::OnDisable>()
                            .Method<&ILuaGameObject::Update>()
                            .Method<&ILuaGameObject::FixedUpdate>()
                            .Method<&ILuaGameObject::LateUpdate>()
                            .Method<&ILuaGameObject::OnDestroy>()
                            .TakesTable<TableObject>();

const auto kContainer = Register<LuaContainer, Component>()
                            .Field<&LuaContainer::luaGameObject>()
                            .Method<&LuaContainer::BindLuaGameObject>();

const auto kComs = Register<GameObjectComs>()
                       .Method<&GameObjectComs::RegisterCom>("")
                       .Method<&GameObjectComs::AddCom>("")
                       .Method<&GameObjectComs::GetLuaContainer>()
                       .Method<&GameObjectComs::AddOrGetLuaContainer>();

}  // namespace

}  // namespace zerk::MiniGameBase
