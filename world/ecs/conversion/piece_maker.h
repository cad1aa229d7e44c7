/*
 * Holds the state of one conversion while its renderers become entities one by one; the
 * constructor collects the renderers and their common filter, and Run fills the result and hands
 * it over at the end.
 */
#pragma once

#include <vector>

#include "engine/draw/sprite_renderer.h"
#include "world/animation/baked_asset.h"
#include "world/ecs/conversion/game_object_conversion_utility.h"
#include "world/ecs/conversion/scene_part.h"

namespace Scenix::Entities {

// One conversion of a template: makes the entities of its renderers, in their order.
class PieceMaker {
 public:
  PieceMaker(scenix::EntityWorld& world, scenix::Ref<scenix::SceneObject> source,
             const ConversionOptions& options);

  // Moves the result out, so it is called on an rvalue and a maker serves once.
  ConversionResult Run() &&;

 private:
  using Mask = GameObjectConversionUtility::Mask;

  bool IsSinglePiece() const;
  void MakeRoot(Mask mask);
  Entity AddPiece(const scenix::Renderer& renderer, Mask asRoot, Mask asChild);
  scenix::Matrix4 GetParentMatrix(Entity piece) const;  // from the world to where it hangs

  void AddMesh(const scenix::MeshRenderer& renderer);
  bool TakeStates(GPUAnimationBaker::Engine::GpuAnimatorBehvAsset& asset);
  void MakeAnimated(Entity piece, const scenix::Material& material);
  void AddSprite(const scenix::SpriteRenderer& renderer);
  void AddText(const scenix::TextMesh& text);
  void AddLabel(const scenix::TextMesh& text);

  scenix::EntityWorld& world_;
  scenix::EntityStore& store_;
  scenix::Ref<scenix::SceneObject> source_;
  ConversionOptions options_;
  std::vector<scenix::Ref<scenix::Renderer>> renderers_;
  // Made of the options and the first renderer; shared by all pieces.
  scenix::RenderFilterSettings filter_;
  ScenePart part_;
  ConversionResult result_;
  // Set by the first animated renderer with a mesh, also when its states turn out empty.
  bool hasStates_ = false;
};

}  // namespace Scenix::Entities
