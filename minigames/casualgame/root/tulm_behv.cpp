/*
 * Gives components three layers of shared behaviour: leaving the event bus when they end, holding
 * back actions until they are ready, and being found as the one instance of their class. Actions
 * wait in onAsyncInited, and RunOnce empties it when readiness is announced. A singleton that
 * needs asynchronous start-up also passes its state to TulmGame, whose start-up waits on it. The
 * look-up reads the hasEnded_ that OnDestroy sets, so an ended instance isn't handed out again.
 */
#include "minigames/casualgame/root/tulm_behv.h"

#include <utility>

#include "engine/object/register.h"
#include "minigames/casualgame/root/delegate_mgr.h"
#include "minigames/casualgame/root/tulm_game.h"

namespace CasualGame::lib_Pelvar::TulmG {

using namespace scenix;

void RunOnce(Event<>& actions) {
  // The event is emptied before its actions run, so one that registers another action or comes
  // back here can't run the same list twice.
  std::exchange(actions, {})();
}

bool TulmBehv::isEventSuber() const {
  return _eventSuber;
}

void TulmBehv::SetEventSuber(bool isSuber) {
  _eventSuber = isSuber;
}

int32_t TulmBehv::GetSuberId() const {
  return GetInstanceId();
}

void TulmBehv::SyncName() {
  SetName(GetClass()->GetShortName());
}

void TulmBehv::OnDestroy() {
  if (!_eventSuber) return;
  if (const auto bus = TulmGame::GetMgr<DelegateMgr>()) bus->UnSubAll(this);
}

bool TulmBehvAsync::isAsyncInited() const {
  return isAsyncInited_;
}

void TulmBehvAsync::SetAsyncInited(bool isInited) {
  isAsyncInited_ = isInited;
}

void TulmBehvAsync::SetAysncInitBool(bool bo) {
  isAsyncInited_ = bo;
  if (bo) RunOnce(onAsyncInited);
}

void TulmBehvAsync::RegisterOnAsyncInited(Delegate<void()> a) {
  onAsyncInited.Add(std::move(a));
  // The flag may have been set by SetAsyncInited, which runs nothing, so this also runs actions
  // left waiting from earlier.
  if (isAsyncInited_) RunOnce(onAsyncInited);
}

bool TulmBehvSingleton::needAysncInit() const {
  return false;
}

void TulmBehvSingleton::SetAysncInitBool(bool bo) {
  // The root hears first, so an action run by the next line already finds this manager counted as
  // ready in IsAllAysncInited.
  if (needAysncInit()) TulmGame::SetInitBool(this, bo);
  TulmBehvAsync::SetAysncInitBool(bo);
}

void TulmBehvSingleton::RegisterOnAsyncInited(Delegate<void()> a) {
  TulmBehvAsync::RegisterOnAsyncInited(std::move(a));
  // If the flag was set, the base has already emptied the event and this second run finds nothing.
  if (!needAysncInit()) RunOnce(onAsyncInited);
}

void TulmBehvSingleton::OnDestroy() {
  hasEnded_ = true;
  if (const auto bus = TulmGame::GetMgr<DelegateMgr>()) bus->UnSubAll(this);
}

Ref<TulmBehvSingleton> TulmBehvSingleton::InstanceLookUp::Get(const Class& type) {
  if (instance_ && !instance_->hasEnded_) return instance_;
  if (!TulmGame::Instance) return nullptr;
  const SceneObject& root = *TulmGame::Instance->GetSceneObject();
  for (const Ref<Component>& present : root.GetComponentsInChildren(type, Include::ActiveOnly)) {
    const auto* manager = static_cast<const TulmBehvSingleton*>(present.Get());
    if (!manager->hasEnded_) return instance_ = manager;
  }
  // After a manager ends under root A, none is made while A is the Instance; once root B takes its
  // place, one can be.
  if (rootAtEnd_ == TulmGame::Instance) return nullptr;
  const Ref<SceneObject> object = SceneObject::Create("(singleton) " + type.GetFullName());
  object->KeepAcrossScenes();
  return instance_ = static_cast<TulmBehvSingleton*>(object->AddComponent(type).Get());
}

void TulmBehvSingleton::InstanceLookUp::NoteEnd() {
  rootAtEnd_ = TulmGame::Instance;
}

namespace {

const bool kOrders =
    RegisterEnum<EScriptsOrder, EScriptsOrder::TestScene, EScriptsOrder::GizmoHelper,
                 EScriptsOrder::Init, EScriptsOrder::BehvSingleton, EScriptsOrder::Default>();

const auto kBehv = Register<TulmBehv, Component>()
                       .Property<&TulmBehv::isEventSuber, &TulmBehv::SetEventSuber>()
                       .Method<&TulmBehv::GetSuberId>()
                       .Method<&TulmBehv::SyncName>();

const auto kAsync = Register<TulmBehvAsync, TulmBehv>()
                        .Field<&TulmBehvAsync::onAsyncInited>()
                        .Property<&TulmBehvAsync::isAsyncInited, &TulmBehvAsync::SetAsyncInited>()
                        .Method<&TulmBehvAsync::SetAysncInitBool>()
                        .Method<&TulmBehvAsync::RegisterOnAsyncInited>();

const auto kSingleton = Register<TulmBehvSingleton, TulmBehvAsync>()
                            .Rank(ScrptsOrderAttribute(EScriptsOrder::BehvSingleton))
                            .Field<&TulmBehvSingleton::refers>()
                            .Property<&TulmBehvSingleton::needAysncInit>();

}  // namespace

}  // namespace CasualGame::lib_Pelvar::TulmG
