#pragma once

#include "engine/ui/widgets/scroll_view.h"

namespace Druv::UI {

// Beside a scroll view that stands in another: hands each step that runs along the outer one to it.
// Without an outer one it removes itself.
class ScrollRectLink : public scenix::Component,
                       public scenix::BeginDragHandler,
                       public scenix::DragHandler,
                       public scenix::EndDragHandler {
 public:
  enum class ScrollDirection { Vertical, Horizontal };

  void OnBeginDrag(const scenix::PointerData& eventData) override;
  void OnDrag(const scenix::PointerData& eventData) override;
  void OnEndDrag(const scenix::PointerData& eventData) override;
  void Awake() override;

  scenix::Ref<scenix::UIScrollView> targetScrollRect;
  scenix::Ref<scenix::UIScrollView> currentScrollRect;
  ScrollDirection targetScrollDirection = ScrollDirection::Vertical;
  bool isBreakDrag = true;  // such a step ends the inner view's drag
  // Of the last step.
  float verticalMovement = 0;
  float horizontalMovement = 0;
  bool shouldPassEvent = false;
};

// A scroll view in one of the other direction. The first step decides whose a drag is.
class VHScrollRect : public scenix::UIScrollView {
 public:
  void OnBeginDrag(const scenix::PointerData& eventData) override;
  void OnDrag(const scenix::PointerData& eventData) override;
  void OnEndDrag(const scenix::PointerData& eventData) override;

  scenix::Ref<scenix::UIScrollView> parentScroll;
  bool isVertical = false;
  bool isSelf = false;  // the present drag is its own
};

// A horizontal scroll view for paging: it tells the scripts of its drags, and at their end of the
// next edge between items in the drag's direction. Going there is up to them.
class CScrollRect : public scenix::UIScrollView {
 public:
  void SetContentAnchoredPosition(float xOffset);

  void OnBeginDrag(const scenix::PointerData& eventData) override;
  void OnDrag(const scenix::PointerData& eventData) override;
  void OnEndDrag(const scenix::PointerData& eventData) override;

  float m_nBeginXPos = 0;
  int m_itemWidth = 103;
  scenix::Delegate<void()> onBeginDrag;
  scenix::Delegate<void()> onDrag;
  // The way that the content has come, where it is, and the edge; that is 0 when it hasn't moved.
  scenix::Delegate<void(int nDereaction, float fCurContentPos, float fEndContentPos)> onEndDrag;
};

}  // namespace Druv::UI
