#pragma once

#include "engine/ui/text/label.h"
#include "engine/ui/widgets/button.h"

namespace global {

// Reports clicks on the links of the label on its object, as the main camera sees them. An overlay
// canvas is seen without a camera.
class TMPLinkHandler : public scenix::Component, public scenix::ClickHandler {
 public:
  void HandleLinkClick(const std::string& linkId);

  void OnPointerClick(const scenix::PointerData& eventData) override;
  void Awake() override;

  scenix::WidgetEvent<std::string> m_OnLinkClick = scenix::MakeEvent<std::string>();
  scenix::Ref<scenix::Camera> camera;  // its canvas's, for the scripts
  scenix::Ref<scenix::UILabel> glyphon;
};

class PointClick : public scenix::Component, public scenix::ClickHandler {
 public:
  void OnPointerClick(const scenix::PointerData& eventData) override;

  scenix::Delegate<void()> Onclick;
};

// Something to hit that shows nothing: a text that is left empty.
class Touchable : public scenix::UIText {};

}  // namespace global

namespace Common_Util {

// A button that drops clicks for a while after each one, and at the beginning of the game.
class UICDButton : public scenix::UIButton {
 public:
  void OnPointerClick(const scenix::PointerData& eventData) override;

  float intervalTime = 0.5f;  // seconds of game time

 private:
  double m_lastClickTime = 0;
};

}  // namespace Common_Util
