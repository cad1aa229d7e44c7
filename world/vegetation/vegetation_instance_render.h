#pragma once

#include <limits>
#include <memory>
#include <vector>

#include "engine/entity/entity_world.h"
#include "world/vegetation/instanced_plants.h"
#include "world/vegetation/vegetation_systems.h"

namespace Vegetation {

// Draws the map's plants, at a density that follows the level of the LevelDetailCamera: none until
// its first change. They become entities when, at its creation, scripts have switched that on and
// there are a default world and the shader "Custom/VegetationEcs"; else they are InstancedPlants.
class VegetationInstanceRender : public scenix::Component {
 public:
  static inline scenix::Ref<VegetationInstanceRender> Instance;  // the one made last

  scenix::Ref<InstanceData> m_instanceData;  // without it nothing happens
  scenix::Vector3 m_objectRotation{40, 0, 0};
  int32_t m_cullLayer = 0;               // of the obstacles below which nothing grows
  std::vector<int32_t> m_slg_lod_layer;  // for each density, the camera's highest level
  bool m_enable_optimization = true;     // culls only when the camera has moved by the next
  float m_update_distance_threshold = 0.05f;
  int CurLod = -1;                           // the density; -1: none
  scenix::Ref<scenix::Camera> RenderCamera;  // the main one, from its start on

  void Awake() override;
  void OnEnable() override;
  void Start() override;
  void Update() override;
  void LateUpdate() override;
  void OnDisable() override;
  void OnDestroy() override;

  void LODChange(int pre, int cur);

  // The steps of plants without entities.
  void InitInstanceData();
  bool EnableUpdateData();
  void InstanceRender();
  void DontCullRender();
  void RenderEnQueue(int itemIndex);

 private:
  bool BuildEntities();
  // Null unless it runs this component's entities.
  scenix::SharedRef<Scenix::Entities::VegetationSectionSystem> FindSections() const;

  std::unique_ptr<InstancedPlants> plants_;
  scenix::Vector3 lastCameraPosition_{std::numeric_limits<float>::infinity()};
  scenix::SharedRef<Scenix::Entities::QuadTree> tree_;
  std::weak_ptr<scenix::EntityWorld> world_;  // of that
};

}  // namespace Vegetation
