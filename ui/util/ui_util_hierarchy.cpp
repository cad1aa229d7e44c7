/*
 * Switches elements on and off, sets their layers and moves them between parents. Elements are
 * reduced to their transforms first, so a scene object and its components are handled alike.
 * Activating and layering walk down the tree by recursion. Attaching goes through _SetChild, which
 * turns an engine error into a report, and SetChild then resets the local values.
 */
#include "engine/object/register.h"
#include "ui/util/ui_util.h"

namespace Common_Util {

using namespace scenix;

namespace {

// What `visit` sets off may move and end any of them.
template <class Visit>
void ForEachChild(const Ref<Transform>& parent, const Visit& visit) {
  // The parent and its child count are tested again at each step, since a visit may change both. A
  // null parent means no visits, which SetChildrenActive relies on when its element is missing.
  for (size_t i = 0; parent && i < parent->GetChildCount(); ++i) visit(parent->GetChild(i));
}

// A value that holds no object gives null without a report, unlike ConvertToComponent.
Ref<Object> ObjectIn(const Value& value) {
  const auto* object = value.As<Ref<Object>>();
  return object == nullptr ? nullptr : *object;
}

}  // namespace

void UIUtil::SetActive(Element obj, bool active, Path path, bool isCompatible) {
  const Place place =
      ResolveBoth(obj, path, "SetActive component null", "SetActive tf null,path:", path);
  if (place) SetActive(place->GetSceneObject(), active, isCompatible);
}

void UIUtil::SetActive(const Ref<Component>& obj, bool active, bool isCompatible) {
  if (Check(obj, "SetActive component null"))
    SetActive(obj->GetSceneObject(), active, isCompatible);
}

void UIUtil::SetActive(const Ref<SceneObject>& obj, bool active, bool isCompatible) {
  // Switching off touches this object's flag alone, whatever `isCompatible` says. A null object is
  // passed over silently in both branches.
  if (active)
    InnerActive(obj, isCompatible);
  else if (obj)
    obj->SetActive(false);
}

void UIUtil::InnerActive(Element obj, bool isCompatible) {
  const Place place = PlaceOf(obj);
  if (!place) return;
  place->GetSceneObject()->SetActive(true);
  // The object is switched on before its children, and passing true carries the walk down to the
  // leaves.
  if (isCompatible) ForEachChild(place, [](const Place& child) { InnerActive(child, true); });
}

bool UIUtil::GetActive(Element obj, Path path) {
  const Place place = Resolve(obj, path, "GetActive tf null");
  return place && place->GetSceneObject()->IsActiveSelf();
}

void UIUtil::SetChildrenActive(Element obj, bool active) {
  // Direct children only; the element's own flag and those of deeper descendants stay as they are.
  ForEachChild(Require(obj, "SetChildrenActive component null"),
               [&](const Place& child) { child->GetSceneObject()->SetActive(active); });
}

void UIUtil::SetAllChildActive(const Value& obj, bool active) {
  if (const Ref<Component> component = ConvertToComponent(obj))
    SetChildrenActive(component, active);
}

void UIUtil::SetLayer(int layer, Element obj, Path path) {
  if (const Place place = Resolve(obj, path, "SetLayer tf null:"))
    InnerSetLayer(layer, place, true);
}

void UIUtil::InnerSetLayer(int layer, Element obj, bool) {
  const Place place = Require(obj, "InnerSetLayer tf null:");
  // Layers run from 0 to 31, so 32 and -1 are reported. The layer is the same all the way down, so
  // a bad one stops at the first object, before anything has changed.
  if (!place || !Check(layer >= 0 && layer < 32, "InnerSetLayer no such layer")) return;
  place->GetSceneObject()->SetLayer(layer);
  ForEachChild(place, [&](const Place& child) { InnerSetLayer(layer, child, true); });
}

Ref<SceneObject> UIUtil::AddChild(Element parent, Element prefab) {
  if (!Check(prefab, "AddChild prefab  null:")) return nullptr;
  // A prefab given as a component fails this cast, and the result is then null without a report.
  const Ref<SceneObject> original = dynamic_cast<SceneObject*>(prefab.Get());
  return original ? AddChild(parent, original) : nullptr;
}

Ref<SceneObject> UIUtil::AddChild(Element parent, const Ref<SceneObject>& prefab) {
  if (!Check(prefab, "AddChild prefab 预设 is null")) return nullptr;
  // If the parent has no place, the copy is still made and returned, but SetChild leaves its local
  // values alone.
  const Ref<SceneObject> copy = SceneObject::Instantiate(prefab, PlaceOf(parent));
  SetChild(parent, copy);
  return copy;
}

void UIUtil::SetChild(Element parent, Element child) {
  // Without this test a child would be reset although it had no parent to go to.
  if (!PlaceOf(parent)) return;
  // Attaching comes first: it keeps the world place by rewriting the local values, which the reset
  // then overwrites. The other way round, the reset would be lost.
  _SetChild(parent, child, false);
  SetTransformDefault(child);
}

void UIUtil::SetChild0(const Value& parent, const Value& child, bool isReset) {
  _SetChild(ObjectIn(parent), ObjectIn(child), isReset);
}

void UIUtil::_SetChild(Element parent, Element child, bool isReset) {
  const Place above = PlaceOf(parent), below = PlaceOf(child);
  if (!above || !below) return;
  try {
    // The engine's flag asks to keep the world place, the opposite of `isReset`.
    below->SetParent(above, !isReset);
  } catch (const Error& error) {
    PrintError(error.what());
  }
}

void UIUtil::SetParent(Element obj, Element parent, bool worldPositionStays) {
  if (Check(obj, "SetParent obj null") && Check(parent, "SetParent parent null")) {
    // Both the order of the objects and the flag are turned round here, so `worldPositionStays`
    // reaches the engine with its value unchanged.
    _SetChild(parent, obj, !worldPositionStays);
  }
}

void UIUtil::ResetTran(const Value& obj) {
  SetTransformDefault(ObjectIn(obj));
}

void UIUtil::SetTransformDefault(Element obj) {
  const Place place = PlaceOf(obj);
  if (!place) return;
  place->SetLocalPosition(Vector3(0));
  // The identity quaternion, with its scalar part first.
  place->SetLocalRotation({1, 0, 0, 0});
  place->SetLocalScale(Vector3(1));
}

void UIUtil::ResetTransform(Element obj) {
  SetTransformDefault(obj);
}

namespace {
using Element = UIUtil::Element;
// With SceneObject this is the overload that makes the copy; with Object it is the one that takes
// an Element and casts it.
template <class Original>
using Adder = Ref<SceneObject>(Element, const Ref<Original>&);
const auto kUIUtilHierarchy =
    Extend<UIUtil>()
        .Method<Overload<void(const Ref<Component>&, bool, bool)>(&UIUtil::SetActive)>(false)
        .Method<Overload<void(const Ref<SceneObject>&, bool, bool)>(&UIUtil::SetActive)>(false)
        .Method<Overload<void(Element, bool, UIUtil::Path, bool)>(&UIUtil::SetActive)>(false)
        .Method<Overload<Adder<SceneObject>>(&UIUtil::AddChild)>()
        .Method<Overload<Adder<Object>>(&UIUtil::AddChild)>()
        .Method<&UIUtil::InnerActive>(false)
        .Method<&UIUtil::GetActive>(UIUtil::kItself)
        .Method<&UIUtil::SetChildrenActive>()
        .Method<&UIUtil::SetAllChildActive>()
        .Method<&UIUtil::SetLayer>(UIUtil::kItself)
        .Method<&UIUtil::InnerSetLayer>(true)
        .Method<&UIUtil::SetChild>()
        .Method<&UIUtil::SetChild0>(false)
        .Method<&UIUtil::_SetChild>(false)
        .Method<&UIUtil::SetParent>(true)
        .Method<&UIUtil::ResetTran>()
        .Method<&UIUtil::SetTransformDefault>()
        .Method<&UIUtil::ResetTransform>();
}  // namespace

}  // namespace Common_Util
