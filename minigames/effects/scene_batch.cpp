/*
 * Turns the items of a SceneBatchData into entities, one for each item and in the same order.
 * Awake finds the world and makes a prototype; Start copies it for all items and then gives each
 * copy its own place, mesh and material. The world is held weakly, so the batch does not keep it
 * alive, and an empty world_ also tells Start that Awake gave up. OnDestroy removes the copies and
 * the prototype if the world still exists.
 */
#include "minigames/effects/scene_batch.h"

#include "engine/base/log.h"
#include "engine/entity/entity_world.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace MiniGame {

using namespace scenix;

namespace {

// An index past the end gives null instead of reading outside the list: with three assets, index 3
// is already null.
template <class T>
Ref<T> At(const std::vector<Ref<T>>& assets, size_t index) {
  return index < assets.size() ? assets[index] : nullptr;
}

}  // namespace

void SceneBatchRuntime::Awake() {
  if (!m_sceneBatchData) return Log::Error("SceneBatchData is null!");
  const SharedRef<EntityWorld> world = EntityWorld::GetDefault();
  if (world == nullptr) return Log::Error("there is no default entity world for the scene's batch");
  world_ = world;
  CreatePrototypeEntity();
}

// Needs a live world, as does InstantiateEntities; Awake has just found one, and Start tests for
// it.
void SceneBatchRuntime::CreatePrototypeEntity() {
  EntityStore& store = SharedRef(world_.lock())->GetStore();
  m_prototypeEntity = store.Create(DrawnArchetype() | ArchetypeOf<Prefab, MaterialFloat4>());
}

void SceneBatchRuntime::Start() {
  if (!m_sceneBatchData || m_sceneBatchData->m_sceneItemDataLst.empty()) {
    return Log::Warning("[SceneBatchRuntime] 没有场景物体需要实例化！");
  }
  if (!world_.expired()) InstantiateEntities();
}

void SceneBatchRuntime::InstantiateEntities() {
  EntityStore& store = SharedRef(world_.lock())->GetStore();
  const SceneBatchData& data = *m_sceneBatchData;
  // What all have in common is copied with the prototype.
  using Lists = RenderMeshArray::Lists;
  // The items' indices point into these two lists, so their order must stay that of the data. Both
  // settings have to be on the prototype before Instantiate, or the copies would lack them.
  store.Set(m_prototypeEntity,
            RenderMeshArray{std::make_shared<Lists>(Lists{data.m_materialList, data.m_meshList})});
  store.Set(m_prototypeEntity, RenderFilterSettings{.Layer = GetSceneObject()->GetLayer()});
  // The size is set first because Instantiate is told no other count.
  m_entities.resize(data.m_sceneItemDataLst.size());
  store.Instantiate(m_prototypeEntity, m_entities);

  const Transform& place = *GetTransform();
  const Vector3 scale = place.GetLossyScale();
  // Worked out once for all items. The item's own matrix stands to the right of it and so applies
  // first: with the batch at x = 10, scaled by 2 and not rotated, an item at x = 1 lands at x =
  // 12.
  const Matrix4 toWorld = Compose(place.GetPosition(), place.GetRotation(), scale);
  for (size_t i = 0; i < m_entities.size(); ++i) {
    const SceneItemData& item = data.m_sceneItemDataLst[i];
    const Entity entity = m_entities[i];
    store.Set(entity, LocalToWorld{toWorld * Compose(item.m_localPosition, item.m_localRotation,
                                                     item.m_localScale)});
    store.Set(entity, MaterialMeshInfo{.Material = item.m_materialIndex, .Mesh = item.m_meshIndex});
    const Ref<Material> material = At(data.m_materialList, item.m_materialIndex);
    // Only the exact tag Transparent adds DepthSorted; a missing material adds nothing.
    if (material && material->GetTag("RenderType", "Opaque") == "Transparent") {
      store.Set(entity, DepthSorted{});
    }
    if (const Ref<Mesh> mesh = At(data.m_meshList, item.m_meshIndex)) {
      const Vector3 size = scale * item.m_localScale;
      store.Set(entity, RenderBounds{{mesh->bounds.center * size, mesh->bounds.extents * size}});
    }
  }
}

// If the world has gone there is no store left to ask, and only the list is emptied.
void SceneBatchRuntime::OnDestroy() {
  if (const auto world = world_.lock()) {
    world->GetStore().Destroy(m_entities);
    world->GetStore().Destroy(m_prototypeEntity);
  }
  m_entities = {};
}

// Each column loses its fourth number: a last column of 5, 6, 7, 1 becomes 5, 6, 7. For a matrix
// made of position, rotation and scale nothing is lost, as its last row is always 0, 0, 0, 1.
Matrix3x4 RenderBatchUtil::Float4ToFloat3Matrix(const Matrix4& float4x4Matrix) {
  return {float4x4Matrix[0], float4x4Matrix[1], float4x4Matrix[2], float4x4Matrix[3]};
}

namespace {

const auto kItem = Register<SceneItemData>()
                       .Field<&SceneItemData::m_localPosition>()
                       .Field<&SceneItemData::m_localRotation>()
                       .Field<&SceneItemData::m_localScale>()
                       .Field<&SceneItemData::m_meshIndex>()
                       .Field<&SceneItemData::m_materialIndex>();

const auto kData = Register<SceneBatchData, DataAsset>()
                       .Field<&SceneBatchData::m_sceneItemDataLst>()
                       .Field<&SceneBatchData::m_meshList>()
                       .Field<&SceneBatchData::m_materialList>();

const auto kRuntime =
    Register<SceneBatchRuntime, Component>().Field<&SceneBatchRuntime::m_sceneBatchData>();

const auto kColumns = Register<Matrix3x4>()
                          .Field<&Matrix3x4::c0>()
                          .Field<&Matrix3x4::c1>()
                          .Field<&Matrix3x4::c2>()
                          .Field<&Matrix3x4::c3>();
const auto kBatchUtil =
    Register<RenderBatchUtil>().Method<&RenderBatchUtil::Float4ToFloat3Matrix>();

}  // namespace

// Being a static member, this may name the private methods in its initializer, which a constant
// outside the class could not. It stands below kRuntime so that the class is registered before it
// is extended.
const bool SceneBatchRuntime::kSteps = Extend<SceneBatchRuntime>()
                                           .Step<&SceneBatchRuntime::CreatePrototypeEntity>()
                                           .Step<&SceneBatchRuntime::InstantiateEntities>();

}  // namespace MiniGame
