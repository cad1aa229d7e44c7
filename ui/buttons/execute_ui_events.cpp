/*
 * Turns a number into at most one pointer event on an object; the first branch that fits decides
 * which. With -1 a click handler is tried first, then a PressButton gets its press, then a
 * StateButton its release. A null object, or a number that fits no branch, sends nothing.
 */
#include "ui/buttons/execute_ui_events.h"

#include "engine/object/register.h"
#include "engine/ui/events/send.h"
#include "platform/utility/utility.h"
#include "ui/buttons/press_buttons.h"
#include "ui/buttons/state_button.h"

namespace Druv::Script {

namespace {

enum EventType : int32_t { kAnyButton = -1, kPressDown = 2, kPressUp = 3, kStateUp = 4 };

bool HandlesClicks(const scenix::SceneObject& object) {
  for (const auto& component : object.GetComponents(scenix::ClassOf<scenix::Component>())) {
    // ClickHandler is a base beside Component, not under it, so a cast at run time has to find it.
    if (dynamic_cast<scenix::ClickHandler*>(component.Get()) != nullptr) return true;
  }
  return false;
}

}  // namespace

void ExecuteUIEvents(scenix::Ref<scenix::SceneObject> go, int32_t nType) {
  if (!go) return;
  const auto send = [&](auto method) {
    // Each send makes its own event, so handlers that read their data don't get null.
    scenix::SendEvent(go, method, std::make_shared<scenix::PointerEvent>());
  };
  const bool isAny = nType == kAnyButton;
  if (isAny && HandlesClicks(*go))
    send(&scenix::ClickHandler::OnPointerClick);
  else if ((isAny || nType == kPressDown) && go->GetComponent<UI::PressButton>())
    send(&scenix::DownHandler::OnPointerDown);
  else if (nType == kPressUp && go->GetComponent<UI::PressButton>())
    send(&scenix::UpHandler::OnPointerUp);
  else if ((isAny || nType == kStateUp) && go->GetComponent<UI::StateButton>())
    send(&scenix::UpHandler::OnPointerUp);
}

static const auto kExecuteUIEvents = scenix::Extend<Utility>().Method<&ExecuteUIEvents>();

}  // namespace Druv::Script
