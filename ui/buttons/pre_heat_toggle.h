#pragma once

#include "engine/animation/applied_handler.h"
#include "engine/ui/events/ui_event.h"
#include "engine/ui/widgets/selectable.h"

namespace Druv::UI {

// A toggle whose click only asks for the other value; the scripts decide, and set it.
class PreHeatToggle : public scenix::UISelectable,
                      public scenix::ClickHandler,
                      public scenix::SubmitHandler,
                      public scenix::AnimationAppliedHandler {
 public:
  enum class ToggleTransition { None, Fade };

  bool IsOn() const;
  void SetOn(bool value);
  // Slides the knob and fades the mark; without a knob nothing changes. It never raises an event.
  void Set(bool value, bool sendCallback = true);
  void PlayEffect(bool instant);
  void InternalToggle();

  // Of a canvas's elements; a toggle has nothing to do in them.
  void Rebuild(int executing);
  void LayoutComplete();
  void GraphicUpdateComplete();
  // A value that a clip has written and the mark doesn't show yet is set properly.
  void OnDidApplyAnimationProperties() override;

  void OnPointerClick(const scenix::PointerData& eventData) override;
  void OnSubmit(const scenix::PointerData& eventData) override;
  void OnEnable() override;
  void Start() override;

  ToggleTransition toggleTransition = ToggleTransition::Fade;
  scenix::Ref<scenix::UIGraphic> graphic;    // the mark
  scenix::Ref<scenix::UIImage> switchImage;  // the knob
  scenix::Vector3 offset{37, 0, 0};          // its way in the world, from off to on
  scenix::WidgetEvent<bool> onValueWillChanged = scenix::MakeEvent<bool>();
  bool m_IsOn = false;
};

}  // namespace Druv::UI
