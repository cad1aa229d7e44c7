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

}  // namespace
}  // namespace global
