#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "engine/draw/material.h"
#include "engine/draw/mesh.h"
#include "engine/scene/component.h"
#include "world/batching/store/chunk.h"

namespace Vendar {

// Names a label while others come and go: its slot, and a version that rises with each use of that.
struct LabelHandle {
  int32_t x = 0;
  int32_t y = 0;
};

// Draws all its labels in one instanced draw, the first `maxCapacity` at most. The shader finds
// each one's record in the constant buffer "InstanceCBuffer". Disabling it drops all labels. A
// call with a handle that isn't valid answers false.
class VTTextBatchRenderer : public scenix::Component {
 public:
  struct InstanceGPU {
    scenix::Vector4 posSize;    // x and y of the pivot, width and height, in the world
    scenix::Vector4 atlasRect;  // as fractions
    scenix::Color color;
    scenix::Vector4 extra;  // the pivot within the quad, the rotation in radians, the order
  };

  scenix::Ref<scenix::Shader> shader;      // absent: "VT/VTAtlas-InstancedUnlit"
  scenix::Ref<scenix::Material> material;  // absent: made of the shader
  scenix::Ref<scenix::Texture> atlasTexture;
  int initialCapacity = 256;
  int maxCapacity = 256;
  float pixelsPerUnit = 100;

  void OnEnable() override;
  void LateUpdate() override;
  void OnDisable() override;
  void OnDestroy() override;

  // Throws Error while it is disabled. Without a pivot that is the middle.
  LabelHandle AddInstance(const scenix::Vector4& atlasRect01, const scenix::Vector2& pixelSize,
                          const scenix::Vector3& worldPosPivot, const scenix::Color& color,
                          float rotationRad, const std::optional<scenix::Vector2>& pivot01,
                          float orderZ);
  bool RemoveInstance(LabelHandle handle);
  bool UpdateTransform(LabelHandle handle, const scenix::Vector3& worldPosPivot,
                       const scenix::Vector2& pixelSize, float rotationRad, float orderZ);
  bool UpdateColor(LabelHandle handle, const scenix::Color& color);
  bool UpdateUV(LabelHandle handle, const scenix::Vector4& atlasRect01,
                const scenix::Vector2& pixelSize);
  bool IsValid(LabelHandle handle);
  int GetAliveCount();

  void SetAtlasTexture(scenix::Ref<scenix::Texture> tex);

 private:
  static const bool kSteps;

  static scenix::Ref<scenix::Mesh> BuildUnitQuad();
  void CreateOrResizeBuffers(int capacityInstances);
  void UploadInstances(int count);
  InstanceGPU* Change(LabelHandle handle);

  class Labels final : public Entities::Chunk {
   public:
    std::vector<InstanceGPU> records;

   private:
    void RemoveAtSwapBack(int index) override;
    void SetCapacity(int newCapacity) override;
  };

  Entities::EntityIndexer indexer_;
  Labels labels_;
  scenix::SharedRef<scenix::Bytes> buffer_;
  bool isDirty_ = true;
  bool hasToldOfOverflow_ = false;
  scenix::Ref<scenix::Mesh> quad_;
  scenix::Ref<scenix::Material> madeMaterial_;
};

}  // namespace Vendar
