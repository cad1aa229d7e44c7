/*
 * Edits the renderers, materials and scene objects of a model in bulk: sorting, render queues,
 * visibility by layer, real-time shadows and the collecting of materials. The functions keep no
 * state between calls; results go into the caller's InOut arguments, which are widened or added to
 * and not reset first. The loops over renderers and materials run on the list that PresentAs
 * builds, so null entries are gone before the work starts.
 */
#include "battle/playback/actors/card_utility.h"

#include <algorithm>

#include "engine/base/guard.h"
#include "engine/base/walk.h"
#include "engine/draw/renderer.h"
#include "engine/object/register.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using namespace scenix;

// The match is case-sensitive and takes the word anywhere in the name: "RoleShadow_01" counts,
// "role_shadow" doesn't. Null gives false, so the filter in InstantiateShadow drops empty slots.
bool CardUtility::IsShadow(const Ref<Material>& material) {
  return material && material->GetName().find("Shadow") != std::string::npos;
}

bool CardUtility::IsInMask(const Component& component, int32_t mask) {
  return (Layers::Bit(component.GetSceneObject()->GetLayer()) & mask) != 0;
}

// The caller's starting values take part: from 0 and 0, renderers at 5 and 9 give 0 and 9, not 5
// and 9. An empty list leaves both as they were.
void CardUtility::GetMaxMinSortingOrder(Renderers particles, InOut<int32_t> min,
                                        InOut<int32_t> max) {
  for (const auto& renderer : PresentAs<Renderer>(particles)) {
    min.value = std::min(min.value, renderer->sortingOrder);
    max.value = std::max(max.value, renderer->sortingOrder);
  }
}

void CardUtility::SetupSortingOrderOffset(Renderers particles, int32_t offset) {
  for (const auto& renderer : PresentAs<Renderer>(particles)) {
    // Summed in 64 bits because signed 32-bit overflow is undefined; the cast back wraps instead.
    // The offset is relative, so a second call adds it again.
    renderer->sortingOrder = static_cast<int32_t>(int64_t{renderer->sortingOrder} + offset);
  }
}

void CardUtility::SetupSortingLayerID(Renderers renderers, int32_t layerID) {
  for (const auto& renderer : PresentAs<Renderer>(renderers)) renderer->sortingLayer = layerID;
}

void CardUtility::ChangeMaterial(Renderers renderers, Ref<Material> mat) {
  for (const auto& renderer : PresentAs<Renderer>(renderers)) renderer->SetSharedMaterial(mat);
}

void CardUtility::ChengeRenderQueue(const Materials& materials, int32_t value) {
  for (const auto& material : PresentAs<Material>(materials)) material->SetRenderQueue(value);
}

// The complement makes the two calls cover each component exactly once: if the mask has only the
// bit of layer 3, layer 3 is shown and layer 4 hidden.
void CardUtility::SetupLayer(Components components, int32_t mask) {
  SetLayerActive(components, mask, true);
  SetLayerActive(components, ~mask, false);
}

void CardUtility::SetLayerActive(Components components, int32_t mask, bool enable) {
  for (const auto& component : Walk(components)) {
    // Switches the whole scene object, so everything else on it goes with the component.
    if (component && IsInMask(*component, mask)) component->GetSceneObject()->SetActive(enable);
  }
}

void CardUtility::OpenRealTimeShadow(Renderers renderers, bool isEnbale) {
  for (const auto& renderer : PresentAs<Renderer>(renderers)) {
    renderer->receiveShadows = renderer->castShadows = isEnbale;
  }
}

void CardUtility::InstantiateMaterial(Renderers renderers, InOut<MaterialsByLayer> materials) {
  OpenRealTimeShadow(renderers, true);
  for (const auto& renderer : PresentAs<Renderer>(renderers)) {
    // The shared material is tested before GetMaterial is called, since that call is what gives
    // the renderer its own. Shadow materials thus stay shared.
    const auto shared = renderer->GetSharedMaterial();
    if (!shared || IsShadow(shared)) continue;
    AddMaterial(renderer->GetSceneObject()->GetLayer(), renderer->GetMaterial(), materials);
  }
}

void CardUtility::AddMaterial(int32_t layer, Ref<Material> mat, InOut<MaterialsByLayer> materials) {
  materials.value[layer].push_back(mat);
}

void CardUtility::InstantiateShadow(Renderers renderers, InOut<Materials> materials) {
  // Looks at all the materials of a renderer, where InstantiateMaterial takes the first. Those
  // appended before an exception stay in the list.
  Guard([&] {
    for (const auto& renderer : PresentAs<Renderer>(renderers)) {
      std::ranges::copy_if(renderer->GetMaterials(), std::back_inserter(materials.value), IsShadow);
    }
  });
}

void CardUtility::SetupStencil(Components, int32_t, int32_t, InOut<Materials>) {}
void CardUtility::SetupStencil(Ref<Renderer>, int32_t, int32_t, InOut<Materials>) {}
void CardUtility::SetupStencil(const Materials&, int32_t, int32_t, int32_t) {}
void CardUtility::SetupShadowStencil(const Materials&, int32_t) {}
void CardUtility::ClearStencil(const Materials&) {}

namespace {
using U = CardUtility;
using I = int32_t;
// The three SetupStencil overloads are picked by their exact signature, so a changed parameter
// list has to be changed here too.
const auto kUtility =
    Register<CardUtility>()
        .Method<&U::GetMaxMinSortingOrder>()
        .Method<&U::SetupSortingOrderOffset>()
        .Method<&U::SetupSortingLayerID>()
        .Method<&U::ChangeMaterial>()
        .Method<&U::ChengeRenderQueue>()
        .Method<&U::SetupLayer>()
        .Method<&U::SetLayerActive>()
        .Method<&U::OpenRealTimeShadow>()
        .Method<&U::InstantiateMaterial>()
        .Method<&U::AddMaterial>()
        .Method<&U::InstantiateShadow>()
        .Method<Overload<void(U::Components, I, I, InOut<U::Materials>)>(&U::SetupStencil)>()
        .Method<Overload<void(Ref<Renderer>, I, I, InOut<U::Materials>)>(&U::SetupStencil)>()
        .Method<Overload<void(const U::Materials&, I, I, I)>(&U::SetupStencil)>()
        .Method<&U::SetupShadowStencil>()
        .Method<&U::ClearStencil>();
}  // namespace

}  // namespace Druv::Battle
