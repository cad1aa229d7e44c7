/*
 * Runs four passes over data that scripts pin: point collisions, movement, culling and placement.
 * Each system adds its turn in the presentation group, its part in the job chain and the handover
 * to the barrier, while the work itself is in the base classes. Movement and culling return their
 * own handle for the next system to wait on; the point cloud and placement pass the incoming one
 * through. Placement reads its view settings from the culling system and sends the poses to the
 * barrier's commands.
 */
#include "world/ecs/systems/lua_systems.h"

#include <algorithm>
#include <bit>

#include "engine/draw/camera.h"
#include "engine/entity/components.h"
#include "engine/entity/entity_world.h"
#include "engine/object/register.h"
#include "world/ecs/systems/system_order.h"

namespace Scenix::Entities {

using scenix::Camera;
using scenix::JobHandle;
using scenix::PresentationGroup;
using Place = scenix::EntitySystem::Place;

namespace {

const scenix::ShaderProperty kCollisions("CollisionsBuffer");
const scenix::ShaderProperty kCollisionCount("_CollisionLen");
const scenix::ShaderProperty kBillboard("_BillBordParam");

}  // namespace

bool LuaPointCloudProcessor::CheckPointCollision(int testPosX, int testPosY, float testRadius) {
  return Collides(testPosX, testPosY, testRadius);
}

Place LuaPointCloudProcessor::GetPlace() const {
  return PlaceIn<PresentationGroup>(Turn::PointCloud);
}

void LuaPointCloudProcessor::OnCreate() {
  // The function is kept in a member, so a strong pointer in it would keep the processor alive for
  // good. It is made here and not in a constructor, because shared_from_this needs an owner that
  // doesn't exist yet at that point.
  feedbackFunc_ =
      [self = std::weak_ptr(std::static_pointer_cast<LuaPointCloudProcessor>(shared_from_this()))] {
        // The barrier may still hold the function after the processor is gone; it then does
        // nothing.
        if (const auto processor = self.lock()) processor->luaSyncPoint();
      };
}

void LuaPointCloudProcessor::luaSyncPoint() {
  TellResults();
}

JobHandle LuaPointCloudProcessor::OnUpdate(const JobHandle& inputDeps) {
  // Without a new job there are no results to tell, so no callback is added either.
  if (!Schedule()) return inputDeps;
  HandOver(GetLastJob());
  // The barrier runs a callback once, so it is added again for each scheduled job. It runs after
  // the barrier has completed that job.
  if (const auto barrier = FindBarrier()) barrier->AddSyncCallback(feedbackFunc_);
  return inputDeps;
}

void LuaPointCloudProcessor::OnDestroy() {
  Clear();
}

Place LuaEntityMovementSystem::GetPlace() const {
  return PlaceIn<PresentationGroup>(Turn::Movement);
}

JobHandle LuaEntityMovementSystem::OnUpdate(const JobHandle& inputDeps) {
  const std::optional<JobHandle> moved = Schedule(inputDeps);
  if (moved) HandOver(GetLastJob());
  // When nothing was scheduled the incoming handle goes on, so the chain isn't broken for later
  // systems.
  return moved.value_or(inputDeps);
}

void LuaEntityMovementSystem::OnDestroy() {
  Clear();
}

// The buffer is allocated once at its full size and refilled at each publishing.
LuaEntityCulling::LuaEntityCulling()
    : CullingPass(Footprints::InRadii),
      collisionBuffer_(std::make_shared<scenix::Bytes>(kMostFootprints * sizeof(scenix::Vector2))) {
}

JobHandle LuaEntityCulling::GetLodJobHandle() {
  return GetCullJob();
}

Place LuaEntityCulling::GetPlace() const {
  return PlaceIn<PresentationGroup>(Turn::Culling);
}

JobHandle LuaEntityCulling::OnUpdate(const JobHandle& inputDeps) {
  const auto camera = Camera::GetMain();
  // Returning here also leaves the footprints that shaders see as they were last published.
  if (!camera || !ReadParameters()) return inputDeps;
  PublishFootprints();
  const JobHandle culled = Schedule(::Entities::SidePlanes(camera->GetFrustum()), inputDeps);
  HandOver(GetLastJob());
  return culled;
}

void LuaEntityCulling::PublishFootprints() {
  const std::span<const scenix::Vector2> footprints = TakeFootprints();
  const auto* bytes = reinterpret_cast<const uint8_t*>(footprints.data());
  // The copy doesn't check for room, so there must be no more than kMostFootprints of them.
  const auto rest = std::copy_n(bytes, footprints.size_bytes(), collisionBuffer_->begin());
  // Clears what a longer list left behind: with 3 footprints all bytes after the third become 0,
  // and the count below is 3.
  std::fill(rest, collisionBuffer_->end(), 0);
  scenix::Shader::Globals().SetBuffer(kCollisions, collisionBuffer_);
  scenix::Shader::Globals().SetInt(kCollisionCount, static_cast<int>(footprints.size()));
}

void LuaEntityCulling::OnDestroy() {
  Clear();
}

LuaEntityTransformUpdate::LuaEntityTransformUpdate() : PlacementPass(Objects::TurnedOrEntities) {}

void LuaEntityTransformUpdate::HudCanvasToWorldSpace(scenix::Ref<Camera> hudcam,
                                                     scenix::Ref<scenix::Component> canvasRect) {
  TakeCanvas(hudcam, canvasRect);
}

void LuaEntityTransformUpdate::PinLuaTable(
    PinnedArray positionsTable, PinnedArray stateMasks, PinnedArray scalesTable,
    PinnedArray pixelOffsetsTable, PinnedArray parentEntitiesTable,
    PinnedArray entitiesIndexerTable, PinnedArray hybridEntitiesTable, PinnedArray rotationsTable,
    scenix::SharedRef<scenix::TransformList> transformAccessArray) {
  // Scripts pass the arrays by position, so the order of the parameters must stay. The order of
  // the names here must follow the declaration of the struct, as the language demands of such
  // initializers.
  Pin({.positions = positionsTable,
       .stateMasks = stateMasks,
       .scales = scalesTable,
       .offsetWords = pixelOffsetsTable,
       .parents = parentEntitiesTable,
       .indexer = entitiesIndexerTable,
       .engineEntities = hybridEntitiesTable,
       .yaws = rotationsTable,
       .transforms = transformAccessArray});
}

void LuaEntityTransformUpdate::Clear() {
  // Pinning an empty set replaces all the arrays at once.
  Pin({});
}

Place LuaEntityTransformUpdate::GetPlace() const {
  return PlaceIn<PresentationGroup>(Turn::Placement);
}

JobHandle LuaEntityTransformUpdate::OnUpdate(const JobHandle& inputDeps) {
  const auto camera = Camera::GetMain();
  if (!camera) return inputDeps;
  // Comes before the checks below, so the canvas is fitted even in frames where no entity is
  // placed.
  FitCanvas(camera);
  const auto culling = GetWorld().Find<LuaEntityCulling>();
  const auto barrier = FindBarrier();
  // The barrier is required because its commands are the only way that the poses reach the
  // entities.
  if (!IsPinned() || !culling || culling->entityCount < 1 || !barrier) return inputDeps;

  // The last value is the size doubled, so a hudOrthSize of 5 is passed as 10.
  scenix::Shader::Globals().SetVector(
      kBillboard,
      {culling->luaViewScaleFactor, culling->viewLodLevel, canvasHeight, 2 * hudOrthSize});
  for (const EntityPose& pose : PlaceAll(*camera, *culling, inputDeps)) {
    if (pose.entity == 0) continue;
    // Only recorded here: the entity gets its transform when the barrier plays its commands, after
    // completing the jobs handed to it. The bit_cast compiles only while the id in the pose and
    // Entity have the same size.
    barrier->GetCommands().Write(std::bit_cast<scenix::Entity>(pose.entity),
                                 scenix::LocalTransform{pose.position, pose.scale, pose.rotation});
  }
  return inputDeps;
}

void LuaEntityTransformUpdate::OnDestroy() {
  Clear();
}

namespace {

// Registers what the four have in common; each T must therefore offer PinLuaTable and Clear.
template <class T>
scenix::Registration<T, LuaEntitySystemBase> RegisterSystem() {
  return scenix::Register<T, LuaEntitySystemBase>()
      .template Constructor<>()
      .template Method<&T::PinLuaTable>()
      .template Method<&T::Clear>();
}

const auto kPoints =
    RegisterSystem<LuaPointCloudProcessor>().Method<&LuaPointCloudProcessor::CheckPointCollision>();

const auto kMovement = RegisterSystem<LuaEntityMovementSystem>();

const auto kCulling = RegisterSystem<LuaEntityCulling>()
                          .Field<&LuaEntityCulling::entityCount>()
                          .Field<&LuaEntityCulling::viewLodLevel>()
                          .Field<&LuaEntityCulling::luaViewScaleFactor>()
                          .Method<&LuaEntityCulling::GetLodJobHandle>();

const auto kTransforms = RegisterSystem<LuaEntityTransformUpdate>()
                             .Field<&LuaEntityTransformUpdate::hudOrthSize>()
                             .Field<&LuaEntityTransformUpdate::canvasHeight>()
                             .Field<&LuaEntityTransformUpdate::referenceResolution>()
                             .Method<&LuaEntityTransformUpdate::HudCanvasToWorldSpace>();

}  // namespace

// Must stay below kPoints: variables like these are initialized in the order of their definitions,
// and this one extends the class registered there.
const bool LuaPointCloudProcessor::kSteps =
    scenix::Extend<LuaPointCloudProcessor>().Step<&LuaPointCloudProcessor::luaSyncPoint>();

}  // namespace Scenix::Entities
