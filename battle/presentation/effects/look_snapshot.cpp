/*
 * Records an object's transform and the look of the renderers below it when constructed, and
 * writes both back on Restore, so it has to be made before the look changes.
 */
#include "battle/presentation/effects/look_snapshot.h"

#include "engine/draw/sprite_renderer.h"

namespace Druv::Battle {

using namespace scenix;

LookSnapshot::LookSnapshot(Ref<SceneObject> root)
    : root_(root), place_(TransformSnapshot::Of(*root->GetTransform())) {
  // Hidden renderers count too, as they may be shown by the time of Restore.
  for (const auto& renderer : root->GetComponentsInChildren<Renderer>(Include::Inactive)) {
    const auto* sprite = dynamic_cast<SpriteRenderer*>(renderer.Get());
    parts_.push_back({renderer, renderer->sharedMaterials, sprite ? sprite->color : kWhite});
  }
}

void LookSnapshot::Restore() const {
  if (root_) place_.Restore(*root_->GetTransform());
  for (const Part& part : parts_) {
    if (!part.renderer) continue;
    part.renderer->sharedMaterials = part.materials;
    if (auto* sprite = dynamic_cast<SpriteRenderer*>(part.renderer.Get()))
      sprite->color = part.tint;
  }
}

}  // namespace Druv::Battle
