/*
 * Copies a card's changeable state when constructed and writes it back in Restore. Restore leaves
 * the copies as they are, so one snapshot can be used repeatedly.
 */
#include "battle/playback/actors/card_snapshot.h"

#include "battle/playback/actors/card_utility.h"
#include "engine/animation/animator.h"

namespace Druv::Battle {

using namespace scenix;

CardSnapshot::CardSnapshot(Card& card)
    : card_(&card),
      materials_(ValuesOf(card)),
      look_(card.GetSceneObject()),
      state_(card),
      offsets_(card.config ? CardOffsets(*card.config) : CardOffsets()),
      speed_(card.animator ? card.animator->speed : 1) {}

// Keeps each material with copies of its values, so later changes to the material don't reach the
// snapshot.
std::vector<CardSnapshot::MaterialValues> CardSnapshot::ValuesOf(const Card& card) {
  std::vector<MaterialValues> all;
  const auto add = [&](const Card::Refs<Renderer>& renderers) {
    for (const Ref<Renderer>& renderer : renderers) {
      for (const Ref<Material>& own : renderer->GetMaterials()) {
        if (own) all.push_back({own, *own, own->keywords, own->GetRenderQueue()});
      }
    }
  };
  add(PresentAs<Renderer>(card.meshes));
  add(PresentAs<Renderer>(card.skinnedMeshes));
  return all;
}

void CardSnapshot::Restore() const {
  if (!card_) return;
  if (const auto animator = card_->animator) {
    // An animator that is off stays off. The speed is set after the restart, in both cases.
    if (animator->IsEnabled()) {
      animator->SetEnabled(false);  // it forgets its state and parameters
      animator->SetEnabled(true);
    }
    animator->speed = speed_;
  }
  look_.Restore();
  for (const auto& [material, values, keywords, renderQueue] : materials_) {
    if (!material) continue;
    // Assigns just the property part, so the material remains the same object and its renderers
    // keep it.
    static_cast<PropertyBlock&>(*material) = values;
    material->keywords = keywords;
    material->SetRenderQueue(renderQueue);
  }
  static_cast<CardState&>(*card_) = state_;
  // The cast limits this to the current offsets, and the authored points stay untouched.
  if (card_->config) static_cast<CardOffsets&>(*card_->config) = offsets_;
}

}  // namespace Druv::Battle
