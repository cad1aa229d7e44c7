#pragma once

#include <string_view>

#include "engine/object/replaceable.h"

namespace scenix {

// What the pointer does to a collider, in the order in which a frame tells of it.
enum class ColliderPointer {
  Down,        // pressed on it
  Drag,        // each further frame until the release, wherever the pointer is
  UpAsButton,  // released on the collider that it was pressed on
  Up,          // released after a press on it, anywhere
  Exit,
  Enter,
  Over,  // each frame
};

// The name of the callback that scripts have for it: "OnMouseDown".
std::string_view GetCallbackName(ColliderPointer event) noexcept;

// For components on the object of a collider, in space or in the plane. The pointer is on the
// nearest collider that the main camera sees under it, while a finger is down. They are told before
// the frame's updates, also when they are disabled.
class ColliderPointerReceiver {
 public:
  // Calls OnColliderPointer by way of the event's callback, which scripts can replace for a class
  // under its name (GetCallbackName).
  void Tell(ColliderPointer event);

  virtual void OnColliderPointer(ColliderPointer event) = 0;

 protected:
  ~ColliderPointerReceiver() = default;

 private:
  template <ColliderPointer Event>
  SCENIX_REPLACEABLE void On() {
    OnColliderPointer(Event);
  }

  static const bool kSteps;
};

}  // namespace scenix
