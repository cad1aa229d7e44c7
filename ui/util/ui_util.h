#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/object/value.h"
#include "engine/scene/scene_object.h"

namespace scenix {
class BoxCollider;
class Camera;
class Font;
class Sprite;
class SpriteRenderer;
class TextMesh;
class UICanvas;
class UIGraphic;
class UILayoutGroup;
}  // namespace scenix
namespace Druv::Render {
class OutlineTextMeshWrapper;
}
namespace Druv::UI {
class SpriteSwitcher;
}

namespace Common_Util {

// What scripts do to the elements of their windows, in one call each and without ever failing: a
// missing element or child is reported with the script's traceback, and the answer is then absent,
// false or zero. Main thread.
//
// An `Element` is a scene object or any of its components; a `Path` leads from it to a descendant,
// and an empty one to itself.
class UIUtil {
 public:
  enum class ErrorLevel { Waring, Error, Exception };

  template <class T>
  using Ref = scenix::Ref<T>;
  using Element = const Ref<scenix::Object>&;
  using Path = const std::string&;
  using Text = const std::string&;
  using Type = const scenix::Class*;
  using Place = Ref<scenix::Transform>;
  using Places = std::optional<std::vector<Place>>;
  using TypeNames = scenix::OrderedMap<std::string, Type>;

  static inline const std::string kItself;  // the path of scripts that give none

  // Throws Error at the level Exception.
  static void PrintError(Text error, ErrorLevel errorLevel = ErrorLevel::Error);

  // --- Finding (ui_util_lookup.cpp).

  // Scripts may add names; the engine's own classes are found by their short names without it.
  static scenix::SharedRef<TypeNames> GetTypeNameMap();
  static Type GetTypeByName(Text typeName);
  static Ref<scenix::Component> ConvertToComponent(const scenix::Value& obj);
  static Place GetTrans(const scenix::Value& obj, Path path);  // a missing child isn't reported
  static Ref<scenix::Component> GetComponent(Element obj, Text typeName, Path path);
  static Ref<scenix::Component> GetComponent(Element obj, Type type, Path path);
  static Ref<scenix::Component> GetOrAddComponent(Element obj, Type type, Path path);
  static Ref<scenix::UIGraphic> GetGraphic(Text typeName, Element obj, Path path);
  static Ref<scenix::Component> GetComponentInChildren(Element obj, Text typeName, int childIndex);
  static Ref<scenix::Component> GetComponentInChildren(Element obj, Type type, int childIndex);
  static Places GetChildren(Element root, Path path);
  static Place GetChild(const scenix::Value& obj, int index);
  // Breadth first, from the element itself. An object counts as active by its own flag.
  static std::optional<std::vector<Ref<scenix::Component>>> GetComponentList(Text typeName,
                                                                             Element obj,
                                                                             Path path);
  static Place FindTrans(Element obj, Text name, bool includeInactive);
  static Place FindTransByEndName(Element obj, Text endName, bool includeInactive);
  // Depth first, without the root and without what lies below a match.
  static Places GetAllTrans(Element root, Text name);
  static Place GameObjectFindTransform(Path path);
  // Of the last child that has one in that sorting layer, or in any for "All".
  static Ref<scenix::UICanvas> GetLastChildCanvas(Element obj, Text sortingLayerName,
                                                  Text excludedNamePart, Path path);
  static Ref<scenix::Camera> GetTransCamera(Element obj, Path path);
  static Ref<scenix::TextMesh> GetTextMesh(Element obj, Path path);
  static Ref<scenix::SpriteRenderer> GetSpriteRender(Element obj, Path path);
  static Ref<Druv::UI::SpriteSwitcher> GetSpriteSwitcher(Element obj, Path path);
  static Ref<Druv::Render::OutlineTextMeshWrapper> GetOutlineTextMeshWrapper(Element obj,
                                                                             Path path);

  // Activity and hierarchy: ui_util_hierarchy.cpp. With `isCompatible`, activating goes on to all
  // descendants.
  static void SetActive(Element obj, bool active, Path path, bool isCompatible);
  static void SetActive(const Ref<scenix::Component>& obj, bool active, bool isCompatible);
  static void SetActive(const Ref<scenix::SceneObject>& obj, bool active, bool isCompatible);
  static void InnerActive(Element obj, bool isCompatible);
  static bool GetActive(Element obj, Path path);  // its own flag
  static void SetChildrenActive(Element obj, bool active);
  static void SetAllChildActive(const scenix::Value& obj, bool active);
  static void SetLayer(int layer, Element obj, Path path);  // and below
  static void InnerSetLayer(int layer, Element obj, bool unused);
  // These two leave the child at its parent's origin, unturned and unscaled.
  static Ref<scenix::SceneObject> AddChild(Element parent, Element prefab);
  static Ref<scenix::SceneObject> AddChild(Element parent, const Ref<scenix::SceneObject>& prefab);
  static void SetChild(Element parent, Element child);
  // With `isReset` the child keeps its local values, else its place in the world.
  static void SetChild0(const scenix::Value& parent, const scenix::Value& child, bool isReset);
  static void _SetChild(Element parent, Element child, bool isReset);
  static void SetParent(Element obj, Element parent, bool worldPositionStays);
  static void ResetTran(const scenix::Value& obj);
  static void SetTransformDefault(Element obj);
  static void ResetTransform(Element obj);

