// What goes with a card: its shadow and its stand effect.
#include "battle/playback/actors/actor_node_base.h"
#include "battle/playback/actors/card.h"
#include "battle/playback/actors/card_config.h"
#include "battle/playback/actors/card_utility.h"
#include "battle/presentation/effects/skill_effect_config.h"
#include "engine/draw/renderer.h"
#include "engine/object/register.h"
#include "pools/load_game_object_loader.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

constexpr float kShadowAlpha = 0.4f;

// The values of the loaders' `setStandEff`.
constexpr bool kStandEffect = true;
constexpr bool kSimpleShadow = false;

}  // namespace

// Turning it on takes the shadow materials out of each skinned renderer's shared list, after
// saving the full lists in sourceMaterials. Turning it off clears the flag and nothing more: the
// lists come back through RestoreSourceMaterials, which Reset calls.
void Card::EnableSimpleShadow(bool enable) {
  isSimpleShadow = enable;
  // A filled sourceMaterials means the lists are already stripped. A second pass would save the
  // stripped lists over the full ones, and the shadow materials would be lost.
  if (!enable || !sourceMaterials.Empty()) return;
  for (const auto& skin : PresentAs<Renderer>(skinnedMeshes)) {
    sourceMaterials.Set(skin, skin->sharedMaterials);
    std::erase_if(skin->sharedMaterials, CardUtility::IsShadow);
  }
}

// Does nothing for a simple shadow. An angle or length of zero or less leaves the material's
// present value alone, so a caller can move the ground without touching the other two.
void Card::SetupShadow(float angle, float length, float groundOffset) {
  if (isSimpleShadow) return;
  // A height in the world, read once: a card at y 2 with an offset of 0.1 gives 2.1. If the card
  // later moves up or down, the materials keep this value until the next call.
  const float ground = GetTransform()->GetPosition().y + groundOffset;
  for (const auto& material : shadowMaterials) {
    if (!CardUtility::IsShadow(material)) continue;
    material->SetFloat("_GroundY", ground);
    if (angle > 0) material->SetFloat("_Shadow_Rotated", angle);
    if (length > 0) material->SetFloat("_Shadow_Length", length);
  }
}

void Card::EnableShadow(bool enable) {
  // Kept before anything else, because TakeSimpleShadow reads it when a load answers, by which
  // time it may have changed again.
  enableShadow = enable;
  if (!isSimpleShadow) {
    // The materials stay assigned either way. With the never comparison the stencil test fails for
    // each pixel, so the shadow isn't drawn.
    const int32_t test = enable ? CardUtility::kCompareNotEqual : CardUtility::kCompareNever;
    for (const auto& material : shadowMaterials) {
      if (material) material->SetInt("_StencilComp", test);
    }
    MarkResetting(CardResetting::Shadow);
  } else if (simpleShadowObject) {
    simpleShadowObject->SetActive(enable);
  } else if (enable) {
    // The object is null while a load is under way too, so enabling again in that time drops that
    // load and starts another.
    LoadSimpleShadow();
  }
}

void Card::EnableRealTimeShadow(bool flag) {
  CardUtility::OpenRealTimeShadow(PresentAs<Renderer>(skinnedMeshes), flag);
}

// With isOverried the first argument is the alpha itself. Otherwise it is a dissolve amount that
// fades the shadow: 0 gives 0.4, 0.25 gives 0.75 * 0.4 = 0.3, and 1 gives 0.
void Card::SetShadowAlpha(float dissolve, bool isOverried) {
  const float alpha = isOverried ? dissolve : (1 - dissolve) * kShadowAlpha;
  for (const auto& material : shadowMaterials) {
    if (material) material->SetColor("_Shadow_Color", {0, 0, 0, alpha});
  }
  MarkResetting(CardResetting::Shadow);
}

// The old shadow goes first, even when there is no path to load a new one from. The result arrives
// in TakeSimpleShadow.
void Card::LoadSimpleShadow() {
  UnloadSimpleShadow();
  if (simpleShadowRes.empty()) return;
  CreateLoader(kSimpleShadow);
  simpleShadowObj_Loader->LoadResource(simpleShadowRes, "",
                                       Bind<&Card::TakeSimpleShadow>(Ref(this)), GetTransform(),
                                       "CardSimpleShadow", true);
}

