#pragma once

#include "engine/base/delegate.h"
#include "engine/math/math.h"
#include "engine/physics/collider_pointer.h"
#include "engine/scene/component.h"

namespace TextMeshUtil {

// On a sprite with a collider: calls a script's function at the release of a press on it, unless
// the pointer was dragged or came over the user interface meanwhile.
class SpriteButton : public scenix::Component, public scenix::ColliderPointerReceiver {
 public:
  float dragThreshold = 1;  // pixels within one frame

  void RegisterClickEvent(scenix::Delegate<void()> clickCallBack);  // an absent one is ignored

  void Update() override;
  void OnDestroy() override;
  void OnColliderPointer(scenix::ColliderPointer event) override;

 private:
  static const bool kSteps;

  void OnMouseDown();
  void OnMouseUp();

  scenix::Delegate<void()> onClick_;
  bool isPressed_ = false;
  bool isSpoilt_ = false;
  scenix::Vector2 lastPointer_{0};
};

}  // namespace TextMeshUtil
