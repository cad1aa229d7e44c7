#pragma once

#include <memory>

#include "engine/scene/scene_object.h"

namespace scenix {
class Director;
class ParticleSystem;
}  // namespace scenix
namespace GenericObjectPool {
class GameObjectInfo;
}

namespace Druv::Battle {

class AnimatorHub;
class BattleActorNode;
class ParticleConfig;
class SkillEffectConfig;

// One effect out of the battle's pool, from the driver's construction to Destroy, which its owner
// must call. The effect runs by its own director or, without one, by its particle system. Without
// an effect every call does nothing. Main thread.
class ParticleSystemDriver {
 public:
  using Node = scenix::Ref<BattleActorNode>;

  // The effect is stopped, and its animators wait for Play.
  explicit ParticleSystemDriver(scenix::Ref<scenix::SceneObject> prefab);
  virtual ~ParticleSystemDriver() = default;

  virtual void Destroy();
  virtual void Clear();  // stops it
  void Play();

  void PrepareParticleSystem(float duration);  // a bare particle system emits at least so long
  // Under the transform, on its layer.
  void Attach(scenix::Ref<scenix::Transform> transform, const scenix::Vector3& offset);
  void Attach(Node node);
  // Its parts are placed as the copy for target number `index`; it gets no parent.
  void Attach(Node source, Node dest, int32_t index);

  // In a preview: brings a bare particle system to that time.
  void Simulate(float time, float duration);
  void ResetSimulation(float time);

  // Of the director; 0 without one.
  double GetMaxTime() const;
  double GetCurrentTime() const;

  scenix::Ref<scenix::Director> playable;
  scenix::Ref<scenix::ParticleSystem> particleSystem;  // only without a director
  scenix::Ref<scenix::SceneObject> instance;
  scenix::Ref<AnimatorHub> animatorHub;
  scenix::Ref<SkillEffectConfig> config_new;
  scenix::Ref<ParticleConfig> config;  // comes before `config_new`
  scenix::SharedRef<GenericObjectPool::GameObjectInfo> objectInfo;

 private:
  void Stop() const;
  void ResetPlacement() const;
};

}  // namespace Druv::Battle
