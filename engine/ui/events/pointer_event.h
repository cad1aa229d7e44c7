#pragma once

#include <memory>

#include "engine/math/math.h"
#include "engine/object/ref.h"

namespace scenix {

class Camera;
class SceneObject;
class UIRaycaster;

// One object under a point of the screen.
struct RaycastResult {
  Ref<SceneObject> sceneObject;
  Ref<UIRaycaster> module;
  float distance = 0;
  int index = 0;  // in the order of finding
  int depth = 0;
  int sortingLayer = 0;  // the layer's place among the layers
  int sortingOrder = 0;
  Vector3 worldPosition{0};
  Vector3 worldNormal{0};
  Vector2 screenPosition{0};
  int displayIndex = 0;
};

enum class PointerButton { Left, Right, Middle };

// What handlers are told. A finger has one record from its press to its release; selection and
// submit come with a record that is empty.
struct PointerEvent {
  static constexpr int kDefaultPointer = -1;

  int pointerId = kDefaultPointer;  // fingers count from 0
  PointerButton button = PointerButton::Left;
  Vector2 position{0};  // pixels of the screen
  Vector2 delta{0};     // since the last frame
  Vector2 pressPosition{0};
  Vector2 scrollDelta{0};
  int clickCount = 0;     // 2 for the second of two quick presses
  bool dragging = false;  // from the beginning of a drag to its end
  RaycastResult currentRaycast;
  RaycastResult pressRaycast;
  Ref<SceneObject> pointerPress;  // the object that took the press
  Ref<SceneObject> pointerDrag;   // the one that takes the drag

  // The cameras of the two hits; absent on an overlay.
  Ref<Camera> GetPressCamera() const;
  Ref<Camera> GetEnterCamera() const;
};

// Scripts can call a handler with nil: read it through ()->
using PointerData = SharedRef<PointerEvent>;

// A component hears of the pointer by deriving from these as well. Enter and exit go to the object
// under the pointer and to all above it; the others to the nearest object from there upward that
// has such a handler. On release the order is: up, click, drop, end of the drag.
#define SCENIX_POINTER_HANDLER(Handler, Method)        \
  class Handler {                                      \
   public:                                             \
    virtual void Method(const PointerData& event) = 0; \
                                                       \
   protected:                                          \
    ~Handler() = default;                              \
  }

SCENIX_POINTER_HANDLER(EnterHandler, OnPointerEnter);
SCENIX_POINTER_HANDLER(ExitHandler, OnPointerExit);
SCENIX_POINTER_HANDLER(DownHandler, OnPointerDown);
// To the object that took the press, wherever the pointer is.
SCENIX_POINTER_HANDLER(UpHandler, OnPointerUp);
// Pressed and released over the same handler, and not dragged by another.
SCENIX_POINTER_HANDLER(ClickHandler, OnPointerClick);
// These go to the object that has the DragHandler.
SCENIX_POINTER_HANDLER(PotentialDragHandler, OnPotentialDrag);  // at the press
SCENIX_POINTER_HANDLER(BeginDragHandler, OnBeginDrag);
SCENIX_POINTER_HANDLER(DragHandler, OnDrag);
SCENIX_POINTER_HANDLER(EndDragHandler, OnEndDrag);
SCENIX_POINTER_HANDLER(DropHandler, OnDrop);
SCENIX_POINTER_HANDLER(ScrollHandler, OnScroll);
// These go to the selected object.
SCENIX_POINTER_HANDLER(SelectHandler, OnSelect);
SCENIX_POINTER_HANDLER(DeselectHandler, OnDeselect);
SCENIX_POINTER_HANDLER(UpdateSelectedHandler, OnUpdateSelected);  // each frame
SCENIX_POINTER_HANDLER(SubmitHandler, OnSubmit);

#undef SCENIX_POINTER_HANDLER

}  // namespace scenix
