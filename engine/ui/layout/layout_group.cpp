/*
 * Places the children of a group in a row or a column, one axis at a time. GetLayoutWish measures
 * the children and joins their wishes; ApplyLayout compares the result with the room there is,
 * hands out sizes and sends each child through Place. Across the direction each child is fitted on
 * its own. The children and sizes that come out are kept in laidOut_, and MarkChanged compares
 * them with the present ones for the enabled groups, so that nobody has to report a changed child.
 */
#include "engine/ui/layout/layout_group.h"

#include <algorithm>

#include "engine/object/register.h"

namespace scenix {

namespace {

std::vector<Ref<UILayoutGroup>> groups;

// Places are counted from the left and from the top.
float PaddingBefore(const Vector4& padding, Axis axis) {
  return axis == Axis::Horizontal ? padding.x : padding.w;
}

float PaddingAround(const Vector4& padding, Axis axis) {
  return axis == Axis::Horizontal ? padding.x + padding.z : padding.y + padding.w;
}

}  // namespace

void UILayoutGroup::OnEnable() {
  groups.emplace_back(this);
  UILayoutController::OnEnable();
}

void UILayoutGroup::OnDisable() {
  std::erase(groups, Ref<UILayoutGroup>(this));
}

void UILayoutGroup::MarkChanged() {
  for (const Ref<UILayoutGroup>& group : groups) {
    // A new, reordered or resized child makes the lists differ. As laidOut_ starts empty, a group
    // with children is also marked before its first layout.
    if (group->ListChildren() != group->laidOut_) UILayout::Mark(group->GetRectangle());
  }
}

std::vector<UILayoutGroup::Child> UILayoutGroup::ListChildren() const {
  std::vector<Child> children;
  const Transform& place = *GetTransform();
  for (size_t i = 0; i < place.GetChildCount(); ++i) {
    const SceneObject& object = *place.GetChild(i)->GetSceneObject();
    const auto rectangle = object.GetComponent<UIRectangle>();
    if (!rectangle || !object.IsActiveSelf()) continue;
    const auto element = object.GetComponent<UILayoutElement>();
    if (element && element->IsEnabled() && element->ignoreLayout) continue;
    children.push_back({rectangle, rectangle->GetSizeDelta()});
  }
  return children;
}

bool UILayoutGroup::ControlsSize(Axis axis) const noexcept {
  return axis == Axis::Horizontal ? controlChildWidth : controlChildHeight;
}

LayoutWish UILayoutGroup::GetChildWish(const UIRectangle& child, Axis axis) const {
  const float own = child.GetSizeDelta()[static_cast<int>(axis)];
  LayoutWish wish = ControlsSize(axis) ? UILayout::GetWish(child, axis) : LayoutWish{own, own, 0};
  if (axis == Axis::Horizontal ? expandChildWidth : expandChildHeight) {
    wish.flexible = std::max(wish.flexible, 1.0f);
  }
  return wish;
}

LayoutWish UILayoutGroup::Sum(const std::vector<LayoutWish>& wishes, Axis axis) const {
  // Children that prefer 40 and 60, with a spacing of 10 and 5 of padding on each side, come to
  // 120 along the direction and 70 across it.
  const auto join = [&](float a, float b) { return axis == direction_ ? a + b : std::max(a, b); };
  LayoutWish sum{0, 0, 0};
  for (const LayoutWish& wish : wishes) {
    sum = {join(sum.min, wish.min), join(sum.preferred, wish.preferred),
           join(sum.flexible, wish.flexible)};
  }
  float fixed = PaddingAround(padding, axis);
  if (axis == direction_ && !wishes.empty()) fixed += spacing * (wishes.size() - 1);
  return {sum.min + fixed, sum.preferred + fixed, sum.flexible};
}

LayoutWish UILayoutGroup::GetLayoutWish(Axis axis) {
  std::vector<LayoutWish> wishes;
  for (const Child& child : ListChildren()) {
    // A child that sizes itself does so before it is measured.
    ForEachEnabled<UIContentFitter>(*child.rectangle->GetSceneObject(),
                                    [&](UIContentFitter& fitter) { fitter.ApplyLayout(axis); });
    wishes.push_back(GetChildWish(*child.rectangle, axis));
  }
  return Sum(wishes, axis);
}

void UILayoutGroup::ApplyLayout(Axis axis) {
  const int along = static_cast<int>(axis);
  const LayoutWish total = GetLayoutWish(axis);
  const float room = GetRectangle()->GetSize()[along];
  // MiddleCenter is 4: 4 % 3 and 4 / 3 are both 1, so half the spare room goes before the content
  // on either axis.
  const float share = GetSpareShare(childAlignment)[along];
  const float spare = std::max(room - total.preferred, 0.0f);
  // How far the children get from their least size to the one they prefer.
  const float granted =
      total.preferred > total.min
          ? std::clamp((room - total.min) / (total.preferred - total.min), 0.0f, 1.0f)
          : 1;

  float start = PaddingBefore(padding, axis);
  // With any weight among them the children take up all the spare room, and nothing is left to
  // align.
  if (axis == direction_ && total.flexible == 0) start += spare * share;
  for (const Child& child : ListChildren()) {
    const LayoutWish wish = GetChildWish(*child.rectangle, axis);
    if (axis == direction_) {
      // With a least sum of 100, a preferred one of 200 and room for 150, granted is 0.5, and a
      // child between 40 and 80 gets 60.
      float size = wish.min + (wish.preferred - wish.min) * granted;
      if (total.flexible > 0) size += spare * wish.flexible / total.flexible;
      Place(*child.rectangle, axis, start, size);
      start += size + spacing;
    } else {
      // A least size above the room wins, and the child then sticks out.
      const float inner = room - PaddingAround(padding, axis);
      const float size =
          std::max(wish.min, wish.flexible > 0 ? inner : std::min(inner, wish.preferred));
      Place(*child.rectangle, axis, start + (inner - size) * share, size);
    }
  }
  // Listed again because Place has changed sizes; the earlier list would differ in MarkChanged and
  // mark the group once more.
  laidOut_ = ListChildren();
}

void UILayoutGroup::Place(UIRectangle& child, Axis axis, float start, float room) const {
  const int along = static_cast<int>(axis);
  child.SetAnchors({0, 1}, {0, 1});
  // A child that keeps its own size is aligned inside its slot: 40 wide in a slot of 100, centred,
  // it moves in by 30.
  if (ControlsSize(axis)) child.SetSize(axis, room);
  const float size = child.GetSizeDelta()[along];
  start += (room - size) * GetSpareShare(childAlignment)[along];
  Vector2 position = child.GetAnchoredPosition();
  // Y grows upwards, so distances from the top turn negative: start 10, size 40 and pivot 0.5 give
  // 30 for x and -30 for y.
  position[along] = axis == Axis::Horizontal ? start + size * child.GetPivot().x
                                             : -start - size * (1 - child.GetPivot().y);
  child.SetAnchoredPosition(position);
}

namespace {
const bool kAlignment =
    RegisterEnum<Alignment, Alignment::UpperLeft, Alignment::UpperCenter, Alignment::UpperRight,
                 Alignment::MiddleLeft, Alignment::MiddleCenter, Alignment::MiddleRight,
                 Alignment::LowerLeft, Alignment::LowerCenter, Alignment::LowerRight>();
const auto kGroup = Register<UILayoutGroup, UILayoutController>()
                        .Field<&UILayoutGroup::padding>()
                        .Field<&UILayoutGroup::spacing>()
                        .Field<&UILayoutGroup::childAlignment>()
                        .Field<&UILayoutGroup::controlChildWidth>()
                        .Field<&UILayoutGroup::controlChildHeight>()
                        .Field<&UILayoutGroup::expandChildWidth>()
                        .Field<&UILayoutGroup::expandChildHeight>();
const auto kHorizontal = Register<UIHorizontalLayout, UILayoutGroup>();
const auto kVertical = Register<UIVerticalLayout, UILayoutGroup>();
}  // namespace

}  // namespace scenix
