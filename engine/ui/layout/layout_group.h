#pragma once

#include <vector>

#include "engine/ui/layout/alignment.h"
#include "engine/ui/layout/layout.h"

namespace scenix {

// Lines up its active children. It follows their coming, going, order and sizes by itself; after a
// change of its own fields, mark it (UILayout::Mark).
class UILayoutGroup : public UILayoutController, public LayoutSource {
 public:
  void ApplyLayout(Axis axis) override;
  LayoutWish GetLayoutWish(Axis axis) override;

  void OnEnable() override;
  void OnDisable() override;

  // Marks the groups whose children are no longer those that they laid out.
  static void MarkChanged();

  Vector4 padding{0};  // left, bottom, right, top
  float spacing = 0;
  Alignment childAlignment = Alignment::UpperLeft;
  // Whether the children get the size they wish for, or keep their own.
  bool controlChildWidth = false;
  bool controlChildHeight = false;
  // Whether all children share the room that is left over.
  bool expandChildWidth = false;
  bool expandChildHeight = false;

 protected:
  explicit UILayoutGroup(Axis direction) noexcept : direction_(direction) {}

 private:
  struct Child {
    Ref<UIRectangle> rectangle;
    Vector2 size;
    friend bool operator==(const Child&, const Child&) = default;
  };

  std::vector<Child> ListChildren() const;
  bool ControlsSize(Axis axis) const noexcept;
  LayoutWish GetChildWish(const UIRectangle& child, Axis axis) const;
  LayoutWish Sum(const std::vector<LayoutWish>& wishes, Axis axis) const;
  void Place(UIRectangle& child, Axis axis, float start, float room) const;

  Axis direction_;
  std::vector<Child> laidOut_;
};

class UIHorizontalLayout final : public UILayoutGroup {
 public:
  UIHorizontalLayout() noexcept : UILayoutGroup(Axis::Horizontal) {}
};

class UIVerticalLayout final : public UILayoutGroup {
 public:
  UIVerticalLayout() noexcept : UILayoutGroup(Axis::Vertical) {}
};

}  // namespace scenix
