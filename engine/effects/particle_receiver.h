#pragma once

#include "engine/object/ref.h"

namespace scenix {

class SceneObject;

// For components that want to know what particles meet. Without a display particles have no places,
// so the engine itself has nothing to tell: who knows better calls TellReceivers.
class ParticleReceiver {
 public:
  virtual void OnParticleCollision(const Ref<SceneObject>& other) = 0;
  virtual void OnParticleTrigger() = 0;

 protected:
  ~ParticleReceiver() = default;
};

}  // namespace scenix
