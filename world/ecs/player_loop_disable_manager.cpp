/*
 * Calls a function that scripts supply when the component is disabled while active, and destroys
 * the scene object if it is enabled again in that state. IsActive starts as false and nothing here
 * sets it to true, so until that is done from outside, enabling only logs and disabling does
 * nothing.
 */
#include "world/ecs/player_loop_disable_manager.h"

#include <utility>

#include "engine/base/log.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Scenix::Entities {

void PlayerLoopDisableManager::SetUnloadFunction(scenix::Delegate<void()> unload) {
  scenix::Log::Warning("SetUnloadFunction, IsActive: {0}, {1}", IsActive,
                       GetClass()->GetFullName());
  unload_ = std::move(unload);
}

void PlayerLoopDisableManager::OnEnable() {
  scenix::Log::Warning("OnEnable, {0}", GetClass()->GetFullName());
  // The flag is cleared first, so an OnDisable that comes with the destruction doesn't call
  // unload_ a second time.
  if (std::exchange(IsActive, false)) DestroyImmediate(GetSceneObject());
}

void PlayerLoopDisableManager::OnDisable() {
  if (IsActive && unload_) unload_();
}

void PlayerLoopDisableManager::OnDestroy() {
  unload_ = nullptr;
}

namespace {
const auto kManager = scenix::Register<PlayerLoopDisableManager, scenix::Component>()
                          .Field<&PlayerLoopDisableManager::IsActive>()
                          .Method<&PlayerLoopDisableManager::SetUnloadFunction>()
                          .Method<&PlayerLoopDisableManager::OnEnable>()
                          .Method<&PlayerLoopDisableManager::OnDisable>()
                          .Method<&PlayerLoopDisableManager::OnDestroy>();
}

}  // namespace Scenix::Entities
