// Finding the scripts' tables by the names of their LuaBehvs.
#include "engine/object/register.h"
#include "engine/scene/async_copy.h"
#include "minigames/casualgame/root/tulm_refers.h"
#include "minigames/casualgame/scripting/lua_behv.h"
#include "minigames/casualgame/scripting/lua_data.h"

namespace CasualGame::lib_Pelvar {

using namespace scenix;
using Tables = LuaBehv::Tables;
using Name = const std::string&;

namespace {

using Found = std::vector<Ref<Component>>;

Found Beside(const Ref<Object>& from) {
  return SceneObjectOf(from)->GetComponents(ClassOf<LuaBehv>());
}

Found Below(const Ref<Object>& from) {
  // Takes in the object's own LuaBehvs as well as those below it, but not those of inactive
  // children.
  return SceneObjectOf(from)->GetComponentsInChildren(ClassOf<LuaBehv>(), Include::ActiveOnly);
}

// Gathers from the object upwards, so the nearest come first. The object's own are taken whether
// it is active or not.
Found Above(const Ref<Object>& from) {
  Found found = Beside(from);
  for (auto object = SceneObjectOf(from)->GetParent(); object; object = object->GetParent()) {
    // Passes over an inactive parent without ending the walk, as one further up may still be
    // active.
    if (!object->IsActiveInHierarchy()) continue;
    for (const Ref<Component>& behv : Beside(object)) found.push_back(behv);
  }
  return found;
}

// Compares components by identity, so a LuaBehv that asks about itself is left out, while a scene
// object passed as skipped matches nothing. The cast holds because the three gatherers above ask
// for LuaBehvs alone.
Tables Named(const Found& found, Name name, const Ref<Object>& skipped) {
  Tables tables;
  for (const Ref<Component>& component : found) {
    const auto& behv = static_cast<const LuaBehv&>(*component);
    if (component != skipped && behv.luaName == name) tables.push_back(behv.luaComp);
  }
  return tables;
}

// When nothing was found the table is empty, which scripts see as nil.
LuaTable First(const Tables& tables) {
  return tables.empty() ? LuaTable() : tables.front();
}

}  // namespace

LuaTable LuaBehv::GetLuaComp(Name name) const {
  return First(GetLuaComps(name));
}

// Gives only the others beside this one, whereas LuaBehvExt::GetLuaComps counts the given
// component too. With LuaBehvs 2 and 3 of one name on an object, GetLuaComp called on 2 gives 3,
// but through LuaBehvExt it gives 2.
Tables LuaBehv::GetLuaComps(Name name) const {
  // The namespace is spelled out because LuaBehv has a Beside of its own, which would hide the
  // helper.
  return Named(lib_Pelvar::Beside(this), name, this);
}

LuaTable LuaBehv::GetLuaCompInChildren(Name name) const {
  return LuaBehvExt::GetLuaCompInChildren(this, name);
}

Tables LuaBehv::GetLuaCompsInChildren(Name name) const {
  return LuaBehvExt::GetLuaCompsInChildren(this, name);
}

LuaTable LuaBehv::GetLuaCompInParent(Name name) const {
  return LuaBehvExt::GetLuaCompInParent(this, name);
}

Tables LuaBehv::GetLuaCompsInParent(Name name) const {
  return LuaBehvExt::GetLuaCompsInParent(this, name);
}

Ref<LuaBehv> LuaBehvExt::GetLuaBehv(From go) {
  return SceneObjectOf(go)->GetComponent<LuaBehv>();
}

Ref<LuaData> LuaBehvExt::GetLuaData(From go) {
  return SceneObjectOf(go)->GetComponent<LuaData>();
}

Ref<TulmG::TulmReferCollection> LuaBehvExt::GetTulmReferCollection(From go) {
  return SceneObjectOf(go)->GetComponent<TulmG::TulmReferCollection>();
}

// Goes by no name: it takes the LuaBehv that GetComponent gives, and without one the result is
// empty.
LuaTable LuaBehvExt::GetLuaComp(From comp) {
  const Ref<LuaBehv> behv = GetLuaBehv(comp);
  return behv ? behv->luaComp : LuaTable();
}

LuaTable LuaBehvExt::GetLuaComp(From comp, Name name) {
  return First(GetLuaComps(comp, name));
}

Tables LuaBehvExt::GetLuaComps(From comp, Name name) {
  return Named(Beside(comp), name, nullptr);
}

LuaTable LuaBehvExt::GetLuaCompInChildren(From comp, Name name) {
  return First(GetLuaCompsInChildren(comp, name));
}

Tables LuaBehvExt::GetLuaCompsInChildren(From comp, Name name) {
  return Named(Below(comp), name, comp);
}

LuaTable LuaBehvExt::GetLuaCompInParent(From comp, Name name) {
  return First(GetLuaCompsInParent(comp, name));
}

Tables LuaBehvExt::GetLuaCompsInParent(From comp, Name name) {
  return Named(Above(comp), name, comp);
}

namespace {
// GetLuaComp has two forms, so Overload must pick each by its signature. GetLuaData is offered
// under a second name as well.
const auto kExt = Register<LuaBehvExt>()
                      .Method<&LuaBehvExt::GetLuaBehv>()
                      .Method<&LuaBehvExt::GetLuaData>()
                      .MethodNamed<&LuaBehvExt::GetLuaData>("GetLuaLuaData")
                      .Method<&LuaBehvExt::GetTulmReferCollection>()
                      .Method<Overload<LuaTable(Ref<Object>)>(&LuaBehvExt::GetLuaComp)>()
                      .Method<Overload<LuaTable(Ref<Object>, Name)>(&LuaBehvExt::GetLuaComp)>()
                      .Method<&LuaBehvExt::GetLuaComps>()
                      .Method<&LuaBehvExt::GetLuaCompInChildren>()
                      .Method<&LuaBehvExt::GetLuaCompsInChildren>()
                      .Method<&LuaBehvExt::GetLuaCompInParent>()
                      .Method<&LuaBehvExt::GetLuaCompsInParent>()
                      .Extensions();
}

}  // namespace CasualGame::lib_Pelvar
