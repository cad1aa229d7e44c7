#pragma once

#include "engine/base/guard.h"
#include "engine/scene/scene_object.h"

namespace scenix {

// Calls `tell` with each component of an active object that is a Receiver, enabled or not, each
// inside a callback boundary of its own. They may change and end what they like.
template <class Receiver, class Tell>
void TellReceivers(const Ref<SceneObject>& object, const Tell& tell) {
  if (!object) return;
  for (const Ref<Component>& component : object->GetComponents(ClassOf<Component>())) {
    auto* receiver = dynamic_cast<Receiver*>(component.Get());
    if (receiver == nullptr || !object || !object->IsActiveInHierarchy()) continue;
    Guard([&] { tell(*receiver); }, component.Get());
  }
}

}  // namespace scenix
