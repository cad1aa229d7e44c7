/*
 * Moves the object from where it stands to a point over a span of real time. MoveTo starts the
 * routine and remembers its handle, so that a later MoveTo can stop it; Move sets the position
 * once a frame and calls back after the last step.
 */
#include "ui/motion/simple_move.h"

#include "engine/frame/time.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/scene/transform.h"

namespace Druv::Script {

using scenix::Time;
using scenix::Vector3;

void SimpleMove::MoveTo(const Vector3& pos, float fTime, const scenix::Delegate<void()>& callBack) {
  _moveCoroutine.Stop();
  const scenix::RoutineHandle move = StartRoutine(Move(pos, fTime, callBack));
  // One without a duration is over, and its callback may have begun the next.
  if (move.IsRunning()) _moveCoroutine = move;
}

// The arguments are copies because the routine goes on in later frames, when what the caller's
// references named may be gone.
scenix::Routine SimpleMove::Move(Vector3 pos, float fTime, scenix::Delegate<void()> callBack) {
  const double begun = Time::SinceStartup();
  const Vector3 start = GetTransform()->GetPosition();
  while (true) {
    const auto elapsed = static_cast<float>(Time::SinceStartup() - begun);
    // A duration of 0 goes straight to the end instead of dividing by zero, and finishes in this
    // first pass, before any wait.
    GetTransform()->SetPosition(scenix::Lerp(start, pos, fTime == 0 ? 1 : elapsed / fTime));
    pos.y = heightCurve.Evaluate(elapsed) + start.y;  // for the next step
    if (elapsed >= fTime) break;
    co_await scenix::NextFrame();
  }
  if (callBack) callBack();
}

namespace {
const auto kSimpleMove = scenix::Register<SimpleMove, scenix::Component>()
                             .Field<&SimpleMove::heightCurve>()
                             .Method<&SimpleMove::MoveTo>()
                             .Method<&SimpleMove::Move>();
}

}  // namespace Druv::Script
