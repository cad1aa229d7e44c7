/*
 * Carries pointer events from the user interface to the input module and to delegates. A press or
 * release that reaches the background raises a shared flag, which InputManager reads in its poll
 * and lowers at the end of it, so the events have to come before that poll. A separate proxy
 * forwards clicks on its own object to two delegates.
 */
#include "world/input/input_handler.h"

#include <utility>

#include "engine/base/guard.h"
#include "engine/object/register.h"
#include "world/input/input_manager.h"

namespace Druv::Script {

using scenix::PointerData;

void SupportInputHandler::OnPointerDown(const PointerData&) {
  InputManager::IsBgActived = true;
}

// The release counts as well, because IsTouchedUI runs again when a touch ends and skips its
// search while the flag is set.
void SupportInputHandler::OnPointerUp(const PointerData&) {
  InputManager::IsBgActived = true;
}

void InputHandler::Awake() {
  Instance = this;
}

void InputHandler::OnDestroy() {
  // A newer handler may have taken the place in its Awake; the older one must then leave it alone.
  if (Instance.Get() == this) Instance = nullptr;
}

void EventSystemProxy::SetDelegate(scenix::Delegate<void()> clickLuafunc,
                                   scenix::Delegate<void()> clickAction) {
  clickFunction_ = std::move(clickLuafunc);
  clickAction_ = std::move(clickAction);
}

void EventSystemProxy::OnPointerClick(const PointerData&) {
  scenix::Notify(clickFunction_);
  scenix::Notify(clickAction_);
}

void EventSystemProxy::OnPointerEnter(const PointerData&) {}
void EventSystemProxy::OnPointerExit(const PointerData&) {}

namespace {

const auto kSupport = scenix::Register<SupportInputHandler, scenix::Component>()
                          .Method<&SupportInputHandler::OnPointerDown>()
                          .Method<&SupportInputHandler::OnPointerUp>();

const auto kHandler =
    scenix::Register<InputHandler, SupportInputHandler>().Field<&InputHandler::Instance>();

const auto kProxy = scenix::Register<EventSystemProxy, scenix::Component>()
                        .Method<&EventSystemProxy::SetDelegate>(scenix::Value())
                        .Method<&EventSystemProxy::OnPointerClick>()
                        .Method<&EventSystemProxy::OnPointerEnter>()
                        .Method<&EventSystemProxy::OnPointerExit>();

}  // namespace

}  // namespace Druv::Script
