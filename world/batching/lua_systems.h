#pragma once

#include "world/batching/arrays/culling_pass.h"
#include "world/batching/arrays/movement_pass.h"
#include "world/batching/arrays/placement_pass.h"
#include "world/batching/arrays/point_cloud_pass.h"
#include "world/batching/system_base.h"

// The passes over the scripts' arrays as systems of the batching world, in the order in which they
// run. Scripts find each system as its class's `Instance`.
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
  // The arrays hold numbers for each entity, in slots that count from 1. LuaEntityCulling tells of
  // positions and masks; it has the same tables.
  //
  // - positionsTable: where to place the entities
  // - stateMasks: the client takes 8 from those of the entities that it has placed
  // - scalesTable: the size of each entity; 1: as it was made
  // - pixelOffsetsTable: how far off its position each entity is that faces the camera; nil: none
  //   is. It is the sum of
  //   - x * 2^10 + y * 2^20, in pixels of the screen, up to 1023
  //   - x * 2^30 + y * 2^40, in tenths of a unit along x and z, for views from further away; in
  //     tenths of a pixel for one that follows a parent
  //   - level * 2^6: the view level up to which the first two count; 6: never. At level 1 none does
  //   - 1, 2, 4 and 8, which make the four negative, in their order
  //   - 16: its size follows the view's scale
  //   - 32: so do the first two, which then count at all levels, unless it follows a parent
  // - parentEntitiesTable, entitiesIndexerTable: aren't read here
  // - transformAccessArray: what shows entity e, in the slot e - 1, as these count from 0; nil for
  //   one that isn't loaded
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