  // --- Texts, images and colours (ui_util_look.cpp).

  // A text that names no colour is white.
  static void SetText(Element obj, Text text, const std::optional<std::string>& path);
  static void SetGlyphon(Element obj, Text text, const std::optional<std::string>& path);
  static void SetTextMesh(Element obj, Text text, Path path);
  static void SetImage(Element obj, const Ref<scenix::Sprite>& icon, Path path);
  static void SetColor(Element obj, Text color, Path path, float alpha);
  static void SetAlpha(Element obj, float alpha, Path path);
  static void SetAllChildrenColor(Element obj, Text color);
  static void SetSpriteRendersColor(Element parent, Text color);
  static void SwitchSpriteRenderer(const Ref<Druv::UI::SpriteSwitcher>& switcher, int index);
  static float CalculateWidth(Text text, const Ref<scenix::Font>& font, int fontSize);
  // Tell a count-down's shader the sprite's middle, the length of a lap, and that it begins now.
  static void InitSpriteCountDown(const Ref<scenix::SpriteRenderer>& renderer, float lapTime);
  static void ResetSpriteCountDown(const Ref<scenix::SpriteRenderer>& renderer);

  // --- Place and size (ui_util_placement.cpp). Angles are degrees.
  static void SetWorldPos(Element obj, float x, float y, float z);
  static void SetLocalPos(Element obj, float x, float y, float z, Path path);
  static void SetLocalScale(Element obj, float x, float y, float z, Path path);
  static void SetLocalEuler(Element obj, float x, float y, float z, Path path);
  static void SetUIScreenPos(Element obj, float x, float y, float z);  // under the screen's middle
  // With `toWhole` each coordinate gets a half added and is cut toward zero.
  static void SetLocalOffsetPos(Element obj, float dx, float dy, float dz, bool toWhole);
  static void SetWorldOffsetPos(Element obj, float dx, float dy, float dz, bool toWhole);
  static void SetPosition(Element trans, int x, int y, float z);
  static void SetRotation(Element trans, int x, int y, float z);
  static void SetLocalRotation(Element trans, int x, int y, float z);
  static scenix::Vector3 SetLerpPosition(Element trans, const scenix::Vector3& start,
                                         const scenix::Vector3& target, float speed);
  static void SetPostionByScreenPos(Element trans, const Ref<scenix::Camera>& uiCam, int x, int y,
                                    float z);
  static void SetAncoPosition(Element rect, Element canvasRect, const Ref<scenix::Camera>& uiCam,
                              float x, float y, float z, float offsetX, float offsetY);
  static void SetAncoPosition(Element rect, int x, int y);
  static void SetSize(Element rect, float width, float height, bool keepAtZero);
  static void SetPivot(Element rect, float x, float y);
  static void SetBoxColliderSize(const Ref<scenix::BoxCollider>& box, float x, float y, float z);
  static bool IsBoxColliderSize(const Ref<scenix::BoxCollider>& box, float x, float y, float z);
  static bool IsMirrored(Element trans);
  static void MirrorUI(Element obj, Path path, bool ignoreMirrored);
  static void SyncTransformPositionAndRotation(Element target, Element follower);
  static void SyncTransformArrayPositionAndRotation(
      Element target, const std::vector<Ref<scenix::Object>>& followers);
  static scenix::Vector3 GetPositionByEulerAngle(float eulerX, float eulerY, float eulerZ, float x,
                                                 float y, float z);
  static float GetRotationToTarget(Element obj, float x, float y, float z);  // about the y axis
  static scenix::Vector3 ConvertAnchorToLocalPosition(Element rect,
                                                      const scenix::Vector2& anchored);
  static void WorldToScreenPoint(const Ref<scenix::Camera>& camera, Element trans, float& x,
                                 float& y, float& depth);
  static bool IsUIElementInCameraView(Element obj, const Ref<scenix::Camera>& camera);  // a corner

  // --- Canvases, layout and scrolling (ui_util_canvas.cpp).
  static void SetCanvasLayerAndSortGroup(Element obj, int canvasOrder, int groupOrder, Path path);
  static void GetOrAddDruvGraphicRaycaster(Element obj, Path path);
  static void SetEnableCanvasAndSortingGroup(Element obj, bool enabled, Path path);
  static void SetHorizontalLayoutToLeft(const Ref<scenix::UILayoutGroup>& hLayoutGroup);
  static void SetScrollRectVelocity(Element scrollRect, float x, float y);

 private:
  // True when `found` is there; else reports the failure.
  template <class T>
  static bool Check(const T& found, std::string_view failure, std::string_view detail = {}) {
    if (!found) PrintError(std::string(failure).append(detail));
    return bool(found);
  }
  static Place PlaceOf(Element obj);  // silent
  static Place Require(Element obj, std::string_view failure);
  static Place Resolve(Element obj, Path path, std::string_view failure,
                       std::string_view detail = {});
  // With a failure for the element and one for its descendant.
  static Place ResolveBoth(Element obj, Path path, std::string_view noElement,
                           std::string_view noTarget, std::string_view detail = {});

  template <class T>
  static Ref<T> ComponentAt(const Place& place) {
    return place ? place->GetSceneObject()->GetComponent<T>() : nullptr;
  }
  template <class T>
  static void SetTextOf(Element obj, Text text, const std::optional<std::string>& path);
};

}  // namespace Common_Util
