#pragma once

#include <vector>

#include "engine/draw/material.h"
#include "engine/draw/mesh.h"
#include "engine/frame/jobs.h"
#include "engine/scene/transform_list.h"
#include "world/animation/gpu_animation_data_array.h"
#include "world/batching/store/chunk.h"
#include "world/batching/store/gpu_sprite_render_data.h"

namespace Entities {

using GPUAnimationBaker::Engine::GpuAnimationData;
using GPUAnimationBaker::Engine::GpuAnimationDataArray;
using GPUAnimationBaker::Engine::GpuAnimatorControl;
using GPUAnimationBaker::Engine::GpuAnimatorStateComponent;
using GPUAnimationBaker::Engine::IndexAndCount;

// Entities that play baked animations.
class GpuAnimatorChunk final : public Chunk {
 public:
  ~GpuAnimatorChunk() override;

  std::vector<scenix::Vector4> shaderParamArr;
  std::vector<GpuAnimatorStateComponent> animationStateArr;
  std::vector<IndexAndCount> animationDataIndexArr;
  std::vector<GpuAnimatorControl> animatorControlArr;
  GpuAnimationDataArray gpuAnimationDataArray;

  scenix::JobHandle job;  // that works on all of this; who else wants to completes it first

 private:
  void RemoveAtSwapBack(int index) override;
  void SetCapacity(int newCapacity) override;
};

struct RendererSharedComponent {
  scenix::Ref<scenix::Mesh> mesh;
  std::vector<scenix::Ref<scenix::Material>> material;
  int layer = 0;
};

// Entities that one instanced draw can show, each where a transform of the scene is.
class MeshChunk : public Chunk {
 public:
  std::vector<scenix::Matrix4> localToWorldArr;
  std::vector<scenix::Bounds> localBoundArr;
  scenix::TransformList transformAccessArray;  // `count` long
  bool noTransform = false;                    // the systems leave the matrices alone
  RendererSharedComponent rendererSharedComponent;

 protected:
  void Push() override;
  void RemoveAtSwapBack(int index) override;
  void SetCapacity(int newCapacity) override;
};

class SkinMeshChunk final : public MeshChunk {
 public:
  std::vector<Entity> animatorEntityArr;

 private:
  void RemoveAtSwapBack(int index) override;
  void SetCapacity(int newCapacity) override;
};

// Sprites of one texture. The chunk owns its material, which is absent without a texture or the
// shader.
class SpriteMeshChunk final : public MeshChunk {
 public:
  // The unit square with its origin in the lower left corner, which all sprites are drawn with.
  static scenix::Ref<scenix::Mesh> Quad();

  explicit SpriteMeshChunk(scenix::Ref<scenix::Texture> texture = {});
  SpriteMeshChunk(const SpriteMeshChunk&) = delete;
  ~SpriteMeshChunk() override;

  scenix::Ref<scenix::Material> material;
  std::vector<GpuSpriteRenderData> spriteRenderDataArr;

 private:
  void RemoveAtSwapBack(int index) override;
  void SetCapacity(int newCapacity) override;
};

// A new mesh like SpriteMeshChunk::Quad.
scenix::Ref<scenix::Mesh> CreateSpriteQuad();

}  // namespace Entities
