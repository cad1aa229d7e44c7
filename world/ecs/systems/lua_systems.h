#pragma once

#include "world/batching/arrays/culling_pass.h"
#include "world/batching/arrays/movement_pass.h"
#include "world/batching/arrays/placement_pass.h"
#include "world/batching/arrays/point_cloud_pass.h"
#include "world/ecs/systems/barrier_system.h"

// The passes over the scripts' arrays as systems of the engine's world of entities, in the order in
// which they run after the late updates.
namespace Scenix::Entities {

using scenix::LuaFunction;
using scenix::PinnedArray;

// Its jobs run beside those of the others. `luaSyncPointFunc` is called once they are complete.
class LuaPointCloudProcessor : public LuaEntitySystemBase, public ::Entities::PointCloudPass {
 public:
  bool CheckPointCollision(int testPosX, int testPosY, float testRadius);

  Place GetPlace() const override;
  void OnCreate() override;
  scenix::JobHandle OnUpdate(const scenix::JobHandle& inputDeps) override;
  void OnDestroy() override;

 private:
  static const bool kSteps;

  void luaSyncPoint();

  scenix::Delegate<void()> feedbackFunc_;
};

class LuaEntityMovementSystem : public LuaEntitySystemBase, public ::Entities::MovementPass {
 public:
  Place GetPlace() const override;
  scenix::JobHandle OnUpdate(const scenix::JobHandle& inputDeps) override;
  void OnDestroy() override;
};

// Also gives shaders the footprints of the entities that were in view in the last frame: their
// pairs in "CollisionsBuffer" and their number in "_CollisionLen".
class LuaEntityCulling : public LuaEntitySystemBase, public ::Entities::CullingPass {
 public:
  LuaEntityCulling();

  scenix::JobHandle GetLodJobHandle();

  Place GetPlace() const override;
  scenix::JobHandle OnUpdate(const scenix::JobHandle& inputDeps) override;
  void OnDestroy() override;

 private:
  void PublishFootprints();

  scenix::SharedRef<scenix::Bytes> collisionBuffer_;
};

// Also turns objects, places entities through the barrier, and gives shaders "_BillBordParam": the
// view's scale and level, and the heights of the HUD's canvas and camera.
class LuaEntityTransformUpdate : public LuaEntitySystemBase, public ::Entities::PlacementPass {
 public:
  LuaEntityTransformUpdate();

  void HudCanvasToWorldSpace(scenix::Ref<scenix::Camera> hudcam,
                             scenix::Ref<scenix::Component> canvasRect);
  // The same as for Entities.LuaEntityTransformUpdate are positionsTable, stateMasks, scalesTable,
  // pixelOffsetsTable, parentEntitiesTable and entitiesIndexerTable.
  //
  // - hybridEntitiesTable: for each entity with 0x100 in its mask the one of the engine that shows
  //   it, by EnityConversionUtility.EncodeEntityId; 0: none
  // - rotationsTable: how far each entity is turned, in degrees, clockwise from above; nil: none is
  // - transformAccessArray: as there, with a slot for each entity, also for one of the engine
  void PinLuaTable(PinnedArray positionsTable, PinnedArray stateMasks, PinnedArray scalesTable,
                   PinnedArray pixelOffsetsTable, PinnedArray parentEntitiesTable,
                   PinnedArray entitiesIndexerTable, PinnedArray hybridEntitiesTable,
                   PinnedArray rotationsTable,
                   scenix::SharedRef<scenix::TransformList> transformAccessArray);
  void Clear();

  Place GetPlace() const override;
  scenix::JobHandle OnUpdate(const scenix::JobHandle& inputDeps) override;
  void OnDestroy() override;
};

}  // namespace Scenix::Entities
