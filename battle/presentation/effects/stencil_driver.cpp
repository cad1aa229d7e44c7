/*
 * Lets an effect's materials take other stencil values for a while and puts the original ones
 * back. InitStencilData records each renderer under the instance with one slot per material, and
 * SetStencil then passes new values down from driver to renderer record to slot. Before
 * InitStencilData there are no records, so SetStencil changes nothing. Clear and Destroy restore
 * the materials before the base class does its own part.
 */
#include "battle/presentation/effects/stencil_driver.h"

#include <algorithm>
#include <utility>

#include "battle/presentation/register_global.h"
#include "engine/draw/material.h"
#include "engine/draw/renderer.h"

namespace Druv::Battle {

using scenix::Material;
using scenix::Ref;

void StencilParameter::SetMaterialStencil(Ref<Material> material, int32_t id, int32_t comparison,
                                          int32_t operation) {
  if (!material || !isSupportStencil) return;
  const auto write = [&](const std::string& name, int32_t& last, int32_t value) {
    // The value is compared with the last one written through this slot, not with the material's
    // current one. Setting id 3 twice in a row therefore writes once, and a slot must stay with
    // one material.
    if (std::exchange(last, value) != value) material->SetInt(name, value);
  };
  write(StencilID_Name, stencilID, id);
  write(CompareFunction_Name, compareFunction, comparison);
  write(StencilOp_Name, stencilOp, operation);
}

void StencilRenderer::SetStencil(int32_t id, int32_t comparison, int32_t operation) {
  if (renderer) SetMaterialStencil(renderer->GetMaterials(), id, comparison, operation);
}

void StencilRenderer::SetMaterialStencil(const Materials& materials, int32_t id, int32_t comparison,
                                         int32_t operation) {
  // Slots and materials are paired by index. If the renderer's list has changed its length since
  // it was recorded, the surplus on either side is left alone.
  for (size_t i = 0; i < std::min(materials.size(), stencilParameters.size()); ++i) {
    stencilParameters[i].SetMaterialStencil(materials[i], id, comparison, operation);
  }
}

void StencilRenderer::ResetStencil() {
  if (!renderer) return;
  const Materials materials = renderer->GetMaterials();
  for (size_t i = 0; i < std::min(materials.size(), stencilParameters.size()); ++i) {
    StencilParameter& slot = stencilParameters[i];
    // Going through SetMaterialStencil keeps the remembered values in step with the material. If
    // the original id is 0 and 3 was set, this writes 0 and remembers it, so a later 3 is written
    // again. Slots without stencil support have no recorded originals and are skipped there.
    slot.SetMaterialStencil(materials[i], slot.orgStencilID, slot.orgCompareFunction,
                            slot.orgStencilOp);
  }
}

void StencilRenderer::Clear() {
  // Must come before the renderer is dropped, because ResetStencil does nothing without one.
  ResetStencil();
  renderer = nullptr;
  stencilParameters.clear();
}

void ParticleSystemStencilDriver::Destroy() {
  // The materials are restored while the effect is still held, before the base class gives it up.
  ClearStencilData();
  ParticleSystemDriver::Destroy();
}

void ParticleSystemStencilDriver::Clear() {
  ClearStencilData();
  ParticleSystemDriver::Clear();
}

bool ParticleSystemStencilDriver::IsMaterialSupportStencil(Ref<Material> material) const {
  // All three properties are required, since they are read and written together. An empty material
  // slot counts as unsupported.
  return material && material->HasProperty(StencilParameter::StencilID_Name) &&
         material->HasProperty(StencilParameter::CompareFunction_Name) &&
         material->HasProperty(StencilParameter::StencilOp_Name);
}

void ParticleSystemStencilDriver::InitStencilData() {
  // Restores the materials of an earlier call first; otherwise the values set since then would be
  // recorded as the originals.
  ClearStencilData();
  if (!instance) return;
  for (const auto& renderer : instance->GetComponentsInChildren<scenix::Renderer>()) {
    StencilRenderer& record = rendererStencilSet.Set(renderer, {renderer, {}});
    for (const Ref<Material>& material : renderer->sharedMaterials) {
      // A slot is added even for a material without support, or the later slots would no longer
      // match their materials by index.
      StencilParameter& slot = record.stencilParameters.emplace_back();
      slot.isSupportStencil = IsMaterialSupportStencil(material);
      if (!slot.isSupportStencil) continue;
      slot.orgStencilID = material->GetInt(StencilParameter::StencilID_Name);
      slot.orgCompareFunction = material->GetInt(StencilParameter::CompareFunction_Name);
      slot.orgStencilOp = material->GetInt(StencilParameter::StencilOp_Name);
    }
  }
}

void ParticleSystemStencilDriver::SetStencil(int32_t stencilID, int32_t comparison,
                                             int32_t operation) {
  for (auto& [renderer, record] : rendererStencilSet)
    record.SetStencil(stencilID, comparison, operation);
}

void ParticleSystemStencilDriver::ClearStencilData() {
  // The member is emptied before the records are cleared, and the loop runs over the old set. A
  // second call finds no records, so Destroy may follow Clear.
  for (auto& [renderer, record] : std::exchange(rendererStencilSet, {})) record.Clear();
}

namespace {
using Stencil = ParticleSystemStencilDriver;
const auto kParameter = RegisterGlobal<StencilParameter>()
                            .Field<&StencilParameter::StencilID_Name>()
                            .Field<&StencilParameter::CompareFunction_Name>()
                            .Field<&StencilParameter::StencilOp_Name>()
                            .Field<&StencilParameter::isSupportStencil>()
                            .Field<&StencilParameter::orgStencilID>()
                            .Field<&StencilParameter::orgCompareFunction>()
                            .Field<&StencilParameter::orgStencilOp>()
                            .Field<&StencilParameter::stencilID>()
                            .Field<&StencilParameter::compareFunction>()
                            .Field<&StencilParameter::stencilOp>()
                            .Method<&StencilParameter::SetMaterialStencil>();
const auto kRenderer = RegisterGlobal<StencilRenderer>()
                           .Field<&StencilRenderer::renderer>()
                           .Field<&StencilRenderer::stencilParameters>()
                           .Method<&StencilRenderer::SetStencil>()
                           .Method<&StencilRenderer::SetMaterialStencil>()
                           .Method<&StencilRenderer::ResetStencil>()
                           .Method<&StencilRenderer::Clear>();
const auto kParticleSystemStencilDriver = RegisterGlobal<Stencil, ParticleSystemDriver>()
                                              .Constructor<Ref<scenix::SceneObject>>()
                                              .Field<&Stencil::particleSystemDriver>()
                                              .Field<&Stencil::rendererStencilSet>()
                                              .Method<&Stencil::Destroy>()
                                              .Method<&Stencil::Clear>()
                                              .Method<&Stencil::IsMaterialSupportStencil>()
                                              .Method<&Stencil::InitStencilData>()
                                              .Method<&Stencil::SetStencil>()
                                              .Method<&Stencil::ClearStencilData>();
}  // namespace

}  // namespace Druv::Battle
