#include "world/ecs/entity_labels.h"

#include "world/ecs/components.h"
#include "world/labels/vt_text_atlas_shelf.h"

namespace Scenix::Entities {

using Vendar::VTTextAtlasShelf;

void ShowText(scenix::EntityStore& store, Entity label, const std::string& text,
              const Vendar::VTTextComp& style) {
  VTTextAtlasShelf& atlas = *VTTextAtlasShelf::GetInstance();
  if (const auto* before = store.Find<VTFontCleanup>(label)) atlas.Release(before->Key);
  const auto held = atlas.Acquire(text, style.GetBakeParams());
  if (held)
    store.Set(label, VTFontCleanup{held->key});
  else
    store.Remove<VTFontCleanup>(label);
  const Vendar::SpriteUVNative place = held ? held->uv : Vendar::SpriteUVNative();
  store.Set(label, SpriteRectParam{place.atlasRect01});
  store.Set(label, SpritePivotScale{{0.5f, 0.5f, place.worldSize}});
}

void HoldTextsOfCopy(scenix::EntityStore& store, Entity source, Entity copy) {
  const auto atlas = VTTextAtlasShelf::GetInstance();
  if (!atlas) return;
  for (size_t i = 0; i < store.GetChildren(copy).size(); ++i) {
    const auto* text = store.Find<VTFontCleanup>(store.GetChildren(source)[i]);
    if (text != nullptr && atlas->AddRef(text->Key)) store.Set(store.GetChildren(copy)[i], *text);
  }
}

}  // namespace Scenix::Entities
