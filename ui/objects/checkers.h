#pragma once

#include <string>

#include "engine/draw/camera.h"
#include "engine/scene/scenes.h"
#include "engine/ui/events/ui_event.h"

// Components that keep cameras off while they have nothing to show.
namespace Druv::UI {

// Reports when its object comes to have more active children than a number, and when no longer.
class ChildCountChecker : public scenix::Component {
 public:
  void Start() override;
  void LateUpdate() override;

  scenix::WidgetEvent<bool> m_OnHasExtraChild = scenix::MakeEvent<bool>();
  int m_PreChildCount = 0;  // at the last report; at first all children, active or not
  int m_ChildCheckCount = 1;
};

// What screens connect that report to.
class CanvasWithMeshChecker : public scenix::Component {
 public:
  void OnHasExtraChild(bool hasChild);

  scenix::Ref<scenix::SceneObject> m_UICameraGameObject;
};

// From the first change of scene on, has a camera clear the screen while there is no main camera.
// A render pipeline does that itself.
class BackGroundCameraChecker : public scenix::Component {
 public:
  void Start() override;
  void Update() override;
  void OnDestroy() override;

  scenix::Ref<scenix::Camera> m_SolidCamera;
  bool m_SolidCameraAcitve = false;
  scenix::Ref<scenix::Camera> m_MainCamera;
  bool m_bStart = false;
  bool m_bURP = false;

 private:
  void OnSceneLoaded(const std::string& name, scenix::SceneMode mode);

  scenix::Delegate<void(const std::string&, scenix::SceneMode)> m_activeChanged;
};

}  // namespace Druv::UI
