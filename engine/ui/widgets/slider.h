#pragma once

#include "engine/ui/events/ui_event.h"
#include "engine/ui/widgets/selectable.h"

namespace scenix {

// A value between two limits, shown from left to right and set by pressing and dragging.
class UISlider final : public UISelectable, public DragHandler {
 public:
  float GetValue() const noexcept { return value_; }
  // Cut to the limits. A change is raised, while it is active and enabled.
  void SetValue(float value);

  void OnEnable() override;
  void OnPointerDown(const PointerData& event) override;
  void OnDrag(const PointerData& event) override;

  float minValue = 0;  // stored scenes name the limits before the value
  float maxValue = 1;
  bool wholeNumbers = false;
  Ref<UIRectangle> fill;    // its right anchor shows the value, or its image when that is filled
  Ref<UIRectangle> handle;  // both of its anchors do
  WidgetEvent<float> onValueChanged = MakeEvent<float>();

 private:
  void Show();

  float value_ = 0;
};

}  // namespace scenix