void Card::TakeSimpleShadow(const Ref<Object>& object) {
  simpleShadowObject = dynamic_cast<SceneObject*>(object.Get());
  // An answer that is null or no scene object ends the attempt, and the loader is dropped with it.
  if (!simpleShadowObject) return DisposeLoader(kSimpleShadow, true);
  simpleShadowObject->SetActive(enableShadow);
}

// The disposed loader stays in its slot for CreateLoader to use again. The object is cleared so
// that EnableShadow(true) loads a new one instead of activating the old.
void Card::UnloadSimpleShadow() {
  if (const auto loader = simpleShadowObj_Loader) loader->Dispose();
  simpleShadowObject = nullptr;
}

void Card::LoadStandEffect() {
  UnloadStandEffect();
  if (!config || config->standEffectPath.empty()) return;
  CreateLoader(kStandEffect);
  const auto node = GetSceneObject()->GetComponentInParent<ActorNodeBase>();
  // The loader was made before the node was looked up, so it has to be dropped again when the card
  // stands under no node.
  if (!node) return DisposeLoader(kStandEffect, true);
  standEffectObj_Loader->LoadResource(config->standEffectPath, "",
                                      Bind<&Card::TakeStandEffect>(Ref(this)), node->GetTransform(),
                                      "CardStandEffectPath", true);
}

void Card::TakeStandEffect(const Ref<Object>& object) {
  const Ref effect(dynamic_cast<SceneObject*>(object.Get()));
  // Looked up anew, since the card may have been moved or switched off between the request and the
  // answer. In that case the effect is dropped, not shown.
  const auto node = GetSceneObject()->GetComponentInParent<ActorNodeBase>();
  if (!effect || !node || !GetSceneObject()->IsActiveSelf()) {
    return DisposeLoader(kStandEffect, true);
  }
  standEffectObject = effect;
  effect->SetActive(true);
  node->PlayShowUIEffect(effect);
}

void Card::UnloadStandEffect() {
  // The placement is found through the effect's parents, so it is reset before the loader is
  // disposed.
  if (const auto effect = std::exchange(standEffectObject, nullptr)) {
    if (const auto placement = effect->GetComponentInParent<SkillEffectConfig>())
      placement->Reset();
  }
  if (const auto loader = standEffectObj_Loader) loader->Dispose();
}

// True picks the stand effect's slot, false the simple shadow's. A loader already there is
// disposed and kept for the next load, so afterwards the slot is filled in either case.
void Card::CreateLoader(bool setStandEff) {
  auto& loader = setStandEff ? standEffectObj_Loader : simpleShadowObj_Loader;
  if (loader)
    loader->Dispose();
  else
    loader = std::make_shared<Base::BaseLoadGameObject_Loader>();
}

void Card::DisposeLoader(bool setStandEff, bool) {
  auto& slot = setStandEff ? standEffectObj_Loader : simpleShadowObj_Loader;
  // The slot is emptied before Dispose runs, so anything that call leads back to finds no loader
  // here. An empty slot is fine.
  if (const auto loader = std::exchange(slot, nullptr)) loader->Dispose();
}

namespace {
const auto kAttachments = Extend<Card>()
                              .Method<&Card::EnableSimpleShadow>()
                              .Method<&Card::SetupShadow>()
                              .Method<&Card::EnableShadow>()
                              .Method<&Card::EnableRealTimeShadow>()
                              .Method<&Card::SetShadowAlpha>(false)
                              .Method<&Card::LoadSimpleShadow>()
                              .Method<&Card::UnloadSimpleShadow>()
                              .Method<&Card::LoadStandEffect>()
                              .Method<&Card::UnloadStandEffect>()
                              .Method<&Card::CreateLoader>()
                              .Method<&Card::DisposeLoader>()
                              .Field<&Card::simpleShadowRes>()
                              .Field<&Card::isSimpleShadow>()
                              .NotStored()
                              .Field<&Card::enableShadow>()
                              .NotStored()
                              .Field<&Card::standEffectObject>()
                              .NotStored()
                              .Field<&Card::simpleShadowObject>()
                              .NotStored()
                              .Field<&Card::standEffectObj_Loader>()
                              .Field<&Card::simpleShadowObj_Loader>();
}  // namespace

}  // namespace Druv::Battle
