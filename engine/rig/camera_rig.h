#pragma once

#include <string>

#include "engine/rig/target_group.h"
#include "engine/timeline/timeline.h"

namespace scenix {

// A point of view that a CameraBrain can take. With a group it keeps its direction and moves so
// that the group fills the picture.
class VirtualCamera : public Component {
 public:
  int priority = 10;
  Ref<TargetGroup> group;
  float fieldOfView = 40;  // degrees, from bottom to top
  float minDistance = 1;
  float maxDistance = 1000;
  float damping = 0;  // seconds in which it comes about two thirds of the way

  void OnEnable() override;
  void OnDisable() override;
  void LateUpdate() override;

 private:
  bool isPlaced_ = false;
};

// Moves its object to the enabled virtual camera of the highest priority, or to the one that a
// timeline names, and shakes it with the impulses. Without a virtual camera it only shakes.
class CameraBrain : public Component {
 public:
  Ref<VirtualCamera> shot;  // holds over the priorities

  Ref<VirtualCamera> GetLiveCamera() const;

  void OnDisable() override;
  void LateUpdate() override;

 private:
  Vector3 shake_{0};  // what of the position is owed to impulses
};

// Shakes all brains for a moment, in scaled time.
class ImpulseSource : public Component {
 public:
  Vector3 direction{0, -1, 0};
  float amplitude = 1;
  float frequency = 10;  // swings a second
  float duration = 0.2f;

  void GenerateImpulse(float force = 1);
};

// Bound to a CameraBrain: each clip names the virtual camera to show.
class CameraShotTrack : public Track {};

class CameraShotAsset : public ClipAsset {
 public:
  std::string virtualCamera;  // among the director's references

  Playable CreatePlayable(Ref<Director> director, double duration) override;
};

}  // namespace scenix
