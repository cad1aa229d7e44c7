/*
 * Finds places, components and types for scripts. Names of types go through one shared map, which
 * scripts can extend and which also remembers engine classes once they are found. Elements and
 * paths are resolved to a transform, and the component is then taken from its scene object.
 * Searches by name or type over a whole tree share a breadth-first walk, while GetAllTrans uses a
 * recursive one. Where a list is returned, an absent list means the starting place was missing and
 * an empty one means nothing was found there.
 */
#include <vector>

#include "engine/draw/camera.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/object/register.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphics/graphic.h"
#include "engine/ui/text/text_mesh.h"
#include "ui/mesh/outline_text_mesh_wrapper.h"
#include "ui/sprites/sprite_switcher.h"
#include "ui/util/ui_util.h"

namespace Common_Util {

using namespace scenix;

namespace {

// By name, as some of them belong to folders that come later.
constexpr std::string_view kKnownTypes[] = {"Druv.Battle.Card",
                                            "scenix.UILabel",
                                            "Druv.UI.DynamicGameObjectLoader",
                                            "Druv.UI.TimeLineExtend",
                                            "Druv.UI.SpriteSwitcher",
                                            "Druv.UI.ImageGray",
                                            "Druv.UI.CScrollRect",
                                            "UI.PanelkitExtend.ScrollRectItem",
                                            "scenix.SortingGroup",
                                            "scenix.ParticleSystem",
                                            "scenix.Transform",
                                            "scenix.UIRectangle",
                                            "scenix.SpriteRenderer",
                                            "scenix.BoxCollider",
                                            "scenix.UICanvas",
                                            "Druv.UI.PanelkitGray",
                                            "scenix.TextMesh"};

// The first place from `start` on, breadth first, for which `matches` holds. It must not search.
template <class Matches>
Ref<Transform> Search(const Ref<Transform>& start, const Matches& matches) {
  // Kept between calls so that its storage is reused. This is why a nested search is ruled out: it
  // would overwrite the queue that the outer one is still reading.
  static std::vector<const Transform*> sTransQueue;
  // `start` must not be null, as the loop dereferences it at once.
  sTransQueue.assign(1, start.Get());
  // The loop goes by index because push_back may move the queue's storage, which would invalidate
  // iterators. `place` refers to the transform and not to a queue slot, so it survives that. If A
  // has children B and C, and B has D, the order is A, B, C, D.
  for (size_t next = 0; next < sTransQueue.size(); ++next) {
    const Transform& place = *sTransQueue[next];
    if (matches(*place.GetSceneObject())) return &place;
    for (size_t i = 0; i < place.GetChildCount(); ++i)
      sTransQueue.push_back(place.GetChild(i).Get());
  }
  return nullptr;
}

void CollectNamed(const Transform& parent, const std::string& name,
                  std::vector<Ref<Transform>>& found) {
  for (size_t i = 0; i < parent.GetChildCount(); ++i) {
    const Ref<Transform> child = parent.GetChild(i);
    // A match closes its branch: with a "Row" inside another "Row", only the outer one is
    // collected. Only children are tested, never the transform the walk began with.
    if (child->GetName() == name)
      found.push_back(child);
    else
      CollectNamed(*child, name, found);
  }
}

bool HasChild(const Transform& parent, int index) {
  // With 3 children the valid indices are 0 to 2. The sign is tested before the cast to an
  // unsigned type.
  return index >= 0 && static_cast<size_t>(index) < parent.GetChildCount();
}

}  // namespace

SharedRef<UIUtil::TypeNames> UIUtil::GetTypeNameMap() {
  // Built once, on the first call. Callers share the same map, so what a script adds is seen by
  // GetTypeByName.
  static const auto _typeNameMap = [] {
    auto map = std::make_shared<TypeNames>();
    for (const std::string_view name : kKnownTypes) {
      // Entries are keyed by short name. A class that can't be found at this moment is left out
      // without a report.
      if (const Class* type = Class::Find(name)) map->Set(type->GetShortName(), type);
    }
    return map;
  }();
  return _typeNameMap;
}

UIUtil::Type UIUtil::GetTypeByName(Text typeName) {
  TypeNames& map = *GetTypeNameMap();
  // The map comes first, so an entry made by a script wins over an engine class of the same name.
  if (const Type* known = map.Find(typeName)) return *known;
  // "UIImage" is tried as "scenix.UIImage". A hit is stored, so the next call ends at the map; a
  // miss isn't, so it is looked up and reported again each time.
  if (const Type type = Class::Find("scenix." + typeName)) return map.Set(typeName, type);
  PrintError(
      "Hot-update runtime: looking a component up by name can't reach hot-update script types on "
      "hot-update resources. Add the mapping to UIUtil.TypeNameMap, or look the component up by "
      "its type, type: " +
      typeName);
  return nullptr;
}

Ref<Component> UIUtil::ConvertToComponent(const Value& obj) {
  if (!Check(!obj.IsAbsent(), "ConvertToComponent obj null")) return nullptr;
  const auto* object = obj.As<Ref<Object>>();
  if (object != nullptr) {
    // A component is returned as it is, while a scene object is represented by its transform. A
    // value that yields neither falls through to the report.
    if (auto* component = dynamic_cast<Component*>(object->Get())) return component;
    if (const Place place = PlaceOf(*object)) return place;
  }
  PrintError(
      "ConvertToComponent error,it is neither a scene object nor a component and can't be "
      "converted");
  return nullptr;
}

UIUtil::Place UIUtil::GetTrans(const Value& obj, Path path) {
  const Ref<Component> component = ConvertToComponent(obj);
  // ConvertToComponent has reported the failure already; this second report adds the path.
  if (!Check(component, "GetTrans tf null : path is ", path)) return nullptr;
  return component->GetTransform()->Find(path);
}

Ref<Component> UIUtil::GetComponent(Element obj, Text typeName, Path path) {
  const Place place = Resolve(obj, path, "GetTrans tf null:");
  // The type is looked up only once the place is known, so a missing element gives no report about
  // the type. The path has been walked by then, hence the empty one.
  return place ? GetComponent(place, GetTypeByName(typeName), "") : nullptr;
}

Ref<Component> UIUtil::GetComponent(Element obj, Type type, Path path) {
  const Place place = Resolve(obj, path, "GetTrans tf null:");
  // A null type gives null without a report here; when it came from a name, GetTypeByName has made
  // one.
  return place && type != nullptr ? place->GetSceneObject()->GetComponent(*type) : nullptr;
}

Ref<Component> UIUtil::GetOrAddComponent(Element obj, Type type, Path path) {
  const Place place = Resolve(obj, path, "GetOrAddComponent GetTrans  null ", path);
  if (!place || type == nullptr) return nullptr;
  const Ref<Component> present = place->GetSceneObject()->GetComponent(*type);
  // Adds only when none is present, so repeated calls don't pile up components.
  return present ? present : place->GetSceneObject()->AddComponent(*type);
}

Ref<UIGraphic> UIUtil::GetGraphic(Text typeName, Element obj, Path path) {
  // A component that is found but isn't a graphic gives null without a report.
  return dynamic_cast<UIGraphic*>(GetComponent(obj, typeName, path).Get());
}

Ref<Component> UIUtil::GetComponentInChildren(Element obj, Text typeName, int childIndex) {
  return GetComponentInChildren(obj, GetTypeByName(typeName), childIndex);
}

Ref<Component> UIUtil::GetComponentInChildren(Element obj, Type type, int childIndex) {
  const Place place = Require(obj, "GetComponentInChildren component null:");
  // The place is tested first because HasChild needs one to dereference.
  if (!place || !Check(HasChild(*place, childIndex), "child index is out of range")) return nullptr;
  return GetComponent(place->GetChild(childIndex), type, "");
}

UIUtil::Places UIUtil::GetChildren(Element root, Path path) {
  // A null root is reported here. A missing descendant isn't, as GetTrans stays silent about it,
  // but both give an absent list.
  const Place place = Check(root, "GetChildren  root is null") ? GetTrans(root, path) : nullptr;
  if (!place) return std::nullopt;
  std::vector<Place> children(place->GetChildCount());
  for (size_t i = 0; i < children.size(); ++i) children[i] = place->GetChild(i);
  return children;
}

UIUtil::Place UIUtil::GetChild(const Value& obj, int index) {
  const Place place = GetTrans(obj, "");
  if (!place) return nullptr;
  if (HasChild(*place, index)) return place->GetChild(index);
  PrintError(Format("GetChild index is out of range index = {0} count ={1}", index,
                    place->GetChildCount()));
  return nullptr;
}

std::optional<std::vector<Ref<Component>>> UIUtil::GetComponentList(Text typeName, Element obj,
                                                                    Path path) {
  const Place place = Resolve(obj, path, "GetComponentList tf null");
  if (!place) return std::nullopt;
  std::vector<Ref<Component>> found;
  // An unknown type has been reported by GetTypeByName and leaves the list empty, not absent.
  if (const Type type = GetTypeByName(typeName)) {
    Search(place, [&](const SceneObject& object) {
      if (const Ref<Component> component = object.GetComponent(*type)) found.push_back(component);
      // Never matching makes Search visit the whole tree; its result is of no use here, since the
      // lambda does the collecting. Inactive objects are included.
      return false;
    });
  }
  return found;
}

UIUtil::Place UIUtil::FindTrans(Element obj, Text name, bool includeInactive) {
  const Place start = Require(obj, "FindTrans is  null");
  if (!start) return nullptr;
  return Search(start, [&](const SceneObject& object) {
    // An inactive object is only refused as a match; its children are still searched, so an active
    // one below it can be found.
    return object.GetName() == name && (includeInactive || object.IsActiveSelf());
  });
}

UIUtil::Place UIUtil::FindTransByEndName(Element obj, Text endName, bool includeInactive) {
  const Place start = Require(obj, "FindTrans par_trans null");
  if (!start) return nullptr;
  return Search(start, [&](const SceneObject& object) {
    // "_Btn" finds "Close_Btn" but not "_BtnClose". Activity is treated as in FindTrans, and the
    // starting object can match too.
    return object.GetName().ends_with(endName) && (includeInactive || object.IsActiveSelf());
  });
}

UIUtil::Places UIUtil::GetAllTrans(Element root, Text name) {
  const Place place = Require(root, "GetAllTrans  root is null");
  if (!place) return std::nullopt;
  std::vector<Place> found;
  CollectNamed(*place, name, found);
  return found;
}

UIUtil::Place UIUtil::GameObjectFindTransform(Path path) {
  // No report is made when nothing is found, as PlaceOf is silent.
  return path.empty() ? nullptr : PlaceOf(SceneObject::Find(path));
}

Ref<UICanvas> UIUtil::GetLastChildCanvas(Element obj, Text sortingLayerName, Text excludedNamePart,
                                         Path path) {
  const Place place =
      ResolveBoth(obj, path, "GetLastChildCanvas obj null", "GetLastChildCanvas Get tf null");
  // Counts down without letting the unsigned index drop below zero inside the loop: 3 children are
  // visited as 2, 1, 0. A missing place counts as no children, so the result is null.
  for (size_t i = place ? place->GetChildCount() : 0; i-- > 0;) {
    const auto canvas = ComponentAt<UICanvas>(place->GetChild(i));
    if (!canvas) continue;
    // An empty part must be ruled out first, because find reports an empty string at position 0 of
    // any name and every canvas would be skipped.
    if (!excludedNamePart.empty() &&
        canvas->GetName().find(excludedNamePart) != std::string::npos) {
      continue;
    }
    // The first canvas to pass is the last in child order. Only canvases directly on a child are
    // considered, not deeper ones.
    if (sortingLayerName == "All" || canvas->sortingLayerName == sortingLayerName) return canvas;
  }
  return nullptr;
}

Ref<Camera> UIUtil::GetTransCamera(Element obj, Path path) {
  // Here and in the getters below, a missing place is reported by Resolve, while a place without
  // the component gives null silently.
  return ComponentAt<Camera>(Resolve(obj, path, "GetTransCamera tf null"));
}

Ref<TextMesh> UIUtil::GetTextMesh(Element obj, Path path) {
  return ComponentAt<TextMesh>(Resolve(obj, path, "GetTextMesh component null"));
}

Ref<SpriteRenderer> UIUtil::GetSpriteRender(Element obj, Path path) {
  return ComponentAt<SpriteRenderer>(Resolve(obj, path, "GetSpriteRender tf null"));
}

Ref<Druv::UI::SpriteSwitcher> UIUtil::GetSpriteSwitcher(Element obj, Path path) {
  return ComponentAt<Druv::UI::SpriteSwitcher>(Resolve(obj, path, "GetSpriteSwitcher tf null"));
}

Ref<Druv::Render::OutlineTextMeshWrapper> UIUtil::GetOutlineTextMeshWrapper(Element obj,
                                                                            Path path) {
  return ComponentAt<Druv::Render::OutlineTextMeshWrapper>(
      Resolve(obj, path, "GetOutlineTextMeshWrapper tf null"));
}

namespace {
// Describes one overload by its key, a type or its name, and by where to look, a path or a child
// index. Without it the overloaded names would be ambiguous as template arguments.
template <class Key, class Where>
using Getter = Ref<Component>(UIUtil::Element, Key, Where);
using Path = UIUtil::Path;
// The values in brackets stand in for trailing arguments a script leaves out: the element itself
// for a path, and false for `includeInactive`, so the two searches by name skip inactive objects
// by default.
const auto kUIUtilLookup =
    Extend<UIUtil>()
        .Property<&UIUtil::GetTypeNameMap>("TypeNameMap")
        .Method<&UIUtil::GetTypeByName>()
        .Method<&UIUtil::ConvertToComponent>()
        .Method<&UIUtil::GetTrans>(UIUtil::kItself)
        .Method<Overload<Getter<UIUtil::Text, Path>>(&UIUtil::GetComponent)>(UIUtil::kItself)
        .Method<Overload<Getter<UIUtil::Type, Path>>(&UIUtil::GetComponent)>(UIUtil::kItself)
        .Method<Overload<Getter<UIUtil::Text, int>>(&UIUtil::GetComponentInChildren)>()
        .Method<Overload<Getter<UIUtil::Type, int>>(&UIUtil::GetComponentInChildren)>()
        .Method<&UIUtil::GetOrAddComponent>(UIUtil::kItself)
        .Method<&UIUtil::GetGraphic>(UIUtil::kItself)
        .Method<&UIUtil::GetChildren>(UIUtil::kItself)
        .Method<&UIUtil::GetChild>()
        .Method<&UIUtil::GetComponentList>(UIUtil::kItself)
        .Method<&UIUtil::FindTrans>(false)
        .Method<&UIUtil::FindTransByEndName>(false)
        .Method<&UIUtil::GetAllTrans>()
        .Method<&UIUtil::GameObjectFindTransform>()
        .Method<&UIUtil::GetLastChildCanvas>(UIUtil::kItself)
        .Method<&UIUtil::GetTransCamera>(UIUtil::kItself)
        .Method<&UIUtil::GetTextMesh>(UIUtil::kItself)
        .Method<&UIUtil::GetSpriteRender>(UIUtil::kItself)
        .Method<&UIUtil::GetSpriteSwitcher>(UIUtil::kItself)
        .Method<&UIUtil::GetOutlineTextMeshWrapper>(UIUtil::kItself);
}  // namespace

}  // namespace Common_Util
