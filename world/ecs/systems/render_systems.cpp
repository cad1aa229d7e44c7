/*
 * Turns local transforms into world matrices, and these into bounds for the renderer. The matrices
 * come first in a frame's order of turns, since the bounds are computed from them. Both systems
 * keep the store's tick from the end of their last run and compare chunks with it, so a skipped
 * chunk keeps its earlier results. The other two systems mark chunks as prepared and release the
 * animation tables at the end.
 */
#include "world/ecs/systems/render_systems.h"

#include "engine/entity/components.h"
#include "engine/frame/parallel.h"
#include "engine/object/register.h"
#include "world/ecs/systems/command_systems.h"
#include "world/ecs/systems/system_order.h"

namespace Scenix::Entities {

using scenix::ArchetypeOf;
using scenix::EntityChunk;
using scenix::LinkedEntities;
using scenix::LocalToWorld;
using scenix::LocalTransform;
using Place = scenix::EntitySystem::Place;

Place LocalToWorldSystem::GetPlace() const {
  return PlaceIn<scenix::TransformGroup>(Turn::LocalToWorld);
}

void LocalToWorldSystem::OnUpdate() {
  const auto placeRoots = [&](EntityChunk& chunk) {
    if (!chunk.HasChanged<LocalTransform>(lastRun_)) return;
    const auto locals = chunk.Read<LocalTransform>();
    const auto matrices = chunk.Write<LocalToWorld>();
    scenix::ForEachInParallel(static_cast<int>(chunk.Size()),
                              [&](int row) { matrices[row].Value = locals[row].ToMatrix(); });
  };
  // Entities with a parent are left out here, because their matrices need that of their root,
  // which must be complete first. PlaceChildren makes them afterwards.
  GetStore().ForEachChunk<LocalTransform, LocalToWorld>(
      placeRoots, ArchetypeOf<scenix::Prefab, scenix::Disabled, scenix::Parent>());
  PlaceChildren();
  // Noted only after PlaceChildren, which still compares with the tick of the run before. Set any
  // earlier, it would hide the changes of this run from it.
  lastRun_ = GetStore().Tick();
}

void LocalToWorldSystem::PlaceChildren() {
  scenix::EntityStore& store = GetStore();
  // One flag serves all groups, since a root's chunk does not tell whether its children have
  // moved. A single changed chunk of children therefore places every linked group again.
  bool hasAnyChildChanged = false;
  store.ForEachChunk<scenix::Parent, LocalTransform>([&](const EntityChunk& chunk) {
    hasAnyChildChanged |= chunk.HasChanged<LocalTransform>(lastRun_);
  });
  store.ForEachChunk<LinkedEntities, LocalToWorld>([&](const EntityChunk& roots) {
    if (!hasAnyChildChanged && !roots.HasChanged<LinkedEntities, LocalToWorld>(lastRun_)) return;
    const auto matrices = roots.Read<LocalToWorld>();
    for (size_t row = 0; row < roots.Size(); ++row) {
      for (const scenix::Entity child : store.GetChildren(roots.GetEntities()[row])) {
        // A child that lacks either component is skipped. With a root moved to x = 10 and a child
        // at x = 2, neither turned nor scaled, the child's matrix ends at x = 12.
        const auto* local = store.Find<LocalTransform>(child);
        auto* matrix = store.FindToWrite<LocalToWorld>(child);
        if (local && matrix) matrix->Value = matrices[row].Value * local->ToMatrix();
      }
    }
  });
}

Place RenderBoundsUpdateSystem::GetPlace() const {
  return PlaceIn<UpdatePresentationSystemGroup>(Turn::RenderBounds);
}

void RenderBoundsUpdateSystem::OnUpdate() {
  using scenix::RenderBounds;
  using scenix::WorldRenderBounds;
  GetStore().ForEachChunk<RenderBounds, LocalToWorld, WorldRenderBounds>([&](EntityChunk& chunk) {
    if (!chunk.HasChanged<RenderBounds, LocalToWorld>(lastRun_)) return;
    const auto locals = chunk.Read<RenderBounds>();
    const auto matrices = chunk.Read<LocalToWorld>();
    const auto boxes = chunk.Write<WorldRenderBounds>();
    scenix::ForEachInParallel(static_cast<int>(chunk.Size()), [&](int row) {
      boxes[row].Value = locals[row].Value.Transformed(matrices[row].Value);
    });
    // In this order an entity whose place is not a number hides no other.
    scenix::Vector3 low(FLT_MAX), high(-FLT_MAX);
    // Reads the boxes that the loop above has written, so that loop must be complete by now. Boxes
    // from 0 to 1 and from 4 to 5 along an axis give the chunk 0 to 5.
    for (const WorldRenderBounds& box : boxes) {
      low = glm::min(low, box.Value.Min());
      high = glm::max(high, box.Value.Max());
    }
    chunk.drawing.worldBounds = scenix::Bounds::Between(low, high);
  });
  lastRun_ = GetStore().Tick();
}

Place UpdateHybridChunksStructure::GetPlace() const {
  return PlaceIn<StructuralChangePresentationSystemGroup>(Turn::PrepareChunks);
}

void UpdateHybridChunksStructure::OnUpdate() {
  // Sets the flag in each run without looking at it first; for a chunk that already has it nothing
  // changes.
  GetStore().ForEachChunk<scenix::MaterialMeshInfo, scenix::WorldRenderBounds>(
      [](EntityChunk& chunk) { chunk.drawing.isPrepared = true; });
}

Place SkinMeshSystem::GetPlace() const {
  return PlaceIn<UpdatePresentationSystemGroup>(Turn::Skins);
}

void SkinMeshSystem::OnDestroy() {
  gpuAnimationDataArray->Dispose();
}

namespace {

using scenix::EntitySystem;
using scenix::Register;

const auto kMatrices = Register<LocalToWorldSystem, EntitySystem>().Constructor<>();
const auto kBounds = Register<RenderBoundsUpdateSystem, EntitySystem>().Constructor<>();
const auto kChunks = Register<UpdateHybridChunksStructure, EntitySystem>().Constructor<>();
const auto kSkins = Register<SkinMeshSystem, EntitySystem>()
                        .Constructor<>()
                        .Field<&SkinMeshSystem::gpuAnimationDataArray>();

}  // namespace

}  // namespace Scenix::Entities
