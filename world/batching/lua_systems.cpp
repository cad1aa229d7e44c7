/*
 * Ties the passes over the scripts' arrays to the batching world and registers them for Lua. The
 * order runs from the point cloud over movement and culling to placement. Movement and culling
 * return the handle of their work, so that the next system can wait for it, and hand their last
 * job to LuaBarrierSystem. Jobs use the pinned arrays until the barrier has completed them, which
 * is why three of the systems sync when they are disabled.
 */
#include "world/batching/lua_systems.h"

#include "engine/draw/camera.h"
#include "engine/object/register.h"
#include "world/batching/lua_barrier_system.h"

namespace Entities {

using scenix::Camera;
using scenix::JobHandle;

bool LuaPointCloudProcessor::CheckPointCollision(int testPosX, int testPosY, float testRadius) {
  return Collides(testPosX, testPosY, testRadius);
}

// The jobs don't wait for `dependon`, and it is returned as it came, so the systems that follow
// don't wait for them either.
JobHandle LuaPointCloudProcessor::ScheduleUpdate(const JobHandle& dependon) {
  if (!Schedule()) return dependon;
  LuaBarrierSystem::HandOver(GetLastJob());
  // Bound on the first update that has work, and kept for later frames. It can't be done in a
  // constructor, as shared_from_this needs an object that a shared pointer already owns.
  if (!feedback_) {
    feedback_ = scenix::Bind<&LuaPointCloudProcessor::luaSyncPoint>(
        std::static_pointer_cast<LuaPointCloudProcessor>(shared_from_this()));
  }
  // The results are told from the barrier's sync point, when the jobs handed over above are
  // complete.
  if (LuaBarrierSystem::Instance) LuaBarrierSystem::Instance->AddFeedback(feedback_);
  return dependon;
}

void LuaPointCloudProcessor::luaSyncPoint() {
  TellResults();
}

void LuaPointCloudProcessor::OnDisable() {
  LuaBarrierSystem::SyncNow();
}

void LuaPointCloudProcessor::OnDestroy() {
  Clear();
  ForgetInstance();
}

SystemOrder LuaEntityMovementSystem::GetOrder() const {
  return {.runAfter = typeid(LuaPointCloudProcessor)};
}

JobHandle LuaEntityMovementSystem::ScheduleUpdate(const JobHandle& dependon) {
  // An empty result means that there is nothing new to wait for. The caller's handle then passes
  // through to the culling system.
  const std::optional<JobHandle> moved = Schedule(dependon);
  if (moved) LuaBarrierSystem::HandOver(GetLastJob());
  return moved.value_or(dependon);
}

void LuaEntityMovementSystem::OnDestroy() {
  Clear();
  ForgetInstance();
}

JobHandle LuaEntityCulling::GetLodJobHandle() {
  return GetCullJob();
}

void LuaEntityCulling::JobFeedback() {}

SystemOrder LuaEntityCulling::GetOrder() const {
  return {.runAfter = typeid(LuaEntityMovementSystem)};
}

JobHandle LuaEntityCulling::ScheduleUpdate(const JobHandle& dependon) {
  // Without parameters there is no culling in this frame, and the scripts' queues stay as they
  // are.
  if (!ReadParameters()) return dependon;
  // The planes are computed here and go to the pass by value, so its jobs work with the camera of
  // this moment. `dependon` brings in the movement, whose positions are culled.
  const JobHandle culled = Schedule(SidePlanes(Camera::GetMain()->GetFrustum()), dependon);
  LuaBarrierSystem::HandOver(GetLastJob());
  return culled;
}

void LuaEntityCulling::OnDisable() {
  // The pinned arrays must not be in use by a job any more once the system is off.
  LuaBarrierSystem::SyncNow();
}

void LuaEntityCulling::OnDestroy() {
  Clear();
  ForgetInstance();
}

void LuaEntityTransformUpdate::HudCanvasToWorldSpace(scenix::Ref<Camera> hudcam,
                                                     scenix::Ref<scenix::Component> canvasRect) {
  TakeCanvas(hudcam, canvasRect);
}

void LuaEntityTransformUpdate::PinLuaTable(
    PinnedArray positionsTable, PinnedArray stateMasks, PinnedArray scalesTable,
    PinnedArray pixelOffsetsTable, PinnedArray parentEntitiesTable,
    PinnedArray entitiesIndexerTable,
    scenix::SharedRef<scenix::TransformList> transformAccessArray) {
  Pin({.positions = positionsTable,
       .stateMasks = stateMasks,
       .scales = scalesTable,
       .offsetWords = pixelOffsetsTable,
       .parents = parentEntitiesTable,
       .indexer = entitiesIndexerTable,
       .transforms = transformAccessArray});
}

void LuaEntityTransformUpdate::Clear() {
  // An empty set takes the place of the pinned arrays.
  Pin({});
}

SystemOrder LuaEntityTransformUpdate::GetOrder() const {
  return {.runAfter = typeid(LuaEntityCulling)};
}

JobHandle LuaEntityTransformUpdate::ScheduleUpdate(const JobHandle& dependon) {
  const auto camera = Camera::GetMain();
  if (!camera) return dependon;
  // Comes before the test for pinned arrays, so the canvas fits the camera even while there is
  // nothing to place.
  FitCanvas(camera);
  const auto culling = LuaEntityCulling::GetInstance();
  // The number of entities, the view's level and its scale come from the culling system.
  // `dependon` includes its job, which changes the masks that placement goes by.
  if (IsPinned() && culling && culling->entityCount > 0) PlaceAll(*camera, *culling, dependon);
  return dependon;
}

void LuaEntityTransformUpdate::OnDisable() {
  LuaBarrierSystem::SyncNow();
}

void LuaEntityTransformUpdate::OnDestroy() {
  Clear();
  ForgetInstance();
}

namespace {

// Registers what the four systems have in common and returns the registration, so that each can
// append members of its own. The calls depend on T, which is why they need the `template` keyword.
template <class T>
scenix::Registration<T, SystemBase> RegisterSystem() {
  return scenix::Register<T, SystemBase>()
      .template Constructor<>()
      .template Property<&T::GetInstance, &T::SetInstance>("Instance")
      .template Method<&T::PinLuaTable>()
      .template Method<&T::Clear>()
      .template Method<&T::ScheduleUpdate>()
      .template Method<&T::OnDestroy>();
}

const auto kPoints = RegisterSystem<LuaPointCloudProcessor>()
                         .Method<&LuaPointCloudProcessor::CheckPointCollision>()
                         .Method<&LuaPointCloudProcessor::OnDisable>();

const auto kMovement = RegisterSystem<LuaEntityMovementSystem>();

const auto kCulling = RegisterSystem<LuaEntityCulling>()
                          .Field<&LuaEntityCulling::entityCount>()
                          .Field<&LuaEntityCulling::viewLodLevel>()
                          .Field<&LuaEntityCulling::luaViewScaleFactor>()
                          .Method<&LuaEntityCulling::GetLodJobHandle>()
                          .Method<&LuaEntityCulling::JobFeedback>()
                          .Method<&LuaEntityCulling::OnDisable>();

const auto kTransforms = RegisterSystem<LuaEntityTransformUpdate>()
                             .Field<&LuaEntityTransformUpdate::hudOrthSize>()
                             .Field<&LuaEntityTransformUpdate::canvasHeight>()
                             .Field<&LuaEntityTransformUpdate::referenceResolution>()
                             .Method<&LuaEntityTransformUpdate::HudCanvasToWorldSpace>()
                             .Method<&LuaEntityTransformUpdate::OnDisable>();

}  // namespace

// As a static member of the class it may name the private luaSyncPoint in its initializer, which
// the registrations above could not.
const bool LuaPointCloudProcessor::kSteps =
    scenix::Extend<LuaPointCloudProcessor>().Step<&LuaPointCloudProcessor::luaSyncPoint>();

}  // namespace Entities
