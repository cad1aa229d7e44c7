/*
 * Runs a timer of `m_Delay` seconds from the moment the object is enabled, then hands the object
 * to GameObjectPool. Cancel and OnDestroy stop it.
 */
#include "pools/auto_release_to_pool.h"

#include "engine/frame/dispatcher.h"
#include "engine/object/register.h"
#include "pools/game_object_pool.h"

namespace Druv::Base {

void AutoReleaseToPool::Cancel(const scenix::SceneObject& object) {
  if (const auto timer = object.GetComponent<AutoReleaseToPool>()) timer->release_.Stop();
}

void AutoReleaseToPool::OnEnable() {
  // A wait that is still running isn't restarted when the object is hidden and shown again: the
  // delay counts from the first time.
  if (!release_.IsRunning()) release_ = scenix::Dispatcher::StartRoutine(Wait());
}

void AutoReleaseToPool::OnDestroy() {
  release_.Stop();
}

scenix::Routine AutoReleaseToPool::Wait() {
  co_await scenix::Seconds(m_Delay);
  AutoRelease();
}

void AutoReleaseToPool::AutoRelease() {
  GameObjectPool::Release(GetSceneObject());
}

namespace {
const auto kAutoRelease = scenix::Register<AutoReleaseToPool, scenix::Component>()
                              .Field<&AutoReleaseToPool::m_Delay>()
                              .Method<&AutoReleaseToPool::AutoRelease>();
}

}  // namespace Druv::Base
