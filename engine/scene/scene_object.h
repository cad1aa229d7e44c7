#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/object/class.h"
#include "engine/scene/component.h"
#include "engine/scene/transform.h"

namespace scenix {

class Scene;
struct Ranked;

// A node of the scene: a name, a place (its transform), children and components.
//
// Walks go depth first in hierarchy order, the object itself first, its components in the order in
// which they were added. Queries that find nothing answer an absent Ref and log nothing.
//
// An object in no scene is a template, or a part of one: none of its components' callbacks run.
class SceneObject final : public Object {
 public:
  // A new active object at the root of the active scene.
  static Ref<SceneObject> Create(std::string_view name);
  // For scenix::Create: an object in no scene.
  explicit SceneObject(std::string_view name);

  // A deep copy of a template or object: children, components and stored fields, with references
  // inside the subtree pointing into the copy. Its name ends in "(Clone)". Without a parent it
  // stands at the root of the active scene. Awake and OnEnable of active components run before the
  // call returns. Throws NullReference for an absent original.
  static Ref<SceneObject> Instantiate(Ref<SceneObject> original, Ref<Transform> parent = {},
                                      bool keepWorldPlacement = false);

  // An active object by path from the scene roots ("/UIRoot/Canvas") or, without a leading "/", by
  // path from any active object of the first name.
  static Ref<SceneObject> Find(std::string_view path);

  // Components on active objects of all scenes.
  static Ref<Component> FindComponent(const Class& type);
  static std::vector<Ref<Component>> FindComponents(const Class& type);

  Ref<Transform> GetTransform() const noexcept { return transform_.Get(); }
  Ref<SceneObject> GetParent() const noexcept;

  bool IsActiveSelf() const noexcept { return active_; }
  bool IsActiveInHierarchy() const noexcept { return activeInHierarchy_; }
  // Changes the object's own flag. The callbacks of the components that this switches on or off run
  // inside the call.
  void SetActive(bool active);

  int GetLayer() const noexcept { return layer_; }
  void SetLayer(int layer);  // 0 to 31, else throws Error
  const std::string& GetTag() const noexcept;
  void SetTag(std::string_view tag);

  // Survives scene changes; moves the root of this object's tree to the scene of kept objects.
  void KeepAcrossScenes();

  // Throws Error for a class that is no component or can't be made. A name is looked up as
  // Class::Find does.
  Ref<Component> AddComponent(const Class& type);
  Ref<Component> AddComponent(std::string_view className);
  Ref<Component> GetComponent(const Class& type) const noexcept;
  Ref<Component> GetComponent(std::string_view className) const;
  Ref<Component> GetComponentInParent(const Class& type) const noexcept;
  // On this object and those below; in a template, an object's own flag and those above count.
  Ref<Component> GetComponentInChildren(const Class& type, Include include) const;
  std::vector<Ref<Component>> GetComponents(const Class& type) const;
  std::vector<Ref<Component>> GetComponentsInChildren(const Class& type, Include include) const;

  template <class T>
  Ref<T> AddComponent() {
    return Typed<T>(AddComponent(ClassOf<T>()));
  }
  template <class T>
  Ref<T> GetComponent() const {
    return Typed<T>(GetComponent(ClassOf<T>()));
  }
  template <class T>
  Ref<T> GetComponentInParent() const {
    return Typed<T>(GetComponentInParent(ClassOf<T>()));
  }
  template <class T>
  Ref<T> GetComponentInChildren(Include include = Include::ActiveOnly) const {
    return Typed<T>(GetComponentInChildren(ClassOf<T>(), include));
  }
  template <class T>
  std::vector<Ref<T>> GetComponentsInChildren(Include include = Include::ActiveOnly) const {
    return Typed<T>(GetComponentsInChildren(ClassOf<T>(), include));
  }
  template <class T>
  static Ref<T> FindComponent() {
    return Typed<T>(FindComponent(ClassOf<T>()));
  }
  template <class T>
  static std::vector<Ref<T>> FindComponents() {
    return Typed<T>(FindComponents(ClassOf<T>()));
  }

 protected:
  void OnEnd() override;

 private:
  friend class Component;
  friend class Scene;
  friend class Transform;
  friend class TreeCopy;

  template <class T>
  static Ref<T> Typed(const Ref<Component>& component) noexcept {
    return Ref<T>::FromToken(component.Token());
  }
  template <class T>
  static std::vector<Ref<T>> Typed(const std::vector<Ref<Component>>& components) {
    std::vector<Ref<T>> typed;
    typed.reserve(components.size());
    for (const Ref<Component>& component : components) typed.push_back(Typed<T>(component));
    return typed;
  }

  // Brings the objects below these in line with their flags and parents, and tells the components.
  static void FollowActivity(std::span<Transform* const> changed);
  void CollectActivity(bool isParentActive, std::vector<Ranked>& components);
  void TellDestroyed(std::vector<Ref<SceneObject>>& told);

  // Calls `visit` for this object and those below until it answers true.
  template <class Visit>
  bool Walk(Include include, const Visit& visit) const;
  // The same for the active objects of all scenes.
  template <class Visit>
  static bool WalkScenes(const Visit& visit);

  void CollectComponents(const Class& type, std::vector<Ref<Component>>& components) const;
  bool IsBelowInactive() const noexcept;

  uint16_t tag_ = 0;
  uint8_t layer_ = 0;
  bool active_ : 1 = true;
  bool activeInHierarchy_ : 1 = false;
  Keep<Transform> transform_;
  std::vector<Component*> components_;  // without the transform
  Scene* scene_ = nullptr;              // of a root
};

}  // namespace scenix
