/*
 * Gathers the roots of changed layouts and rebuilds them together. Mark climbs from a rectangle
 * through the enabled groups directly around it and notes the outermost; RebuildMarked empties the
 * list and runs RebuildNow on each root. That walks the tree once for the widths and once for the
 * heights, since a height may depend on a settled width. Meanwhile rebuilding holds the top of the
 * tree, and Mark ignores what lies in it, or the sizes being set would mark the tree again.
 */
#include "engine/ui/layout/layout.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/base/guard.h"
#include "engine/object/register.h"
#include "engine/ui/layout/layout_group.h"

namespace scenix {

namespace {

std::vector<Ref<UIRectangle>> marked;
// The tree that is being rebuilt: the sizes that this changes mark nothing.
Ref<Transform> rebuilding;

bool IsBeingRebuilt(const UIRectangle& rectangle) {
  if (!rebuilding) return false;
  for (auto place = rectangle.GetTransform(); place; place = place->GetParent()) {
    if (place == rebuilding) return true;
  }
  return false;
}

// An absent rectangle counts as having none, which ends the climb in Mark at the top.
template <class T>
bool HasEnabled(const Ref<UIRectangle>& rectangle) {
  const Ref<T> component = rectangle ? rectangle->GetSceneObject()->GetComponent<T>() : nullptr;
  return component && component->IsActiveAndEnabled();
}

void Apply(const Ref<SceneObject>& object, Axis axis) {
  if (!object->IsActiveInHierarchy()) return;
  if (object->GetComponent<UILayoutController>()) {
    // The object's own size comes before the places of its children.
    ForEachEnabled<UIContentFitter>(*object, [&](auto& fitter) { fitter.ApplyLayout(axis); });
    ForEachEnabled<UILayoutGroup>(*object, [&](auto& group) { group.ApplyLayout(axis); });
  }
  // Laying out a child runs callbacks that can change the tree, so the object and the child count
  // are tested anew each time.
  for (size_t i = 0; object && i < object->GetTransform()->GetChildCount(); ++i) {
    Apply(object->GetTransform()->GetChild(i)->GetSceneObject(), axis);
  }
}

}  // namespace

void UILayoutController::OnEnable() {
  UILayout::Mark(GetRectangle());
}

void UILayoutController::OnRectangleChanged() {
  UILayout::Mark(GetRectangle());
}

void UILayout::Mark(const Ref<UIRectangle>& rectangle) {
  if (!rectangle || IsBeingRebuilt(*rectangle)) return;
  Ref<UIRectangle> root = rectangle;
  while (HasEnabled<UILayoutGroup>(root->GetParent())) root = root->GetParent();
  // A rectangle with neither an enabled group as its parent nor a controller of its own marks
  // nothing. Comparing with the last entry drops only repeats in a row; RebuildMarked removes the
  // others.
  if (root != rectangle || root->GetSceneObject()->GetComponent<UILayoutController>()) {
    if (marked.empty() || marked.back() != root) marked.push_back(root);
  }
}

void UILayout::RebuildNow(const Ref<UIRectangle>& rectangle) {
  if (!rectangle) return;
  const Vector2 before = rectangle->GetSize();
  {
    // Gives the outer tree back even when a controller throws, and before the parent is marked
    // below.
    struct Restore {
      Ref<Transform> outer;
      ~Restore() { rebuilding = outer; }
    } restore{std::exchange(rebuilding, rectangle->GetTransform())};
    for (const Axis axis : {Axis::Horizontal, Axis::Vertical}) {
      Apply(rectangle->GetSceneObject(), axis);
    }
  }
  if (rectangle->GetSize() != before) Mark(rectangle->GetParent());
}

void UILayout::RebuildMarked() {
  UILayoutGroup::MarkChanged();
  // Taking the list first lets marks made during the rebuilds collect in a fresh one, for the next
  // call.
  std::vector<Ref<UIRectangle>> roots = std::exchange(marked, {});
  std::ranges::sort(roots);
  roots.erase(std::unique(roots.begin(), roots.end()), roots.end());
  for (const Ref<UIRectangle>& root : roots) Guard([&] { RebuildNow(root); }, root.Get());
}

LayoutWish UILayout::GetWish(const UIRectangle& rectangle, Axis axis) {
  const SceneObject& object = *rectangle.GetSceneObject();
  // Starting at 0 swallows the negative values that stand for no wish.
  LayoutWish sum{0, 0, 0};
  ForEachEnabled<LayoutSource>(object, [&](LayoutSource& source) {
    const LayoutWish wish = source.GetLayoutWish(axis);
    sum = {std::max(sum.min, wish.min), std::max(sum.preferred, wish.preferred),
           std::max(sum.flexible, wish.flexible)};
  });
  const auto element = object.GetComponent<UILayoutElement>();
  if (element && element->IsActiveAndEnabled()) {
    const int along = static_cast<int>(axis);
    // The element replaces what the sources came to, even with less.
    if (element->minSize[along] >= 0) sum.min = element->minSize[along];
    if (element->preferredSize[along] >= 0) sum.preferred = element->preferredSize[along];
    if (element->flexibleSize[along] >= 0) sum.flexible = element->flexibleSize[along];
  }
  // A least size of 50 lifts a preferred 30 to 50.
  sum.preferred = std::max(sum.preferred, sum.min);
  return sum;
}

void UIContentFitter::ApplyLayout(Axis axis) {
  if (!(axis == Axis::Horizontal ? fitWidth : fitHeight)) return;
  UIRectangle& rectangle = *GetRectangle();
  rectangle.SetSize(axis, UILayout::GetWish(rectangle, axis).preferred);
}

namespace {
const auto kLayout = Register<UILayout>().Method<&UILayout::Mark>().Method<&UILayout::RebuildNow>();
const auto kController = Register<UILayoutController, UIElement>();
const auto kElement = Register<UILayoutElement, UIElement>()
                          .Field<&UILayoutElement::ignoreLayout>()
                          .Field<&UILayoutElement::minSize>()
                          .Field<&UILayoutElement::preferredSize>()
                          .Field<&UILayoutElement::flexibleSize>();
const auto kFitter = Register<UIContentFitter, UILayoutController>()
                         .Field<&UIContentFitter::fitWidth>()
                         .Field<&UIContentFitter::fitHeight>();
}  // namespace

}  // namespace scenix
