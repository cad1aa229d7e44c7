/*
 * Makes, switches, tags, moves and ends scene objects together with their components. An object's
 * activity follows from its own flag and its parent's activity or, for a root, from standing in a
 * scene. Each change first brings the flags of the whole subtree up to date and only then tells
 * the components, in the order of their turns. Ending an object takes the same path before
 * anything is destroyed.
 */
#include "engine/scene/scene_object.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <deque>

#include "engine/object/register.h"
#include "engine/scene/frame_callbacks.h"
#include "engine/scene/scene.h"

namespace scenix {

namespace {

// Few different tags exist, and nearly every object has none: objects hold an index.
std::deque<std::string>& Tags() {
  // A deque leaves its strings in place when it grows at the end, so a reference from GetTag
  // outlasts later calls of SetTag. New objects hold index 0, the entry made here.
  static std::deque<std::string> tags{""};
  return tags;
}

}  // namespace

SceneObject::SceneObject(std::string_view name) : transform_(scenix::Create<Transform>()) {
  SetName(name);
  // Walks go from transform to transform and reach the scene objects through this link.
  transform_->sceneObject_ = this;
}

Ref<SceneObject> SceneObject::Create(std::string_view name) {
  auto* object = scenix::Create<SceneObject>(name);
  object->transform_->Attach(nullptr, &Scene::Active());
  // Set directly, without FollowActivity, as a new object has no components to tell.
  object->activeInHierarchy_ = true;
  return object;
}

Ref<SceneObject> SceneObject::GetParent() const noexcept {
  const Transform* parent = transform_->parent_;
  return parent == nullptr ? Ref<SceneObject>() : parent->GetSceneObject();
}

void SceneObject::SetActive(bool active) {
  if (active_ == active) return;
  // Under an inactive parent this flag is all that changes: the activity stays false and no
  // component is told.
  active_ = active;
  FollowActivity(std::array{transform_.Get()});
}

void SceneObject::FollowActivity(std::span<Transform* const> changed) {
  std::vector<Ranked> components;
  for (const Transform* transform : changed) {
    SceneObject& object = *transform->GetSceneObject();
    const Transform* above = transform->parent_;
    const SceneObject* parent = above == nullptr ? nullptr : above->GetSceneObject().Get();
    // A root has no parent to ask, so being in a scene takes that place; this keeps templates
    // inactive whatever their own flags say.
    object.CollectActivity(
        parent != nullptr ? parent->activeInHierarchy_ : object.scene_ != nullptr, components);
  }
  if (components.empty()) return;
  // One order across all changed trees, so a component deep in one tree can have its turn before
  // the root of another.
  std::sort(components.begin(), components.end());
  for (const Ranked& turn : components) {
    // A callback of an earlier turn may have ended this component, which is why the list holds
    // Refs and asks each again.
    if (Component* component = turn.component.Get()) component->FollowActivity();
  }
}

void SceneObject::CollectActivity(bool isParentActive, std::vector<Ranked>& components) {
  const bool active = isParentActive && active_ && !IsEnding();
  // What lies below depends on this value, so the walk can stop when it stays the same. If A is
  // switched off and its child B was off by its own flag, nothing under B is visited.
  if (active == activeInHierarchy_) return;
  activeInHierarchy_ = active;
  // The transform is not in components_, so it has to be added by itself, and only when it has
  // routines.
  if (transform_->hasRoutines_) components.emplace_back(*transform_);
  for (Component* component : components_) components.emplace_back(*component);
  for (const Transform* child : transform_->children_) {
    SceneObject& object = *child->GetSceneObject();
    // A leaf with nobody to tell gets its flag here and saves the call. The condition must stay
    // the same as at the top of this function.
    if (object.components_.empty() && child->children_.empty() && !child->hasRoutines_) {
      object.activeInHierarchy_ = active && object.active_ && !object.IsEnding();
    } else {
      object.CollectActivity(active, components);
    }
  }
}

void SceneObject::SetLayer(int layer) {
  if (layer < 0 || layer > 31) throw Error(Format("there is no layer {0}", layer));
  layer_ = static_cast<uint8_t>(layer);
}

const std::string& SceneObject::GetTag() const noexcept {
  return Tags()[tag_];
}

void SceneObject::SetTag(std::string_view tag) {
  auto& tags = Tags();
  const auto known = std::find(tags.begin(), tags.end(), tag);
  // For an unknown tag this is already the index that the append below fills: with three tags
  // known, it is 3. It is taken first because growing a deque invalidates its iterators.
  tag_ = static_cast<uint16_t>(known - tags.begin());
  if (known == tags.end()) tags.emplace_back(tag);
}

void SceneObject::KeepAcrossScenes() {
  Transform* root = transform_.Get();
  while (root->parent_ != nullptr) root = root->parent_;
  if (root->GetSceneObject()->scene_ == nullptr) return;
  // Activity needs no update, as the root goes from one scene straight to another.
  root->Detach();
  root->Attach(nullptr, &Scene::Kept());
}

Ref<Component> SceneObject::AddComponent(const Class& type) {
  // A transform is refused although it is a component, since each object has its own from the
  // constructor on.
  if (!type.IsA(ClassOf<Component>()) || &type == &ClassOf<Transform>()) {
    throw Error("can't add a " + type.GetFullName() + " to " + GetName() + ": no component class");
  }
  auto* component = static_cast<Component*>(type.CreateObject());
  component->sceneObject_ = this;
  components_.push_back(component);
  // Comes last, so that callbacks that run from here find the component in the list and linked to
  // its object.
  component->FollowActivity();
  return component;
}

Ref<Component> SceneObject::AddComponent(std::string_view className) {
  const Class* type = Class::Find(className);
  if (type == nullptr) {
    throw Error(Format("can't add a {0} to {1}: there is no such class", className, GetName()));
  }
  return AddComponent(*type);
}

// The callbacks run while everything below still is there; then it ends from the last to the first.
void SceneObject::OnEnd() {
  // CollectActivity counts an ending object as inactive, so the components below are switched off
  // before they are told of the end.
  FollowActivity(std::array{transform_.Get()});
  std::vector<Ref<SceneObject>> told;
  TellDestroyed(told);
  // Who was told ends, wherever a callback has moved it since; and so does who came meanwhile.
  for (auto object = told.rbegin(); object != told.rend(); ++object) DestroyImmediate(*object);
  while (!transform_->children_.empty() || !components_.empty()) {
    // Children go before the object's own components. Each is taken out of its list before it is
    // destroyed, so the loop gets on and never meets it again.
    if (!transform_->children_.empty()) {
      Transform* child = transform_->children_.back();
      child->Detach();
      DestroyImmediate(child->GetSceneObject());
    } else {
      Component* component = components_.back();
      components_.pop_back();
      DestroyImmediate(component);
    }
  }
  // The transform goes last, as the loop above finds the children through it.
  transform_->Detach();
  DestroyImmediate(transform_.Get());
}

// By index, as the callbacks may change the lists. Adds the objects below to `told`.
void SceneObject::TellDestroyed(std::vector<Ref<SceneObject>>& told) {
  for (size_t i = 0; i < components_.size(); ++i) components_[i]->TellDestroyed();
  for (size_t i = 0; i < transform_->children_.size(); ++i) {
    const Ref<SceneObject> child = transform_->children_[i]->GetSceneObject();
    // A parent is listed before its children, and OnEnd goes backwards. With B, its child C, and
    // then D below this object, the list is B, C, D and the end comes to D, C, B.
    told.push_back(child);
    child->TellDestroyed(told);
  }
}

const bool kInclude = RegisterEnum<Include, Include::ActiveOnly, Include::Inactive>();

// The function for scripts of a name that also is a template's.
template <class Signature>
constexpr auto Plain(Signature SceneObject::*method) {
  return method;
}

// Values in parentheses after a method repeat the default arguments of the declarations, which a
// pointer to a function does not carry. Change both together.
const auto kSceneObject =
    Register<SceneObject, Object>()
        .Property<&SceneObject::GetTransform>("transform")
        .Property<&SceneObject::GetParent>("parent")
        .Property<&SceneObject::IsActiveSelf>("activeSelf")
        .Property<&SceneObject::IsActiveInHierarchy>("activeInHierarchy")
        .Property<&SceneObject::GetLayer, &SceneObject::SetLayer>("layer")
        .Property<&SceneObject::GetTag, &SceneObject::SetTag>("tag")
        .Method<&SceneObject::Create>()
        .Method<&SceneObject::Instantiate>(Ref<Transform>(), false)
        .Method<&SceneObject::Find>()
        .Method<Overload<Ref<Component>(const Class&)>(&SceneObject::FindComponent)>()
        .Method<Overload<std::vector<Ref<Component>>(const Class&)>(&SceneObject::FindComponents)>()
        .Method<&SceneObject::SetActive>()
        .Method<&SceneObject::KeepAcrossScenes>()
        .Method<Plain<Ref<Component>(const Class&)>(&SceneObject::AddComponent)>()
        .Method<Plain<Ref<Component>(std::string_view)>(&SceneObject::AddComponent)>()
        .Method<Plain<Ref<Component>(const Class&) const noexcept>(&SceneObject::GetComponent)>()
        .Method<Plain<Ref<Component>(std::string_view) const>(&SceneObject::GetComponent)>()
        .Method<&SceneObject::GetComponents>()
        .Method<Plain<Ref<Component>(const Class&) const noexcept>(
            &SceneObject::GetComponentInParent)>()
        .Method<Plain<Ref<Component>(const Class&, Include) const>(
            &SceneObject::GetComponentInChildren)>(Include::ActiveOnly)
        .Method<Plain<std::vector<Ref<Component>>(const Class&, Include) const>(
            &SceneObject::GetComponentsInChildren)>(Include::ActiveOnly);

}  // namespace scenix
