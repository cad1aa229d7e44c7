#include "tools/diagnostics/spawn_trial.h"

#include "engine/base/log.h"
#include "engine/base/walk.h"
#include "engine/entity/entity_world.h"
#include "engine/math/chance.h"
#include "engine/object/register.h"
#include "engine/scene/scenes.h"
#include "luahost/bridge/aot_object_container.h"
#include "world/ecs/entity_hybrid_utility.h"

namespace global {

using namespace scenix;
using Scenix::Entities::EntityHybridUtility;

void SpawnTest::Start() {
  if (EntityWorld::GetDefault()) return;
  Wexel::AotObjectContainer::RegisterMethodsFromConfig({});
  EntityWorld::CreateDefault("default");
}

void SpawnTest::ClonePrefab() {
  StartRoutine(ClonePrefabCoroutine());
}

void SpawnTest::DestroyAllClonedObjects() {
  StartRoutine(DestroyAllClonedObjectsCoroutine());
}

void SpawnTest::DestroyLastClonedObject() {
  StartRoutine(DestroyLastClonedObjectCoroutine());
}

Routine SpawnTest::ClonePrefabCoroutine() {
  constexpr float kReach = 5;
  constexpr float kScale = 5;
  constexpr int kTimeProperty = 1;
  co_await NextFrame();
  if (!prefab) {
    Log::Error("Prefab is not assigned.");
    co_return;
  }
  const Entity entity = EntityHybridUtility::Instantiate(prefab, 0, 0, false, 0);
  Vector3 place = GetTransform()->GetPosition();
  for (int axis = 0; axis < 3; ++axis) place[axis] += Chance::Between(-kReach, kReach);
  EntityHybridUtility::SetLocalTransform(entity, place.x, place.y, place.z, 0, kScale);
  EntityHybridUtility::SetMaterialFloat4(entity, kTimeProperty, Scenes::GetTimeSinceLoad(), 0, 0,
                                         0);
  clonedObjects.push_back(entity);
}

Routine SpawnTest::DestroyAllClonedObjectsCoroutine() {
  co_await NextFrame();
  if (!HasClones()) co_return;
  for (const Entity entity : Walk(clonedObjects)) EntityHybridUtility::DestroyEntity(entity);
  Log::Info("{0} cloned objects destroyed and list cleared.", clonedObjects.size());
  clonedObjects.clear();
}

Routine SpawnTest::DestroyLastClonedObjectCoroutine() {
  co_await NextFrame();
  if (!HasClones()) co_return;
  EntityHybridUtility::DestroyEntity(clonedObjects.back());
  clonedObjects.pop_back();
}

bool SpawnTest::HasClones() const {
  if (clonedObjects.empty()) Log::Warning("No cloned objects to destroy.");
  return !clonedObjects.empty();
}

namespace {
const auto kSpawnTest = Register<SpawnTest, Component>()
                            .Field<&SpawnTest::prefab>()
                            .Method<&SpawnTest::ClonePrefab>()
                            .Method<&SpawnTest::DestroyAllClonedObjects>()
                            .Method<&SpawnTest::DestroyLastClonedObject>();
}  // namespace

const bool SpawnTest::kSteps = scenix::Extend<SpawnTest>()
                                   .Step<&SpawnTest::ClonePrefabCoroutine>()
                                   .Step<&SpawnTest::DestroyAllClonedObjectsCoroutine>()
                                   .Step<&SpawnTest::DestroyLastClonedObjectCoroutine>();

}  // namespace global
