#pragma once

#include "engine/scene/scene_object.h"

namespace Druv::Base {

// On templates of pooled objects: hands the object back to GameObjectPool some time after it was
// activated, also when it is hidden by then. Main thread.
class AutoReleaseToPool : public scenix::Component {
 public:
  // For an object that goes back earlier, so that its next holder keeps it.
  static void Cancel(const scenix::SceneObject& object);

  float m_Delay = 0;

  void OnEnable() override;
  void OnDestroy() override;
  void AutoRelease();

 private:
  scenix::Routine Wait();

  scenix::RoutineHandle release_;
};

}  // namespace Druv::Base
