#include "tools/diagnostics/spawn_trial.h"

#include <gmock/gmock.h>

#include "world/ecs/test_entities.h"

namespace global {
namespace {

using namespace scenix;
using testing::ElementsAre;

class SpawnTrialTest : public Scenix::Entities::EntityMapTest {
 protected:
  static size_t CountDrawn() {
    Step(2);
    size_t count = 0;
    for (const Draw& draw : Drawn()) count += static_cast<size_t>(draw.instances);
    return count;
  }
};

TEST_F(SpawnTrialTest, ClonesComeAndGo) {
  const auto spawner = SceneObject::Create("Spawner")->AddComponent<SpawnTest>();
  spawner->ClonePrefab();
  spawner->DestroyLastClonedObject();
  EXPECT_THAT(log.Take(), ElementsAre());
  Step();
  EXPECT_THAT(log.Take(), ElementsAre("Error: Prefab is not assigned.",
                                      "Warning: No cloned objects to destroy."));
  EXPECT_EQ(EntityWorld::GetDefault(), world);

  mesh->SetQuad({-99, -99, 198, 198});  // seen wherever it lands
  spawner->prefab = WithMesh(Node("rock"));
  for (int i = 0; i < 3; ++i) spawner->ClonePrefab();
  EXPECT_EQ(CountDrawn(), 3u);
  spawner->DestroyLastClonedObject();
  EXPECT_EQ(CountDrawn(), 2u);
  spawner->DestroyAllClonedObjects();
  EXPECT_EQ(CountDrawn(), 0u);
  EXPECT_THAT(log.Take(), ElementsAre("Log: 2 cloned objects destroyed and list cleared."));
}

TEST_F(SpawnTrialTest, ClonesLandNearTheSpawnerAtFiveTimesTheirSize) {
  const auto spawner = SceneObject::Create("Spawner")->AddComponent<SpawnTest>();
  const Vector3 center(20, 0, 30);
  spawner->GetTransform()->SetPosition(center);
  mesh->SetQuad({-99, -99, 198, 198});
  spawner->prefab = WithMesh(Node("rock"));
  for (int i = 0; i < 20; ++i) spawner->ClonePrefab();
  Step(2);
  const std::vector<Draw> draws = Drawn();
  EXPECT_EQ(draws.size(), 20u);
  for (const Draw& draw : draws) {
    const Vector3 offset = glm::abs(Vector3(draw.toWorld[3]) - center);
    EXPECT_LE(std::max({offset.x, offset.y, offset.z}), 5.001f);
    EXPECT_NEAR(glm::length(draw.toWorld[0]), 5, 1e-3);
  }
}

using SpawnWithoutWorldTest = MapTest;

TEST_F(SpawnWithoutWorldTest, TheFirstSpawnerMakesTheDefaultWorld) {
  EntityWorld::DisposeDefault();
  SceneObject::Create("Spawner")->AddComponent<SpawnTest>();
  Step();
  ASSERT_NE(EntityWorld::GetDefault(), nullptr);
  EXPECT_EQ(EntityWorld::GetDefault()->GetName(), "default");
  EXPECT_THAT(log.Take(), testing::Contains("Warning: start load register.txt"));
  Wexel::AotObjectContainer::ClearAll();
}

}  // namespace
}  // namespace global
