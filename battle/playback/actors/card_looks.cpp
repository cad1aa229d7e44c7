// The changes of a card's look, and how they are undone.
#include "battle/playback/actors/card.h"
#include "battle/playback/actors/card_config.h"
#include "battle/playback/actors/card_utility.h"
#include "engine/animation/animator.h"
#include "engine/base/walk.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/object/register.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"

namespace Druv::Battle {

using namespace scenix;

namespace {

// All eight bits, so the stencil test compares the whole stored value.
constexpr int32_t kFullReadMask = 255;

// Visits the materials of all layers and skips empty entries. The change runs while the lists are
// being walked, so it must not add or remove entries.
template <class Change>
void ForEachMaterial(const Card& card, const Change& change) {
  for (const auto& [layer, list] : card.materials) {
    for (const auto& material : list) {
      if (material) change(*material);
    }
  }
}

// The own first material of each mesh on one of these layers.
template <class Change>
void ForEachMeshMaterial(const Card& card, int32_t mask, const Change& change) {
  // Generic, because the two lists hold different renderer types.
  const auto walk = [&](const auto& renderers) {
    for (const auto& renderer : renderers) {
      if (!renderer || !CardUtility::IsInMask(*renderer, mask)) continue;
      if (const auto material = renderer->GetMaterial()) change(*material);
    }
  };
  walk(card.meshes);
  walk(card.skinnedMeshes);
}

void SetFloat(const Card& card, ShaderProperty property, float value) {
  ForEachMaterial(card, [&](Material& material) { material.SetFloat(property, value); });
}

void SetKeyword(const Card& card, const std::string& keyword, ShaderProperty uniform, bool on) {
  ForEachMaterial(card, [&](Material& material) {
    // A material without the uniform is left out altogether, keyword included. On the others the
    // float and the keyword change together, so they can't disagree.
    if (!material.HasProperty(uniform)) return;
    material.SetFloat(uniform, on ? 1 : 0);
    material.SetKeyword(keyword, on);
  });
}

// Searches the object's children afresh, inactive ones included, instead of relying on
// skinnedMeshes.
Card::Refs<SkinnedMeshRenderer> AllSkins(const Card& card) {
  return card.GetSceneObject()->GetComponentsInChildren<SkinnedMeshRenderer>(Include::Inactive);
}

}  // namespace

void Card::SetGrayness(float grayness) {
  SetFloat(*this, "_Grayness", grayness);
  SwitchKeyword("GRAY_ON", "_EnableGray", grayness > 0);
  MarkResetting(CardResetting::Grayness);
}

// The shadow fades along with the body: a dissolve of 0.5 leaves it an alpha of 0.5 * 0.4 = 0.2,
// and 1 leaves none. This also replaces an alpha that was set with isOverried.
void Card::SetDissolve(float dissolve) {
  SetFloat(*this, "_SliceAmount", dissolve);
  SwitchKeyword("DISSOLVE_ON", "_EnableDissolve", dissolve > 0);
  MarkResetting(CardResetting::CardDisslove);
  SetShadowAlpha(dissolve, false);
}

// Leaves no mark, so Reset doesn't touch the seed.
void Card::SetDissolveSeed(const Vector4& seed) {
  ForEachMaterial(*this, [&](Material& material) { material.SetVector("_BurnSeed", seed); });
}

void Card::SetSpriteSelfLight(float lightness) {
  SetFloat(*this, "_SelfLightness", lightness);
  SwitchKeyword("SELF_LIGHT_ON", "_EnableSelfLight", lightness > 0);
  MarkResetting(CardResetting::Selflight);
}

// Reaches the meshes but not the sprites. It makes no mark itself: Reset turns the colour back to
// white if CardColor has been marked separately.
void Card::SetSpriteColor(const Color& color, int32_t mask) {
  ForEachMeshMaterial(*this, mask, [&](Material& material) { material.SetMainColor(color); });
}

void Card::SetSpriteAlpha(float alpha, int32_t mask) {
  for (const auto& sprite : sprites) {
    if (sprite && CardUtility::IsInMask(*sprite, mask)) sprite->color.a = alpha;
  }
  ForEachMeshMaterial(*this, mask, [&](Material& material) {
    // The colour is read back so that its other channels survive: (1, 0.5, 0.5, 1) with an alpha
    // of 0.3 becomes (1, 0.5, 0.5, 0.3).
    material.SetMainColor(WithAlpha(material.GetMainColor(), alpha));
  });
  MarkResetting(CardResetting::SpriteAlpha);
}

void Card::SwitchKeyword(const std::string& keyword, const std::string& uniform, bool on) {
  if (on)
    EnableKeyword(keyword, uniform);
  else
    DisableKeyword(keyword, uniform);
}

void Card::EnableKeyword(const std::string& keyword, const std::string& uniform) {
  SetKeyword(*this, keyword, uniform, true);
}

void Card::DisableKeyword(const std::string& keyword, const std::string& uniform) {
  SetKeyword(*this, keyword, uniform, false);
}

void Card::ChangeRenderQueue(int32_t value) {
  // Materials are listed by layer, and the list for the layer the card's object is on now is the
  // one changed. If there is none, nothing happens.
  if (const Materials* list = materials.Find(GetSceneObject()->GetLayer())) {
    CardUtility::ChengeRenderQueue(*list, value);
  }
}

// Can be called repeatedly before a restore: if a skin goes from A to B and then to C,
// RestoreOriginMaterial still brings back A.
void Card::SetupTempMaterial(Ref<Material> material) {
  for (const auto& skin : AllSkins(*this)) {
    // Recorded at the first swap alone. Later the skin holds a temporary material, which must not
    // be taken for its original.
    if (!swappedMaterials.Contains(skin)) swappedMaterials.Set(skin, skin->GetSharedMaterial());
    // This record goes by name, so of several skins with the same name the first one's material is
    // kept.
    if (!OriMatRecord.Contains(skin->GetName()))
      OriMatRecord.Set(skin->GetName(), swappedMaterials[skin]);
    skin->SetSharedMaterial(material);
  }
}

void Card::RestoreOriginMaterial() {
  // The map is emptied as it is taken, so the next swap records its originals anew. Skins that are
  // gone by now are skipped.
  for (const auto& [skin, material] : std::exchange(swappedMaterials, {})) {
    if (skin) skin->SetSharedMaterial(material);
  }
  OriMatRecord.Clear();
}

// ---- Undoing ----

void Card::MarkResetting(CardResetting resetting) {
  // For these two looks marking does more than note the change: it also switches the keyword on,
  // in materials that have the uniform.
  if (resetting == CardResetting::CardDisslove) EnableKeyword("DISSOLVE_ON", "_UseDissolve");
  if (resetting == CardResetting::Grayness) EnableKeyword("GRAY_ON", "_EnableGray");
  // Each look has its own bit, so marking one twice changes nothing and the marks of the others
  // stay.
  resetFlag |= static_cast<int32_t>(resetting);
}

bool Card::IsMarked(CardResetting resetting) const {
  return (resetFlag & static_cast<int32_t>(resetting)) != 0;
}

// Undoes the looks by their marks, then puts back what is restored without one: the stripped
// material lists, the shadow flags and the config's offsets.
void Card::Reset() {
  if (IsMarked(CardResetting::AnimationSpeed) && animator) animator->speed = 1;
  if (IsMarked(CardResetting::CardColor)) SetSpriteColor(kWhite, Layers::kAll);
  if (IsMarked(CardResetting::CardDisslove)) SetDissolve(0);  // marks the shadow
  if (IsMarked(CardResetting::Grayness)) SetGrayness(0);
  ResetSortingLayer();
  // Gives the renderers back the shadow materials that EnableSimpleShadow took out, to match the
  // flag cleared next.
  RestoreSourceMaterials();
  isSimpleShadow = false;
  enableShadow = true;
  // A dissolve of 0 brings the shadow back to its full alpha of 0.4.
  if (IsMarked(CardResetting::Shadow)) SetShadowAlpha(0, false);
  if (config) config->ResetCurScale();
  // Comes last, because SetDissolve, SetGrayness and SetShadowAlpha set marks again while they
  // undo.
  resetFlag = 0;
}

void Card::ResetSortingLayer() {
  if (!IsMarked(CardResetting::SortingLayer)) return;
  SetupSortingLayerName("Default");
  // Cleared here as well, since this can be called without Reset.
  resetFlag &= ~static_cast<int32_t>(CardResetting::SortingLayer);
}

void Card::RestoreSourceMaterials() {
  // Emptying the map also lets EnableSimpleShadow strip the lists again, as it does nothing while
  // the map is filled.
  for (const auto& [renderer, list] : std::exchange(sourceMaterials, {})) {
    if (renderer) renderer->sharedMaterials = list;
  }
}

// ---- Without effect ----

void Card::SetupSortingOrderOffset(int32_t) {}
void Card::RevertSortingOrderOffset() {}
void Card::SetupSortingLayerID(int32_t) {}
void Card::SetupLayer(int32_t) {}
void Card::SetLayerActive(bool, int32_t) {}
void Card::SetBackgroudActive(bool) {}
void Card::UpdateHUDPosition() {}

// Ends in SetupSortingLayerID, whose body is empty, so the name has no effect either.
void Card::SetupSortingLayerName(const std::string& layerName) {
  SetupSortingLayerID(SortingLayers::IdOf(layerName));
}

// Settles all the layers at once: those in the mask get the equal test against stencilID, the rest
// are cleared. A later call with another mask therefore replaces this one.
void Card::SetupStencil(int32_t stencilID, int32_t mask) {
  for (const auto& [layer, list] : Walk(materials)) {
    if ((Layers::Bit(layer) & mask) != 0)
      CardUtility::SetupStencil(list, stencilID, CardUtility::kCompareEqual, kFullReadMask);
    else
      CardUtility::ClearStencil(list);
  }
}

int32_t Card::GetSortingOrderRange() const {
  return 2;
}

void Card::GetSortingOrderRange(int32_t& min, int32_t& max) const {
  // An empty range, with min above max. A caller that widens it with its own values gets the first
  // one as both ends: the smaller of INT32_MAX and 5 is 5.
  min = INT32_MAX;
  max = INT32_MIN;
}

namespace {
using enum CardResetting;
const bool kCardResetting = RegisterEnum<CardResetting, AnimationSpeed, CardColor, CardDisslove,
                                         Grayness, SortingLayer, Shadow, Selflight, SpriteAlpha>();
// GetSortingOrderRange has two forms, so its address alone would be ambiguous. Overload names the
// signature that is meant.
const auto kLooks =
    Extend<Card>()
        .Method<&Card::SetGrayness>()
        .Method<&Card::SetDissolve>()
        .Method<&Card::SetDissolveSeed>()
        .Method<&Card::SetSpriteSelfLight>()
        .Method<&Card::SetSpriteColor>()
        .Method<&Card::SetSpriteAlpha>()
        .Method<&Card::EnableKeyword>()
        .Method<&Card::DisableKeyword>()
        .Method<&Card::ChangeRenderQueue>()
        .Method<&Card::SetupTempMaterial>()
        .Method<&Card::RestoreOriginMaterial>()
        .Method<&Card::MarkResetting>()
        .Method<&Card::Reset>()
        .Method<&Card::ResetSortingLayer>()
        .Method<&Card::SetupSortingOrderOffset>()
        .Method<&Card::RevertSortingOrderOffset>()
        .Method<&Card::SetupSortingLayerID>()
        .Method<&Card::SetupSortingLayerName>()
        .Method<&Card::SetupLayer>()
        .Method<&Card::SetLayerActive>()
        .Method<&Card::SetBackgroudActive>()
        .Method<&Card::UpdateHUDPosition>()
        .Method<&Card::SetupStencil>()
        .Method<Overload<int32_t() const>(&Card::GetSortingOrderRange)>()
        .Method<Overload<void(int32_t&, int32_t&) const>(&Card::GetSortingOrderRange)>()
        .Field<&Card::OriMatRecord>()
        .NotStored()
        .Field<&Card::sourceMaterials>()
        .NotStored()
        .Field<&Card::resetFlag>()
        .NotStored();
}  // namespace

}  // namespace Druv::Battle
