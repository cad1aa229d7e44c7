#pragma once

#include "world/batching/arrays/culling_pass.h"
#include "world/batching/arrays/movement_pass.h"
#include "world/batching/arrays/placement_pass.h"
#include "world/batching/arrays/point_cloud_pass.h"
#include "world/batching/system_base.h"

// The passes over the scripts' arrays as systems of the batching world, in the order in which they
// run. The passes tell what the arrays hold. Scripts find each system as its class's `Instance`.
namespace Entities {

using scenix::LuaFunction;
using scenix::PinnedArray;

// Its jobs run beside those of the others. `luaSyncPointFunc` is called once they are complete.
class LuaPointCloudProcessor : public KnownSystem<LuaPointCloudProcessor>, public PointCloudPass {
 public:
  bool CheckPointCollision(int testPosX, int testPosY, float testRadius);

  scenix::JobHandle ScheduleUpdate(const scenix::JobHandle& dependon) override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  static const bool kSteps;

  void luaSyncPoint();

  scenix::Delegate<void()> feedback_;
};

class LuaEntityMovementSystem : public KnownSystem<LuaEntityMovementSystem>, public MovementPass {
 public:
  SystemOrder GetOrder() const override;
  scenix::JobHandle ScheduleUpdate(const scenix::JobHandle& dependon) override;
  void OnDestroy() override;
};

class LuaEntityCulling : public KnownSystem<LuaEntityCulling>, public CullingPass {
 public:
  scenix::JobHandle GetLodJobHandle();
  void JobFeedback();  // does nothing

  SystemOrder GetOrder() const override;
  scenix::JobHandle ScheduleUpdate(const scenix::JobHandle& dependon) override;
  void OnDisable() override;
  void OnDestroy() override;
};

// Takes the view's level and scale from the culling system, and does nothing without that.
class LuaEntityTransformUpdate : public KnownSystem<LuaEntityTransformUpdate>,
                                 public PlacementPass {
 public:
  void HudCanvasToWorldSpace(scenix::Ref<scenix::Camera> hudcam,
                             scenix::Ref<scenix::Component> canvasRect);
  void PinLuaTable(PinnedArray positionsTable, PinnedArray stateMasks, PinnedArray scalesTable,
                   PinnedArray pixelOffsetsTable, PinnedArray parentEntitiesTable,
                   PinnedArray entitiesIndexerTable,
                   scenix::SharedRef<scenix::TransformList> transformAccessArray);
  void Clear();

  SystemOrder GetOrder() const override;
  scenix::JobHandle ScheduleUpdate(const scenix::JobHandle& dependon) override;
  void OnDisable() override;
  void OnDestroy() override;
};

}  // namespace Entities
