#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/entity/components.h"
#include "engine/entity/entity.h"
#include "engine/scene/component.h"

namespace scenix {
class EntityWorld;
}  // namespace scenix

namespace MiniGame {

// One thing of a scene, placed relative to the object of its batch.
struct SceneItemData {
  scenix::Vector3 m_localPosition{0};
  scenix::Quaternion m_localRotation{1, 0, 0, 0};
  scenix::Vector3 m_localScale{1};
  uint16_t m_meshIndex = 0;
  uint16_t m_materialIndex = 0;
};

class SceneBatchData : public scenix::DataAsset {
 public:
  std::vector<SceneItemData> m_sceneItemDataLst;
  std::vector<scenix::Ref<scenix::Mesh>> m_meshList;
  std::vector<scenix::Ref<scenix::Material>> m_materialList;
};

// Shows the things of a scene that never move as entities of the default world, from its start to
// its end. They stay where its object was at the start.
class SceneBatchRuntime : public scenix::Component {
 public:
  scenix::Ref<SceneBatchData> m_sceneBatchData;

  const std::vector<scenix::Entity>& GetEntities() const noexcept { return m_entities; }

  void Awake() override;
  void Start() override;
  void OnDestroy() override;

 private:
  void CreatePrototypeEntity();
  void InstantiateEntities();

  static const bool kSteps;

  std::weak_ptr<scenix::EntityWorld> world_;
  scenix::Entity m_prototypeEntity;
  std::vector<scenix::Entity> m_entities;  // one for each item
};

// The columns of a matrix without its last row.
struct Matrix3x4 {
  scenix::Vector3 c0{0}, c1{0}, c2{0}, c3{0};
};

struct RenderBatchUtil {
  static Matrix3x4 Float4ToFloat3Matrix(const scenix::Matrix4& float4x4Matrix);
};

}  // namespace MiniGame
