/*
 * Gathers pointer movement into a way still to go, covers part of it in each late update by smooth
 * damping, and reports the position whenever it differs from the last one seen.
 */
#include "engine/rig/camera_panner.h"

#include "engine/device/input.h"
#include "engine/draw/camera.h"
#include "engine/frame/time.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"
#include "engine/ui/events/event_system.h"

namespace scenix {

void CameraPanner::OnEnable() {
  lastPosition_ = GetTransform()->GetPosition();
  wayLeft_ = velocity_ = Vector3(0);
}

void CameraPanner::LateUpdate() {
  // Decided at the press alone: a drag that begins over the UI doesn't pan, even once it leaves
  // it.
  if (Input::WasPointerPressed()) isPanning_ = !UIEventSystem::IsPointerOverUI();
  if (isPanning_ && Input::GetPointerDelta() != Vector2(0)) {
    const Camera& camera = *GetSceneObject()->GetComponent<Camera>();
    // Zero minus the pointer's movement: the camera goes against the finger, which keeps the point
    // at `distance` beneath it.
    const Vector2 way = camera.ScreenToWorld({0, 0, distance}) -
                        camera.ScreenToWorld({Input::GetPointerDelta(), distance});
    wayLeft_ += Vector3(way, 0);
  }
  Transform& place = *GetTransform();
  if (!NearlyEqual(wayLeft_, Vector3(0))) {
    const Vector3 step =
        SmoothDamp(Vector3(0), wayLeft_, velocity_, smoothTime, Time::UnscaledDelta());
    wayLeft_ -= step;
    place.SetPosition(place.GetPosition() + step);
  }
  const Vector3 position = place.GetPosition();
  if (std::exchange(lastPosition_, position) != position) positionChanged(position);
}

namespace {
const auto kPanner = Register<CameraPanner, Component>()
                         .Field<&CameraPanner::smoothTime>()
                         .Field<&CameraPanner::distance>()
                         .Field<&CameraPanner::positionChanged>();
}  // namespace

}  // namespace scenix
