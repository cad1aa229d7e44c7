#pragma once

#include "engine/ui/events/ui_event.h"
#include "engine/ui/widgets/selectable.h"

namespace Druv::UI {

// Tells one click from two by holding the single one back for a quarter of a second of game time.
class DoubleClickButton : public scenix::UISelectable,
                          public scenix::ClickHandler,
                          public scenix::SubmitHandler {
 public:
  void SingleClick();
  void DoubleClick();

  void OnPointerClick(const scenix::PointerData& eventData) override;
  void OnSubmit(const scenix::PointerData& eventData) override;  // only looks pressed
  scenix::Routine OnFinishSubmit();

  scenix::WidgetEvent<> m_OnClick = scenix::MakeEvent<>();
  scenix::WidgetEvent<> m_OnDoubleClick = scenix::MakeEvent<>();
};

}  // namespace Druv::UI
