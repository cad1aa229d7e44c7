#include "engine/scene/scene.h"

#include <utility>

#include "engine/scene/scene_object.h"

namespace scenix {

void Scene::Enter(std::span<const Ref<SceneObject>> objects) {
  std::vector<Transform*> entered;
  for (const Ref<SceneObject>& object : objects) {
    Transform* root = object->transform_.Get();
    root->Attach(nullptr, this);
    entered.push_back(root);
  }
  SceneObject::FollowActivity(entered);
}

void Scene::End() {
  // Again for what the callbacks moved to the root meanwhile.
  while (!roots.empty()) {
    for (const Transform* root : std::exchange(roots, {})) DestroyImmediate(root->GetSceneObject());
  }
}

}  // namespace scenix
