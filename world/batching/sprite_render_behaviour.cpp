/*
 * Mirrors a component's settings into the entity store. Update takes a snapshot with Describe and
 * either writes it to the existing entity or creates one, and OnDisable gives the entity up. The
 * entity is tied to the world and texture it was made with, so a change of either makes Update
 * drop it and create another in the same call.
 */
#include "world/batching/sprite_render_behaviour.h"

#include "engine/draw/sorting.h"
#include "engine/object/register.h"
#include "world/batching/store/entity_manager.h"

namespace global {

using Entities::Entity;
using Entities::World;

// Update writes these two as the scale of a tiled object, and a 0 would flatten it to nothing.
void SpriteRenderBehaviour::OnEnable() {
  if (tiledWidth == 0) tiledWidth = 1;
  if (tiledHeight == 0) tiledHeight = 1;
}

void SpriteRenderBehaviour::Update() {
  // Describe reads through the sprite, so it must not run without one.
  if (!sprite) return;
  const Entities::GpuSpriteRenderData look = Describe();
  if (drawMode == DrawModeType::Tiled) {
    // Replaces x and y of the scale in each update while tiled, so other changes to them don't
    // last; z is kept.
    GetTransform()->SetLocalScale({tiledWidth, tiledHeight, GetTransform()->GetLocalScale().z});
  }
  Entities::EntityManager& store = *World::Instance->entityManager;
  // A handle means nothing to another world's indexer, where the same numbers may stand for
  // another entity. A chunk's material is made for one texture, so a new texture needs another
  // chunk.
  if (world_ != World::Instance || texture_ != sprite->texture) DropEntity();
  if (entity != Entity::Null) {
    store.UpdateSpriteMeshEntityData(entity, GetTransform(), look);
  } else {
    entity = store.CreateSpriteEntity(GetTransform(), material, sprite->texture, look);
    world_ = World::Instance;
    texture_ = sprite->texture;
  }
}

void SpriteRenderBehaviour::OnDisable() {
  DropEntity();
}

// Goes through the world that made the entity, which need not be the current one. Calling it twice
// does no harm: the second time the handle is Null, which DestoryEntity ignores.
void SpriteRenderBehaviour::DropEntity() {
  if (world_ && world_->entityManager) world_->entityManager->DestoryEntity(entity);
  entity = Entity::Null;
}

Entities::GpuSpriteRenderData SpriteRenderBehaviour::Describe() const {
  // The quad's size comes from the sprite's own `rect`, its texture coordinates from this one,
  // passed on as corner and then size, the order in which SpriteMatrix reads them.
  const scenix::Rect packed = sprite->GetTextureRect();
  return {.color = ToVector(color),
          .flip = {flipX, flipY},
          .drawMode = static_cast<int32_t>(drawMode),
          .sortingLayerID = scenix::SortingLayers::IdOf(sortingLayer),
          .orderInLayer = orderInLayer,
          .spriteTextureWidth = sprite->texture->GetWidth(),
          .spriteTextureHeight = sprite->texture->GetHeight(),
          .spriteRectWidth = sprite->rect.width,
          .spriteRectHeight = sprite->rect.height,
          .spriteRectxMin = sprite->rect.x,
          .spriteRectyMin = sprite->rect.y,
          .spritePixelsPerUnit = sprite->pixelsPerUnit,
          .spritePivot = sprite->GetPivotPixels(),
          .tileSize = {tiledWidth, tiledHeight},
          .spriteTextureRect = {packed.Min(), packed.Size()},
          .animationSpeed = animationSpeed};
}

namespace {

using Behaviour = SpriteRenderBehaviour;
using Mode = Behaviour::DrawModeType;

const auto kModes = scenix::RegisterEnum<Mode, Mode::Simple, Mode::Tiled>();

// The entity handle is not stored, as it has a meaning only for the indexer that gave it out.
const auto kBehaviour = scenix::Register<Behaviour, scenix::Component>()
                            .Field<&Behaviour::entity>()
                            .NotStored()
                            .Field<&Behaviour::sprite>()
                            .Field<&Behaviour::color>()
                            .Field<&Behaviour::flipX>()
                            .Field<&Behaviour::flipY>()
                            .Field<&Behaviour::drawMode>()
                            .Field<&Behaviour::material>()
                            .Field<&Behaviour::sortingLayer>()
                            .Field<&Behaviour::orderInLayer>()
                            .Field<&Behaviour::tiledWidth>()
                            .Field<&Behaviour::tiledHeight>()
                            .Field<&Behaviour::animationSpeed>();

}  // namespace

}  // namespace global
