/*
 * Chooses the plants to draw in stages that may lie frames apart. StartCulling tests the chunks'
 * boxes against the frustum, and its completion gathers the plants of the seen chunks in visible_.
 * StartRays then casts rays down on these, and its completion hands the uncovered ones to chosen_,
 * whose owner calls Enqueue to sort them into batches_ for Draw. The numbers handed around are
 * places in visible_, so they hold only until the next culling fills it anew.
 */
#include "world/vegetation/instanced_plants.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "engine/draw/drawing.h"
#include "engine/math/vectors.h"

namespace Vegetation {

using scenix::JobHandle;
using scenix::Jobs;

namespace {
constexpr int kBatchSize = 16;
constexpr float kRayHeight = 10;
constexpr float kRayLength = 100;
}  // namespace

InstancedPlants::InstancedPlants(const InstanceData& data, const scenix::Quaternion& rotation,
                                 Chosen chosen)
    : meshes_(data.m_meshLst),
      materials_(data.m_matLst),
      rotation_(rotation),
      chosen_(std::move(chosen)) {
  for (const LODData& density : data.m_lodDataLst) {
    auto& chunks = items_[density.m_lodIndex];
    for (const ChunkData& chunk : density.m_chunkDataLst)
      chunks[chunk.m_chunkIndex] = chunk.m_itemDataLst;
  }
  if (data.m_lodDataLst.empty()) return;
  // The boxes come from the first level alone and serve for all levels. Results are kept by place
  // in this list but looked up by m_chunkIndex, so chunk n has to stand at place n.
  for (const ChunkData& chunk : data.m_lodDataLst[0].m_chunkDataLst) {
    cellJob_.chunks.push_back(
        {{chunk.m_chunkPosition.x, 0, chunk.m_chunkPosition.y}, data.m_chunkSize / 2.f});
  }
  cellJob_.isVisible.resize(cellJob_.chunks.size());
}

InstancedPlants::~InstancedPlants() {
  JobHandleManger::Instance().Forget(cellJob_);
  JobHandleManger::Instance().Forget(rayJob_);
}

void InstancedPlants::StartCulling(const scenix::Camera& camera) {
  frustum_ = camera.GetFrustum();
  // Set before the job is asked for: CreateJobHandle clears it if the job does start, and it stays
  // set if an earlier one still runs.
  owesCulling_ = true;
  JobHandleManger::Instance().ExecuteJob(cellJob_);
}

void InstancedPlants::StartRays(int32_t obstacleLayers) {
  obstacleLayers_ = obstacleLayers;
  JobHandleManger::Instance().ExecuteJob(rayJob_);
}

JobHandle InstancedPlants::VegetationCellJob::CreateJobHandle() {
  frustum = owner.frustum_;
  owner.owesCulling_ = false;
  return Jobs::ScheduleParallel(static_cast<int>(chunks.size()), kBatchSize,
                                [this](int begin, int end) {
                                  // Each block writes its own bytes; the packed bits of a
                                  // vector<bool> couldn't be written from several threads.
                                  for (int i = begin; i < end; ++i)
                                    isVisible[i] = frustum.Intersects(chunks[i]);
                                });
}

void InstancedPlants::VegetationCellJob::OnJobCompleted() {
  // The level is read now, not at the start, so a change made while the job ran already counts.
  const auto density = owner.items_.find(owner.level);
  if (!owner.isListening) owner.owesCulling_ = true;
  // A level without an entry in items_ leaves visible_ as it was.
  if (!owner.isListening || density == owner.items_.end()) return;
  owner.visible_.clear();
  for (const auto& [chunk, items] : density->second) {
    // The cast turns a negative chunk number into a huge one, which the same comparison then
    // rejects.
    if (static_cast<size_t>(chunk) >= isVisible.size() || !isVisible[chunk]) continue;
    // The pointers stay good because items_ is filled in the constructor and not changed
    // afterwards.
    for (const ItemData& item : items) owner.visible_.push_back(&item);
  }
}

JobHandle InstancedPlants::RaycastJob::CreateJobHandle() {
  // The full count, before the cap, for OnJobCompleted to compare with visible_ as it is by then.
  visibleCount = owner.visible_.size();
  // Of 1500 visible plants the first 1024 get a ray, and the other 476 are not chosen.
  places.resize(std::min(visibleCount, MAX_DRAW_NUM));
  isCovered.resize(places.size());
  if (places.empty()) return {};
  for (size_t i = 0; i < places.size(); ++i) places[i] = owner.visible_[i]->Position();
  obstacles.emplace(owner.obstacleLayers_);
  return Jobs::ScheduleParallel(
      static_cast<int>(places.size()), kBatchSize, [this](int begin, int end) {
        for (int i = begin; i < end; ++i) {
          // Runs from height 10 down to -90 whatever the plant's own height, so an obstacle wholly
          // above 10 doesn't cover it.
          const scenix::Ray down{{places[i].x, kRayHeight, places[i].z}, {0, -1, 0}};
          isCovered[i] = obstacles->Cast(down, kRayLength).has_value();
        }
      });
}

void InstancedPlants::RaycastJob::OnJobCompleted() {
  if (!owner.isListening || visibleCount != owner.visible_.size()) return;
  std::vector<int> uncovered;
  for (size_t i = 0; i < isCovered.size(); ++i) {
    // Places were taken from the front of visible_, so i means the same plant there.
    if (!isCovered[i]) uncovered.push_back(static_cast<int>(i));
  }
  owner.Choose(std::move(uncovered));
}

void InstancedPlants::Choose(std::vector<int> visibleItems) {
  // Only the matrices go. The batches stay for the next plants with the same mesh and material,
  // and Draw passes over the empty ones.
  for (InstanceRenderData& batch : batches_) batch.m_matrix.clear();
  const Chosen chosen = chosen_;  // a script may end these plants meanwhile
  chosen(std::move(visibleItems));
}

void InstancedPlants::Enqueue(size_t visibleItem) {
  if (visibleItem >= visible_.size()) return;
  const ItemData& item = *visible_[visibleItem];
  if (static_cast<size_t>(item.m_meshIndex) >= meshes_.size() ||
      static_cast<size_t>(item.m_matIndex) >= materials_.size()) {
    return;
  }
  const auto mesh = meshes_[item.m_meshIndex];
  const auto material = materials_[item.m_matIndex];
  auto batch = std::ranges::find_if(batches_, [&](const InstanceRenderData& each) {
    return each.m_mesh == mesh && each.m_material == material;
  });
  if (batch == batches_.end()) batch = batches_.insert(batch, {mesh, material, {}});
  if (batch->m_matrix.size() == scenix::Drawing::kMostInstances) return;
  batch->m_matrix.push_back(
      scenix::Compose(item.Position(), rotation_, scenix::Vector3(item.m_size.x)));
}

// MAX_DRAW_NUM doesn't apply on this way; only the limit of each batch in Enqueue does.
void InstancedPlants::ChooseAllVisible() {
  std::vector<int> all(visible_.size());
  std::iota(all.begin(), all.end(), 0);
  Choose(std::move(all));
}

void InstancedPlants::Draw() {
  for (const InstanceRenderData& batch : batches_) {
    if (!batch.m_mesh || !batch.m_material || batch.m_matrix.empty()) continue;
    batch.m_material->instancing = true;
    scenix::Drawing::SubmitInstanced({.mesh = batch.m_mesh, .material = batch.m_material},
                                     batch.m_matrix);
  }
}

}  // namespace Vegetation
