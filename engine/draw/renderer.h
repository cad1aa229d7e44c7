#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/draw/material.h"
#include "engine/draw/mesh.h"
#include "engine/draw/sorting.h"

namespace scenix {

struct Draw;

// What cameras see of an object. A class of renderers tells its shape; one that overrides OnEnable,
// OnDisable or OnEnd calls these too. Main thread.
class Renderer : public Sorted {
 public:
  // The first of `sharedMaterials`, as it is.
  Ref<Material> GetSharedMaterial() const noexcept;
  void SetSharedMaterial(Ref<Material> material);
  // Materials that can be changed for this renderer alone: the first call puts copies, named
  // "... (Instance)", in the place of those that others may use. The copies end with the renderer.
  Ref<Material> GetMaterial();
  std::vector<Ref<Material>> GetMaterials();

  // Values that come before those of its materials, without a copy of them.
  const PropertyBlock& GetPropertyBlock() const noexcept;
  void SetPropertyBlock(const PropertyBlock& block);  // an empty one takes them away
  PropertyBlock& EditPropertyBlock();                 // good until the next drawing

  virtual Bounds GetLocalBounds() const { return {}; }
  Bounds GetBounds() const;  // in the world
  // Whether a camera saw it in the last frame that was drawn.
  bool IsVisible() const noexcept { return visible_; }

  // How it is drawn with `material`.
  Draw MakeDraw(Ref<Material> material, int subMesh);
  static std::span<Renderer* const> GetEnabled() noexcept;  // in no order

  void OnEnable() override;
  void OnDisable() override;

  std::vector<Ref<Material>> sharedMaterials;  // one for each sub-mesh
  bool castShadows = true;
  bool receiveShadows = true;
  uint32_t renderingLayerMask = 1;
  int lightmapIndex = -1;
  Vector4 lightmapScaleOffset{1, 1, 0, 0};

 protected:
  // Gives the draw its mesh, and its tint and texture when it has its own.
  virtual void Describe(Draw&) {}
  void OnEnd() override;

 private:
  friend class CameraPass;

  Ref<Material> Own(size_t index);

  std::vector<Ref<Material>> copies_;
  SharedRef<PropertyBlock> block_;  // recorded draws share it
  int place_ = -1;                  // among the enabled ones
  bool visible_ = false;
  bool seen_ = false;  // in the frame that is being drawn
};

// The shape for the MeshRenderer of its object.
class MeshFilter final : public Component {
 public:
  // A mesh that can be changed for this object alone: the first call puts a copy, or an empty mesh,
  // in the place of `sharedMesh`. That one ends with the filter.
  Ref<Mesh> GetMesh();
  void SetMesh(Ref<Mesh> mesh) noexcept { sharedMesh = own_ = mesh; }  // still the caller's

  Ref<Mesh> sharedMesh;

 protected:
  void OnEnd() override;

 private:
  Ref<Mesh> own_;
  Ref<Mesh> made_;
};

class MeshRenderer : public Renderer {
 public:
  virtual Ref<Mesh> GetMesh() const;  // of the object's MeshFilter
  Bounds GetLocalBounds() const override;

 protected:
  void Describe(Draw& draw) override;
};

// A mesh that follows bones. It is drawn as it was modelled.
class SkinnedMeshRenderer final : public Renderer {
 public:
  Bounds GetLocalBounds() const override { return sharedMesh ? sharedMesh->bounds : Bounds(); }

  Ref<Mesh> sharedMesh;
  Ref<Transform> rootBone;
  std::vector<Ref<Transform>> bones;

 protected:
  void Describe(Draw& draw) override;
};

}  // namespace scenix
