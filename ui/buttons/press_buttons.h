#pragma once

#include "engine/draw/sprite.h"
#include "engine/ui/events/ui_event.h"
#include "engine/ui/widgets/selectable.h"

// Buttons that act as the finger comes down.
namespace Druv::UI {

// Raises its click at the press, which changes neither its look nor the selected object.
class ClickButton : public scenix::UISelectable {
 public:
  // Show one of the two sprites.
  void Select();
  void UnSelect();

  void OnPointerDown(const scenix::PointerData& eventData) override;

  scenix::Ref<scenix::Sprite> selectedSprite;
  scenix::Ref<scenix::Sprite> unSelectedSprite;
  scenix::WidgetEvent<> m_OnClick = scenix::MakeEvent<>();
};

// Changes between selected and not at each press.
class SelectButton : public scenix::UISelectable {
 public:
  // Each raises its event, also when nothing changes.
  void Select();
  void UnSelect();

  void OnPointerDown(const scenix::PointerData& eventData) override;

  scenix::Ref<scenix::Sprite> selectedSprite;
  scenix::Ref<scenix::Sprite> unSelectedSprite;
  scenix::WidgetEvent<> m_OnSelect = scenix::MakeEvent<>();
  scenix::WidgetEvent<> m_UnSelect = scenix::MakeEvent<>();
  bool m_Selected = false;
};

// For what lasts as long as it is held: reports the press and the release, wherever that is.
class PressButton : public scenix::UISelectable, public scenix::SubmitHandler {
 public:
  void OnPointerDown(const scenix::PointerData& eventData) override;
  void OnPointerUp(const scenix::PointerData& eventData) override;
  void OnSubmit(const scenix::PointerData& eventData) override;  // only looks pressed

  scenix::WidgetEvent<> m_OnPress = scenix::MakeEvent<>();
  scenix::WidgetEvent<> m_OnExit = scenix::MakeEvent<>();
};

}  // namespace Druv::UI
