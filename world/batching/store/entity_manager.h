#pragma once

#include <map>
#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/object/method_shape.h"
#include "world/batching/store/chunks.h"

namespace Entities {

// The entities of the batching world: animators, skinned meshes and sprites. Chunks are made at the
// first use of their key and keep their place in the list. One whose last sprite goes is emptied,
// and its place serves the next key. An update with an entity that is gone, or of another kind,
// changes nothing. Main thread.
class EntityManager {
 public:
  // Entities of one `hash` share the table that the first came with.
  Entity CreateGpuAnimatorEntity(int hash,
                                 const std::vector<GpuAnimationData>& shareGpuAnimationData,
                                 const GpuAnimatorStateComponent& gpuAnimatorStateComponent,
                                 const GpuAnimatorControl& animControl);
  void UpdateGpuAnimatorEntityData(Entity entity,
                                   const GpuAnimatorStateComponent& gpuAnimatorStateComponent,
                                   IndexAndCount indexAndCount,
                                   const GpuAnimatorControl& animControl);
  void UpdateGpuAnimatorEntityData(Entity entity,
                                   const GpuAnimatorStateComponent& gpuAnimatorStateComponent,
                                   const GpuAnimatorControl& animControl);

  using Materials = std::vector<scenix::Ref<scenix::Material>>;
  int CreateSkinMeshChunkIndex(int hash, scenix::Ref<scenix::Mesh> mesh, const Materials& materials,
                               int layer);
  Entity CreateSkinMeshEntity(int hash, Entity animator, scenix::Ref<scenix::Transform> t,
                              scenix::Ref<scenix::Mesh> mesh, const Materials& materials,
                              int layer);
  void UpdateSkinMeshEntityData(Entity entity, Entity animator, scenix::Ref<scenix::Transform> t,
                                const scenix::Bounds& localBound);

  int CreateSpriteChunkIndex(int instanceID, scenix::Ref<scenix::Texture> tex);
  // Sprites of the same transform and material share a chunk; the chunk has a material of its own.
  Entity CreateSpriteEntity(scenix::Ref<scenix::Transform> t,
                            scenix::Ref<scenix::Material> material,
                            scenix::Ref<scenix::Texture> tex,
                            const GpuSpriteRenderData& spriteData);
  void UpdateSpriteMeshEntityData(Entity entity, scenix::Ref<scenix::Transform> t,
                                  const GpuSpriteRenderData& spriteData);

  void DestoryEntity(Entity entity);
  void Dispose();  // ends all entities

  EntityIndexer entityIndexer;
  GpuAnimatorChunk animationChunk;
  std::vector<std::unique_ptr<SkinMeshChunk>> skinMeshChunkList;
  std::vector<std::unique_ptr<SpriteMeshChunk>> spriteMeshChunkList;

 private:
  enum Archetype { kAnimator, kSkinMesh, kSprite };

  // Null unless the entity lives and is of that kind.
  const EntityIndexer::EntityItem* FindItem(Entity entity, Archetype archetype) const;
  void FreeSpriteChunk(int chunk);

  std::unordered_map<int, int> skinMeshToChunkIndex_;
  using SpriteKey = std::pair<int, scenix::Ref<scenix::Texture>>;
  std::map<SpriteKey, int> spriteMeshToChunkIndex_;
  std::vector<SpriteKey> spriteKeys_;  // by chunk
  std::vector<int> freeSpriteChunks_;
};

}  // namespace Entities
