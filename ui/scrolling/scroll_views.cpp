/*
 * Three ways to share or follow a drag on a scroll view. ScrollRectLink sits beside a view and
 * passes on each step that runs along the outer one, deciding anew at every step. VHScrollRect is
 * itself the inner view and decides once, at the start, whether the whole drag is its own or its
 * parent's. CScrollRect lets the base view scroll and then reports to callbacks, at the end with
 * the item edge that lies ahead.
 */
#include "ui/scrolling/scroll_views.h"

#include <cmath>

#include "engine/base/limits.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/ui/events/send.h"

namespace Druv::UI {

using namespace scenix;

namespace {

// A diagonal runs along neither axis.
bool RunsAlong(const Vector2& step, bool vertical) {
  return vertical ? std::abs(step.y) > std::abs(step.x) : std::abs(step.x) > std::abs(step.y);
}

}  // namespace

// Without a target the component logs an error and destroys itself, so the target must be set
// before Awake runs.
void ScrollRectLink::Awake() {
  if (targetScrollRect) {
    currentScrollRect = GetSceneObject()->GetComponent<UIScrollView>();
  } else {
    Log::Error("Target ScrollRect is not assigned! Disabling ScrollRectLink.");
    Destroy(this);
  }
}

// Sent whatever the direction, because later steps may go to the outer view and its drag must have
// begun by then.
void ScrollRectLink::OnBeginDrag(const PointerData& eventData) {
  const Inside inside(this, "a scroll view");
  SendEvent(targetScrollRect->GetSceneObject(), &BeginDragHandler::OnBeginDrag, eventData);
}

void ScrollRectLink::OnDrag(const PointerData& eventData) {
  const Inside inside(this, "a scroll view");
  const Vector2 step = eventData->delta;
  horizontalMovement = step.x;
  verticalMovement = step.y;
  // For a vertical target a step of (3, -8) is passed on, since 8 > 3; (8, 3) and (5, 5) are not.
  shouldPassEvent = RunsAlong(step, targetScrollDirection == ScrollDirection::Vertical);
  if (!shouldPassEvent) return;
  SendEvent(targetScrollRect->GetSceneObject(), &DragHandler::OnDrag, eventData);
  // Called on the view itself and not sent to its object, since this link handles the end of a
  // drag too and would end the outer view's.
  if (isBreakDrag && currentScrollRect) currentScrollRect->OnEndDrag(eventData);
}

// Answers the start that was sent without condition, even if no step was passed on.
void ScrollRectLink::OnEndDrag(const PointerData& eventData) {
  const Inside inside(this, "a scroll view");
  SendEvent(targetScrollRect->GetSceneObject(), &EndDragHandler::OnEndDrag, eventData);
}

// The choice is kept in isSelf until the next drag begins. A first step of (5, 5) runs along
// neither axis and so goes to the parent. The parent's method is virtual, so a parent of the same
// class decides again for itself.
void VHScrollRect::OnBeginDrag(const PointerData& eventData) {
  const Inside inside(this, "a scroll view");
  isSelf = RunsAlong(eventData->delta, isVertical);
  isSelf ? UIScrollView::OnBeginDrag(eventData) : parentScroll->OnBeginDrag(eventData);
}

// Goes by isSelf alone: a drag that bends later stays with the view that it began in.
void VHScrollRect::OnDrag(const PointerData& eventData) {
  const Inside inside(this, "a scroll view");
  isSelf ? UIScrollView::OnDrag(eventData) : parentScroll->OnDrag(eventData);
}

// The view that got the start gets the end as well, so neither is left with a drag half done.
void VHScrollRect::OnEndDrag(const PointerData& eventData) {
  const Inside inside(this, "a scroll view");
  isSelf ? UIScrollView::OnEndDrag(eventData) : parentScroll->OnEndDrag(eventData);
}

// Moves the content sideways only; its y stays.
void CScrollRect::SetContentAnchoredPosition(float xOffset) {
  SetContentPosition({xOffset, content->GetAnchoredPosition().y});
}

// The start is noted after the base view has handled the event and before the callback, which can
// already read it.
void CScrollRect::OnBeginDrag(const PointerData& eventData) {
  UIScrollView::OnBeginDrag(eventData);
  m_nBeginXPos = content->GetAnchoredPosition().x;
  if (onBeginDrag) onBeginDrag();
}

// The base view moves the content first, so the callback finds it at its new place.
void CScrollRect::OnDrag(const PointerData& eventData) {
  UIScrollView::OnDrag(eventData);
  if (onDrag) onDrag();
}

void CScrollRect::OnEndDrag(const PointerData& eventData) {
  UIScrollView::OnEndDrag(eventData);
  const float x = content->GetAnchoredPosition().x, way = x - m_nBeginXPos;
  const auto width = static_cast<float>(m_itemWidth);
  // fmod keeps the sign of x: -250 with items of 103 leaves -44. A width of 0 would give NaN,
  // hence the check.
  const float rest = width == 0 ? 0 : std::fmod(x, width);
  // At x = -250, a drag to the right gives -250 + 44 = -206 and one to the left -250 - (103 - 44)
  // = -309. When x lies on an edge, a drag to the right names that edge and one to the left the
  // next, a whole item on.
  const float edge = way > 0 ? x - rest : way < 0 ? x - (width - std::abs(rest)) : 0;
  if (onEndDrag) onEndDrag(TruncateToInt(way), x, edge);
}

namespace {
using Way = ScrollRectLink::ScrollDirection;
// Constants of one file are initialised in the order they stand, so the enum is registered before
// the class with a field of its type.
const bool kDirections = RegisterEnum<Way, Way::Vertical, Way::Horizontal>();
const auto kScrollRectLink = Register<ScrollRectLink, Component>()
                                 .Field<&ScrollRectLink::targetScrollRect>()
                                 .Field<&ScrollRectLink::currentScrollRect>()
                                 .Field<&ScrollRectLink::targetScrollDirection>()
                                 .Field<&ScrollRectLink::isBreakDrag>()
                                 .Field<&ScrollRectLink::verticalMovement>()
                                 .Field<&ScrollRectLink::horizontalMovement>()
                                 .Field<&ScrollRectLink::shouldPassEvent>()
                                 .Method<&ScrollRectLink::OnBeginDrag>()
                                 .Method<&ScrollRectLink::OnDrag>()
                                 .Method<&ScrollRectLink::OnEndDrag>();
const auto kVHScrollRect = Register<VHScrollRect, UIScrollView>()
                               .Field<&VHScrollRect::parentScroll>()
                               .Field<&VHScrollRect::isVertical>()
                               .Field<&VHScrollRect::isSelf>()
                               .Method<&VHScrollRect::OnBeginDrag>()
                               .Method<&VHScrollRect::OnDrag>()
                               .Method<&VHScrollRect::OnEndDrag>();
// m_itemWidth is registered under two names that reach the same field. OnScroll is the base
// view's; this class doesn't override it.
const auto kCScrollRect = Register<CScrollRect, UIScrollView>()
                              .Field<&CScrollRect::m_nBeginXPos>()
                              .Field<&CScrollRect::m_itemWidth>()
                              .Field<&CScrollRect::m_itemWidth>("ItemWidth")
                              .Field<&CScrollRect::onBeginDrag>()
                              .Field<&CScrollRect::onDrag>()
                              .Field<&CScrollRect::onEndDrag>()
                              .Method<&CScrollRect::SetContentAnchoredPosition>()
                              .Method<&CScrollRect::OnBeginDrag>()
                              .Method<&CScrollRect::OnDrag>()
                              .Method<&CScrollRect::OnEndDrag>()
                              .Method<&CScrollRect::OnScroll>();
}  // namespace

}  // namespace Druv::UI
