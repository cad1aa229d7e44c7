/*
 * Brings each mesh chunk's matrices up to date from its transforms, then submits the chunk as
 * instanced draws. Both systems go through UpdateMatrices, which fills `localToWorldArr`, and then
 * SubmitChunk, which copies those matrices out, so the two steps can't trade places. Sprites also
 * pack their look into spare matrix elements in SpriteMatrix, and ReadSprite unpacks it again for
 * a draw.
 */
#include "world/batching/mesh_systems.h"

#include <algorithm>
#include <span>
#include <vector>

#include "engine/draw/draw_look.h"
#include "engine/object/register.h"
#include "world/batching/lua_systems.h"
#include "world/batching/sprite_codes.h"
#include "world/batching/store/entity_manager.h"

namespace Entities {

using scenix::JobHandle;
using scenix::Matrix4;
using scenix::Ref;

namespace {

// Scales the unit quad to the sprite's size in units and shifts it so that the pivot lies on the
// transform's origin. A 64 by 32 pixel sprite at 32 pixels per unit with its pivot at (32, 16)
// becomes 2 by 1, shifted by (-1, -0.5).
Matrix4 SpriteMatrix(const Matrix4& localToWorld, const GpuSpriteRenderData& sprite) noexcept {
  const float unit = sprite.spritePixelsPerUnit;
  Matrix4 quadToLocal(1);
  quadToLocal[0].x = sprite.spriteRectWidth / unit;
  quadToLocal[1].y = sprite.spriteRectHeight / unit;
  quadToLocal[3] = {-sprite.spritePivot / unit, 0, 1};
  Matrix4 matrix = localToWorld * quadToLocal;

  // Pixels become fractions of the texture: a corner at 128 in a texture 256 wide gives 0.5, which
  // EncodeRectXY stores as 32767.
  const scenix::Vector2 texture(sprite.spriteTextureWidth, sprite.spriteTextureHeight);
  const scenix::Vector4 rect = sprite.spriteTextureRect / scenix::Vector4(texture, texture);
  const scenix::Vector4& speed = sprite.animationSpeed;
  // The codes go in after the multiplication, which would otherwise compute with their bits and
  // spoil them.
  matrix[0].w = EncodeColorToFloat(sprite.color);
  matrix[1].w =
      EncodeSpriteMetadata(sprite.drawMode, sprite.flip.x != 0, sprite.flip.y != 0, rect.z, rect.w);
  matrix[2].z = EncodeRectXY(rect.x, rect.y);
  matrix[2].w = EncodeTileSize(sprite.tileSize.x, sprite.tileSize.y);
  matrix[3].w = EncodeAnimationSpeed(speed.x, speed.y, speed.z, speed.w);
  return matrix;
}

// What the shader reads out of such a matrix. A tiled sprite is shown stretched.
scenix::DrawLook ReadSprite(const scenix::Draw&, const Matrix4& matrix, int) {
  // Works on a copy, because the codes are still read from `matrix` after their places here are
  // reset to those of a plain affine matrix.
  Matrix4 place = matrix;
  place[0].w = place[1].w = place[2].w = place[2].z = 0;
  place[3].w = 1;
  return {place, scenix::UnpackColor(matrix[0].w), DecodePart(matrix[2].z, matrix[1].w)};
}

// The chunk's mesh at each place where a transform still is, once for each material.
void SubmitChunk(const MeshChunk& chunk, scenix::Draw draw) {
  // Kept between calls to reuse its memory, so only one thread at a time may be in here.
  static std::vector<Matrix4> places;
  places.clear();
  for (int slot = 0; slot < chunk.count; ++slot) {
    // A slot without a transform still holds an old matrix, so it is left out, unless the whole
    // chunk does without transforms.
    if (chunk.noTransform || chunk.transformAccessArray.Find(slot) != nullptr)
      places.push_back(chunk.localToWorldArr[slot]);
  }
  const RendererSharedComponent& shared = chunk.rendererSharedComponent;
  if (places.empty() || !shared.mesh) return;
  draw.mesh = shared.mesh;
  draw.layer = shared.layer;
  // One position sorts all the instances: the translation of the first place.
  draw.sortedAt = scenix::Vector3(places[0][3]);
  for (const Ref<scenix::Material>& material : shared.material) {
    draw.material = material;
    // A null material submits nothing but still uses up its submesh. Long lists are split: if the
    // limit were 1000, 2500 places would go as 1000, 1000 and 500.
    for (std::span<const Matrix4> rest = places; material && !rest.empty();) {
      const size_t count = std::min(rest.size(), scenix::Drawing::kMostInstances);
      scenix::Drawing::SubmitInstanced(draw, rest.first(count));
      rest = rest.subspan(count);
    }
    // Surplus materials draw the last submesh again: from 0, three materials on two submeshes use
    // 0, 1 and 1.
    draw.subMesh = std::min(draw.subMesh + 1, shared.mesh->GetSubMeshCount() - 1);
  }
}

// Stores `matrixOf(chunk, slot, localToWorld)` for every slot whose transform is still there.
template <class Chunks, class MatrixOf>
void UpdateMatrices(const Chunks& chunks, const JobHandle& after, const MatrixOf& matrixOf) {
  for (const auto& chunk : chunks) {
    if (chunk->count == 0 || chunk->noTransform) continue;
    const scenix::TransformList& transforms = chunk->transformAccessArray;
    // Holds references to the loop's locals, so ForEach must be done with it before this pass
    // ends. Each call writes its own slot only.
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
  for (const auto& chunk : GetEntityManager()->spriteMeshChunkList) {
    // A freed sprite chunk has empty arrays, so there is no slot 0 to read.
    if (chunk->count == 0) continue;
    // One draw has one sorting, so the sprite in slot 0 speaks for its whole chunk.
    const GpuSpriteRenderData& first = chunk->spriteRenderDataArr[0];
    SubmitChunk(*chunk, {.sortingLayer = first.sortingLayerID,
                         .sortingOrder = first.orderInLayer,
                         .readInstance = &ReadSprite});
  }
  // No job is added to the chain, so the caller goes on with the handle it gave.
  return dependon;
}

SystemOrder SkinMeshSytem::GetOrder() const {
  return {.runAfter = typeid(LuaEntityTransformUpdate)};
}

JobHandle SkinMeshSytem::ScheduleUpdate(const JobHandle& dependon) {
  UpdateMatrices(
      GetEntityManager()->skinMeshChunkList, dependon,
      [](const SkinMeshChunk&, int, const Matrix4& localToWorld) { return localToWorld; });
  for (const auto& chunk : GetEntityManager()->skinMeshChunkList) SubmitChunk(*chunk, {});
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
