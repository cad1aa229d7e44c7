/*
 * Ties scripts to the scene's frames and activations: one shared agent calls a bound function in
 * each frame, and a second component sends its object back to a pool after a delay.
 */
#include "minigames/games/squad/agents.h"

#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "minigames/base/script_table.h"
#include "minigames/casualgame/root/tulm_game.h"
#include "minigames/casualgame/scripting/lua_behv.h"
#include "minigames/games/squad/slot_table.h"

namespace hxsquadsally {

using namespace scenix;

Ref<BehvAgent> BehvAgent::Instance() {
  return OnDemand(instance_);
}

void BehvAgent::BindLua(const LuaTable& t) {
  UpdateFunc = zerk::FindFunction(t, "Update").To<void(float)>();
}

void BehvAgent::Destroy() {
  UpdateFunc = nullptr;
  // Cleared so that the next Instance makes a new agent instead of returning the one being
  // destroyed.
  instance_ = nullptr;
  scenix::Destroy(GetSceneObject());
}

void BehvAgent::Update() {
  if (UpdateFunc.HasEnded()) UpdateFunc = nullptr;
  // Calls a copy, because the script may call BindLua or Destroy, which replace UpdateFunc in the
  // middle of the call.
  if (const auto update = UpdateFunc) update(Time::Delta());
}

void AutoRecyclePoolHepler::Awake() {
  _luaComp = GetSceneObject()->GetComponent<CasualGame::lib_Pelvar::LuaBehv>();
}

void AutoRecyclePoolHepler::OnEnable() {
  // A timer left from an earlier activation would cut this one short.
  m_autoRcycleTimer.Stop();
  m_autoRcycleTimer = StartRoutine(
      CasualGame::lib_Pelvar::TulmG::TulmGame::ReturnObjectAfter(_luaComp, m_autoRecycleTime));
}

namespace {

const auto kAgent = Register<BehvAgent, Component>()
                        .Property<&BehvAgent::Instance>()
                        .Method<&BehvAgent::BindLua>()
                        .Method<&BehvAgent::Destroy>();

const auto kRecycler =
    Register<AutoRecyclePoolHepler, Component>().Field<&AutoRecyclePoolHepler::m_autoRecycleTime>();

}  // namespace

}  // namespace hxsquadsally
