#pragma once

#include "engine/draw/sprite.h"
#include "engine/ui/events/ui_event.h"
#include "engine/ui/widgets/selectable.h"

namespace Druv::UI {

// A button with three looks that the scripts choose from. Any release but that of a drag clicks.
class StateButton : public scenix::UISelectable {
 public:
  enum class State { Blank, Normal, Selected };

  void SetState(double state);  // a number that is no State looks normal

  void OnPointerDown(const scenix::PointerData& eventData) override;
  void OnPointerUp(const scenix::PointerData& eventData) override;
  void OnDisable() override;  // one that is held gets its size back

  scenix::WidgetEvent<> onClick = scenix::MakeEvent<>();
  State curState = State::Normal;
  float blankOpacity = 1;
  float pressedSize = 1;
  scenix::Ref<scenix::Sprite> selectedSprite;
  // What the present look has replaced; negative and absent for nothing.
  float oldOpacity = -1;
  scenix::Ref<scenix::Sprite> oldSprite;

 private:
  bool isHeld_ = false;
};

}  // namespace Druv::UI
