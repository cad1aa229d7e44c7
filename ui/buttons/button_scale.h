#pragma once

#include "engine/tween/tween.h"
#include "engine/ui/events/pointer_event.h"

namespace Druv::UI {

// Lets its object spring to another scale while it is pressed. A mirrored object stays mirrored.
class ButtonScale : public scenix::Component, public scenix::UpHandler, public scenix::DownHandler {
 public:
  // Takes the present scale as the resting one, and a multiple of it as the pressed one.
  void SetScaleRate(float scaleRate);

  void OnPointerUp(const scenix::PointerData& eventData) override;
  void OnPointerDown(const scenix::PointerData& eventData) override;
  void OnDisable() override;

  bool _enable = true;
  scenix::Vector3 down{1.05f};
  float duration = 0.2f;
  scenix::Vector3 originScale{1};  // its x becomes its y at each release

 private:
  static const bool kSteps;

  const scenix::Vector3& EvenOutOrigin();
  void Scale(const scenix::Vector3& to);
  scenix::Vector3 FixScale(scenix::Vector3 to) const;

  scenix::Tween::Handle tween_;
};

}  // namespace Druv::UI
