#pragma once

#include <memory>
#include <string>

#include "engine/entity/entity_world.h"
#include "engine/scene/scene_object.h"
#include "world/animation/gpu_animator_player.h"

namespace GPUAnimationBaker::Engine {

// The player as the logic of a ScriptConnector, with the table of the connector's "gpuAniAsset".
// Where the default world of entities runs its SkinMeshSystem, it hands its object over to an
// entity at its creation, and passes all calls on to that; an entity doesn't dissolve.
class GpuAnimatorBehvLogic : public GpuAnimatorPlayer {
 public:
  // A missing asset is logged, and Awake fails then.
  static scenix::SharedRef<GpuAnimatorBehvLogic> CreateInstance(const scenix::Value& obj);

  scenix::Ref<Wexel::ScriptConnector> connector;
  std::string name;
  scenix::Ref<scenix::SceneObject> gameObject;
  scenix::Ref<scenix::Transform> transform;

  void Awake();
  void OnEnable();
  void OnDisable();
  void OnDestroy();

  bool IsEnabled();  // the connector's flag
  void SetEnabled(bool isEnabled);

  void SetAnimatorState(int id);
  void SetAttackLoopInterval(bool useLoopInterval, float attackInterval);
  void SetSpeedFactor(float value);
  void SetDissolve(float dissolve);
  void SetMaterialFloat(int shaderID, double value);  // only ShaderIDs::SelfLightColor counts
  void SetLayer(int layer);

 private:
  void TakeAsset();
  void HandOver();
  bool HasLiveEntity() const;

  scenix::Ref<GpuAnimatorBehvAsset> asset_;
  scenix::Entity entity_;
  std::weak_ptr<scenix::EntityWorld> world_;  // that it is of
  int layer_ = 0;                             // that it was last given
};

}  // namespace GPUAnimationBaker::Engine
