/*
 * Culls the plants' sections in a job, applies the outcome on a later update, and removes the
 * entities of trees named in requests. The nodes, view_ and changed_ are the job's while it runs,
 * so SetTree and OnUpdate call Complete before they touch them.
 */
#include "world/vegetation/vegetation_systems.h"

#include <utility>

#include "engine/draw/camera.h"
#include "engine/entity/entity_world.h"
#include "engine/object/register.h"
#include "world/ecs/systems/system_order.h"

namespace Scenix::Entities {

// The indices in changed_ mean nothing in another tree, so they go with the old one. The level
// ends at -1; a caller has to set it after this call, not before.
void VegetationSectionSystem::SetTree(scenix::SharedRef<QuadTree> tree) {
  job_.Complete();
  changed_.clear();
  tree_ = std::move(tree);
  if (tree_) changed_.reserve(tree_->Nodes.size());
  SetViewLodIndex(-1);
}

void VegetationSectionSystem::SetViewLodIndex(int level) {
  GetWorld().GetRenderer().simpleLod = viewLodIndex_ = level;
}

VegetationSectionSystem::Place VegetationSectionSystem::GetPlace() const {
  return PlaceIn<scenix::SimulationGroup>(Turn::CullVegetation);
}

void VegetationSectionSystem::OnUpdate() {
  const auto camera = scenix::Camera::GetMain();
  if (!tree_ || viewLodIndex_ < 0 || !camera) return;
  job_.Complete();
  for (const int index : changed_) {
    const QuadNode& node = tree_->Nodes[index];
    if (node.chunk != nullptr) node.chunk->drawing.isHidden = !node.isShown;
  }
  changed_.clear();
  view_ = ::Entities::SidePlanes(camera->GetFrustum());
  // The job reads view_ through this, but has its own copy of the level, so SetViewLodIndex may be
  // called while it runs.
  job_ = scenix::Jobs::Schedule(
      [this, level = viewLodIndex_] { tree_->Cull(view_, level, changed_); });
}

void VegetationSectionSystem::OnDestroy() {
  SetTree(nullptr);
}

VegetationCleanupSystem::Place VegetationCleanupSystem::GetPlace() const {
  return PlaceIn<scenix::SimulationGroup>(Turn::RemoveVegetation);
}

void VegetationCleanupSystem::OnUpdate() {
  scenix::EntityStore& store = GetStore();
  for (const scenix::Entity request : store.Collect<VegetationCleanupRequestTag>()) {
    // A copy of the reference, since destroying the request ends the component that holds it.
    const auto tree = store.Find<VegetationCleanupRequestTag>(request)->tree;
    store.Destroy(tree->entities);
    store.Destroy(request);
  }
}

namespace {
const auto kSections = scenix::Register<VegetationSectionSystem, scenix::EntitySystem>();
const auto kCleanup = scenix::Register<VegetationCleanupSystem, scenix::EntitySystem>();
}  // namespace

}  // namespace Scenix::Entities
