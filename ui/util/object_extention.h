#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/math/math.h"
#include "engine/object/value.h"

namespace scenix {
class Component;
class SceneObject;
class Transform;
class UIGraphic;
class UIRectangle;
template <class... A>
class UIEvent;
}  // namespace scenix

namespace Druv::Script {

// What scripts often do to engine objects. Misuse is logged with the scripts' traceback and
// answered with nothing. Main thread.
class ScenixEngineObjectExtention {
 public:
  template <class T>
  using Ref = scenix::Ref<T>;
  using Action = scenix::Delegate<void()>;
  using Clicks = scenix::SharedRef<scenix::UIEvent<>>;
  using Corners = scenix::SharedRef<std::vector<scenix::Vector3>>;

  static bool IsNull(Ref<scenix::Object> o);  // also from the call of Destroy on

  // A listener that passes over clicks less than `interval` real seconds after the last that
  // counted. An action listens to one button at a time: for a second one this throws Error.
  static void AddIntervalListener(const Clicks& self, const Action& action, float interval);
  static void RemoveIntervalListener(const Clicks& self, const Action& action);
  static void RemoveAllListeners(const scenix::Value& self);  // of any event of a widget
  static void RemoveListenersEx(const Clicks& go, const Action& action);

  // These three switch a component's object, and leave a scene object itself alone. Any number
  // switches on, nothing switches off.
  static void SetActive(Ref<scenix::Object> self, bool active);
  static void SetActive(Ref<scenix::Object> self, int32_t someVal);
  static void SetActive(Ref<scenix::Object> self);
  static void SetActiveEx(Ref<scenix::SceneObject> go, bool b);

  static Ref<scenix::Transform> FindEx(Ref<scenix::Transform> go, const std::string& path);
  static Ref<scenix::Component> GetComponentEx(Ref<scenix::Component> component,
                                               const scenix::Class& type);
  static Ref<scenix::Component> GetComponentEx(Ref<scenix::Component> component,
                                               const std::string& comp);
  static Ref<scenix::Component> GetComponentEx(Ref<scenix::SceneObject> go,
                                               const scenix::Class& type);
  static Ref<scenix::Component> GetComponentEx(Ref<scenix::SceneObject> go,
                                               const std::string& comp);

  // Without `newbuff` in `cache4Vector3Array`, until the next such call.
  static Corners GetWorldCornersEx(Ref<scenix::UIRectangle> self, bool newbuff);
  // Nothing changes while the shader "Unlit/Gray" isn't loaded.
  static void SetGray(Ref<scenix::UIGraphic> self, bool val);
  // An outline is a kind of shadow: when it comes first on its object, it gets `shadowColor`.
  static void SetOutlineShadowColor(Ref<scenix::UIGraphic> self, const scenix::Color& outlineColor,
                                    const scenix::Color& shadowColor);

  static inline const Corners cache4Vector3Array =
      std::make_shared<std::vector<scenix::Vector3>>(4);
};

}  // namespace Druv::Script
