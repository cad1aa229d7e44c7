#pragma once

#include "engine/draw/sprite_renderer.h"
#include "luahost/bridge/aot_object_container.h"
#include "luahost/bridge/script_connector.h"
#include "world/ecs/entity_hybrid_utility.h"
#include "world/test_map.h"

namespace Scenix::Entities {

// The map with a default world of entities, its shaders, and ways to put templates together.
// Scripts also have `Utility` and `world`.
class EntityMapTest : public scenix::MapTest {
 protected:
  using Object = scenix::Ref<scenix::SceneObject>;
  using Utility = EntityHybridUtility;

  EntityMapTest() {
    for (const char* name :
         {"Custom/SpriteEcs", "Custom/SpriteEcsZTestAlway", "Custom/VTFontEcs"}) {
      scenix::Create<scenix::Shader>(name);
    }
    mesh->SetQuad({-1, -1, 2, 2});
    Run("Utility, world = CS.Scenix.Entities.EntityHybridUtility, CS.scenix.EntityWorld.Default");
  }
  ~EntityMapTest() override { Wexel::AotObjectContainer::ClearAll(); }

  // In no scene.
  static Object Node(std::string_view name, Object parent = {}, const scenix::Vector3& place = {}) {
    const Object node = scenix::Create<scenix::SceneObject>(name);
    if (parent) node->GetTransform()->SetParent(parent->GetTransform(), false);
    node->GetTransform()->SetLocalPosition(place);
    return node;
  }
  Object WithMesh(Object node, std::vector<std::string> shaders = {"Lit"}) const {
    node->AddComponent<scenix::MeshFilter>()->sharedMesh = mesh;
    const auto renderer = node->AddComponent<scenix::MeshRenderer>();
    for (const std::string& shader : shaders) {
      renderer->sharedMaterials.push_back(
          scenix::Create<scenix::Material>(scenix::Create<scenix::Shader>(shader)));
    }
    return node;
  }
  // A model with the states "Stand", "Attack" and "Dead" of a second each, from frame 0, 100, 200.
  Object BakedModel() const {
    Wexel::AotObjectContainer::RegisterMethod(
        {"GpuAnimatorBehvLogic", "", "GPUAnimationBaker.Engine.GpuAnimatorBehvLogic", "ALL"},
        false);
    auto* asset = scenix::Create<GPUAnimationBaker::Engine::GpuAnimatorBehvAsset>();
    asset->animations = {{0, 31, 0, true, -1}, {100, 31, 0, false, 0}, {200, 31, 0, false, 0}};
    asset->stateNames = {"Stand", "Attack", "Dead"};
    const Object model = Node("soldier");
    const auto connector = model->AddComponent<Wexel::ScriptConnector>();
    connector->typeFullName = "GPUAnimationBaker.Engine.GpuAnimatorBehvLogic";
    connector->fieldNames = {"gpuAniAsset"};
    connector->fieldTypes = {"GpuAnimatorBehvAsset"};
    connector->fieldValues = {asset};
    WithMesh(Node("body", model), {"Lit", "Comic/FakeShadow"});
    return model;
  }

  // What the main camera draws once the changes so far have come through.
  static std::vector<scenix::Draw> Drawn() {
    Step(2);
    return scenix::Drawing::GetPasses().back().draws;
  }

  scenix::SharedRef<scenix::EntityWorld> world = scenix::EntityWorld::CreateDefault("default");
  scenix::EntityStore& store = world->GetStore();
  scenix::Ref<scenix::Mesh> mesh = scenix::Create<scenix::Mesh>();
};

}  // namespace Scenix::Entities
