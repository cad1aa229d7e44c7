#pragma once

#include <cstdint>

#include "engine/base/delegate.h"
#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace Druv::Common {

// An object of the scene that answers to a touch: it swells and shrinks back, then reports.
class SelectableObjectBase : public scenix::Component {
 public:
  using OnTouchHander = scenix::Delegate<void(int32_t objectId)>;

  OnTouchHander onTouch;        // after the animation
  OnTouchHander onTouchedDown;  // at once

  int32_t GetObjectId() const noexcept { return _objectId; }
  void SetObjectId(int32_t id) noexcept { _objectId = id; }

  // Reports a touch. A further one during the animation begins it again.
  void OnTouched();
  // The animation: `fTime` seconds up to the size `scale` and back, then the report.
  scenix::Routine ObjectTouched(float fTime, float scale);

  void Awake() override;
  void OnDisable() override;

 private:
  int32_t _objectId = 0;
  scenix::Vector3 _originScale{1};
  scenix::RoutineHandle _currentCoroutine;
};

}  // namespace Druv::Common
