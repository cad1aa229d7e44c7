/*
 * Gets an element's rectangle from its object, or adds one, on first use and keeps it; waking asks
 * for it so that it exists from then on.
 */
#include "engine/ui/element.h"

#include "engine/object/register.h"

namespace scenix {

Ref<UIRectangle> UIElement::GetRectangle() const {
  if (!rectangle_) rectangle_ = UIRectangle::GetOrAdd(GetSceneObject());
  return rectangle_;
}

void UIElement::Awake() {
  GetRectangle();
}

namespace {
const auto kElement = Register<UIElement, Component>()
                          .Property<&UIElement::GetRectangle>("rectangle")
                          .Step<&UIElement::OnRectangleChanged>();
}  // namespace

}  // namespace scenix
