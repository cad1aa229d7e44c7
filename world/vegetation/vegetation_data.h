#pragma once

#include <cstdint>
#include <vector>

#include "engine/draw/material.h"
#include "engine/draw/mesh.h"
#include "engine/scene/scene_object.h"

// The map's trees and bushes as the baking tool writes them.
namespace Vegetation {

struct ItemData {
  scenix::Vector3 Position() const noexcept { return {m_posWS.x, 0, m_posWS.y}; }

  scenix::Vector2 m_posWS{0};  // x and z
  scenix::Vector3 m_size{0};
  int32_t m_matIndex = 0;
  int32_t m_meshIndex = 0;
};

// A square of the map.
struct ChunkData {
  int32_t m_chunkIndex = 0;            // the place of this square among those of the first level
  scenix::Vector2 m_chunkPosition{0};  // of its centre
  std::vector<ItemData> m_itemDataLst;
};

// All plants at one density.
struct LODData {
  int32_t m_lodIndex = 0;
  std::vector<ChunkData> m_chunkDataLst;
};

class InstanceData : public scenix::DataAsset {
 public:
  std::vector<LODData> m_lodDataLst;
  std::vector<scenix::Ref<scenix::Mesh>> m_meshLst;
  std::vector<scenix::Ref<scenix::Material>> m_matLst;
  scenix::Vector3 m_chunkSize{64, 10, 64};
};

// The tool's own settings; the client doesn't read them.
class VegetationExporterData : public scenix::DataAsset {
 public:
  scenix::Vector4 m_minMaxPoint{-90, -270, 1350, 1350};
  float m_density = 0.5f;
  std::vector<scenix::Ref<scenix::SceneObject>> m_treeTemplates;
  std::vector<int32_t> m_templateWeights;
  int32_t m_chunkSize = 64;
};
class VegetationExporter : public scenix::Component {};
enum class DebugLOD { LOD0, LOD1, LOD2 };

}  // namespace Vegetation
