#pragma once

#include "battle/playback/actors/card.h"
#include "engine/object/method_shape.h"

namespace Druv::Battle {

// Work on the renderers and materials of a model, for cards and scripts. Absent entries are passed
// over. Masks have a bit for each layer.
class CardUtility {
 public:
  using Renderers = const Card::Refs<scenix::Renderer>&;
  using Components = const Card::Refs<scenix::Component>&;
  using Materials = Card::Materials;
  using MaterialsByLayer = scenix::OrderedMap<int32_t, Materials>;
  template <class T>
  using InOut = scenix::InOut<T>;

  static bool IsShadow(const scenix::Ref<scenix::Material>& material);  // by its name
  static bool IsInMask(const scenix::Component& component, int32_t mask);

  // Widens the range to cover them.
  static void GetMaxMinSortingOrder(Renderers particles, InOut<int32_t> min, InOut<int32_t> max);
  static void SetupSortingOrderOffset(Renderers particles, int32_t offset);
  static void SetupSortingLayerID(Renderers renderers, int32_t layerID);
  static void ChangeMaterial(Renderers renderers, scenix::Ref<scenix::Material> mat);
  static void ChengeRenderQueue(const Materials& materials, int32_t value);
  // Shows those in the mask and hides the others.
  static void SetupLayer(Components components, int32_t mask);
  static void SetLayerActive(Components components, int32_t mask, bool enable);
  static void OpenRealTimeShadow(Renderers renderers, bool isEnbale);

  // Gives each renderer its own first material, unless that is a shadow, and lists it.
  static void InstantiateMaterial(Renderers renderers, InOut<MaterialsByLayer> materials);
  static void AddMaterial(int32_t layer, scenix::Ref<scenix::Material> mat,
                          InOut<MaterialsByLayer> materials);
  static void InstantiateShadow(Renderers renderers, InOut<Materials> materials);

  // Scripts may patch these; they change nothing.
  static void SetupStencil(Components parts, int32_t stencilID, int32_t mask,
                           InOut<Materials> maskedMat);
  static void SetupStencil(scenix::Ref<scenix::Renderer> render, int32_t stencilID, int32_t mask,
                           InOut<Materials> maskedMat);
  static void SetupStencil(const Materials& materials, int32_t stencilID, int32_t compareFunction,
                           int32_t ReadMask);
  static void SetupShadowStencil(const Materials& materials, int32_t stencilID);
  static void ClearStencil(const Materials& materials);

  // The values of a material's stencil test.
  static constexpr int32_t kCompareNever = 1;
  static constexpr int32_t kCompareEqual = 3;
  static constexpr int32_t kCompareNotEqual = 6;
};

// The entries that are there, as what their base class T is.
template <class T, class U>
Card::Refs<T> PresentAs(const Card::Refs<U>& list) {
  Card::Refs<T> present;
  for (const auto& entry : list) {
    if (entry) present.emplace_back(entry);
  }
  return present;
}

}  // namespace Druv::Battle
