#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/draw/render_target.h"
#include "engine/draw/renderer.h"
#include "engine/lua/pinned_array.h"
#include "engine/scene/scene_object.h"

namespace Fog {

// The fog's grid as a texture, which it owns, of one pixel for each cell: alpha is the cell's
// state, 255 for a clear one, and blue its state before the last update.
class FogMaskTexture final {
 public:
  FogMaskTexture(int width, int height);
  FogMaskTexture(const FogMaskTexture&) = delete;
  ~FogMaskTexture();

  // Throws Error when cells are missing, and after Release; the texture stays as it was then.
  void Update(const scenix::PinnedArray& cells);
  void Release();

  scenix::Ref<scenix::Texture> GetTexture() const noexcept { return texture_; }
  bool IsAllClear() const noexcept { return isAllClear_; }

 private:
  scenix::Ref<scenix::Texture> texture_;
  bool isAllClear_ = false;
};

// The fog over the world map. Scripts hand it the cells, row by row and 1 for a clear one, whenever
// they change. For two seconds after that it renders them blurred and cross-faded into the texture
// that the fog's mesh and the map's planes sample.
class FogKit : public scenix::Component {
 public:
  scenix::Ref<scenix::MeshRenderer> meshRenderer;  // of the fog
  std::string propName = "_AlphaTex";              // where its material takes the texture
  scenix::Ref<scenix::SceneObject> planeRoot;
  float blurOffset = 1;
  scenix::Ref<scenix::Material> m_BlurMaterial;  // absent: made of "FogMap/GaussianBlur"

  void Update() override;
  void OnDestroy() override;

  void CreateFogMap(int width, int height);
  // `data`: a number for each cell, row by row; 1: clear. Throws Error without a map.
  void UpdateFogMap(scenix::PinnedArray data);
  void ClearFogMap();
  void RefreshFogMap();  // does nothing

 private:
  scenix::Ref<scenix::Material> GetFogMaterial() const;
  std::vector<scenix::Ref<scenix::Material>> GetPlaneMaterials(scenix::Include include) const;
  void BindPlanes();
  bool FindBlurMaterial();
  void RenderFog();

  std::unique_ptr<FogMaskTexture> mask_;
  scenix::Ref<scenix::RenderTarget> fogTexture_;
  scenix::Ref<scenix::Material> madeMaterial_;
  scenix::Vector4 fadeTimes_{0};      // of the last update, and of the last rendering
  scenix::Vector3 boundPosition_{0};  // its own, when the planes got its matrix
};

}  // namespace Fog
