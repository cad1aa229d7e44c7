/*
 * Gives the map's plants one of two forms when the component awakes, then keeps that form in step
 * with the camera's level. LODChange turns the level into a density, CurLod. The section system is
 * told of it at once, whereas InstancedPlants take it up in the next Update, which also culls and
 * draws. With entities plants_ stays null, so Update and LateUpdate do nothing, and OnDestroy
 * leaves the entities to the cleanup system.
 */
#include "world/vegetation/vegetation_instance_render.h"

#include <algorithm>
#include <utility>

#include "core/util/shader_collection_warm_up.h"
#include "engine/base/walk.h"
#include "engine/math/rotation.h"
#include "engine/object/register.h"
#include "world/ecs/entity_hybrid_utility.h"
#include "world/lod/level_detail.h"

namespace Vegetation {

using Druv::Script::LevelDetailCamera;
using scenix::Ref;
using Render = VegetationInstanceRender;
using namespace Scenix::Entities;

namespace {
constexpr int kQueueBeforeTransparent = 2990;
}

void Render::Awake() {
  if (!m_instanceData) return;
  if (!BuildEntities()) InitInstanceData();
  Instance = this;
}

// Checks all it needs before it changes a material or the world, so that on false Awake can build
// InstancedPlants from untouched data.
bool Render::BuildEntities() {
  const auto shader = Druv::Render::ShaderCollectionWarmUp::Find("Custom/VegetationEcs");
  const auto world = scenix::EntityWorld::GetDefault();
  if (!shader || !world || !EntityHybridUtility::GetVegetationEcs()) return false;

  for (const auto& material : m_instanceData->m_matLst) {
    if (!material) continue;
    material->SetShader(shader);
    material->instancing = true;
    // This changes the data's own materials, not copies. A queue of 3001 becomes 2990, while one
    // equal to kTransparentQueue stays.
    if (material->GetRenderQueue() > scenix::Shader::kTransparentQueue) {
      material->SetRenderQueue(kQueueBeforeTransparent);
    }
  }
  tree_ = std::make_shared<QuadTree>(world->GetStore(), *m_instanceData,
                                     scenix::FromEuler(m_objectRotation));
  world_ = world;
  // SetTree also puts the level at -1, so the system culls nothing until OnEnable or LODChange
  // sets one.
  world->GetOrCreate<VegetationSectionSystem>()->SetTree(tree_);
  world->GetOrCreate<VegetationCleanupSystem>();
  return true;
}

// A later component may have put its own tree in the shared system. The comparison then gives
// null, so this one can't change the other's level or take its tree away.
scenix::SharedRef<VegetationSectionSystem> Render::FindSections() const {
  const auto world = world_.lock();
  const auto sections = world ? world->Find<VegetationSectionSystem>() : nullptr;
  return sections && sections->GetTree() == tree_ ? sections : nullptr;
}

// Each plant goes through RenderEnQueue instead of straight to plants_, which lets a script
// replace that step.
void Render::InitInstanceData() {
  const auto enqueue = [this](const std::vector<int>& items) {
    for (const int item : scenix::Walk(items)) RenderEnQueue(item);
  };
  plants_ = std::make_unique<InstancedPlants>(*m_instanceData, scenix::FromEuler(m_objectRotation),
                                              enqueue);
}

void Render::OnEnable() {
  if (plants_) plants_->isListening = true;
  // Needed again at each enabling: OnDisable sets the system to -1 but leaves CurLod as it was.
  if (const auto sections = FindSections()) sections->SetViewLodIndex(CurLod);
  if (const auto levels = LevelDetailCamera::instance) {
    levels->AddLodChange(scenix::Bind<&Render::LODChange>(Ref(this)));
  }
}

void Render::OnDisable() {
  if (plants_) plants_->isListening = false;
  if (const auto sections = FindSections()) sections->SetViewLodIndex(-1);
  if (const auto levels = LevelDetailCamera::instance) {
    levels->RemoveLodChange(scenix::Bind<&Render::LODChange>(Ref(this)));
  }
}

// Takes the first entry that is not below cur: with {1, 2}, levels 0 and 1 give density 0, level 2
// gives 1 and level 3 gives -1. The entries must ascend, as in {2, 1} the second would never be
// chosen. An empty list gives -1.
void Render::LODChange(int, int cur) {
  const auto serving =
      std::ranges::find_if(m_slg_lod_layer, [&](int highest) { return highest >= cur; });
  CurLod =
      serving == m_slg_lod_layer.end() ? -1 : static_cast<int>(serving - m_slg_lod_layer.begin());
  if (const auto sections = FindSections()) sections->SetViewLodIndex(CurLod);
}

void Render::Start() {
  RenderCamera = scenix::Camera::GetMain();
}

void Render::Update() {
  if (!plants_ || !RenderCamera || CurLod < 0) return;
  // Stored ahead of the condition below, whose short circuit could otherwise skip it.
  const bool isNewLevel = std::exchange(plants_->level, CurLod) != CurLod;
  // EnableUpdateData stands first because it also records the camera's position. OwesCulling
  // serves a camera that has stopped before its last view was culled.
  if (EnableUpdateData() || isNewLevel || plants_->OwesCulling())
    plants_->StartCulling(*RenderCamera);
  plants_->StartRays(m_cullLayer);
  InstanceRender();
}

void Render::LateUpdate() {
  if (plants_) JobHandleManger::Instance().OnLateUpdate();
}

// The first call measures from infinity and so gives true. Each call stores the position, so a
// second one in the same frame would measure 0.
bool Render::EnableUpdateData() {
  const scenix::Vector3 position = RenderCamera->GetTransform()->GetPosition();
  const float way = glm::distance(position, std::exchange(lastCameraPosition_, position));
  return !m_enable_optimization || !plants_ || !plants_->HasBatches() ||
         way >= m_update_distance_threshold;
}

void Render::InstanceRender() {
  if (plants_) plants_->Draw();
}

void Render::DontCullRender() {
  if (plants_) plants_->ChooseAllVisible();
}

void Render::RenderEnQueue(int itemIndex) {
  if (plants_) plants_->Enqueue(static_cast<size_t>(itemIndex));
}

// FindSections compares with tree_, so it must run before tree_ is cleared, and SetTree(nullptr)
// waits for the culling job before the entities go. The tag shares the tree, which keeps its list
// of entities alive until the cleanup system has read it.
void Render::OnDestroy() {
  plants_ = nullptr;
  if (const auto sections = FindSections()) sections->SetTree(nullptr);
  if (const auto world = world_.lock()) {
    world->GetStore().Set(world->GetStore().Create(0), VegetationCleanupRequestTag{tree_});
  }
  tree_ = nullptr;
}

namespace {
const auto kRender = scenix::Register<Render, scenix::Component>()
                         .Field<&Render::Instance>()
                         .Field<&Render::m_instanceData>()
                         .Field<&Render::m_instanceData>("InstanceData")
                         .NotStored()
                         .Field<&Render::m_objectRotation>()
                         .Field<&Render::m_cullLayer>()
                         .Field<&Render::m_slg_lod_layer>()
                         .Field<&Render::m_enable_optimization>()
                         .Field<&Render::m_update_distance_threshold>()
                         .Field<&Render::CurLod>()
                         .NotStored()
                         .Field<&Render::RenderCamera>()
                         .NotStored()
                         .Method<&Render::LODChange>()
                         .Method<&Render::InitInstanceData>()
                         .Method<&Render::EnableUpdateData>()
                         .Method<&Render::InstanceRender>()
                         .Method<&Render::DontCullRender>()
                         .Method<&Render::RenderEnQueue>();
}

}  // namespace Vegetation
