#pragma once

#include "engine/base/delegate.h"
#include "engine/draw/camera.h"

namespace Controller {

// Lets scripts place, turn and glide the camera of its object.
class CameraController : public scenix::Component {
 public:
  scenix::Ref<scenix::Camera> m_Camera;
  scenix::RoutineHandle m_MoveCoroutine;

  void Awake() override;

  void SetPosition(float x, float y, float z);  // a z of 0 keeps the present one
  scenix::Vector2 GetPosition();
  void SetRotate(float x, float y, float z);

  // Glides there in `fTime` seconds of real time. A move that still runs ends without its callback.
  void MoveTo(float x, float y, float fTime, scenix::Delegate<void()> callBack);
  scenix::Routine Move(scenix::Vector3 pos, float fTime, scenix::Delegate<void()> callBack);
};

}  // namespace Controller
