#pragma once

#include "engine/ui/rectangle.h"

namespace scenix {

// A component of the user interface: one that needs a rectangle on its object. A derived class that
// overrides a callback calls its base's.
class UIElement : public Component {
 public:
  // Adds the rectangle when the object has none.
  Ref<UIRectangle> GetRectangle() const;

  void Awake() override;
  // The rectangle's size or pivot has changed. Only while the element is active and enabled.
  virtual void OnRectangleChanged() {}

 private:
  mutable Ref<UIRectangle> rectangle_;
};

// Calls `visit` with each active and enabled component of `object` that is a T, which may be any
// interface.
template <class T, class Visit>
void ForEachEnabled(const SceneObject& object, const Visit& visit) {
  for (const Ref<Component>& component : object.GetComponents(ClassOf<Component>())) {
    if (!component || !component->IsActiveAndEnabled()) continue;
    if (auto* found = dynamic_cast<T*>(component.Get())) visit(*found);
  }
}

}  // namespace scenix
