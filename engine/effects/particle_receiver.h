#pragma once

#include "engine/object/ref.h"

namespace scenix {

class SceneObject;

// For components that want to know what particles meet; see ParticleSystem. They are told during
// the frame's animation, also when they are disabled.
class ParticleReceiver {
 public:
  // On the object of the system and on that of the collider, each with the other. Once in a frame.
  virtual void OnParticleCollision(const Ref<SceneObject>& other) = 0;
  // On the object of the system, in each frame in which particles are in one of its triggers.
  virtual void OnParticleTrigger() = 0;

 protected:
  ~ParticleReceiver() = default;
};

}  // namespace scenix
