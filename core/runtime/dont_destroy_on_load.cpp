#include "core/runtime/dont_destroy_on_load.h"

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Base {

void DontDestroyOnLoad::Awake() {
  // First, so that a second object's end takes it back.
  StaticVariableCleanupManager::RegisterCleanupTarget(this);
  const scenix::Ref<scenix::SceneObject> object = GetSceneObject();
  if (!SingeTag.empty()) {
    scenix::Ref<scenix::SceneObject>& living = dic[SingeTag];
    if (living) {
      scenix::Log::Error("duplicate awake :" + object->GetName());
      DestroyImmediate(object);
      return;
    }
    living = object;
  }
  object->KeepAcrossScenes();
}

void DontDestroyOnLoad::OnDestroy() {
  StaticVariableCleanupManager::UnregisterCleanupTarget(this);
}

void DontDestroyOnLoad::CleanupStaticVariables() {
  dic.clear();
}

int DontDestroyOnLoad::GetCleanupPriority() {
  return 600;
}

std::string DontDestroyOnLoad::GetCleanupTargetName() {
  return "DontDestroyOnLoad";
}

static const auto kDontDestroyOnLoad = scenix::Register<DontDestroyOnLoad, scenix::Component>()
                                           .Field<&DontDestroyOnLoad::SingeTag>()
                                           .Method<&DontDestroyOnLoad::CleanupStaticVariables>()
                                           .Method<&DontDestroyOnLoad::GetCleanupPriority>()
                                           .Method<&DontDestroyOnLoad::GetCleanupTargetName>();

}  // namespace Druv::Base
