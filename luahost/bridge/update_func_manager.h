#pragma once

#include <string>

#include "core/runtime/static_cleanup.h"
#include "engine/base/event.h"
#include "engine/scene/component.h"

namespace Wexel {

// Calls functions each frame for those who have no component of their own. Any thread may add and
// remove them; they run on the main thread. One that fails ends that round of its event.
class UpdateFuncManager : public scenix::Component, public Druv::Base::IStaticCleanup {
 public:
  // Made at first use, on an object that survives scene changes.
  static scenix::Ref<UpdateFuncManager> GetInstance();

  scenix::Event<> OnUpdateEvent;
  scenix::Event<> OnFixedUpdateEvent;
  scenix::Event<> OnLateUpdateEvent;

  void Update() override;
  void FixedUpdate() override;
  void LateUpdate() override;
  void OnDestroy() override;

  // Forgets the functions and the instance; its object goes on.
  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

 private:
  static inline scenix::Ref<UpdateFuncManager> _instance;
};

}  // namespace Wexel
