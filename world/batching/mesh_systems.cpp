#include "world/batching/mesh_systems.h"

#include "engine/object/register.h"
#include "world/batching/lua_systems.h"
#include "world/batching/sprite_codes.h"
#include "world/batching/store/entity_manager.h"

namespace Entities {

using scenix::JobHandle;
using scenix::Matrix4;

namespace {

Matrix4 SpriteMatrix(const Matrix4& localToWorld, const GpuSpriteRenderData& sprite) noexcept {
  const float unit = sprite.spritePixelsPerUnit;
  Matrix4 quadToLocal(1);
  quadToLocal[0].x = sprite.spriteRectWidth / unit;
  quadToLocal[1].y = sprite.spriteRectHeight / unit;
  quadToLocal[3] = {-sprite.spritePivot / unit, 0, 1};
  Matrix4 matrix = localToWorld * quadToLocal;

  const scenix::Vector2 texture(sprite.spriteTextureWidth, sprite.spriteTextureHeight);
  const scenix::Vector4 rect = sprite.spriteTextureRect / scenix::Vector4(texture, texture);
  const scenix::Vector4& speed = sprite.animationSpeed;
  matrix[0].w = EncodeColorToFloat(sprite.color);
  matrix[1].w =
      EncodeSpriteMetadata(sprite.drawMode, sprite.flip.x != 0, sprite.flip.y != 0, rect.z, rect.w);
  matrix[2].z = EncodeRectXY(rect.x, rect.y);
  matrix[2].w = EncodeTileSize(sprite.tileSize.x, sprite.tileSize.y);
  matrix[3].w = EncodeAnimationSpeed(speed.x, speed.y, speed.z, speed.w);
  return matrix;
}

// Stores `matrixOf(chunk, slot, localToWorld)` for every slot whose transform is still there.
template <class Chunks, class MatrixOf>
void UpdateMatrices(const Chunks& chunks, const JobHandle& after, const MatrixOf& matrixOf) {
  for (const auto& chunk : chunks) {
    if (chunk->count == 0 || chunk->noTransform) continue;
    const scenix::TransformList& transforms = chunk->transformAccessArray;
    const auto update = [&](int slot) {
      if (const scenix::Transform* transform = transforms.Find(slot)) {
        chunk->localToWorldArr[slot] = matrixOf(*chunk, slot, transform->GetLocalToWorld());
      }
    };
    transforms.ForEach(update, after);
  }
}

}  // namespace

SystemOrder SpriteMeshSytem::GetOrder() const {
  return {.runAfter = typeid(LuaEntityTransformUpdate)};
}

JobHandle SpriteMeshSytem::ScheduleUpdate(const JobHandle& dependon) {
  UpdateMatrices(GetEntityManager()->spriteMeshChunkList, dependon,
                 [](const SpriteMeshChunk& chunk, int slot, const Matrix4& localToWorld) {
                   return SpriteMatrix(localToWorld, chunk.spriteRenderDataArr[slot]);
                 });
  return dependon;
}

SystemOrder SkinMeshSytem::GetOrder() const {
  return {.runAfter = typeid(LuaEntityTransformUpdate)};
}

JobHandle SkinMeshSytem::ScheduleUpdate(const JobHandle& dependon) {
  UpdateMatrices(
      GetEntityManager()->skinMeshChunkList, dependon,
      [](const SkinMeshChunk&, int, const Matrix4& localToWorld) { return localToWorld; });
  return dependon;
}

namespace {
const auto kSprites = scenix::Register<SpriteMeshSytem, SystemBase>()
                          .Constructor<>()
                          .Method<&SpriteMeshSytem::ScheduleUpdate>();
const auto kSkins = scenix::Register<SkinMeshSytem, SystemBase>()
                        .Constructor<>()
                        .Method<&SkinMeshSytem::ScheduleUpdate>();
}  // namespace

}  // namespace Entities
