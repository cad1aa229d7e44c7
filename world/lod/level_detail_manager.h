#pragma once

#include <string>
#include <vector>

#include "core/runtime/static_cleanup.h"
#include "engine/base/delegate.h"
#include "world/shell/behv_singleton.h"

namespace scenix {
class Camera;
}

namespace Druv::Script {

// Holds the one number that stands for the map's zoom, the camera's field of view in degrees times
// its distance from the ground it looks at, and tells its handlers of each change at once.
class LevelDetailManager : public BehvSingleton<LevelDetailManager>, public Base::IStaticCleanup {
 public:
  void Start() override;
  void LateUpdate() override;
  void OnDestroy() override;

  void AddHandler(scenix::Delegate<void()> handler);  // unless it is there
  void RemoveHandler(scenix::Delegate<void()> handler);
  // In the order of adding, over the list as it is at each step: after one that removes itself the
  // next is passed over. An error of one reaches the caller.
  void Dispath();

  void UpdateLodDistance(scenix::Ref<scenix::Camera> camera, float dist);
  float GetLodDistance();
  float GetPreviousLodDistance();  // at the end of the last frame

  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

 private:
  static const bool kSteps;

  std::vector<scenix::Delegate<void()>> handlers_;
  float previousDistance_ = 0;
  float distance_ = 0;
};

}  // namespace Druv::Script
