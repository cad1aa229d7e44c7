/*
 * Places, turns and moves the camera's object, at once or over time. MoveTo runs Move as a routine
 * and keeps its handle in m_MoveCoroutine, so that a new call can end the one before. Move sets
 * the position once a frame until the time is up and then calls back.
 */
#include "world/shell/camera_controller.h"

#include <algorithm>
#include <utility>

#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Controller {

using scenix::Vector3;

void CameraController::Awake() {
  m_Camera = GetSceneObject()->GetComponent<scenix::Camera>();
}

void CameraController::SetPosition(float x, float y, float z) {
  // A z of exactly 0 stands for the present one.
  GetTransform()->SetPosition({x, y, z == 0 ? GetTransform()->GetPosition().z : z});
}

scenix::Vector2 CameraController::GetPosition() {
  return GetTransform()->GetPosition();
}

void CameraController::SetRotate(float x, float y, float z) {
  GetTransform()->SetEulerAngles({x, y, z});
}

void CameraController::MoveTo(float x, float y, float fTime, scenix::Delegate<void()> callBack) {
  // Two routines at once would both set the position. The one that is stopped here does not call
  // back.
  m_MoveCoroutine.Stop();
  const auto move =
      StartRoutine(Move({x, y, GetTransform()->GetPosition().z}, fTime, std::move(callBack)));
  // A move of no time has called back by now, and the callback may have begun the next.
  if (!m_MoveCoroutine.IsRunning()) m_MoveCoroutine = move;
}

scenix::Routine CameraController::Move(Vector3 pos, float fTime,
                                       scenix::Delegate<void()> callBack) {
  const double startTime = scenix::Time::SinceStartup();
  const Vector3 start = GetTransform()->GetPosition();
  while (true) {
    const auto elapsed = static_cast<float>(scenix::Time::SinceStartup() - startTime);
    // Written as a negation so that a time of zero, below zero or NaN also counts as arrived,
    // which keeps fTime positive where it divides.
    const bool isThere = !(elapsed < fTime);
    // After 0.5 of 2 seconds a quarter of the way is done.
    GetTransform()->SetPosition(start + (pos - start) * (isThere ? 1 : elapsed / fTime));
    if (isThere) break;
    co_await scenix::NextFrame();
  }
  if (callBack) callBack();
}

namespace {
const auto kController = scenix::Register<CameraController, scenix::Component>()
                             .Field<&CameraController::m_Camera>()
                             .Field<&CameraController::m_MoveCoroutine>()
                             .NotStored()
                             .Method<&CameraController::SetPosition>()
                             .Method<&CameraController::GetPosition>()
                             .Method<&CameraController::SetRotate>()
                             .Method<&CameraController::MoveTo>()
                             .Method<&CameraController::Move>();
}

}  // namespace Controller
