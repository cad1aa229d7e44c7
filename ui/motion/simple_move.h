#pragma once

#include "engine/base/delegate.h"
#include "engine/math/curve.h"
#include "engine/scene/component.h"

namespace Druv::Script {

// Moves its object to a point in real time: straight over the ground, and as high as a curve says.
class SimpleMove : public scenix::Component {
 public:
  // A move that runs is stopped, without its callback.
  void MoveTo(const scenix::Vector3& pos, float fTime, const scenix::Delegate<void()>& callBack);
  scenix::Routine Move(scenix::Vector3 pos, float fTime, scenix::Delegate<void()> callBack);

  scenix::Curve heightCurve;  // above the start, over seconds

 private:
  scenix::RoutineHandle _moveCoroutine;
};

}  // namespace Druv::Script
