#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/object/class.h"
#include "engine/scene/component.h"
#include "engine/scene/transform.h"

namespace scenix {

class Scene;

// Whether a query also looks at objects that are not active.
enum class Include { ActiveOnly, Inactive };

// A node of the scene: a name, a place (its transform), children and components.
//
// Walks go depth first in hierarchy order, the object itself first, its components in the order in
// which they were added. Queries that find nothing answer an absent Ref and log nothing.
class SceneObject final : public Object {
 public:
  // A new active object at the root of the active scene.
  static Ref<SceneObject> Create(std::string_view name);

  // A deep copy of a template or object: children, components and stored fields, with references
  // inside the subtree pointing into the copy. Its name ends in "(Clone)". Awake and OnEnable of
  // active components run before the call returns. Throws NullReference for an absent original.
  static Ref<SceneObject> Instantiate(Ref<SceneObject> original, Ref<Transform> parent = {},
                                      bool keepWorldPlacement = false);

  // An active object by path from the scene roots ("/UIRoot/Canvas") or, without a leading "/", by
  // path from any active object of the first name.
  static Ref<SceneObject> Find(std::string_view path);

  Ref<Transform> GetTransform() const noexcept { return transform_; }
  Ref<SceneObject> GetParent() const noexcept;

  bool IsActiveSelf() const noexcept { return active_; }
  bool IsActiveInHierarchy() const noexcept { return activeInHierarchy_; }
  // Changes the object's own flag. The callbacks of the components that this switches on or off run
  // inside the call.
  void SetActive(bool active);

  int GetLayer() const noexcept { return layer_; }
  void SetLayer(int layer) noexcept { layer_ = static_cast<uint8_t>(layer); }
  const std::string& GetTag() const noexcept;
  void SetTag(std::string_view tag);

  // Survives scene changes; moves the root of this object's tree to the scene of kept objects.
  void KeepAcrossScenes();

  Ref<Component> AddComponent(const Class& type);
  Ref<Component> GetComponent(const Class& type) const;
  Ref<Component> GetComponentInParent(const Class& type) const;
  Ref<Component> GetComponentInChildren(const Class& type, Include include) const;
  std::vector<Ref<Component>> GetComponents(const Class& type) const;
  std::vector<Ref<Component>> GetComponentsInChildren(const Class& type, Include include) const;

  template <class T>
  Ref<T> AddComponent() {
    return static_cast<T*>(AddComponent(ClassOf<T>()).Get());
  }
  template <class T>
  Ref<T> GetComponent() const {
    return static_cast<T*>(GetComponent(ClassOf<T>()).Get());
  }
  template <class T>
  Ref<T> GetComponentInParent() const {
    return static_cast<T*>(GetComponentInParent(ClassOf<T>()).Get());
  }
  template <class T>
  Ref<T> GetComponentInChildren(Include include = Include::ActiveOnly) const {
    return static_cast<T*>(GetComponentInChildren(ClassOf<T>(), include).Get());
  }
  template <class T>
  std::vector<Ref<T>> GetComponentsInChildren(Include include = Include::ActiveOnly) const {
    std::vector<Ref<T>> typed;
    for (const Ref<Component>& component : GetComponentsInChildren(ClassOf<T>(), include)) {
      typed.push_back(static_cast<T*>(component.Get()));
    }
    return typed;
  }

 protected:
  void OnEnd() override;

 private:
  friend class Scene;
  friend class Transform;

  Ref<Transform> transform_;
  std::vector<Component*> components_;
  Scene* scene_ = nullptr;
  uint8_t layer_ = 0;
  bool active_ = true;
  bool activeInHierarchy_ = false;
};

}  // namespace scenix
