/*
 * Handles clicks in three ways: a label's click is resolved to the link under it and raised as an
 * event, a plain one calls a delegate, and a button lets one through only when enough game time
 * has passed since the last it accepted.
 */
#include "ui/pointer/click_helpers.h"

#include "engine/draw/camera.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"

using namespace scenix;

namespace global {

void TMPLinkHandler::Awake() {
  if (const Ref<UICanvas> canvas = UICanvas::Above(this)) camera = canvas->GetCamera();
  // A click uses this label without a check, so the object needs one when it wakes.
  glyphon = GetSceneObject()->GetComponent<UILabel>();
}

void TMPLinkHandler::OnPointerClick(const PointerData& eventData) {
  const Ref<UICanvas> canvas = UICanvas::Above(this);
  const bool isOverlay = canvas && canvas->IsOverlay();
  // The canvas is looked up at each click, not taken from Awake. Without any canvas the main
  // camera is used, as for one that isn't an overlay.
  const auto link = glyphon->FindLink(eventData->position, isOverlay ? nullptr : Camera::GetMain());
  if (link) HandleLinkClick(*link);
}

void TMPLinkHandler::HandleLinkClick(const std::string& linkId) {
  Raise(m_OnLinkClick, linkId);
}

void PointClick::OnPointerClick(const PointerData&) {
  if (Onclick) Onclick();
}

namespace {
// The event is registered under two names, and both lead to the same member.
const auto kTMPLinkHandler = Register<TMPLinkHandler, Component>()
                                 .Field<&TMPLinkHandler::m_OnLinkClick>()
                                 .Stored()
                                 .Field<&TMPLinkHandler::m_OnLinkClick>("onLinkClick")
                                 .Stored()
                                 .Field<&TMPLinkHandler::camera>()
                                 .Field<&TMPLinkHandler::glyphon>()
                                 .Method<&TMPLinkHandler::HandleLinkClick>()
                                 .Method<&TMPLinkHandler::OnPointerClick>();
const auto kPointClick = Register<PointClick, Component>()
                             .Field<&PointClick::Onclick>()
                             .Method<&PointClick::OnPointerClick>();
const auto kTouchable = Register<Touchable, UIText>();
}  // namespace

}  // namespace global

namespace Common_Util {

void UICDButton::OnPointerClick(const PointerData& eventData) {
  // A dropped click doesn't prolong the wait: at 0.5 seconds, clicks at 10.0, 10.3 and 10.5 let
  // the first and third through. The difference is taken in double before the cast, so a long
  // running time costs no precision.
  if (static_cast<float>(Time::Now() - m_lastClickTime) < intervalTime) return;
  m_lastClickTime = Time::Now();
  UIButton::OnPointerClick(eventData);
}

namespace {
const auto kUICDButton = Register<UICDButton, UIButton>()
                             .Field<&UICDButton::intervalTime>()
                             .Method<&UICDButton::OnPointerClick>();
}  // namespace

}  // namespace Common_Util
