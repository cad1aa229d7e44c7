#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/object/method_shape.h"
#include "world/animation/baked_asset.h"

namespace GPUAnimationBaker::Engine {

struct RuntimeEcsMaterial {
  scenix::Ref<scenix::Material> material;  // a copy
  bool isShadow = false;
};

// Plays the baked states of one object on the mesh renderers on and below it, through their shader
// values: they keep their shared materials until the object dissolves. A frame that fails is logged
// and ends the playing. Main thread.
class GpuAnimatorPlayer : public BakedTable {
 public:
  using Materials = std::vector<scenix::Ref<scenix::Material>>;

  // The caller destroys the copies.
  static std::vector<RuntimeEcsMaterial> GenRuntimeECSMaterial(const Materials& mats);

  void SetAnimatorState(int id);
  // On: attacks now and then every so many seconds. Off: goes to state 0.
  void SetAttackLoopInterval(bool useLoopInterval, float attackInterval);
  float GetSpeedFactor();
  void SetSpeedFactor(float value);

  // These three reach the renderers with the next frame that is played.
  void SetDissolve(float dissolve);  // 0: whole, 1: gone
  void SetRenderPropertiesFloat(const std::string& propertie, float value);
  void SetRenderPropertiesColor(const std::string& propertie, const scenix::Color& color);

  void StartUpdate();  // unless it plays
  void StopUpdate();

  // Make the copies of the materials ahead of the first dissolving.
  void InitMaterials();
  void InitModifiedMats();

  // The step of time on its own: of the present state, and of any. With `forPrevious` none loops.
  void UpdateAnimatorState(scenix::InOut<float> normalizedTime, scenix::InOut<bool> stopped,
                           float& primaryBlendFactor, float& primaryTransitionToNextFrame,
                           int& primaryFrameIndex, bool forPrevious, float deltaTime);
  void UpdateAnimationNormalizedTime(scenix::InOut<float> normalizedTime,
                                     scenix::InOut<bool> stopped, float speedFactor,
                                     const GpuAnimationData& animationData,
                                     float& transitionToNextFrame, int& relativeFrameIndex,
                                     bool forPrevious, float deltaTime);

 protected:
  GpuAnimatorPlayer() = default;
  GpuAnimatorPlayer(const GpuAnimatorPlayer&) = delete;
  virtual ~GpuAnimatorPlayer();

  // Finds the renderers. `host` runs the frames.
  void Attach(scenix::Ref<scenix::Component> host);
  void PrepareTable();
  void ShowFirstFrame();
  scenix::PropertyBlock* EditBlock() noexcept;  // null before Attach
  void ReleaseMaterials();

  std::vector<scenix::Ref<scenix::MeshRenderer>> renderers_;

 private:
  // Of one renderer.
  struct Looks {
    Materials original;
    std::vector<RuntimeEcsMaterial> copies;
    Materials dissolving;
  };

  const GpuAnimationData& PresentState() const;
  scenix::Routine Play();
  void PlayOneFrame();
  void ApplyBlock();

  scenix::Ref<scenix::Component> host_;
  scenix::RoutineHandle routine_;
  GpuAnimatorControl control_{.speedFactor = 1, .attackLoopInterval = FLT_MAX};
  GpuAnimatorStateComponent state_;
  std::optional<scenix::PropertyBlock> block_;
  bool isBlockChanged_ = false;
  float shownFrame_ = 0;
  std::vector<Looks> looks_;
  bool isDissolving_ = false;
};

// The player as a component, with the table in its own fields.
class GpuAnimatorBehaviour : public scenix::Component, public GpuAnimatorPlayer {
 public:
  void Awake() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;
};

}  // namespace GPUAnimationBaker::Engine
