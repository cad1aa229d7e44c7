#pragma once

#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace Druv::UI {

// Moves and scales its object between a rest pose, the parent's origin at scale 1, and a selected
// pose. Each transition begins at the other pose, wherever the object is.
class ImageSelectAnimation : public scenix::Component {
 public:
  enum class Phase { NONE, SELECT, UNSELECT };

  void Select();
  void UnSelect();
  void SelectImmediately();
  void UnSelectImmediately();
  scenix::Routine DoStateTransition(scenix::Vector3 fromPos, scenix::Vector3 toPos,
                                    scenix::Vector3 fromScale, scenix::Vector3 toScale);

  void Start() override;

  float m_FadeDuration = 0.1f;
  scenix::Vector3 m_PosOffset{0};
  scenix::Vector3 m_ScaleFactor{1};
  Phase m_Phase = Phase::NONE;

 private:
  void Place(const scenix::Vector3& position, const scenix::Vector3& scale);

  scenix::Vector3 m_OriginalPos{0};
  scenix::Vector3 m_OriginalScale{1};
  scenix::RoutineHandle m_Tween;
};

}  // namespace Druv::UI
