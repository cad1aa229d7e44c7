#pragma once

#include "engine/base/delegate.h"
#include "engine/scene/component.h"
#include "engine/ui/events/pointer_event.h"

namespace Druv::Script {

// On a piece of the input background: tells the input module that the pointer got through to it.
class SupportInputHandler : public scenix::Component,
                            public scenix::DownHandler,
                            public scenix::UpHandler {
 public:
  void OnPointerDown(const scenix::PointerData& eventData) override;
  void OnPointerUp(const scenix::PointerData& eventData) override;
};

// On the input background itself, which fills the screen behind all of the user interface.
class InputHandler : public SupportInputHandler {
 public:
  static inline scenix::Ref<InputHandler> Instance;

  void Awake() override;
  void OnDestroy() override;
};

// Passes the clicks on its object on.
class EventSystemProxy : public scenix::Component,
                         public scenix::ClickHandler,
                         public scenix::EnterHandler,
                         public scenix::ExitHandler {
 public:
  void SetDelegate(scenix::Delegate<void()> clickLuafunc, scenix::Delegate<void()> clickAction);

  void OnPointerClick(const scenix::PointerData& eventData) override;
  void OnPointerEnter(const scenix::PointerData& eventData) override;
  void OnPointerExit(const scenix::PointerData& eventData) override;

 private:
  scenix::Delegate<void()> clickFunction_;
  scenix::Delegate<void()> clickAction_;
};

}  // namespace Druv::Script
