/*
 * Ties a label to the atlas text that it shows. ShowText acquires a place for the text and writes
 * its rectangle and size to the label, while HoldTextsOfCopy gives the labels of a copy a hold of
 * their own. Both store the result through Hold, which leaves no VTFontCleanup on a label without
 * a text.
 */
#include "world/ecs/entity_labels.h"

#include "world/ecs/components.h"
#include "world/labels/vt_text_atlas_shelf.h"

namespace Scenix::Entities {

namespace {
void Hold(scenix::EntityStore& store, Entity label, const Vendar::HeldText& text) {
  if (text)
    store.Set(label, VTFontCleanup{text});
  else
    store.Remove<VTFontCleanup>(label);
}
}  // namespace

void ShowText(scenix::EntityStore& store, Entity label, const std::string& text,
              const Vendar::VTTextComp& style) {
  const auto* before = store.Find<VTFontCleanup>(label);
  Vendar::HeldText held = before != nullptr ? before->Text : Vendar::HeldText();
  const Vendar::SpriteUVNative place =
      Vendar::VTTextAtlasShelf::GetInstance()->Acquire(text, style.GetBakeParams(), held);
  Hold(store, label, held);
  store.Set(label, SpriteRectParam{place.atlasRect01});
  store.Set(label, SpritePivotScale{{0.5f, 0.5f, place.worldSize}});
}

void HoldTextsOfCopy(scenix::EntityStore& store, Entity source, Entity copy) {
  // Children are matched by index, so the copy must still have its source's children in the same
  // order.
  for (size_t i = 0; i < store.GetChildren(copy).size(); ++i) {
    const auto* text = store.Find<VTFontCleanup>(store.GetChildren(source)[i]);
    if (text != nullptr) Hold(store, store.GetChildren(copy)[i], text->Text.AddRef());
  }
}

}  // namespace Scenix::Entities
