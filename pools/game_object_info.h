#pragma once

#include <vector>

#include "engine/animation/animation.h"
#include "engine/animation/animator.h"
#include "engine/effects/particle_system.h"
#include "engine/scene/scene_object.h"

namespace GenericObjectPool {

// A pooled object with the effects that were on it when it was made. Main thread.
class GameObjectInfo {
 public:
  GameObjectInfo() = default;
  explicit GameObjectInfo(scenix::Ref<scenix::SceneObject> object);

  // Starts the effects over, or clears the particles. The object itself is switched by its owner.
  void SetActive(bool bActive) const;

  scenix::Ref<scenix::SceneObject> gameObject;
  std::vector<scenix::Ref<scenix::ParticleSystem>> particleSystemSet;
  std::vector<scenix::Ref<scenix::Animator>> animtors;
  std::vector<scenix::Ref<scenix::Animation>> animations;
};

}  // namespace GenericObjectPool
