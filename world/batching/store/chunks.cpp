/*
 * Extends the slot handling of Chunk to the arrays of each kind of chunk, and builds the mesh and
 * material that sprites are drawn with. Each override treats its own arrays and then calls its
 * base, up to Chunk, which alone changes `count` and `capacity`.
 */
#include "world/batching/store/chunks.h"

#include "engine/draw/shader.h"
#include "engine/object/class.h"

namespace Entities {

using scenix::Ref;

// The job works on the arrays, so it has to end before they are freed.
GpuAnimatorChunk::~GpuAnimatorChunk() {
  job.Complete();
}

void GpuAnimatorChunk::RemoveAtSwapBack(int index) {
  // The base call comes last, since it lowers `count`, by which MoveLastTo finds the last slot.
  MoveLastTo(index, shaderParamArr, animationStateArr, animationDataIndexArr, animatorControlArr);
  Chunk::RemoveAtSwapBack(index);
}

void GpuAnimatorChunk::SetCapacity(int newCapacity) {
  ResizeArrays(newCapacity, shaderParamArr, animationStateArr, animationDataIndexArr,
               animatorControlArr);
  Chunk::SetCapacity(newCapacity);
}

void MeshChunk::Push() {
  // The list grows by one entry per entity and not with the capacity; the real transform is set
  // afterwards.
  transformAccessArray.Add(nullptr);
  Chunk::Push();
}

void MeshChunk::RemoveAtSwapBack(int index) {
  MoveLastTo(index, localToWorldArr, localBoundArr);
  transformAccessArray.RemoveAtSwapBack(index);
  Chunk::RemoveAtSwapBack(index);
}

void MeshChunk::SetCapacity(int newCapacity) {
  ResizeArrays(newCapacity, localToWorldArr, localBoundArr);
  Chunk::SetCapacity(newCapacity);
}

void SkinMeshChunk::RemoveAtSwapBack(int index) {
  MoveLastTo(index, animatorEntityArr);
  MeshChunk::RemoveAtSwapBack(index);
}

void SkinMeshChunk::SetCapacity(int newCapacity) {
  ResizeArrays(newCapacity, animatorEntityArr);
  MeshChunk::SetCapacity(newCapacity);
}

Ref<scenix::Mesh> SpriteMeshChunk::Quad() {
  static Ref<scenix::Mesh> quad;
  if (!quad) quad = CreateSpriteQuad();
  return quad;
}

// Both early returns leave the material list empty, so SubmitChunk has nothing to submit for such
// a chunk.
SpriteMeshChunk::SpriteMeshChunk(Ref<scenix::Texture> texture) {
  rendererSharedComponent.mesh = Quad();
  if (!texture) return;
  const auto shader = scenix::Shader::Find("Custom/SpriteEcsZTestAlway");
  if (!shader) return;
  material = scenix::Create<scenix::Material>(shader);
  material->instancing = true;
  material->SetMainTexture(texture);
  rendererSharedComponent.material = {material};
}

SpriteMeshChunk::~SpriteMeshChunk() {
  Destroy(material);
}

void SpriteMeshChunk::RemoveAtSwapBack(int index) {
  MoveLastTo(index, spriteRenderDataArr);
  MeshChunk::RemoveAtSwapBack(index);
}

void SpriteMeshChunk::SetCapacity(int newCapacity) {
  ResizeArrays(newCapacity, spriteRenderDataArr);
  MeshChunk::SetCapacity(newCapacity);
}

Ref<scenix::Mesh> CreateSpriteQuad() {
  auto* mesh = scenix::Create<scenix::Mesh>();
  mesh->SetName("SpriteQuad");
  // Each corner's uv equals its position, so a point halfway across the quad is halfway across the
  // sprite's part. Both triangles run clockwise with x to the right and y up.
  mesh->vertices = {{1, 1, 0}, {1, 0, 0}, {0, 0, 0}, {0, 1, 0}};
  mesh->uv = {{1, 1}, {1, 0}, {0, 0}, {0, 1}};
  mesh->triangles = {0, 1, 2, 2, 3, 0};
  mesh->RecalculateBounds();
  return mesh;
}

}  // namespace Entities
