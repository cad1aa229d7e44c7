// Look-ups of objects and components.
#include <algorithm>
#include <string_view>
#include <vector>

#include "engine/scene/scene.h"
#include "engine/scene/scene_object.h"

namespace scenix {

// Visits this object and then each child's tree, in sibling order. `visit` returns true to stop,
// and that true is passed up through all levels. With ActiveOnly an inactive object is skipped
// together with all below it. Flags above the starting object aren't looked at, so a caller that
// begins within a tree must ask IsBelowInactive first.
template <class Visit>
bool SceneObject::Walk(Include include, const Visit& visit) const {
  if (include == Include::ActiveOnly && !active_) return false;
  if (visit(*this)) return true;
  // The loop runs over the live child list, so `visit` must not add, remove or move children.
  for (const Transform* child : transform_->children_) {
    if (child->GetSceneObject()->Walk(include, visit)) return true;
  }
  return false;
}

// Goes through the loaded scenes, the active one first, and then the kept objects. It starts at
// roots, which have nothing above them that could be inactive.
template <class Visit>
bool SceneObject::WalkScenes(const Visit& visit) {
  for (const Scene* scene : Scene::All()) {
    for (const Transform* root : scene->roots) {
      if (root->GetSceneObject()->Walk(Include::ActiveOnly, visit)) return true;
    }
  }
  return false;
}

// Splits the path at its first slash and looks for an object with the first name from which the
// rest leads on. "Canvas/Bar" gives the name "Canvas" and the rest "Bar".
Ref<SceneObject> SceneObject::Find(std::string_view path) {
  const bool isFromRoot = path.starts_with('/');
  if (isFromRoot) path.remove_prefix(1);
  const std::string_view name = path.substr(0, path.find('/'));
  // Without a slash, name.size() + 1 is past the end and substr would throw. For "Bar" the start
  // is min(3, 4) = 3, which leaves an empty rest, and that leads to the object itself.
  const std::string_view rest = path.substr(std::min(path.size(), name.size() + 1));
  Ref<SceneObject> found;
  // A matching name isn't enough: when the rest leads nowhere, the search goes on to the next
  // object of the same name.
  const auto find = [&](const SceneObject& object) {
    if (object.GetName() != name) return false;
    const Transform* place = object.transform_->Find(rest, Include::ActiveOnly);
    if (place != nullptr) found = place->GetSceneObject();
    return place != nullptr;
  };
  if (!isFromRoot) {
    WalkScenes(find);
    return found;
  }
  // With a leading slash the first name must be that of a root. Walk isn't used here, so the
  // root's own flag is checked by hand.
  for (const Scene* scene : Scene::All()) {
    for (const Transform* root : scene->roots) {
      const SceneObject& object = *root->GetSceneObject();
      if (object.active_ && find(object)) return found;
    }
  }
  return found;
}

Ref<Component> SceneObject::FindComponent(const Class& type) {
  Ref<Component> found;
  WalkScenes([&](const SceneObject& object) {
    found = object.GetComponent(type);
    return found != nullptr;
  });
  return found;
}

std::vector<Ref<Component>> SceneObject::FindComponents(const Class& type) {
  std::vector<Ref<Component>> found;
  // Returning false keeps the walk going, so the matches of all active objects are gathered.
  WalkScenes([&](const SceneObject& object) {
    object.CollectComponents(type, found);
    return false;
  });
  return found;
}

// The transform is kept apart from components_ and is tried first, so asking for Component itself
// gives the transform. Otherwise the first added component of the class, or of one derived from
// it, is returned.
Ref<Component> SceneObject::GetComponent(const Class& type) const noexcept {
  if (ClassOf<Transform>().IsA(type)) return transform_.Get();
  for (const Component* component : components_) {
    if (component->GetClass()->IsA(type)) return component;
  }
  return nullptr;
}

// An unknown class name gives null, just as a component that isn't there does.
Ref<Component> SceneObject::GetComponent(std::string_view className) const {
  const Class* type = Class::Find(className);
  return type == nullptr ? Ref<Component>() : GetComponent(*type);
}

// Begins with this object and climbs to the root. Active flags play no part.
Ref<Component> SceneObject::GetComponentInParent(const Class& type) const noexcept {
  for (const Transform* t = transform_.Get(); t != nullptr; t = t->parent_) {
    if (const Ref<Component> found = t->GetSceneObject()->GetComponent(type)) return found;
  }
  return nullptr;
}

Ref<Component> SceneObject::GetComponentInChildren(const Class& type, Include include) const {
  Ref<Component> found;
  // Walk sees only flags from here down, so an inactive parent has to be noticed here.
  if (include == Include::ActiveOnly && IsBelowInactive()) return found;
  Walk(include, [&](const SceneObject& object) {
    found = object.GetComponent(type);
    return found != nullptr;
  });
  return found;
}

std::vector<Ref<Component>> SceneObject::GetComponents(const Class& type) const {
  std::vector<Ref<Component>> found;
  CollectComponents(type, found);
  return found;
}

std::vector<Ref<Component>> SceneObject::GetComponentsInChildren(const Class& type,
                                                                 Include include) const {
  std::vector<Ref<Component>> found;
  if (include == Include::ActiveOnly && IsBelowInactive()) return found;
  Walk(include, [&](const SceneObject& object) {
    object.CollectComponents(type, found);
    return false;
  });
  return found;
}

// Appends to the list, so one list can gather from many objects. The order is that of
// GetComponent, whose result is therefore the first entry.
void SceneObject::CollectComponents(const Class& type,
                                    std::vector<Ref<Component>>& components) const {
  if (ClassOf<Transform>().IsA(type)) components.emplace_back(transform_.Get());
  for (const Component* component : components_) {
    if (component->GetClass()->IsA(type)) components.emplace_back(component);
  }
}

// Begins at the parent; the object's own flag is left to Walk.
bool SceneObject::IsBelowInactive() const noexcept {
  for (const Transform* t = transform_->parent_; t != nullptr; t = t->parent_) {
    if (!t->GetSceneObject()->active_) return true;
  }
  return false;
}

}  // namespace scenix
