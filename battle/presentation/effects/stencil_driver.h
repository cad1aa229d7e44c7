#pragma once

#include <string>
#include <vector>

#include "battle/presentation/effects/particle_system_driver.h"
#include "engine/base/ordered_map.h"

namespace scenix {
class Material;
class Renderer;
}  // namespace scenix

// Comparisons and operations are the numbers that shaders know them by.
namespace Druv::Battle {

// The stencil settings of one of a renderer's materials.
struct StencilParameter {
  static constexpr int32_t kAlways = 8;
  static constexpr int32_t kKeep = 0;
  static inline std::string StencilID_Name = "_Stencil";
  static inline std::string CompareFunction_Name = "_StencilComp";
  static inline std::string StencilOp_Name = "_StencilOp";

  // Writes only what differs from the value that it wrote last, whatever the material holds.
  void SetMaterialStencil(scenix::Ref<scenix::Material> material, int32_t id, int32_t comparison,
                          int32_t operation);

  bool isSupportStencil = false;
  int32_t orgStencilID = 0;  // as recorded
  int32_t orgCompareFunction = kAlways;
  int32_t orgStencilOp = kKeep;
  int32_t stencilID = 0;  // as written last
  int32_t compareFunction = kAlways;
  int32_t stencilOp = kKeep;
};

struct StencilRenderer {
  using Materials = std::vector<scenix::Ref<scenix::Material>>;

  // On the renderer's own materials, not on the shared ones.
  void SetStencil(int32_t id, int32_t comparison, int32_t operation);
  void SetMaterialStencil(const Materials& materials, int32_t id, int32_t comparison,
                          int32_t operation);
  void ResetStencil();
  void Clear();  // resets it and lets go of the renderer

  scenix::Ref<scenix::Renderer> renderer;
  std::vector<StencilParameter> stencilParameters;  // one for each material
};

// A driver that can change the stencil settings of its effect, and puts them back when the effect
// is cleared or given back.
class ParticleSystemStencilDriver : public ParticleSystemDriver {
 public:
  using ParticleSystemDriver::ParticleSystemDriver;

  void Destroy() override;
  void Clear() override;

  bool IsMaterialSupportStencil(scenix::Ref<scenix::Material> material) const;
  void InitStencilData();  // records those of the active renderers
  void SetStencil(int32_t stencilID, int32_t comparison, int32_t operation);
  void ClearStencilData();

  scenix::SharedRef<ParticleSystemDriver> particleSystemDriver;  // only kept
  scenix::OrderedMap<scenix::Ref<scenix::Renderer>, StencilRenderer> rendererStencilSet;
};

}  // namespace Druv::Battle
