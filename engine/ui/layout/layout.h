#pragma once

#include "engine/ui/element.h"

namespace scenix {

// The room that something asks for along one axis. A negative value is no wish.
struct LayoutWish {
  float min = -1;
  float preferred = -1;
  float flexible = -1;  // its weight when there is room left over
};

// A component that asks for room for its object. The height is asked when the width is settled.
class LayoutSource {
 public:
  virtual LayoutWish GetLayoutWish(Axis axis) = 0;

 protected:
  ~LayoutSource() = default;
};

// A component that sizes its own rectangle or places its children.
class UILayoutController : public UIElement {
 public:
  virtual void ApplyLayout(Axis axis) = 0;

  void OnEnable() override;
  void OnRectangleChanged() override;
};

// Runs the controllers: all widths first, then all heights, each from the top of the tree down.
class UILayout {
 public:
  // Has the layout that the rectangle takes part in rebuilt at the end of the frame.
  static void Mark(const Ref<UIRectangle>& rectangle);
  // The layout of the rectangle and of all below it. Nothing for an absent one.
  static void RebuildNow(const Ref<UIRectangle>& rectangle);
  static void RebuildMarked();

  // What the components of the object come to; no value is negative.
  static LayoutWish GetWish(const UIRectangle& rectangle, Axis axis);
};

// Stands in for the wishes of the other components on its object, or takes the object out of its
// parent's layout.
class UILayoutElement final : public UIElement {
 public:
  bool ignoreLayout = false;
  Vector2 minSize{-1};
  Vector2 preferredSize{-1};
  Vector2 flexibleSize{-1};
};

// Gives its rectangle the size that the object's components prefer.
class UIContentFitter final : public UILayoutController {
 public:
  void ApplyLayout(Axis axis) override;

  bool fitWidth = false;
  bool fitHeight = false;
};

}  // namespace scenix
