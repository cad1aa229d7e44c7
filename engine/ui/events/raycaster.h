#pragma once

#include <climits>
#include <vector>

#include "engine/ui/element.h"
#include "engine/ui/events/pointer_event.h"

namespace scenix {

class UICanvas;
class UIGraphic;

// Tells the event system what lies under a pointer, while it is active and enabled.
class UIRaycaster : public Component {
 public:
  // Asks all of them. Front-most first: by the cameras' depths, the two priorities, sorting layer
  // and order, depth, distance, and the order of finding.
  static void RaycastAll(const PointerData& event, std::vector<RaycastResult>& results);

  // Appends its hits.
  virtual void Raycast(const PointerData& event, std::vector<RaycastResult>& results) = 0;
  virtual Ref<Camera> GetEventCamera() = 0;
  virtual int GetSortOrderPriority() { return INT_MIN; }
  virtual int GetRenderOrderPriority() { return INT_MIN; }

  void OnEnable() override;
  void OnDisable() override;
};

// Finds the graphics of the canvas on its object, as they were drawn in the last frame.
class UIGraphicRaycaster : public UIRaycaster {
 public:
  void Raycast(const PointerData& event, std::vector<RaycastResult>& results) override;
  Ref<Camera> GetEventCamera() override;
  int GetSortOrderPriority() override;
  int GetRenderOrderPriority() override;
  virtual Ref<UICanvas> GetCanvas();

  // Appends those of `graphics` that the point hits, front-most first.
  static void FindHits(const Ref<Camera>& camera, const Vector2& point,
                       const std::vector<Ref<UIGraphic>>& graphics,
                       std::vector<Ref<UIGraphic>>& hits);

  bool ignoreReversedGraphics = true;  // those that face away can't be hit

 private:
  std::vector<Ref<UIGraphic>> hits_;
};

}  // namespace scenix
