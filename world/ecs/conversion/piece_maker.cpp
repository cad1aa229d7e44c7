/*
 * Turns the renderers of a template into entities and gathers the result. Run first builds the
 * list of meshes and materials, because each drawn piece looks itself up in it, then decides
 * whether a separate root is needed, sends each renderer to the method for its kind, and last lets
 * the scene part finish. AddPiece creates the entities and links them below the root; the Set
 * helpers and the two Utility functions at the end fill them.
 */
#include "world/ecs/conversion/piece_maker.h"

#include <algorithm>
#include <utility>

#include "engine/base/log.h"
#include "engine/math/vectors.h"
#include "engine/scene/scenes.h"
#include "luahost/bridge/script_connector.h"
#include "world/batching/sprite_codes.h"
#include "world/ecs/entity_labels.h"
#include "world/ecs/sprite_render_data.h"
#include "world/ecs/systems/render_systems.h"
#include "world/labels/vt_text_atlas_shelf.h"

namespace Scenix::Entities {

using namespace GPUAnimationBaker::Engine;
using ::Entities::EncodeColorToFloat;
using scenix::LocalTransform;
using scenix::Log;
using scenix::Ref;
using Utility = GameObjectConversionUtility;

namespace {

constexpr scenix::Vector3 kOutOfSight(99'999);
// For a copy that is made after the frame's matrices, and drawn once without its own.
const scenix::LocalToWorld kUnplaced{LocalTransform{.Position = kOutOfSight}.ToMatrix()};
constexpr int kLabelPadding = 4;

// Tests the place in the world, with all parents counted in. The w of a rotation is the cosine of
// half its angle, so the limit lets through turns of up to about 0.16 degrees.
bool StandsAtOrigin(const scenix::Transform& transform) {
  const scenix::Vector3 scale = transform.GetLossyScale();
  return scenix::Approximately(scenix::SquaredLength(transform.GetPosition()), 0) &&
         transform.GetRotation().w > 0.999999f && scenix::Approximately(scale.x, 1) &&
         scenix::Approximately(scale.y, 1) && scenix::Approximately(scale.z, 1);
}

// That of the connector on the renderer's parent.
GpuAnimatorBehvAsset* FindBakedAsset(const scenix::Renderer& renderer) {
  const Ref<scenix::SceneObject> parent = renderer.GetSceneObject()->GetParent();
  const auto connector = parent ? parent->GetComponent<Wexel::ScriptConnector>() : nullptr;
  if (!connector) return nullptr;
  return dynamic_cast<GpuAnimatorBehvAsset*>(GpuAnimatorBehvAsset::HeldBy(*connector).Get());
}

// The two Utility functions below write here, while PieceMaker creates in the world it was given.
// That world therefore has to be the default one, as ConvertGameObjectHierarchyEcb passes it.
scenix::EntityStore& DefaultStore() {
  return scenix::EntityWorld::GetDefault()->GetStore();
}

void SetPlace(scenix::EntityStore& store, Entity piece, const scenix::Renderer& renderer,
              const scenix::Matrix4& parent, const scenix::RenderFilterSettings& filter) {
  // The matrix goes from the world to the parent's space, and so does the argument called
  // parentLocalToWorld further down.
  store.Set(piece, LocalTransform::FromMatrix(parent * renderer.GetTransform()->GetLocalToWorld()));
  store.Set(piece, filter);
}

void SetLook(scenix::EntityStore& store, Entity piece, const scenix::RenderMeshArray& meshes,
             Ref<scenix::Mesh> mesh, int32_t materialId, int subMesh,
             const scenix::Bounds& bounds) {
  store.Set(piece, scenix::RenderBounds{bounds});
  // That was logged; it stays undrawn, and not with another's material.
  if (materialId == 0) return;
  store.Set(piece, meshes);
  store.Set(piece, Utility::GetMaterialMeshInfo(meshes, mesh.GetInstanceId(), materialId, subMesh));
}

}  // namespace

PieceMaker::PieceMaker(scenix::EntityWorld& world, Ref<scenix::SceneObject> source,
                       const ConversionOptions& options)
    : world_(world),
      store_(world.GetStore()),
      source_(source),
      options_(options),
      renderers_(source->GetComponentsInChildren<scenix::Renderer>(scenix::Include::Inactive)),
      part_(source) {
  // Without renderers there is no first one to read; filter_ keeps its defaults and Run makes a
  // bare root.
  if (renderers_.empty()) return;
  const scenix::Renderer& first = *renderers_[0];
  filter_ = {options.layer != 0 ? options.layer : first.GetSceneObject()->GetLayer(),
             options.sortingOrder, first.renderingLayerMask, first.castShadows,
             first.receiveShadows};
}

ConversionResult PieceMaker::Run() && {
  result_.meshes = Utility::ConvertMeshRenderersToRenderMeshArray(renderers_, options_.ZTestAlways,
                                                                  options_.renderParam);
  // Has to precede the loop: AddPiece makes the first piece the root when none exists, and the
  // pieces after it would hang below that one.
  if (!IsSinglePiece()) MakeRoot(Utility::RootMask);
  for (const auto& renderer : renderers_) {
    if (const auto* text = dynamic_cast<scenix::TextMesh*>(renderer.Get())) {
      AddText(*text);
    } else if (const auto* mesh = dynamic_cast<scenix::MeshRenderer*>(renderer.Get())) {
      AddMesh(*mesh);
    } else if (const auto* sprite = dynamic_cast<scenix::SpriteRenderer*>(renderer.Get())) {
      AddSprite(*sprite);
    }
  }
  if (!result_.root) MakeRoot(Utility::RootMask);  // the single piece came to nothing
  // Finish copies the collider and the marked objects and notes their names, so the names are
  // fetched after it.
  result_.goPart = part_.Finish();
  result_.goChildNames = part_.GetChildNames();
  return std::move(result_);
}

// A lone piece takes its world matrix as its own place, which fits only when it is on the template
// object itself or stands at the origin; otherwise a root is needed to keep its offset. Several
// materials mean several entities, and so a root too.
bool PieceMaker::IsSinglePiece() const {
  if (renderers_.size() != 1 || renderers_[0]->sharedMaterials.size() > 1) return false;
  return renderers_[0]->GetSceneObject() == source_ ||
         StandsAtOrigin(*renderers_[0]->GetTransform());
}

void PieceMaker::MakeRoot(Mask mask) {
  result_.root = store_.Create(Utility::GetEntityArchetype(mask));
  // The list starts with the root itself, and AddPiece appends to it. A piece that is its own root
  // gets no such list and needs none, because IsSinglePiece lets through one renderer with at most
  // one material.
  store_.Set(result_.root, scenix::LinkedEntities{{result_.root}});
  store_.Set(result_.root, LocalTransform{.Position = kOutOfSight});
  store_.Set(result_.root, kUnplaced);
}

// The first piece is the root, unless there is one.
Entity PieceMaker::AddPiece(const scenix::Renderer& renderer, Mask asRoot, Mask asChild) {
  const Entity piece = store_.Create(Utility::GetEntityArchetype(result_.root ? asChild : asRoot));
  if (result_.root) {
    store_.Set(piece, scenix::Parent{result_.root});
    store_.FindToWrite<scenix::LinkedEntities>(result_.root)->entities.push_back(piece);
    // Grows in step with the linked entities, which also hold the root: entities {root, a, b} go
    // with names {a, b}, so name i belongs to entity i + 1. A mesh with three materials adds its
    // name three times.
    result_.entityChildNames.push_back(renderer.GetName());
  } else {
    result_.root = piece;
  }
  store_.Set(piece, kUnplaced);
  return piece;
}

// With an unturned, unscaled template at x = 10 and a renderer at x = 12, SetPlace gets 2 for the
// child piece. A piece that is the root has no parent, so its world matrix is used unchanged.
scenix::Matrix4 PieceMaker::GetParentMatrix(Entity piece) const {
  return piece == result_.root ? scenix::Matrix4(1) : source_->GetTransform()->GetWorldToLocal();
}

void PieceMaker::AddMesh(const scenix::MeshRenderer& renderer) {
  const Ref<scenix::Mesh> mesh = renderer.GetMesh();
  GpuAnimatorBehvAsset* asset = FindBakedAsset(renderer);
  // A renderer without a mesh is left before TakeStates, so it can't be the one whose states count
  // for all. When the states are empty, the animated renderer yields no piece.
  if (!mesh || (asset != nullptr && !TakeStates(*asset))) return;
  for (int i = 0; i < std::ssize(renderer.sharedMaterials); ++i) {
    const Ref<scenix::Material> material = renderer.sharedMaterials[i];
    // An empty slot makes no entity, but i still counts it: slots {A, none, B} on a mesh of three
    // submeshes give pieces for submeshes 0 and 2.
    if (!material) continue;
    material->instancing = true;
    const Entity piece =
        asset != nullptr
            ? AddPiece(renderer, Utility::SkinMeshRootMask, Utility::SkinMeshChildMask)
            : AddPiece(renderer, Utility::MeshRenderRootMask, Utility::MeshRenderChildMask);
    SetPlace(store_, piece, renderer, GetParentMatrix(piece), filter_);
    SetLook(store_, piece, result_.meshes, mesh, material.GetInstanceId(),
            mesh->GetSubMeshCount() > 1 ? i : 0, mesh->bounds);
    if (material->GetTag("RenderType") == "Transparent") store_.Set(piece, scenix::DepthSorted());
    if (asset != nullptr) MakeAnimated(piece, *material);
  }
}

// The states of the first animated renderer are those of all. False when there are none.
bool PieceMaker::TakeStates(GpuAnimatorBehvAsset& asset) {
  // exchange returns the old flag, so the block runs for the first asset alone. If that one has no
  // states, each later animated renderer is refused as well and logs again.
  if (!std::exchange(hasStates_, true)) {
    asset.ApplyStateNames();
    result_.stateNames = asset.stateNames;
    result_.animIndexAndCount =
        scenix::SharedRef(world_.Find<SkinMeshSystem>())
            ->gpuAnimationDataArray->GetOrCreateElement(asset.GetInstanceId(), asset.animations);
  }
  if (result_.animIndexAndCount.count == 0) Log::Error("animIndexAndCount.count == 0");
  return result_.animIndexAndCount.count > 0;
}

void PieceMaker::MakeAnimated(Entity piece, const scenix::Material& material) {
  const StateTable states =
      world_.Find<SkinMeshSystem>()->gpuAnimationDataArray->StatesOf(result_.animIndexAndCount);
  const Ref<scenix::Shader> shader = material.GetShader();
  store_.Set(piece, scenix::PlanarShadow{shader && shader->GetName() == "Comic/FakeShadow"});
  store_.Set(piece, result_.animIndexAndCount);
  // Relies on TakeStates having found at least one state, so that state 0 exists. The start time
  // is set before encoding, because only the encoded state is stored.
  GpuAnimatorPlayComponent play = *GpuAnimatorPlayComponent::Begin(states, 0);
  play.startPlayTime = static_cast<float>(scenix::Scenes::GetTimeSinceLoad());
  store_.Set(piece, play.GetEncodeState());
  store_.Set(piece, GpuAnimatorSpeedFactor{1});
}

void PieceMaker::AddSprite(const scenix::SpriteRenderer& renderer) {
  // Tested before AddPiece, so that a sprite with nothing to show leaves no empty entity; if it
  // was the single piece, Run makes the root.
  if (!renderer.sprite || !renderer.sprite->texture) return;
  const Entity piece =
      AddPiece(renderer, Utility::SpriteRenderRootMask, Utility::SpriteRenderChildMask);
  result_.hasSprite = true;
  Utility::UpdateSpriteEntityEcb(piece, &renderer, GetParentMatrix(piece), result_.meshes, filter_,
                                 options_.ZTestAlways);
}

void PieceMaker::AddText(const scenix::TextMesh& text) {
  const bool becomesLabel = !part_.KeepsTransformTree() &&
                            options_.renderParam == ConversionOptions::kTextsAsLabels &&
                            Vendar::VTTextAtlasShelf::GetInstance() &&
                            text.GetName().find("outline") == std::string::npos;
  becomesLabel ? AddLabel(text) : part_.KeepText(text.GetSceneObject());
}

void PieceMaker::AddLabel(const scenix::TextMesh& text) {
  // The part holds one style for all labels. Each label overwrites these fields, and the
  // conversion at the end reads them before the next label does. The part exists from here on,
  // even if nothing is copied into it.
  auto style = part_.GetOrCreate()->GetComponent<Vendar::VTTextComp>();
  if (!style) style = part_.GetOrCreate()->AddComponent<Vendar::VTTextComp>();
  style->font = text.font;
  style->pixelHeight = text.fontSize;
  style->faceColor = scenix::ToPixel(text.color);
  style->richText = text.richText;
  style->padding = kLabelPadding;

  // A label hangs below a root even when it is alone, so the root mask given to AddPiece is not
  // used and can be the empty one.
  if (!result_.root) MakeRoot(Utility::SpriteRenderRootMask);
  const Entity label = AddPiece(text, Utility::EmptyRenderMask, Utility::VTSpriteRenderChildMask);
  Utility::ConvertTextMeshToVTSpriteEntity(label, &text, style, GetParentMatrix(label),
                                           result_.meshes, filter_, options_.ZTestAlways);
}

void Utility::UpdateSpriteEntityEcb(Entity entity, Ref<scenix::SpriteRenderer> renderer,
                                    const scenix::Matrix4& parentLocalToWorld,
                                    const scenix::RenderMeshArray& renderMeshArray,
                                    const scenix::RenderFilterSettings& filterSettings,
                                    bool ZTestAlways) {
  scenix::EntityStore& store = DefaultStore();
  // The renderer and its sprite must exist. ZTestAlways has to be the one the array was built
  // with, since the material is asked for by texture and this flag together.
  const scenix::Sprite& sprite = *renderer->sprite;
  SetPlace(store, entity, *renderer, parentLocalToWorld, filterSettings);
  SetLook(store, entity, renderMeshArray, SpriteRenderData::GetSpriteQuad(),
          SpriteRenderData::GetMaterialInstanceID(sprite.texture, ZTestAlways), 0,
          SpriteRenderData::fixedSpriteAABB);

  // An entity has one scale, the largest; what the others are less goes into the sprite's size.
  const scenix::Vector3 scale = renderer->GetTransform()->GetLocalScale();
  const float largest = std::max({scale.x, scale.y, scale.z});
  // A local scale of (2, 1, 1) has 2 as the largest and gives a stretch of (1, 0.5), so a size of
  // (3, 4) becomes (3, 2), while the pivot is multiplied by 1. The test for 0 avoids a division by
  // zero.
  const scenix::Vector2 stretch =
      largest == 0 ? scenix::Vector2(0) : scenix::Vector2(scale) / largest;
  store.Set(entity, SpritePivotScale{SpriteRenderData::PivotAndSizeOf(sprite) *
                                     scenix::Vector4(1, 1, stretch)});
  store.Set(entity, SpriteRectParam{SpriteRenderData::RectOf(sprite)});
  store.Set(entity,
            SpriteEntityDrawMode{(renderer->drawMode == scenix::SpriteDrawMode::Tiled ? 1.f : 0) +
                                 (renderer->masking == scenix::SpriteMasking::Inside ? 2.f : 0)});
  store.Set(entity, SpriteColor{EncodeColorToFloat(ToVector(renderer->color))});
  store.Set(entity, SpriteFlipX{renderer->flipX ? 1.f : 0});
  store.Set(entity, SpriteFlipY{renderer->flipY ? 1.f : 0});
  store.Set(entity, SpriteTileSize{renderer->size.x});
  store.Set(entity, SpriteAnimationSpeed{1});
  store.Set(entity, SpriteFitDynamicScaleX{1});
}

void Utility::ConvertTextMeshToVTSpriteEntity(Entity entity, Ref<scenix::TextMesh> textMesh,
                                              Ref<Vendar::VTTextComp> vtTextComp,
                                              const scenix::Matrix4& parentLocalToWorld,
                                              const scenix::RenderMeshArray& renderMeshArray,
                                              const scenix::RenderFilterSettings& filterSettings,
                                              bool ZTestAlways) {
  if (!textMesh || !vtTextComp)
    return Log::Error("ConvertTextMeshToVTSpriteEntity: Invalid parameters");
  const auto atlas = Vendar::VTTextAtlasShelf::GetInstance();
  if (!atlas) return;
  scenix::EntityStore& store = DefaultStore();
  const Vendar::VTTextComp& style = *vtTextComp;
  SetPlace(store, entity, *textMesh, parentLocalToWorld, filterSettings);
  store.Set(entity, SpriteColor{EncodeColorToFloat(ToVector(ToColor(style.faceColor)))});
  store.Set(entity, VTOutlineColor{EncodeColorToFloat(ToVector(ToColor(style.outlineColor)))});
  store.Set(entity, VTOutlineWidth{style.outlineWidth});
  ShowText(store, entity, textMesh->text, style);

  const auto material =
      SpriteRenderData::GetOrCreateVTFontMaterial(atlas->GetAtlasRT(), ZTestAlways);
  if (!material) Log::Error("Failed to create any material for VT Font Entity");
  SetLook(store, entity, renderMeshArray, SpriteRenderData::GetSpriteQuad(),
          material.GetInstanceId(), 0, SpriteRenderData::fixedSpriteAABB);
}

}  // namespace Scenix::Entities
