#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "engine/draw/camera.h"
#include "engine/physics/physics.h"
#include "world/vegetation/job_handle_manger.h"
#include "world/vegetation/vegetation_data.h"

namespace Vegetation {

// Plants without entities. One job finds the chunks that a camera sees; a second drops the plants
// in them that stand below an obstacle; the rest is drawn with one instanced draw for each mesh and
// material. The jobs' results come with JobHandleManger's pass, and no frame waits for them.
class InstancedPlants {
 public:
  static constexpr size_t MAX_DRAW_NUM = 1024;  // plants in view; the others are left out

  // Gets the visible items that are to be drawn from now on, and calls Enqueue for them.
  using Chosen = std::function<void(std::vector<int> visibleItems)>;

  InstancedPlants(const InstanceData& data, const scenix::Quaternion& rotation, Chosen chosen);
  InstancedPlants(const InstancedPlants&) = delete;
  ~InstancedPlants();

  // Each unless its job still runs.
  void StartCulling(const scenix::Camera& camera);
  void StartRays(int32_t obstacleLayers);
  // The last culling that was asked for didn't start, or its result was dropped.
  bool OwesCulling() const noexcept { return owesCulling_; }

  void Draw();
  bool HasBatches() const noexcept { return !batches_.empty(); }
  void Enqueue(size_t visibleItem);  // ignores one that isn't there, or whose batch is full
  void ChooseAllVisible();           // with no look at obstacles

  int level = -1;           // whose plants the next culling takes
  bool isListening = true;  // else results are dropped

 private:
  struct VegetationCellJob final : JobHandleManger::IJobProxy {
    explicit VegetationCellJob(InstancedPlants& owner) noexcept : owner(owner) {}
    scenix::JobHandle CreateJobHandle() override;
    void OnJobCompleted() override;

    InstancedPlants& owner;
    std::vector<scenix::Bounds> chunks;
    scenix::Frustum frustum;
    std::vector<uint8_t> isVisible;
  };
  struct RaycastJob final : JobHandleManger::IJobProxy {
    explicit RaycastJob(InstancedPlants& owner) noexcept : owner(owner) {}
    scenix::JobHandle CreateJobHandle() override;
    void OnJobCompleted() override;

    InstancedPlants& owner;
    std::optional<scenix::RayTargets> obstacles;
    std::vector<scenix::Vector3> places;
    std::vector<uint8_t> isCovered;
    size_t visibleCount = 0;  // when it began
  };
  struct InstanceRenderData {
    scenix::Ref<scenix::Mesh> m_mesh;
    scenix::Ref<scenix::Material> m_material;
    std::vector<scenix::Matrix4> m_matrix;
  };

  void Choose(std::vector<int> visibleItems);

  std::map<int, std::map<int, std::vector<ItemData>>> items_;  // by level, then by chunk
  std::vector<scenix::Ref<scenix::Mesh>> meshes_;
  std::vector<scenix::Ref<scenix::Material>> materials_;
  scenix::Quaternion rotation_;
  Chosen chosen_;

  // For the next start of the jobs; those that run have their own.
  scenix::Frustum frustum_;
  int32_t obstacleLayers_ = 0;
  bool owesCulling_ = false;

  VegetationCellJob cellJob_{*this};
  RaycastJob rayJob_{*this};
  std::vector<const ItemData*> visible_;
  std::vector<InstanceRenderData> batches_;
};

}  // namespace Vegetation
