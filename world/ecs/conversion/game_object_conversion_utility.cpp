/*
 * Picks the component sets for the entities of a template and builds the shared list of meshes and
 * materials that they are drawn with. A conversion is handed to PieceMaker, which calls back here:
 * first for the list, then for the component set of each new entity, then for the places of its
 * mesh and material in that list. Those places are indices, so they hold only for the list they
 * were looked up in. CreateVTNodeForTextMesh stands apart and builds a scene object instead.
 */
#include "world/ecs/conversion/game_object_conversion_utility.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/object/register.h"
#include "world/animation/baked_asset.h"
#include "world/ecs/conversion/piece_maker.h"
#include "world/ecs/sprite_render_data.h"
#include "world/labels/vt_text_atlas_shelf.h"
#include "world/labels/vt_text_sprite.h"

namespace Scenix::Entities {

using scenix::Archetype;
using scenix::ArchetypeOf;
using scenix::Ref;
using Utility = GameObjectConversionUtility;

namespace {

template <class T>
void AddOnce(std::vector<Ref<T>>& list, Ref<T> item) {
  // Null items are dropped, and an item already in the list is not added again, so PlaceOf has one
  // answer for each item.
  if (item && std::ranges::find(list, item) == list.end()) list.push_back(item);
}

template <class T>
int PlaceOf(const std::vector<Ref<T>>& list, int32_t instanceId) {
  // The projection compares instance ids, so a caller needs only the id: with the ids 10 and 20 in
  // the list, 20 gives 1 and 30 gives -1.
  const auto found = std::ranges::find(list, instanceId, &Ref<T>::GetInstanceId);
  return found == list.end() ? -1 : static_cast<int>(found - list.begin());
}

}  // namespace

Archetype Utility::GetEntityArchetype(Mask type) {
  using namespace GPUAnimationBaker::Engine;
  const Archetype placed =
      ArchetypeOf<scenix::Prefab, scenix::LocalToWorld, scenix::LocalTransform>();
  const Archetype child = ArchetypeOf<scenix::Parent>();
  const Archetype drawn = placed | scenix::DrawnArchetype();
  const Archetype quad =
      drawn | ArchetypeOf<SpriteColor, SpriteRectParam, SpritePivotScale, SpriteBillBord>();
  switch (type) {
    case RootMask:
      return placed | ArchetypeOf<AssetUnique, scenix::LinkedEntities, TransformAccessEntity>();
    case ChildMask:
      return placed | child;
    case SpriteRenderRootMask:
      return quad |
             ArchetypeOf<SpriteFlipX, SpriteFlipY, SpriteEntityDrawMode, SpriteTileSize,
                         SpriteAnimationSpeed, SpriteFadeStartTime, SpriteFitDynamicScaleX>();
    case MeshRenderRootMask:
      return drawn | ArchetypeOf<scenix::MaterialFloat4>();
    case SkinMeshRootMask:
      return drawn | ArchetypeOf<IndexAndCount, scenix::PlanarShadow, MaterialColor32,
                                 GpuAnimatorState, GpuAnimatorSpeedFactor>();
    case SpriteRenderChildMask:
    case MeshRenderChildMask:
    case SkinMeshChildMask:
      // Each of these child masks directly follows its root mask in the enum, so one less is the
      // root: SpriteRenderChildMask is 4 and SpriteRenderRootMask is 3. Moving an enumerator
      // breaks this.
      return GetEntityArchetype(static_cast<Mask>(type - 1)) | child;
    case VTSpriteRenderChildMask:  // VTFontCleanup comes with the text that it holds
      return quad | child | ArchetypeOf<VTOutlineColor, VTOutlineWidth>();
    default:
      return 0;
  }
}

ConversionResult Utility::ConvertGameObjectHierarchyEcb(Ref<scenix::SceneObject> prefabGameObject,
                                                        int layer, int sortingOrder,
                                                        bool ZTestAlways, int renderParam) {
  // A PieceMaker holds the state of one conversion, and Run moves the result out of it, so each
  // call makes a new one.
  return PieceMaker(*scenix::EntityWorld::GetDefault(), prefabGameObject,
                    {layer, sortingOrder, ZTestAlways, renderParam})
      .Run();
}

scenix::RenderMeshArray Utility::ConvertMeshRenderersToRenderMeshArray(
    const std::vector<Ref<scenix::Renderer>>& renderers, bool ZTestAlways, int renderParam) {
  scenix::RenderMeshArray::Lists lists;
  std::vector<Ref<scenix::Texture>> textures;
  const auto addQuad = [&](Ref<scenix::Texture> texture, auto* acquire) {
    // A texture seen before is passed over, so ten sprites of one texture call acquire once and
    // add one material.
    if (std::ranges::find(textures, texture) != textures.end()) return;
    textures.push_back(texture);
    AddOnce(lists.materials, acquire(texture, ZTestAlways));
    AddOnce(lists.meshes, SpriteRenderData::GetSpriteQuad());
  };
  const auto atlas = Vendar::VTTextAtlasShelf::GetInstance();
  for (const auto& renderer : scenix::Walk(renderers)) {
    if (const auto* sprite = dynamic_cast<scenix::SpriteRenderer*>(renderer.Get())) {
      if (sprite->sprite) addQuad(sprite->sprite->texture, &SpriteRenderData::GetOrCreateMaterial);
    } else if (dynamic_cast<scenix::TextMesh*>(renderer.Get())) {
      // Texts that stay scene objects, or that find no atlas, need no material here. Whichever way
      // this goes, a text does not reach the mesh branch below.
      if (renderParam != ConversionOptions::kTextsAsLabels || !atlas) continue;
      addQuad(atlas->GetAtlasRT(), &SpriteRenderData::GetOrCreateVTFontMaterial);
    } else if (const auto* mesh = dynamic_cast<scenix::MeshRenderer*>(renderer.Get());
               mesh && mesh->GetMesh()) {
      // The order of the materials here need not match that of the renderer's slots, since they
      // are found again by instance id.
      for (const auto& material : mesh->sharedMaterials) AddOnce(lists.materials, material);
      AddOnce(lists.meshes, mesh->GetMesh());
    }
  }
  // The lists are shared and constant from here on: pieces that store a copy of the array point at
  // the same lists, so the indices stay valid for all of them.
  return {std::make_shared<const scenix::RenderMeshArray::Lists>(std::move(lists))};
}

scenix::MaterialMeshInfo Utility::GetMaterialMeshInfo(
    const scenix::RenderMeshArray& renderMeshArray, int32_t meshInstanceID,
    int32_t materialInstanceID, int subMeshIndex) {
  const auto& lists = *renderMeshArray.lists;
  const scenix::MaterialMeshInfo info{PlaceOf(lists.materials, materialInstanceID),
                                      PlaceOf(lists.meshes, meshInstanceID), subMeshIndex};
  // Both must be found; otherwise a -1 in either would be handed on as an index.
  if (info.Material >= 0 && info.Mesh >= 0) return info;
  scenix::Log::Error("Material or Mesh not found in RenderMeshArray.");
  return {};
}

Ref<scenix::SceneObject> Utility::CreateVTNodeForTextMesh(Ref<scenix::TextMesh> textMesh,
                                                          Ref<scenix::Transform> parentTransform) {
  const auto node = scenix::SceneObject::Create(textMesh->GetName());
  node->SetLayer(textMesh->GetSceneObject()->GetLayer());
  node->GetTransform()->SetParent(parentTransform, false);
  // Local position and rotation are copied unchanged, so the node stands where the text does only
  // when parentTransform is placed like the text's own parent.
  node->GetTransform()->SetLocalPosition(textMesh->GetTransform()->GetLocalPosition());
  node->GetTransform()->SetLocalRotation(textMesh->GetTransform()->GetLocalRotation());
  node->AddComponent<scenix::SpriteRenderer>();
  const auto label = node->AddComponent<Vendar::VTTextSprite>();
  label->text = textMesh->text;
  label->font = textMesh->font;
  label->pixelHeight = textMesh->fontSize;
  label->faceColor = textMesh->color;
  label->richText = textMesh->richText;
  return node;
}

namespace {

const auto kResult = scenix::Register<ConversionResult>()
                         .Field<&ConversionResult::root>()
                         .Field<&ConversionResult::entityChildNames>()
                         .Field<&ConversionResult::stateNames>()
                         .Field<&ConversionResult::animIndexAndCount>()
                         .Field<&ConversionResult::goPart>()
                         .Field<&ConversionResult::goChildNames>()
                         .Field<&ConversionResult::hasSprite>()
                         .Field<&ConversionResult::meshes>();

const auto kUtility = scenix::Register<Utility>()
                          .Step<&Utility::GetEntityArchetype>()
                          .Step<&Utility::ConvertGameObjectHierarchyEcb>()
                          .Step<&Utility::ConvertMeshRenderersToRenderMeshArray>()
                          .Step<&Utility::GetMaterialMeshInfo>()
                          .Step<&Utility::UpdateSpriteEntityEcb>()
                          .Step<&Utility::ConvertTextMeshToVTSpriteEntity>()
                          .Step<&Utility::FallbackToTextMeshNode>()
                          .Method<&Utility::CreateVTNodeForTextMesh>();

}  // namespace

}  // namespace Scenix::Entities
