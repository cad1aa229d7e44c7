#pragma once

#include <memory>
#include <vector>

#include "engine/ui/events/pointer_event.h"

namespace scenix {
class UICanvas;
}

namespace Druv::UI {

// Tells whether a finger or a point of the screen is over the user interface. A canvas without a
// raycaster is under nothing. Main thread; a query must not start another.
class OverUITests {
 public:
  using Canvas = scenix::Ref<scenix::UICanvas>;

  virtual ~OverUITests() = default;  // scripts replace the tests of one name alone

  bool IsPointerOverUIObject(int fingerID);
  bool IsPointerOverUIObject(const scenix::Vector2& screenPosition);
  bool IsPointerOverUIObject(const Canvas& canvas, const scenix::Vector2& screenPosition);

  // A first touch that has just begun is tested where it is, and the answer logged; at all other
  // times the event system answers for the default pointer.
  bool IsOverUI();
  bool IsOverUICanvas(const Canvas& canvas);

  std::vector<scenix::RaycastResult> results;  // of the last query
};

// Scripts know the tests by two names.
class ClickIsOverUI : public OverUITests {
 public:
  static const scenix::SharedRef<ClickIsOverUI> Instance;
};

}  // namespace Druv::UI

namespace global {

class PointIsOverUI : public Druv::UI::OverUITests {
 public:
  static const scenix::SharedRef<PointIsOverUI> Instance;
};

}  // namespace global
