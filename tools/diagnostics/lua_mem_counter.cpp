#include "tools/diagnostics/lua_mem_counter.h"

#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "luahost/lua_manager.h"

namespace global {

using namespace scenix;
using Druv::Script::LuaManager;

void LuaMemCounter::Start() {
  m_Text = GetSceneObject()->GetComponent<UIText>();
}

void LuaMemCounter::Update() {
  m_Text->SetText(
      Format("Lua:{0} mb", LuaManager::Instance ? LuaManager::GetLuaMemory() / 1024 : 0));
}

namespace {
const auto kLuaMemCounter = Register<LuaMemCounter, Component>().Field<&LuaMemCounter::display>();
}  // namespace

}  // namespace global
