/*
 * Copies the world places of scene transforms to the entities that follow them. Transforms and
 * followers lie in parallel arrays of one chunk, where a slot means the same pair in both, and
 * handles lead to slots through the indexer. Each update first marks the slots whose place differs
 * from the last one written, then records the writes in the barrier's commands.
 */
#include "world/ecs/systems/sync_transform_system.h"

#include "engine/math/vectors.h"
#include "engine/object/register.h"
#include "world/ecs/systems/command_systems.h"
#include "world/ecs/systems/system_order.h"

namespace Scenix::Entities {

using scenix::LocalTransform;

namespace {

bool Differ(const LocalTransform& a, const LocalTransform& b) noexcept {
  constexpr float kTolerance = 0.00001f;
  const scenix::Quaternion turn = a.Rotation - b.Rotation;
  // The position is compared by its squared length, so its tolerance is a distance of about
  // 0.0032: a move of 0.003 gives 0.000009 and is ignored, one of 0.004 gives 0.000016 and counts.
  return std::abs(a.Scale - b.Scale) > kTolerance ||
         scenix::SquaredLength(a.Position - b.Position) > kTolerance ||
         std::max({std::abs(turn.x), std::abs(turn.y), std::abs(turn.z), std::abs(turn.w)}) >
             kTolerance;
}

}  // namespace

TransformAccessEntity TransformAccessChunk::AddTransformEntity(
    scenix::Ref<scenix::Transform> transform, scenix::Entity entity) {
  const auto [index, version] = Add(indexer_, 0, 0);
  transforms.Add(transform);
  // The new pair takes the last slot. With no written place it counts as changed, so the next
  // update writes it whatever the transform's place is.
  followers[count - 1] = {entity, std::nullopt};
  return {index, version};
}

void TransformAccessChunk::SetDirty(TransformAccessEntity handle) {
  const ::Entities::Entity slot{handle.Index, handle.Version};
  // The version in the handle has to match, or a reused index would lead to the follower of
  // someone else.
  if (indexer_.IsValid(slot)) followers[indexer_.GetItem(slot).arrayIndex].written.reset();
}

void TransformAccessChunk::RemoveTransformEntity(TransformAccessEntity handle) {
  const ::Entities::Entity slot{handle.Index, handle.Version};
  if (indexer_.IsValid(slot)) Remove(indexer_, slot);
}

void TransformAccessChunk::RemoveAtSwapBack(int index) {
  // The followers and the transforms must be moved alike, or entities would follow the wrong
  // transforms. Of three slots, removing slot 0 brings the pair from slot 2 there.
  MoveLastTo(index, followers);
  transforms.RemoveAtSwapBack(index);
  Chunk::RemoveAtSwapBack(index);
}

void TransformAccessChunk::SetCapacity(int newCapacity) {
  ResizeArrays(newCapacity, followers);
  Chunk::SetCapacity(newCapacity);
}

TransformAccessEntity SyncTransformSystem::AddSyncTransform(
    Entity entity, scenix::Ref<scenix::Transform> transform) {
  return chunk_.AddTransformEntity(transform, entity);
}

void SyncTransformSystem::SetSyncTransformDirty(TransformAccessEntity handle) {
  chunk_.SetDirty(handle);
}

void SyncTransformSystem::RemoveSyncTransform(TransformAccessEntity handle) {
  chunk_.RemoveTransformEntity(handle);
}

SyncTransformSystem::Place SyncTransformSystem::GetPlace() const {
  return PlaceIn<scenix::PresentationGroup>(Turn::SyncTransforms);
}

scenix::JobHandle SyncTransformSystem::OnUpdate(const scenix::JobHandle& inputDeps) {
  const auto barrier = FindBarrier();
  // Nothing is compared without a barrier, so the changes are still found by a later update that
  // has one.
  if (!barrier) return inputDeps;
  chunk_.transforms.ForEach([this](int slot) {
    const scenix::Transform* transform = chunk_.transforms.Find(slot);
    // The entity of a transform that is gone gets no write and keeps its last place.
    if (transform == nullptr) return;
    TransformAccessChunk::Follower& follower = chunk_.followers[slot];
    const LocalTransform place = LocalTransform::FromMatrix(transform->GetLocalToWorld());
    follower.hasChanged = !follower.written || Differ(place, *follower.written);
    // Kept only when it is written, so that slow drift adds up: at 0.002 a frame the first frame
    // is ignored, and the second, 0.004 from the written place, goes out.
    if (follower.hasChanged) follower.written = place;
  });
  for (auto& follower : std::span(chunk_.followers).first(chunk_.count)) {
    // Clears the mark as it reads it. Otherwise a transform that is gone by the next update, where
    // the loop above returns early, would have its old place written again.
    if (std::exchange(follower.hasChanged, false)) {
      barrier->GetCommands().Write(follower.entity, *follower.written);
    }
  }
  return inputDeps;
}

namespace {

const auto kHandle = scenix::Register<TransformAccessEntity>()
                         .Field<&TransformAccessEntity::Index>()
                         .Field<&TransformAccessEntity::Version>();

const auto kSystem = scenix::Register<SyncTransformSystem, LuaEntitySystemBase>()
                         .Constructor<>()
                         .Method<&SyncTransformSystem::AddSyncTransform>()
                         .Method<&SyncTransformSystem::SetSyncTransformDirty>()
                         .Method<&SyncTransformSystem::RemoveSyncTransform>();

}  // namespace

}  // namespace Scenix::Entities
