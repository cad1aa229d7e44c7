#pragma once

#include <cstdint>
#include <vector>

#include "engine/scene/scene_object.h"

namespace Druv::Script {

// A carousel. Its own object is a ring with an anchor for each of the objects, which follow their
// anchors upright. Choosing one turns the ring the short way, until that one stands where the first
// stood. Angles are degrees.
class CircleGroup : public scenix::Component {
 public:
  void SetIndex(int32_t index);  // a turn that is under way is completed first
  void GodAhead();
  void GoBack();
  int32_t GetCurIndex() const;
  void OnSiteImmejiately();
  void SetAngleMovement(float angle);

  void Start() override;
  void Update() override;

  std::vector<scenix::Ref<scenix::Transform>> posGroup;
  std::vector<scenix::Ref<scenix::SceneObject>> objectList;
  int32_t curIndex = 0;
  int32_t objectCount = 0;
  float rotaAngle = 0;    // between two anchors, a whole number
  float globleAngle = 0;  // where the turn began
  float nextAngle = 0;    // where it ends
  float tempAngle = 0;    // where the ring is
  float smoothTime = 0.2f;
  float currentVelocity = 0;

 private:
  bool IsTurning() const;
  void FollowAnchors();
};

}  // namespace Druv::Script
