#pragma once

#include "engine/ui/element.h"
#include "engine/ui/events/pointer_event.h"
#include "engine/ui/events/ui_event.h"

namespace scenix {

// What happens at the ends of the content.
enum class ScrollLimit {
  None,
  Elastic,  // it can be pulled beyond them, and springs back
  Clamped
};

// Moves a content behind a window when it is dragged, and lets it glide on after the release.
class UIScrollView : public UIElement,
                     public PotentialDragHandler,
                     public BeginDragHandler,
                     public DragHandler,
                     public EndDragHandler,
                     public ScrollHandler {
 public:
  // 0 when the left or lower end of the content is seen, 1 at the other end.
  Vector2 GetNormalizedPosition() const;
  void SetNormalizedPosition(const Vector2& position);
  // Along the axes that it scrolls on.
  void SetContentPosition(const Vector2& anchored);
  void StopMovement() noexcept { velocity = {}; }

  void OnPotentialDrag(const PointerData& event) override;
  void OnBeginDrag(const PointerData& event) override;
  void OnDrag(const PointerData& event) override;
  void OnEndDrag(const PointerData& event) override;
  void OnScroll(const PointerData& event) override;
  void LateUpdate() override;
  void OnDisable() override;

  Ref<UIRectangle> content;
  Ref<UIRectangle> viewport;  // absent: its own rectangle
  bool horizontal = true;
  bool vertical = true;
  ScrollLimit limit = ScrollLimit::Elastic;
  float elasticity = 0.1f;  // seconds of the way back
  bool inertia = true;
  float decelerationRate = 0.135f;  // what is left of the speed after a second
  float scrollSensitivity = 1;      // units for a notch of the wheel
  Vector2 velocity{0};              // units a second
  WidgetEvent<Vector2> onValueChanged = MakeEvent<Vector2>();  // the normalized position

 private:
  Ref<UIRectangle> GetWindow() const { return viewport ? viewport : GetRectangle(); }
  Rect GetContentArea() const;
  Vector2 GetWayBack(const Vector2& move) const;
  void Glide(float seconds);

  bool isDragging_ = false;
  Vector2 pointerAtBegin_{0};
  Vector2 contentAtBegin_{0};
  Vector2 lastPosition_{0};
};

}  // namespace scenix
