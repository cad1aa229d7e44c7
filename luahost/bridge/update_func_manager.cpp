/*
 * Passes the engine's frame callbacks on to three events, through one component made on demand.
 * GetInstance also enters that component for static cleanup, and OnDestroy takes it out again.
 * After a cleanup the events are empty and the next GetInstance builds a new component.
 */
#include "luahost/bridge/update_func_manager.h"

#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Wexel {

using Druv::Base::StaticVariableCleanupManager;

scenix::Ref<UpdateFuncManager> UpdateFuncManager::GetInstance() {
  // A reference to a destroyed component tests as false too, so a new one is made in that case as
  // well.
  if (!_instance) {
    const auto object = scenix::SceneObject::Create("UpdateFuncManager");
    object->KeepAcrossScenes();
    _instance = object->AddComponent<UpdateFuncManager>();
    StaticVariableCleanupManager::RegisterCleanupTarget(_instance.Get());
  }
  return _instance;
}

void UpdateFuncManager::Update() {
  OnUpdateEvent.RaiseToCaller();
}

void UpdateFuncManager::FixedUpdate() {
  OnFixedUpdateEvent.RaiseToCaller();
}

void UpdateFuncManager::LateUpdate() {
  OnLateUpdateEvent.RaiseToCaller();
}

// Passes this and not _instance, which after a cleanup may be null or a newer component.
void UpdateFuncManager::OnDestroy() {
  StaticVariableCleanupManager::UnregisterCleanupTarget(this);
}

void UpdateFuncManager::CleanupStaticVariables() {
  OnUpdateEvent.Clear();
  OnFixedUpdateEvent.Clear();
  OnLateUpdateEvent.Clear();
  // Only the reference is dropped, so OnDestroy does not run here.
  _instance = nullptr;
}

int UpdateFuncManager::GetCleanupPriority() {
  return 600;
}

std::string UpdateFuncManager::GetCleanupTargetName() {
  return "UpdateFuncManager";
}

namespace {
const auto kUpdateFuncManager = scenix::Register<UpdateFuncManager, scenix::Component>()
                                    .Property<&UpdateFuncManager::GetInstance>("Instance")
                                    .Field<&UpdateFuncManager::OnUpdateEvent>()
                                    .Field<&UpdateFuncManager::OnFixedUpdateEvent>()
                                    .Field<&UpdateFuncManager::OnLateUpdateEvent>()
                                    .Method<&UpdateFuncManager::CleanupStaticVariables>()
                                    .Method<&UpdateFuncManager::GetCleanupPriority>()
                                    .Method<&UpdateFuncManager::GetCleanupTargetName>();
}

}  // namespace Wexel
