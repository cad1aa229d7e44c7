// The root, its managers and the scene's start-up. Its facades are in tulm_game_facades.cpp.
#include "minigames/casualgame/root/tulm_game.h"

#include <algorithm>
#include <utility>

#include "engine/base/log.h"
#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "minigames/casualgame/root/tulm_game_path.h"

namespace CasualGame::lib_Pelvar::TulmG {

using namespace scenix;
using Manager = TulmGame::Manager;

// Don't rely on Instance here: this runs at rank -1049, and TulmGameEntry sets Instance in its own
// Awake at -50. Inside the class the member TulmGamePath hides the type of the same name, hence
// the TulmG:: before it.
void TulmGame::Awake() {
  TulmG::TulmGamePath::instance = TulmGamePath;
  TulmG::TulmGamePath::GameNameStatic = gameName();
}

void TulmGame::SetAsInstance() {
  Instance = this;
}

void TulmGame::SetInstanceAsNull() {
  Instance = nullptr;
}

bool TulmGame::isAysncInit() const {
  return false;
}

bool TulmGame::DebugMgr() {
  return Instance && Instance->debugMgr;
}

bool TulmGame::ApplicationIsQuitting() {
  return Instance && Instance->_applicationIsQuitting;
}

std::optional<std::string> TulmGame::gameName() const {
  return TulmGamePath ? std::optional(TulmGamePath->gameName) : std::nullopt;
}

Ref<Camera> TulmGame::mainCam() {
  // The engine's camera is looked up only while none is held, so a later change of the engine's
  // main camera goes unnoticed until SetMainCam is given a null one.
  if (!_mainCam) _mainCam = Camera::GetMain();
  return _mainCam;
}

void TulmGame::SetMainCam(Ref<Camera> camera) {
  _mainCam = camera;
}

void TulmGame::CreateLuaComponent(ObjectRef go) {
  if (createLuaComponentDel) createLuaComponentDel(go);
}

void TulmGame::DestroyTulm(Ref<SceneObject> obj) {
  Destroy(obj);
}

void TulmGame::RegisterOnAsyncInited(Action a) {
  if (!IsInited)
    onInited.Add(std::move(a));
  else if (a)
    a();
}

void TulmGame::SetInited() {
  // The flag goes up before the actions run. RunOnce has emptied the event by then, so an action
  // that registers another gets it run at once; with the flag still down it would be left in the
  // event. A second call returns here.
  if (std::exchange(IsInited, true)) return;
  RunOnce(onInited);
  Log::Info("mgr inited");
}

bool TulmGame::IsAllAysncInited() {
  // Without a root, or with nothing in initDict, the answer is true, so StartUp goes on. With {A:
  // true, B: false} it is false until B reports through SetInitBool.
  return !Instance ||
         std::ranges::all_of(Instance->initDict, [](const auto& entry) { return entry.second; });
}

void TulmGame::SetInitBool(Manager singleton, bool bo) {
  // Only a manager already in initDict is changed. One that reports earlier loses nothing, as
  // Enter reads its flag when it is registered.
  if (bool* flag = Instance ? Instance->initDict.Find(singleton) : nullptr) *flag = bo;
}

bool TulmGame::IsFree(std::string_view key, std::string_view shownAs, bool warns) const {
  const bool isFree = !mgrDict.Contains(key);
  // A taken name gives a warning if the caller asks for it, even with debugMgr off; the other
  // outcomes are logged only with debugMgr on.
  if (!isFree && warns)
    Log::Warning("mgr exist : {0}", shownAs);
  else if (debugMgr)
    Log::Info(isFree ? "add mgr : {0}" : "mgr exist : {0}", shownAs);
  return isFree;
}

void TulmGame::Enter(std::string_view key, const Manager& manager) {
  const auto* singleton = dynamic_cast<const ITulmSingleton*>(&*manager);
  const auto* async = dynamic_cast<const ITulmAsync*>(manager.Get());
  if (singleton != nullptr && async != nullptr && singleton->needAysncInit()) {
    // Starts from the manager's present state, so one that got ready before it was registered
    // isn't waited for. Entering the same manager under a second name just refreshes this entry.
    initDict.Set(manager, async->isAsyncInited());
  }
  mgrDict.Set(key, manager);
  mgrNameList.emplace_back(key);
}

Manager TulmGame::EnterAndName(std::string_view key, const Manager& manager) {
  Enter(key, manager);
  // The count is read after Enter, so the first manager becomes 1:key. It is a count, not an id:
  // with three entered and one removed, the next one is numbered 3 again.
  manager->SetName(Format("{0}:{1}", mgrNameList.size(), key));
  return manager;
}

void TulmGame::AddMgr(const Class& t, Manager obj) {
  // Keeps the object's own name, unlike EnterAndName. When two managers of one class come through
  // here, the first stays registered and the second isn't put in initDict, so start-up doesn't
  // wait for it.
  if (Instance && Instance->IsFree(t.GetShortName(), t.GetFullName(), false)) {
    Instance->Enter(t.GetShortName(), obj);
  }
}

Manager TulmGame::AddMgr(const Class& t) {
  if (!Instance) return nullptr;
  const std::string_view key = t.GetShortName();
  // Only the registry is checked: a component below the root that hasn't been registered isn't
  // looked for, and a second one is made.
  if (!Instance->IsFree(key, t.GetFullName(), false)) return GetMgr(t);
  const Ref<SceneObject> object = SceneObject::Create(key);
  object->GetTransform()->SetParent(Instance->GetTransform());
  return Instance->EnterAndName(key, object->AddComponent(t));
}

Manager TulmGame::AddMgr(Manager tt) {
  if (!Instance) return nullptr;
  const Class& type = *tt->GetClass();
  if (!Instance->IsFree(type.GetShortName(), type.GetFullName(), true)) return GetMgr(type);
  return Instance->EnterAndName(type.GetShortName(), tt);
}

Manager TulmGame::AddMgrByName(Manager tt, const std::string& name) {
  if (!Instance) return nullptr;
  return Instance->IsFree(name, name, true) ? Instance->EnterAndName(name, tt) : GetMgrByName(name);
}

Manager TulmGame::GetMgr(const Class& t) {
  if (!Instance) return nullptr;
  if (const Manager* known = Instance->mgrDict.Find(t.GetShortName())) {
    // Two classes may share a short name, and the static_cast in the template GetMgr relies on
    // this check. An entry whose manager is null passes it and gives null, without a new search.
    if (*known && !(*known)->GetClass()->IsA(t)) {
      throw Error(Format("the manager {0} is no {1}", t.GetShortName(), t.GetFullName()));
    }
    return known->Get();
  }
  // A failure isn't remembered, so asking for an absent manager searches the children each time.
  // One that is found is entered under the short name of t, the class asked for.
  const Manager found = Instance->GetSceneObject()->GetComponentInChildren(t, Include::Inactive);
  if (found) AddMgr(t, found);
  return found;
}

Manager TulmGame::GetMgrByName(std::string_view name) {
  const Manager* known = Instance ? Instance->mgrDict.Find(name) : nullptr;
  return known == nullptr ? nullptr : known->Get();
}

bool TulmGame::RemoveMgr(const Class& t) {
  const std::string_view key = t.GetShortName();
  if (!Instance || !Instance->mgrDict.Contains(key)) return false;
  // Copied out first, since the map's entry goes next while initDict and the object still have to
  // be dealt with.
  const Manager manager = Instance->mgrDict[key];
  Instance->mgrDict.Erase(key);
  std::erase(Instance->mgrNameList, key);
  Instance->initDict.Erase(manager);  // or the scene might wait for it for ever
  if (manager) DestroyTulm(manager->GetSceneObject());
  return true;
}

// Called from both OnApplicationQuit and OnDestroy, so each step must bear repeating. IsInited and
// onInited are static and outlive the root: left alone, IsInited would make the next scene's
// SetInited return early. Waiting actions are dropped unrun, and _applicationIsQuitting stops
// WarmPool and ReturnObject until StartUp clears it.
void TulmGame::Quit() {
  IsInited = false;
  onInited.Clear();
  _applicationIsQuitting = true;
  levelIndex = 0;
  curLevel = curSceneLevel = nullptr;
  createLuaComponentDel = nullptr;
}

void TulmGame::OnApplicationQuit() {
  Quit();
  Log::Info("Tulm Game OnApplicationQuit");
}

void TulmGame::OnDestroy() {
  Quit();
  Log::Info("Tulm Game Destroyed");
  TulmBehv::OnDestroy();
}

namespace {

using enum TulmGame::PlayModeChange;
const bool kModes = RegisterEnum<TulmGame::PlayModeChange, EnteredEditMode, ExitingEditMode,
                                 EnteredPlayMode, ExitingPlayMode>();

const auto kLevel = Register<TulmLevel, TulmBehv>()
                        .Field<&TulmLevel::levelPrefix>()
                        .Field<&TulmLevel::levelIndex>();
const auto kPlayer = Register<PlayerData>().Field<&PlayerData::isCompletedTutorialOne>();

// The rank is -50 - 999 = -1049, ahead of the entry and the managers. Instance is given two names,
// and GetMgrByName is also registered as GetMgr, so scripts can call that with a class or a name.
const auto kGame = Register<TulmGame, TulmBehv>()
                       .Rank(ScrptsOrderAttribute(EScriptsOrder::Init, -999))
                       .Field<&TulmGame::Instance>()
                       .Field<&TulmGame::Instance>("_Instance")
                       .Field<&TulmGame::IsInited>()
                       .Field<&TulmGame::onInited>()
                       .Field<&TulmGame::_applicationIsQuitting>()
                       .NotStored()
                       .Field<&TulmGame::initDict>()
                       .NotStored()
                       .Field<&TulmGame::onPlayModeStateChange>()
                       .Field<&TulmGame::TulmGamePath>()
                       .Field<&TulmGame::debugMgr>()
                       .Field<&TulmGame::Language>()
                       .Field<&TulmGame::asyncInited>()
                       .Field<&TulmGame::levelIndex>()
                       .Field<&TulmGame::curSceneLevel>()
                       .Field<&TulmGame::curLevel>()
                       .Field<&TulmGame::_mainCam>()
                       .Field<&TulmGame::uiCam>("_uiCam")
                       .Field<&TulmGame::uiCam>()
                       .NotStored()
                       .Field<&TulmGame::createLuaComponentDel>()
                       .Field<&TulmGame::mgrDict>()
                       .NotStored()
                       .Field<&TulmGame::mgrNameList>()
                       .NotStored()
                       .Property<&TulmGame::isAysncInit>()
                       .Property<&TulmGame::DebugMgr>()
                       .Property<&TulmGame::ApplicationIsQuitting>()
                       .Property<&TulmGame::gameName>()
                       .Property<&TulmGame::mainCam, &TulmGame::SetMainCam>()
                       .Method<&TulmGame::SetAsInstance>()
                       .Method<&TulmGame::SetInstanceAsNull>()
                       .Method<&TulmGame::CreateLuaComponent>()
                       .Method<&TulmGame::DestroyTulm>()
                       .Method<&TulmGame::RegisterOnAsyncInited>()
                       .Method<&TulmGame::SetInited>()
                       .Method<&TulmGame::IsAllAysncInited>()
                       .Method<&TulmGame::SetInitBool>()
                       .Method<Overload<void(const Class&, Manager)>(&TulmGame::AddMgr)>()
                       .Method<Overload<Manager(const Class&)>(&TulmGame::AddMgr)>()
                       .Method<Overload<Manager(Manager)>(&TulmGame::AddMgr)>()
                       .Method<&TulmGame::AddMgrByName>()
                       .Method<Overload<Manager(const Class&)>(&TulmGame::GetMgr)>()
                       .Method<&TulmGame::GetMgrByName>()
                       .MethodNamed<&TulmGame::GetMgrByName>("GetMgr")
                       .Method<&TulmGame::RemoveMgr>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar::TulmG

namespace CasualGame::lib_Pelvar {

using namespace scenix;
using TulmG::TulmGame;

// Lower ranks run first, so this one at -50 comes before TulmBehvSingleton at -40, whose Awake can
// then find the root.
void TulmGameEntry::Awake() {
  TulmGame::Instance = GetSceneObject()->GetComponent<TulmGame>();
}

void TulmGameEntry::Start() {
  StartRoutine(StartUp());
}

Routine TulmGameEntry::StartUp() {
  TulmGame::Instance = GetSceneObject()->GetComponent<TulmGame>();
  if (TulmGame::Instance) TulmGame::Instance->_applicationIsQuitting = false;
  Log::Info("Add mgr start!");
  for (const auto& manager :
       GetSceneObject()->GetComponentsInChildren<TulmG::TulmBehvSingleton>()) {
    TulmGame::AddMgr(*manager->GetClass(), manager);
  }
  Log::Info("wait all mgr inited!");
  // Polled once a frame without a time limit: one entry left at false keeps the scene from being
  // inited.
  while (!TulmGame::IsAllAysncInited()) {
    Log::Info("TulmGame.IsAllAysncInited() : {0}", false);
    co_await NextFrame();
  }
  // Waits one frame more even when no manager had to be waited for, and readiness isn't checked
  // again after it.
  co_await NextFrame();
  Log::Info("Add mgr done!");
  TulmGame::SetInited();
}

namespace {
const auto kEntry = Register<TulmGameEntry, Component>().Rank(
    TulmG::ScrptsOrderAttribute(TulmG::EScriptsOrder::Init));
}

}  // namespace CasualGame::lib_Pelvar
