#pragma once

#include <optional>
#include <string>
#include <vector>

#include "core/runtime/static_cleanup.h"
#include "engine/math/curve.h"
#include "engine/scene/component.h"
#include "world/input/listeners.h"

namespace scenix {
class Camera;
}

namespace Druv::Script {

class WorldCamera;

// A component that follows the map's zoom: UpdateLod is called when it is enabled and, from its
// start on, at each change of the LevelDetailManager's distance.
class LevelDetailBase : public scenix::Component, public Base::IStaticCleanup {
 public:
  // Ascending. A level reaches up to its threshold, and the last one beyond.
  std::optional<std::vector<float>> m_lod_array;

  void OnEnable() override;
  void Start() override;
  void OnDestroy() override;
  virtual void UpdateLod();

  // For pooled objects: begin and end listening.
  void OnSpawn();
  void OnDespawn();

  // Whether a threshold was crossed since the end of the last frame, be it the last one.
  bool IsLodChanged();
  // 0 without thresholds, -1 with an empty list of them.
  int GetCurrentLodLevel();
  int GetPreviousLodLevel();

  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

 protected:
  int LevelOf(float distance) const noexcept;

 private:
  bool hasRegistered_ = false;
};

// On the world camera's object: tells of the changes of the level, with the previous and the
// present one.
class LevelDetailCamera : public LevelDetailBase {
 public:
  using LodChange = scenix::Delegate<void(int previous, int current)>;

  static inline scenix::Ref<LevelDetailCamera> instance;

  float m_current_lod_distance = 0;  // the scripts' own

  void Awake() override;
  void UpdateLod() override;

  void AddLodChange(LodChange lodChange);
  void RemoveLodChange(LodChange lodChange);
  void SetLuaLodChange(LodChange lua_lodChange);
  int GetLodLevelByDxf(float dxf);

  // Those of its own object.
  scenix::Ref<scenix::Camera> GetMainCamera();
  scenix::Ref<WorldCamera> GetWorldCamera();

 private:
  Listeners<int, int> lodChange_;
};

// Scales its object by a curve over the distance.
class LevelDetailScale : public LevelDetailBase {
 public:
  bool IsExplore = false;  // takes the second curve
  scenix::Curve m_scale_curve;
  scenix::Curve m_scale_explore_curve;

  void UpdateLod() override;
};

// Gives shaders "_TreeScale" and "_FogShade", and scripts the scales of units, by curves over the
// distance.
class LevelDetailScalerManager : public LevelDetailBase {
 public:
  static inline scenix::Ref<LevelDetailScalerManager> instance;

  scenix::Curve m_tree_scale_curve;
  scenix::Curve m_unit_scale_curve;
  scenix::Curve m_unitModel_scale_curve;
  scenix::Curve m_fog_shade_curve;
  float unitScale = 1;
  float unitModelScale = 1;

  void Awake() override;
  void UpdateLod() override;

  void SynSquresNumInScreen(int num, int threshold);
  bool isGreatManySqureInScreen();

 private:
  int squaresInScreen_ = 0;
  int manySquares_ = 20;  // more than these
};

}  // namespace Druv::Script
