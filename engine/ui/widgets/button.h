#pragma once

#include "engine/ui/events/ui_event.h"
#include "engine/ui/widgets/selectable.h"

namespace scenix {

class UIButton : public UISelectable, public ClickHandler, public SubmitHandler {
 public:
  void OnPointerClick(const PointerData& event) override;
  void OnSubmit(const PointerData& event) override;

  WidgetEvent<> onClick = MakeEvent<>();
};

// A control that is on or off, and changes at each click.
class UIToggle final : public UISelectable, public ClickHandler, public SubmitHandler {
 public:
  bool IsOn() const noexcept { return isOn_; }
  void SetOn(bool isOn);  // a change is raised, while it is active and enabled

  void OnEnable() override;
  void OnPointerClick(const PointerData& event) override;
  void OnSubmit(const PointerData& event) override;

  Ref<UIGraphic> graphic;  // the mark that is seen while it is on
  WidgetEvent<bool> onValueChanged = MakeEvent<bool>();

 private:
  bool isOn_ = false;
};

}  // namespace scenix
