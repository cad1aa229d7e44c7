/*
 * Changes how the sprites and labels of a hybrid are drawn by writing the components that hold the
 * values. Rectangle and pivot go through WriteToHolders, which also serves a root whose children
 * hold the component; colours, flips and the other single values go through WriteToItself, which
 * wants it on the given entity. Both warn when the component is missing. A change of texture also
 * replaces the entity's material, and a change of text goes through the atlas by way of ShowText.
 */
#include <bit>

#include "engine/base/log.h"
#include "world/ecs/entity_labels.h"
#include "world/ecs/hybrid_world.h"
#include "world/ecs/sprite_render_data.h"
#include "world/ecs/systems/cleanup_systems.h"
#include "world/labels/vt_text_atlas_shelf.h"

namespace Scenix::Entities {

using scenix::Log;
using scenix::Ref;
using Utility = EntityHybridUtility;

namespace {

void WarnOfMissing(std::string_view component, Entity entity) {
  Log::Warning("{0} component not found on entity {1}", component, entity.index);
}

// False, and a warning, when nobody got it.
template <class T>
bool WriteToHolders(Entity entity, const T& value, std::string_view component) {
  // An entity that is gone gives false without a warning, so the caller cannot tell the two
  // failures apart.
  if (!HybridWorld::Get().Exists(entity)) return false;
  const bool isWritten = HybridWorld::Get().WriteAll(entity, value);
  if (!isWritten) WarnOfMissing(component, entity);
  return isWritten;
}

template <class T>
void WriteToItself(Entity entity, const T& value, std::string_view component) {
  HybridWorld& hybrid = HybridWorld::Get();
  if (!hybrid.Exists(entity)) return;
  // A component that only a child holds is not enough here: the call warns and writes nothing.
  if (!hybrid.store.Has<T>(entity)) return WarnOfMissing(component, entity);
  hybrid.WriteAll(entity, value);
}

// The lists are shared with the template's other pieces and instances, so it gets its own.
void ChangeTexture(scenix::EntityStore& store, Entity entity, Ref<scenix::Texture> texture) {
  const auto* array = store.Find<scenix::RenderMeshArray>(entity);
  const auto* choice = store.Find<scenix::MaterialMeshInfo>(entity);
  const auto collector = HybridWorld::Get().world.Find<MaterialGcSystem>();
  if (array == nullptr || !array->lists || choice == nullptr || !collector) return;
  // `at` throws for an index outside the list, so the plain access further down is known to be in
  // range.
  const Ref<scenix::Material> present = array->lists->materials.at(choice->Material);
  // With the texture already in place, no material is requested and no list copied.
  if (present && present->GetMainTexture() == texture) return;
  const Ref<scenix::Material> material = collector->GetOrCreateMaterial(texture);
  if (!material) return;

  auto lists = std::make_shared<scenix::RenderMeshArray::Lists>(*array->lists);
  // Only the slot that this entity uses is changed. Its MaterialMeshInfo stays as it is, and the
  // same index now leads to the new material.
  lists->materials[choice->Material] = material;
  store.Set(entity, scenix::RenderMeshArray{std::move(lists)});
  // Notes which texture the entity's material now belongs to.
  store.Set(entity, MaterialRef{texture.GetInstanceId()});
}

}  // namespace

void Utility::SetSpriteBillBord(Entity entity, double value) {
  if (!HybridWorld::Get().Exists(entity)) return;
  // The cast is undefined for numbers that do not fit into 64 bits. The comparison turns these
  // into 0, and NaN too, because it compares false. The eight bytes of the word then fill the two
  // floats of the vector unchanged.
  const int64_t word = std::abs(value) < 0x1p63 ? static_cast<int64_t>(value) : 0;
  HybridWorld::Get().WriteAll(entity, SpriteBillBord{std::bit_cast<scenix::Vector2>(word)});
}

void Utility::SetSpriteRectParam(Entity entity, Ref<scenix::Sprite> sprite) {
  // The sprite is read before the entity is checked, so it must not be null even when the entity
  // is gone.
  WriteToHolders(entity, SpriteRectParam{SpriteRenderData::RectOf(*sprite)}, "SpriteRectParam");
}

// For a sprite that may lie in another texture. The rectangle alone would cut its piece out of the
// old one, so each holder's material is changed as well.
void Utility::SetSpriteRectParamSafe(Entity entity, Ref<scenix::Sprite> sprite) {
  if (!WriteToHolders(entity, SpriteRectParam{SpriteRenderData::RectOf(*sprite)},
                      "SpriteRectParam"))
    return;
  HybridWorld& hybrid = HybridWorld::Get();
  HybridWorld::ForHolders<SpriteRectParam>(hybrid.store, entity, [&](Entity holder) {
    // The texture is copied into the lambda, which therefore does not depend on `sprite` when it
    // runs.
    hybrid.Apply([holder, texture = sprite->texture](scenix::EntityStore& store) {
      ChangeTexture(store, holder, texture);
    });
  });
}

void Utility::SetSpritePivotScale(Entity entity, Ref<scenix::Sprite> sprite) {
  WriteToHolders(entity, SpritePivotScale{SpriteRenderData::PivotAndSizeOf(*sprite)},
                 "SpritePivotScale");
}

void Utility::SetSpriteColor(Entity entity, const scenix::Color& color) {
  WriteToItself(entity, SpriteColor{EncodeColorToFloat(color)}, "SpriteColor");
}

void Utility::SetSpriteFlipX(Entity entity, bool flip) {
  WriteToItself(entity, SpriteFlipX{flip ? 1.f : 0}, "SpriteFlipX");
}

void Utility::SetSpriteFlipY(Entity entity, bool flip) {
  WriteToItself(entity, SpriteFlipY{flip ? 1.f : 0}, "SpriteFlipY");
}

void Utility::SetSpriteTileSize(Entity entity, float value) {
  WriteToItself(entity, SpriteTileSize{value}, "SpriteTileSize");
}

void Utility::SetSpriteAnimationSpeed(Entity entity, float value) {
  WriteToItself(entity, SpriteAnimationSpeed{value}, "SpriteAnimationSpeed");
}

void Utility::SetSpriteFadeStartTime(Entity entity, float value) {
  WriteToItself(entity, SpriteFadeStartTime{value}, "SpriteFadeStartTime");
}

void Utility::SetSpriteFitDynamicScaleX(Entity entity, float value) {
  WriteToItself(entity, SpriteFitDynamicScaleX{value}, "SpriteFitDynamicScaleX");
}

// Text takes its colour from the same component as a sprite, so only the wording of the warning
// differs from SetSpriteColor.
void Utility::SetVTTextColor(Entity entity, const scenix::Color& color) {
  WriteToItself(entity, SpriteColor{EncodeColorToFloat(color)}, "SetVTTextColor: SpriteColor");
}

void Utility::SetVTTextOutlineColor(Entity entity, const scenix::Color& color) {
  WriteToItself(entity, VTOutlineColor{EncodeColorToFloat(color)},
                "SetVTTextOutlineColor: VTOutlineColor");
}

void Utility::SetVTTextOutlineWidth(Entity entity, float value) {
  WriteToItself(entity, VTOutlineWidth{value}, "SetVTTextOutlineWidth: VTOutlineWidth");
}

// At once, so that the label's hold on its text is never in doubt.
void Utility::SetVTText(Entity entity, const std::string& text) {
  HybridWorld& hybrid = HybridWorld::Get();
  if (!hybrid.Exists(entity)) return;
  if (text.empty()) return Log::Warning("SetVTText: Invalid text parameter - ");
  // ShowText uses the instance without a check of its own, so this has to come first.
  if (!Vendar::VTTextAtlasShelf::GetInstance()) {
    return Log::Warning("SetVTText: VTTextAtlasShelf.Instance is null");
  }
  const Ref<Vendar::VTTextComp> style = GetVTTextCompFromEntity(entity);
  // The outline width tells a label from the other children of the same parent, which would find
  // the same style. Without this test ShowText would set a text's rectangle and size on a plain
  // sprite.
  if (!style || !hybrid.store.Has<VTOutlineWidth>(entity)) {
    return Log::Warning("SetVTText: VTTextComp component not found for entity {0}", entity.index);
  }
  ShowText(hybrid.store, entity, text, *style);
}

void Utility::SetVTTextInternal(Entity, const std::string&, Ref<Vendar::VTTextComp>) {}

}  // namespace Scenix::Entities
