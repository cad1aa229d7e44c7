/*
 * Stores entities of three kinds in chunks and finds them again through one shared indexer.
 * Animators share a single chunk, skinned meshes have a chunk per hash, and sprites one per key
 * and texture. A create call picks the chunk, adds a slot and fills it through the matching update
 * call; updates and destruction go from the handle to its item, and from there to chunk and slot.
 * Whatever touches the animator chunk completes its job first.
 */
#include "world/batching/store/entity_manager.h"

#include "engine/object/register.h"

namespace Entities {

using scenix::Ref;

Entity EntityManager::CreateGpuAnimatorEntity(
    int hash, const std::vector<GpuAnimationData>& shareGpuAnimationData,
    const GpuAnimatorStateComponent& gpuAnimatorStateComponent,
    const GpuAnimatorControl& animControl) {
  // Add may reallocate the arrays that the job is working on.
  animationChunk.job.Complete();
  // The chunk index is 0 because there is only one animator chunk.
  const Entity entity = animationChunk.Add(entityIndexer, 0, kAnimator);
  const IndexAndCount block =
      animationChunk.gpuAnimationDataArray.GetOrCreateElement(hash, shareGpuAnimationData);
  UpdateGpuAnimatorEntityData(entity, gpuAnimatorStateComponent, block, animControl);
  return entity;
}

void EntityManager::UpdateGpuAnimatorEntityData(
    Entity entity, const GpuAnimatorStateComponent& gpuAnimatorStateComponent,
    IndexAndCount indexAndCount, const GpuAnimatorControl& animControl) {
  const auto* item = FindItem(entity, kAnimator);
  if (item == nullptr) return;
  // This overload completes the job, so it has to come before the two writes below.
  UpdateGpuAnimatorEntityData(entity, gpuAnimatorStateComponent, animControl);
  animationChunk.animationDataIndexArr[item->arrayIndex] = indexAndCount;
  // A reused slot still holds what its former entity left there, so it is cleared.
  animationChunk.shaderParamArr[item->arrayIndex] = {};
}

void EntityManager::UpdateGpuAnimatorEntityData(
    Entity entity, const GpuAnimatorStateComponent& gpuAnimatorStateComponent,
    const GpuAnimatorControl& animControl) {
  const auto* item = FindItem(entity, kAnimator);
  if (item == nullptr) return;
  animationChunk.job.Complete();
  animationChunk.animationStateArr[item->arrayIndex] = gpuAnimatorStateComponent;
  animationChunk.animatorControlArr[item->arrayIndex] = animControl;
}

int EntityManager::CreateSkinMeshChunkIndex(int hash, Ref<scenix::Mesh> mesh,
                                            const Materials& materials, int layer) {
  // The size is taken before the push, so it is the index the new chunk gets. For a known hash the
  // mesh, materials and layer given here are ignored, and the chunk keeps its first ones. These
  // chunks stay until Dispose, even when empty, so the index remains good.
  const auto [entry, isNew] = skinMeshToChunkIndex_.emplace(hash, skinMeshChunkList.size());
  if (isNew) {
    skinMeshChunkList.push_back(std::make_unique<SkinMeshChunk>());
    skinMeshChunkList.back()->rendererSharedComponent = {mesh, materials, layer};
  }
  return entry->second;
}

Entity EntityManager::CreateSkinMeshEntity(int hash, Entity animator, Ref<scenix::Transform> t,
                                           Ref<scenix::Mesh> mesh, const Materials& materials,
                                           int layer) {
  const scenix::Bounds bounds = mesh->bounds;
  const int chunk = CreateSkinMeshChunkIndex(hash, mesh, materials, layer);
  const Entity entity = skinMeshChunkList[chunk]->Add(entityIndexer, chunk, kSkinMesh);
  UpdateSkinMeshEntityData(entity, animator, t, bounds);
  return entity;
}

// A stale handle, or one of another kind, is ignored. The matrix is not set here; SkinMeshSytem
// fills it from the transform.
void EntityManager::UpdateSkinMeshEntityData(Entity entity, Entity animator,
                                             Ref<scenix::Transform> t,
                                             const scenix::Bounds& localBound) {
  const auto* item = FindItem(entity, kSkinMesh);
  if (item == nullptr) return;
  SkinMeshChunk& chunk = *skinMeshChunkList[item->chunkIndex];
  chunk.transformAccessArray.Set(item->arrayIndex, t);
  chunk.animatorEntityArr[item->arrayIndex] = animator;
  chunk.localBoundArr[item->arrayIndex] = localBound;
}

// Finds the chunk of a key or sets one up, preferably in a freed place. The first key makes place
// 0; once that is freed, the next new key gets 0 again and the lists don't grow.
int EntityManager::CreateSpriteChunkIndex(int instanceID, Ref<scenix::Texture> tex) {
  const SpriteKey key(instanceID, tex);
  const auto [entry, isNew] = spriteMeshToChunkIndex_.try_emplace(key);
  if (!isNew) return entry->second;
  if (freeSpriteChunks_.empty()) {
    // The new place goes through the free list, so both cases continue alike below. The chunk list
    // and `spriteKeys_` grow together because one index serves both.
    freeSpriteChunks_.push_back(static_cast<int>(spriteMeshChunkList.size()));
    spriteMeshChunkList.emplace_back();
    spriteKeys_.emplace_back();
  }
  const int chunk = entry->second = freeSpriteChunks_.back();
  freeSpriteChunks_.pop_back();
  spriteMeshChunkList[chunk] = std::make_unique<SpriteMeshChunk>(tex);
  // Kept so that FreeSpriteChunk can find the map entry from the index alone.
  spriteKeys_[chunk] = key;
  return chunk;
}

// The place stays in the list, since entities elsewhere hold chunk indices that must not shift. It
// gets an empty chunk instead of null because SpriteMeshSytem dereferences each one to read its
// count. The old chunk's material goes with it.
void EntityManager::FreeSpriteChunk(int chunk) {
  spriteMeshToChunkIndex_.erase(spriteKeys_[chunk]);
  spriteMeshChunkList[chunk] = std::make_unique<SpriteMeshChunk>();
  freeSpriteChunks_.push_back(chunk);
}

Entity EntityManager::CreateSpriteEntity(Ref<scenix::Transform> t, Ref<scenix::Material> material,
                                         Ref<scenix::Texture> tex,
                                         const GpuSpriteRenderData& spriteData) {
  // Unsigned, so that large or negative ids wrap around without signed overflow. Ids 3 and 5 give
  // 3 * 17 + 5 = 56, but so do 2 and 22: two such sprites with the same texture share a chunk,
  // each in its own slot. Transform and material must both be there.
  const uint32_t key = static_cast<uint32_t>(t->GetInstanceId()) * 17 +
                       static_cast<uint32_t>(material->GetInstanceId());
  const int chunk = CreateSpriteChunkIndex(static_cast<int>(key), tex);
  const Entity entity = spriteMeshChunkList[chunk]->Add(entityIndexer, chunk, kSprite);
  UpdateSpriteMeshEntityData(entity, t, spriteData);
  return entity;
}

// Replaces transform and data as a whole, for a new entity as well as in each later update. The
// texture is no part of this, as it belongs to the chunk.
void EntityManager::UpdateSpriteMeshEntityData(Entity entity, Ref<scenix::Transform> t,
                                               const GpuSpriteRenderData& spriteData) {
  const auto* item = FindItem(entity, kSprite);
  if (item == nullptr) return;
  SpriteMeshChunk& chunk = *spriteMeshChunkList[item->chunkIndex];
  chunk.transformAccessArray.Set(item->arrayIndex, t);
  chunk.spriteRenderDataArr[item->arrayIndex] = spriteData;
}

void EntityManager::DestoryEntity(Entity entity) {
  if (!entityIndexer.IsValid(entity)) return;
  // A copy, because Remove rewrites the item while its chunk index is still needed.
  const EntityIndexer::EntityItem item = entityIndexer.GetItem(entity);
  switch (item.archetype) {
    case kAnimator:
      // Remove moves the last slot's data, which the job may be using.
      animationChunk.job.Complete();
      return animationChunk.Remove(entityIndexer, entity);
    case kSkinMesh:
      return skinMeshChunkList[item.chunkIndex]->Remove(entityIndexer, entity);
    case kSprite:
      spriteMeshChunkList[item.chunkIndex]->Remove(entityIndexer, entity);
      // Checked after the removal, so that the last sprite to leave frees the chunk along with its
      // map entry.
      if (spriteMeshChunkList[item.chunkIndex]->count == 0) FreeSpriteChunk(item.chunkIndex);
      return;
    default:
      return entityIndexer.DestroyEntity(entity);
  }
}

void EntityManager::Dispose() {
  // Has to come first, as the job's arrays are replaced below.
  animationChunk.job.Complete();
  entityIndexer.Clear();
  animationChunk = GpuAnimatorChunk();
  // The maps, chunk lists, keys and free list refer to each other by index, so they are emptied
  // together. An entry left behind would name a chunk that is gone.
  skinMeshToChunkIndex_.clear();
  skinMeshChunkList.clear();
  spriteMeshToChunkIndex_.clear();
  spriteMeshChunkList.clear();
  spriteKeys_.clear();
  freeSpriteChunks_.clear();
}

// The kind is compared because slots count per chunk: a sprite's slot 3 would otherwise pass for
// slot 3 of the animators. The pointer leads into the indexer's table, so it must not be kept past
// the next CreateEntity, which may move the table.
const EntityIndexer::EntityItem* EntityManager::FindItem(Entity entity, Archetype archetype) const {
  if (!entityIndexer.IsValid(entity)) return nullptr;
  const EntityIndexer::EntityItem& item = entityIndexer.GetItem(entity);
  return item.archetype == archetype ? &item : nullptr;
}

namespace {

using scenix::Overload;
using State = const GpuAnimatorStateComponent&;
using Control = const GpuAnimatorControl&;

// Overload names a signature where the method's name alone would fit two functions.
const auto kManager = scenix::Register<EntityManager>()
                          .Method<&EntityManager::CreateGpuAnimatorEntity>()
                          .Method<Overload<void(Entity, State, IndexAndCount, Control)>(
                              &EntityManager::UpdateGpuAnimatorEntityData)>()
                          .Method<Overload<void(Entity, State, Control)>(
                              &EntityManager::UpdateGpuAnimatorEntityData)>()
                          .Method<&EntityManager::CreateSkinMeshChunkIndex>()
                          .Method<&EntityManager::CreateSkinMeshEntity>()
                          .Method<&EntityManager::UpdateSkinMeshEntityData>()
                          .Method<&EntityManager::CreateSpriteChunkIndex>()
                          .Method<&EntityManager::CreateSpriteEntity>()
                          .Method<&EntityManager::UpdateSpriteMeshEntityData>()
                          .Method<&EntityManager::DestoryEntity>()
                          .Method<&EntityManager::Dispose>();

using Sprite = GpuSpriteRenderData;
// Fields are listed by hand, so one added to the struct is not registered until it is added here.
const auto kSpriteData = scenix::Register<Sprite>()
                             .Field<&Sprite::color>()
                             .Field<&Sprite::flip>()
                             .Field<&Sprite::drawMode>()
                             .Field<&Sprite::sortingLayerID>()
                             .Field<&Sprite::orderInLayer>()
                             .Field<&Sprite::spriteTextureWidth>()
                             .Field<&Sprite::spriteTextureHeight>()
                             .Field<&Sprite::spriteRectWidth>()
                             .Field<&Sprite::spriteRectHeight>()
                             .Field<&Sprite::spriteRectxMin>()
                             .Field<&Sprite::spriteRectyMin>()
                             .Field<&Sprite::spritePixelsPerUnit>()
                             .Field<&Sprite::spritePivot>()
                             .Field<&Sprite::tileSize>()
                             .Field<&Sprite::spriteTextureRect>()
                             .Field<&Sprite::animationSpeed>();

}  // namespace

}  // namespace Entities
