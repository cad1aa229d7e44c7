#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/draw/sprite_renderer.h"
#include "engine/entity/entity_world.h"
#include "engine/object/method_shape.h"
#include "engine/ui/text/text_mesh.h"
#include "world/animation/records.h"
#include "world/ecs/components.h"
#include "world/labels/text_bake_params.h"

namespace Scenix::Entities {

struct ConversionOptions {
  static constexpr int kTextsAsLabels = 1;

  int layer = 0;  // 0: that of the first renderer
  int sortingOrder = 0;
  bool ZTestAlways = false;
  int renderParam = 0;  // kTextsAsLabels, or texts stay scene objects
};

struct ConversionResult {
  Entity root;                                // marked as a prefab, as are its linked entities
  std::vector<std::string> entityChildNames;  // of the objects that those came from
  std::vector<std::string> stateNames;        // of its baked animation
  GPUAnimationBaker::Engine::IndexAndCount animIndexAndCount;
  scenix::Ref<scenix::SceneObject> goPart;  // inactive; absent when all became entities
  std::vector<std::string> goChildNames;
  bool hasSprite = false;
  scenix::RenderMeshArray meshes;  // holds each of its sprite materials once
};

// Turns a template into entities to copy from: one for each material of a mesh, each sprite and
// each label, below a root; a single piece is its own root. What can't be drawn that way is copied
// into a part that stays a scene object. Main thread.
class GameObjectConversionUtility {
 public:
  enum Mask : uint32_t {
    EmptyRenderMask,
    RootMask,
    ChildMask,
    SpriteRenderRootMask,
    SpriteRenderChildMask,
    MeshRenderRootMask,
    MeshRenderChildMask,
    SkinMeshRootMask,
    SkinMeshChildMask,
    VTSpriteRenderChildMask
  };

  static scenix::Archetype GetEntityArchetype(Mask type);

  // In the default world. Throws NullReference without that, or without a template.
  static ConversionResult ConvertGameObjectHierarchyEcb(
      scenix::Ref<scenix::SceneObject> prefabGameObject, int layer, int sortingOrder,
      bool ZTestAlways, int renderParam);

  static scenix::RenderMeshArray ConvertMeshRenderersToRenderMeshArray(
      const std::vector<scenix::Ref<scenix::Renderer>>& renderers, bool ZTestAlways,
      int renderParam);
  // By instance ids. One that the array lacks is logged, and gives the first mesh and material.
  static scenix::MaterialMeshInfo GetMaterialMeshInfo(
      const scenix::RenderMeshArray& renderMeshArray, int32_t meshInstanceID,
      int32_t materialInstanceID, int subMeshIndex);

  // Both fill an entity of the default world at once (piece_maker.cpp).
  static void UpdateSpriteEntityEcb(Entity entity, scenix::Ref<scenix::SpriteRenderer> renderer,
                                    const scenix::Matrix4& parentLocalToWorld,
                                    const scenix::RenderMeshArray& renderMeshArray,
                                    const scenix::RenderFilterSettings& filterSettings,
                                    bool ZTestAlways);
  static void ConvertTextMeshToVTSpriteEntity(Entity entity, scenix::Ref<scenix::TextMesh> textMesh,
                                              scenix::Ref<Vendar::VTTextComp> vtTextComp,
                                              const scenix::Matrix4& parentLocalToWorld,
                                              const scenix::RenderMeshArray& renderMeshArray,
                                              const scenix::RenderFilterSettings& filterSettings,
                                              bool ZTestAlways);
  // Copies a text into the part that stays a scene object, which is made when it is absent
  // (scene_part.cpp).
  static void FallbackToTextMeshNode(scenix::Ref<scenix::SceneObject> textMeshObject,
                                     scenix::Ref<scenix::SceneObject> prefabGameObject,
                                     scenix::InOut<scenix::Ref<scenix::SceneObject>> goPart,
                                     scenix::InOut<std::vector<std::string>> goChildNames,
                                     bool keepTransformTree);

  // A new object in the place of a text mesh that shows its text out of the atlas.
  static scenix::Ref<scenix::SceneObject> CreateVTNodeForTextMesh(
      scenix::Ref<scenix::TextMesh> textMesh, scenix::Ref<scenix::Transform> parentTransform);
};

}  // namespace Scenix::Entities
