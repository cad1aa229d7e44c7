/*
 * Holds what renderers have in common: their place in the list of enabled ones, their materials
 * and property block, and the draw made from these. MakeDraw fills in the shared part and then
 * lets the class's Describe add its mesh or picture. Materials and meshes are copied at the first
 * request for one that may be changed, and such copies are destroyed when their owner ends.
 */
#include "engine/draw/renderer.h"

#include <algorithm>

#include "engine/draw/drawing.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace scenix {

namespace {
std::vector<Renderer*> enabled;
}

Ref<Material> Renderer::GetSharedMaterial() const noexcept {
  return sharedMaterials.empty() ? nullptr : sharedMaterials.front();
}

void Renderer::SetSharedMaterial(Ref<Material> material) {
  if (sharedMaterials.empty()) sharedMaterials.emplace_back();
  sharedMaterials.front() = material;
}

Ref<Material> Renderer::Own(size_t index) {
  Ref<Material>& material = sharedMaterials[index];
  // An entry counts as this renderer's own when it is in `copies_`, so later calls return the same
  // copy. A material assigned afterwards isn't there and is copied in its turn; two entries with
  // one foreign material get a copy each.
  if (material && std::ranges::find(copies_, material) == copies_.end()) {
    material = material->Clone();
    material->SetName(material->GetName() + " (Instance)");
    std::erase(copies_, nullptr);
    copies_.push_back(material);
  }
  return material;
}

Ref<Material> Renderer::GetMaterial() {
  return sharedMaterials.empty() ? nullptr : Own(0);
}

std::vector<Ref<Material>> Renderer::GetMaterials() {
  for (size_t i = 0; i < sharedMaterials.size(); ++i) Own(i);
  return sharedMaterials;
}

const PropertyBlock& Renderer::GetPropertyBlock() const noexcept {
  static const PropertyBlock kEmpty;
  return block_ ? *block_ : kEmpty;
}

void Renderer::SetPropertyBlock(const PropertyBlock& block) {
  EditPropertyBlock() = block;
}

PropertyBlock& Renderer::EditPropertyBlock() {
  if (!block_) block_ = std::make_shared<PropertyBlock>();
  return *block_;
}

Bounds Renderer::GetBounds() const {
  return GetLocalBounds().Transformed(GetTransform()->GetLocalToWorld());
}

Draw Renderer::MakeDraw(Ref<Material> material, int subMesh) {
  Draw draw{.material = material,
            .toWorld = GetTransform()->GetLocalToWorld(),
            .subMesh = subMesh,
            .layer = GetSceneObject()->GetLayer(),
            .sortingLayer = sortingLayer,
            .sortingOrder = sortingOrder,
            .properties = block_,
            .renderer = this};
  // Runs last, so a class can replace what is set above as well as add to it.
  Describe(draw);
  return draw;
}

std::span<Renderer* const> Renderer::GetEnabled() noexcept {
  return enabled;
}

void Renderer::OnEnable() {
  Drawing::Start();
  place_ = static_cast<int>(enabled.size());
  enabled.push_back(this);
}

void Renderer::OnDisable() {
  // Not in the list; without this, a second call would index it with -1.
  if (place_ < 0) return;
  // The last renderer moves into the gap, which takes no search: from A, B, C without A the list
  // becomes C, B. For the last one itself this changes nothing, and `place_` must be reset after
  // it.
  enabled[static_cast<size_t>(place_)] = enabled.back();
  enabled.back()->place_ = place_;
  enabled.pop_back();
  place_ = -1;
  visible_ = seen_ = false;
}

void Renderer::OnEnd() {
  Sorted::OnEnd();
  for (const Ref<Material>& copy : copies_) Destroy(copy);
}

Ref<Mesh> MeshFilter::GetMesh() {
  if (sharedMesh && sharedMesh == own_) return own_;
  // The copy is made before the older one is destroyed, since `sharedMesh` may still be that older
  // one. `made_` is apart from `own_` because a mesh given to SetMesh belongs to the caller and
  // must not be destroyed here.
  SetMesh(sharedMesh ? sharedMesh->Clone() : Create<Mesh>());
  Destroy(std::exchange(made_, own_));
  return own_;
}

void MeshFilter::OnEnd() {
  Component::OnEnd();
  Destroy(made_);
}

Ref<Mesh> MeshRenderer::GetMesh() const {
  const Ref<MeshFilter> filter = GetSceneObject()->GetComponent<MeshFilter>();
  return filter ? filter->sharedMesh : nullptr;
}

Bounds MeshRenderer::GetLocalBounds() const {
  const Ref<Mesh> mesh = GetMesh();
  return mesh ? mesh->bounds : Bounds();
}

void MeshRenderer::Describe(Draw& draw) {
  draw.mesh = GetMesh();
}

void SkinnedMeshRenderer::Describe(Draw& draw) {
  draw.mesh = sharedMesh;
}

namespace {

// Reading "material" or "materials" puts copies into `sharedMaterials`, while writing "material"
// stores the given one uncopied.
const auto kRenderer =
    Register<Renderer, Sorted>()
        .Field<&Renderer::sharedMaterials>()
        .Field<&Renderer::castShadows>()
        .Field<&Renderer::receiveShadows>()
        .Field<&Renderer::renderingLayerMask>()
        .Field<&Renderer::lightmapIndex>()
        .Field<&Renderer::lightmapScaleOffset>()
        .Property<&Renderer::GetSharedMaterial, &Renderer::SetSharedMaterial>("sharedMaterial")
        .Property<&Renderer::GetMaterial, &Renderer::SetSharedMaterial>("material")
        .Property<&Renderer::GetMaterials>("materials")
        .Property<&Renderer::GetBounds>("bounds")
        .Property<&Renderer::IsVisible>("isVisible")
        .Method<&Renderer::GetPropertyBlock>()
        .Method<&Renderer::SetPropertyBlock>();
const auto kMeshFilter = Register<MeshFilter, Component>()
                             .Field<&MeshFilter::sharedMesh>()
                             .Property<&MeshFilter::GetMesh, &MeshFilter::SetMesh>("mesh");
const auto kMeshRenderer = Register<MeshRenderer, Renderer>();
const auto kSkinnedMeshRenderer = Register<SkinnedMeshRenderer, Renderer>()
                                      .Field<&SkinnedMeshRenderer::sharedMesh>()
                                      .Field<&SkinnedMeshRenderer::rootBone>()
                                      .Field<&SkinnedMeshRenderer::bones>();

}  // namespace

}  // namespace scenix
