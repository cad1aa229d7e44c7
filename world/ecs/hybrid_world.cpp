/*
 * Keeps the one HybridWorld that belongs to the default world of entities, with the lookups that
 * start from an entity. Slot drops the object once a different world is the default, and Get
 * throws when nothing is left. The lookups go from an entity to its AssetUnique key, from there to
 * a template and on to its animation states; a missing link on the way gives null or an empty
 * table.
 */
#include "world/ecs/hybrid_world.h"

#include "engine/base/log.h"
#include "world/ecs/systems/render_systems.h"
#include "world/ecs/systems/sync_transform_system.h"

namespace Scenix::Entities {

std::unique_ptr<HybridWorld>& HybridWorld::Slot() noexcept {
  // Never destroyed: at the end of the process the default world may outlast it.
  static auto& slot = *new std::unique_ptr<HybridWorld>;
  if (slot && slot->owner_.lock() != scenix::EntityWorld::GetDefault()) slot = nullptr;
  return slot;
}

HybridWorld& HybridWorld::Get() {
  if (!Slot()) throw scenix::NullReference("there is no default world of entities");
  return *Slot();
}

// A world without an ECBInitSystem leaves commands_ null, and Apply then changes the store
// directly.
HybridWorld::HybridWorld(scenix::EntityWorld& world)
    : world(world),
      store(world.GetStore()),
      owner_(scenix::EntityWorld::GetDefault()),
      commands_(world.Find<ECBInitSystem>()) {}

bool HybridWorld::Exists(Entity entity) const {
  if (store.Exists(entity)) return true;
  scenix::Log::Warning("entity not found index {0} version {1}", entity.index, entity.version);
  return false;
}

EntityHybridUtility::Template HybridWorld::FindTemplate(int32_t key) const {
  const auto found = templates.find(key);
  return found == templates.end() ? nullptr : found->second;
}

EntityHybridUtility::Template HybridWorld::TemplateOf(Entity entity) const {
  const auto* key = store.Find<AssetUnique>(entity);
  return key == nullptr ? nullptr : FindTemplate(key->Value);
}

const EntityGameObject* HybridWorld::FindObject(Entity entity) const {
  const auto* part = store.Find<EntityGameObject>(entity);
  return part != nullptr && part->go ? part : nullptr;
}

GPUAnimationBaker::Engine::StateTable HybridWorld::StatesOf(Entity entity) const {
  const auto source = TemplateOf(entity);
  const auto skins = world.Find<SkinMeshSystem>();
  if (!source || !skins) return {};
  return skins->gpuAnimationDataArray->StatesOf(source->animIndexAndCount);
}

void HybridWorld::Follow(Entity entity, scenix::Ref<scenix::Transform> transform) {
  const auto sync = world.Find<SyncTransformSystem>();
  if (!sync) return;
  // The old link is emptied in the same step that removes it, so its handle can't be removed
  // twice, even when no new transform comes after it.
  if (auto* link = store.FindToWrite<TransformAccessEntity>(entity)) {
    sync->RemoveSyncTransform(std::exchange(*link, {}));
  }
  if (transform && store.Has<scenix::LocalTransform>(entity)) {
    store.Set(entity, sync->AddSyncTransform(entity, transform));
  }
}

}  // namespace Scenix::Entities
