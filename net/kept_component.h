#pragma once

#include <string_view>

#include "engine/scene/scene_object.h"

namespace Druv {

// A new component on an object of its own that survives scene loads.
template <class T>
scenix::Ref<T> MakeKeptComponent(std::string_view objectName) {
  const auto object = scenix::SceneObject::Create(objectName);
  object->KeepAcrossScenes();
  return object->AddComponent<T>();
}

// For the Awake of a component of which there is one: it becomes the instance and survives scene
// loads, or its object ends because another one is.
template <class T>
void BecomeInstanceOrEnd(scenix::Ref<T>& instance, T& component) {
  if (instance && instance.Get() != &component) return scenix::Destroy(component.GetSceneObject());
  instance = &component;
  component.GetSceneObject()->KeepAcrossScenes();
}

}  // namespace Druv
