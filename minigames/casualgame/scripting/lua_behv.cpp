/*
 * Joins a scene object to its Lua script through the GameLuaBehaviour beside it. Loading or
 * validating fills in the references and copies the switches; waking then queues a handler that
 * gives the object to the current TulmGame once the scene is inited. Init() queues the same
 * hand-over again. The singleton adds an inited flag and an event for those who wait for it, and
 * LuaShowData merely sees to it that a LuaBehv is there.
 */
#include "minigames/casualgame/scripting/lua_behv.h"

#include <utility>

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "minigames/casualgame/root/tulm_game.h"
#include "minigames/casualgame/root/tulm_refers.h"
#include "minigames/casualgame/scripting/lua_behv_event.h"
#include "minigames/casualgame/scripting/lua_data.h"
#include "minigames/lua/behaviours/game_lua_behaviour.h"

namespace CasualGame::lib_Pelvar {

using namespace scenix;
using global::GameLuaBehaviour;
using TulmG::TulmGame;

// Can be called repeatedly, since a LuaBehv that is present is returned as it is. The component
// must sit on an object, as its owner is used unchecked.
Ref<LuaBehv> LuaBehv::Beside(const Component& component) {
  SceneObject& object = *component.GetSceneObject();
  const Ref<LuaBehv> present = object.GetComponent<LuaBehv>();
  if (present) return present;
  const Ref<LuaBehv> added = object.AddComponent<LuaBehv>();
  if (!object.IsActiveInHierarchy()) added->OnLoaded();  // it came too late to be told
  return added;
}

void LuaBehv::RequireBehaviour() {
  SceneObject& object = *GetSceneObject();
  if (!object.GetComponent<GameLuaBehaviour>()) object.AddComponent<GameLuaBehaviour>();
}

// References that are already set are kept; only empty ones are looked up. isStaticType is not
// handed over here but in SetUpAsEditingTool().
void LuaBehv::OnValidate() {
  // Has to come first: luaBehaviour is used without a test below, and this makes sure that the
  // look-up finds one.
  RequireBehaviour();
  const SceneObject& object = *GetSceneObject();
  if (!luaName2.empty()) luaName = luaName2;
  if (!luaData) luaData = object.GetComponent<LuaData>();
  if (!luaBehaviour) luaBehaviour = object.GetComponent<GameLuaBehaviour>();
  luaBehaviour->SetEnabled(false);
  if (!referCol) referCol = object.GetComponent<TulmG::TulmReferCollection>();
  luaBehaviour->isLuaHaveLifeCycle = isLuaHaveLifeCycle;
  luaBehaviour->isUpdate = isUpdate;
  luaBehaviour->isFixedUpdate = isFixedUpdate;
  luaBehaviour->isLateUpdate = isLateUpdate;
}

// The first LuaBehv to be loaded sets up all those on its object. It has to, because its
// OnValidate() adds the GameLuaBehaviour, and with that present the OnLoaded() of the others
// returns at once.
void LuaBehv::OnLoaded() {
  const SceneObject& object = *GetSceneObject();
  if (object.GetComponent<GameLuaBehaviour>()) return;
  for (const Ref<Component>& behv : object.GetComponents(ClassOf<LuaBehv>())) {
    static_cast<LuaBehv&>(*behv).SetUpAsEditingTool();
  }
}

void LuaBehv::SetUpAsEditingTool() {
  // Virtual, and needed before the lines below: it sets luaBehaviour, and a singleton turns
  // isStaticType on in it.
  OnValidate();
  if (GetSceneObject()->GetComponent<BehvFunc::LuaBehvEvent>()) hasLuaBehvEvent = true;
  luaBehaviour->isStaticType = isStaticType;
  luaBehaviour->AwakeStartLuaSrcName = isStaticType ? luaName : "";
}

// Does nothing when there is no root at that moment.
void LuaBehv::CreateLuaSide() {
  if (TulmGame::Instance) TulmGame::Instance->CreateLuaComponent(GetSceneObject());
}

void LuaBehv::Awake() {
  RequireBehaviour();
  if (forceValidate) OnValidate();
  // With debug on, luaName "Door" and the name "Gate", waking logs "Door : Gate Awake".
  const auto tell = [](const LuaBehv& behv, std::string_view step) {
    if (!behv.debug) return;
    Log::WriteLine(LogLevel::Log, Format("{0} : {1} {2}", behv.luaName, behv.GetName(), step), {},
                   &behv);
  };
  tell(*this, "Awake");
  // The component may end while it waits, or during CreateLuaSide(), which hands the object to
  // scripts. So self is tested before each use.
  TulmGame::RegisterOnAsyncInited([self = Ref<LuaBehv>(this), tell] {
    if (self) self->CreateLuaSide();
    if (self) tell(*self, "CreateLuaComponent");
  });
}

// Each call queues one more hand-over, so two calls before the scene is inited give the object to
// the scripts twice. It logs whatever debug says.
void LuaBehv::Init() {
  if (forceValidate) OnValidate();
  TulmGame::RegisterOnAsyncInited([self = Ref<LuaBehv>(this)] {
    if (self) self->CreateLuaSide();
    if (self) Log::Info("LuaBehv : Inited : {0} : {1} ", self->GetName(), self->luaName);
  });
}

// Without a luaBehaviour, which OnValidate() fills in, the call is dropped silently.
void LuaBehvSingleton::CallLuaFunction(const std::string& str) {
  if (luaBehaviour) luaBehaviour->CallLuaFunction(str.empty() ? CallLuaFunctionStr : str);
}

// Overrides whatever value was stored, so a singleton is always validated as a static type.
void LuaBehvSingleton::OnValidate() {
  isStaticType = true;
  LuaBehv::OnValidate();
}

bool LuaBehvSingleton::needAysncInit() const {
  return false;
}

bool LuaBehvSingleton::isAsyncInited() const {
  return isAsyncInited_;
}

// Changes the flag only; waiting handlers are run by SetAysncInitBool().
void LuaBehvSingleton::SetAsyncInited(bool isInited) {
  isAsyncInited_ = isInited;
}

// False takes the flag back and leaves the handlers in the event.
void LuaBehvSingleton::SetAysncInitBool(bool bo) {
  isAsyncInited_ = bo;
  if (bo) TulmG::RunOnce(onAsyncInited);
}

// Does not look at isAsyncInited_: the event is run right after the handler is added, along with
// others still in it.
void LuaBehvSingleton::RegisterOnAsyncInited(Delegate<void()> a) {
  onAsyncInited.Add(std::move(a));
  TulmG::RunOnce(onAsyncInited);
}

void LuaShowData::OnLoaded() {
  LuaBehv::Beside(*this);
}

// Repeats the step of OnLoaded(); since Beside() returns a LuaBehv that is present, no second one
// is added.
void LuaShowData::Awake() {
  LuaBehv::Beside(*this);
}

namespace {

// luaComp is among the fields because the scripts put their table there.
const auto kBehv = Register<LuaBehv, TulmG::TulmBehv>()
                       .Rank(-10)
                       .Field<&LuaBehv::forceValidate>()
                       .Field<&LuaBehv::debug>()
                       .Field<&LuaBehv::luaName>()
                       .Field<&LuaBehv::fullPath>()
                       .Field<&LuaBehv::luaName2>()
                       .Field<&LuaBehv::isStaticType>()
                       .Field<&LuaBehv::isLuaHaveLifeCycle>()
                       .Field<&LuaBehv::isUpdate>()
                       .Field<&LuaBehv::isFixedUpdate>()
                       .Field<&LuaBehv::isLateUpdate>()
                       .Field<&LuaBehv::luaBehaviour>()
                       .Field<&LuaBehv::luaData>()
                       .Field<&LuaBehv::referCol>()
                       .Field<&LuaBehv::hasLuaBehvEvent>()
                       .Field<&LuaBehv::luaComp>()
                       .Method<&LuaBehv::OnValidate>()
                       .Method<&LuaBehv::Init>()
                       .Method<&LuaBehv::GetLuaComp>()
                       .Method<&LuaBehv::GetLuaComps>()
                       .Method<&LuaBehv::GetLuaCompInChildren>()
                       .Method<&LuaBehv::GetLuaCompsInChildren>()
                       .Method<&LuaBehv::GetLuaCompInParent>()
                       .Method<&LuaBehv::GetLuaCompsInParent>();

// Assigning isAsyncInited goes through SetAsyncInited(), so it runs no handlers; a script that
// wants them run calls SetAysncInitBool.
const auto kSingleton =
    Register<LuaBehvSingleton, LuaBehv>()
        .Rank(-11)
        .Field<&LuaBehvSingleton::CallLuaFunctionStr>()
        .Field<&LuaBehvSingleton::onAsyncInited>()
        .Property<&LuaBehvSingleton::needAysncInit>()
        .Property<&LuaBehvSingleton::isAsyncInited, &LuaBehvSingleton::SetAsyncInited>()
        .Method<&LuaBehvSingleton::CallLuaFunction>()
        .Method<&LuaBehvSingleton::SetAysncInitBool>()
        .Method<&LuaBehvSingleton::RegisterOnAsyncInited>();

const auto kShowData = Register<LuaShowData, Component>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar
