#pragma once

#include "engine/base/delegate.h"
#include "engine/scene/component.h"

namespace Scenix::Entities {

// Lets scripts take their entities down when its object goes. While it is active, disabling it
// calls their function, and enabling it again destroys its object.
class PlayerLoopDisableManager : public scenix::Component {
 public:
  bool IsActive = false;

  void SetUnloadFunction(scenix::Delegate<void()> unload);

  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  scenix::Delegate<void()> unload_;
};

}  // namespace Scenix::Entities
