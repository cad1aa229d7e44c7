/*
 * Checks both forms of the plants, instanced and as entities, on one small map. Plant makes the
 * component, SeenAt moves the camera, sets its level and collects the places of all that is drawn,
 * and the tests compare these with the places expected. Both forms have to pass the same
 * ExpectPlantsToFollowTheView.
 */
#include <set>

#include "engine/physics/colliders.h"
#include "world/ecs/test_entities.h"
#include "world/lod/client_utils.h"
#include "world/lod/level_detail.h"
#include "world/vegetation/vegetation_instance_render.h"

namespace Vegetation {
namespace {

using namespace scenix;
using Places = std::set<std::pair<float, float>>;

// Five by five chunks, 300 apart from the origin on. The first level has a plant in the middle of
// each; the second one, beside it, in the first only. The camera sees one chunk at a time.
class VegetationTest : public Scenix::Entities::EntityMapTest {
 protected:
  VegetationTest() {
    data->m_meshLst = {mesh};
    data->m_matLst = {Create<Material>()};
    data->m_lodDataLst = {{0, {}}, {1, {}}};
    for (int chunk = 0; chunk < 25; ++chunk) {
      // The division is between whole numbers: chunk 7 gives 7 / 5 = 1 and 7 % 5 = 2, so its
      // centre is x = 300, z = 600.
      const Vector2 center(chunk / 5 * 300, chunk % 5 * 300);
      data->m_lodDataLst[0].m_chunkDataLst.push_back({chunk, center, {{center, Vector3(2)}}});
      data->m_lodDataLst[1].m_chunkDataLst.push_back({chunk, center, {}});
    }
    // The second plant has no size and asks for mesh 9 of a list of one. It must not be drawn, so
    // only {5, 0} is expected at this level.
    data->m_lodDataLst[1].m_chunkDataLst[0].m_itemDataLst = {{{5, 0}, Vector3(2)},
                                                             {{6, 0}, {}, 0, 9}};
    Make<Druv::Script::LevelDetailCamera>()->m_lod_array = {10, 20, 30, 40};
  }
  // Turns the switch off again, so that a later test doesn't get entities unasked.
  ~VegetationTest() override { Utility::EnableVegetationEcs(false); }

  Ref<VegetationInstanceRender> Plant() {
    const auto object = SceneObject::Create("plants");
    // Inactive while its fields are set, because Awake gives up without m_instanceData. Layers {1,
    // 2} give camera level 1 the first density, level 2 the second and level 3 none.
    object->SetActive(false);
    const auto render = object->AddComponent<VegetationInstanceRender>();
    render->m_instanceData = data;
    render->m_slg_lod_layer = {1, 2};
    render->m_cullLayer = Layers::Bit(3);
    object->SetActive(true);
    Step();
    return render;
  }
  Places SeenAt(float x, float z, int level) {
    camera->GetTransform()->SetPosition({x, 100, z});
    // For level 1 this is 15 / 90, with 15 midway between the bounds 10 and 20 of m_lod_array.
    Druv::Script::ClientUtils::GetLodManager()->UpdateLodDistance(camera, (10.f * level + 5) / 90);
    // Culling runs in jobs whose outcome is used in a later frame, so a single step could still
    // show the view before.
    for (int frame = 0; frame < 8; ++frame) {
      Step();
      Jobs::CompleteAll();
    }
    Places places;
    for (const Draw& draw : Drawn()) {
      // A draw with a negative firstMatrix is placed by its own toWorld. Column 3 of a matrix
      // holds the place, and the set merges plants drawn more than once.
      if (draw.firstMatrix < 0) places.emplace(draw.toWorld[3].x, draw.toWorld[3].z);
      for (const Matrix4& matrix : Drawing::GetMatrices(draw))
        places.emplace(matrix[3].x, matrix[3].z);
    }
    return places;
  }
  void ExpectPlantsToFollowTheView() {
    EXPECT_EQ(SeenAt(0, 0, 1), (Places{{0, 0}}));
    EXPECT_EQ(SeenAt(0, 0, 2), (Places{{5, 0}}));
    EXPECT_EQ(SeenAt(0, 0, 3), Places());
    for (const auto& [x, z] : Places{{300, 0}, {600, 900}, {1200, 1200}, {0, 1200}}) {
      EXPECT_EQ(SeenAt(x, z, 1), (Places{{x, z}}));
    }
  }

  Ref<InstanceData> data = Create<InstanceData>();
};

TEST_F(VegetationTest, InstancedPlantsFollowTheViewAndGiveWayToObstacles) {
  const auto render = Plant();
  ExpectPlantsToFollowTheView();
  // The switch is off here, so BuildEntities must have returned false without leaving any entity
  // behind.
  EXPECT_EQ(store.GetCount(), 0u);
  // Layer 3 is the one in the mask that Plant sets, and the box stands at the origin, on the plant
  // expected there.
  Make<BoxCollider>()->GetSceneObject()->SetLayer(3);
  EXPECT_EQ(SeenAt(0, 0, 1), Places());

  camera->GetTransform()->SetPosition({300, 100, 0});
  render->Update();
  DestroyImmediate(render);  // while its jobs run
  JobHandleManger::Instance().OnLateUpdate();
}

// The switch and the shader are both needed for BuildEntities to succeed. The count of 27 equals
// the 25 plants of the first level plus the two of the second.
TEST_F(VegetationTest, PlantsAsEntitiesFollowTheViewAndEndWithTheirComponent) {
  Utility::EnableVegetationEcs(true);
  Create<Shader>("Custom/VegetationEcs");
  data->m_matLst[0]->SetRenderQueue(3001);
  const auto render = Plant();
  EXPECT_EQ(store.GetCount(), 27u);
  EXPECT_EQ(data->m_matLst[0]->GetRenderQueue(), 2990);
  ExpectPlantsToFollowTheView();
  render->SetEnabled(false);
  // Holds without another step, as OnDisable passes -1 to the renderer at once.
  EXPECT_TRUE(Drawn().empty());

  DestroyImmediate(render);
  Plant();
  // Still 27 and not 54: the step in Plant has let the cleanup system remove the first component's
  // entities.
  EXPECT_EQ(store.GetCount(), 27u);
  EXPECT_EQ(SeenAt(0, 0, 2), (Places{{5, 0}}));
}

TEST_F(VegetationTest, OtherEntitiesWithTheSameComponentsAreNotHiddenWithThePlants) {
  Utility::EnableVegetationEcs(true);
  Create<Shader>("Custom/VegetationEcs");
  Plant();
  const Entity stone =
      store.Create(DrawnArchetype() | ArchetypeOf<LocalTransform, MaterialFloat4, DepthSorted>());
  store.Set(stone, RenderMeshArray{std::make_shared<RenderMeshArray::Lists>(
                       RenderMeshArray::Lists{data->m_matLst, data->m_meshLst})});
  // At level 3 no plant is drawn, so {0, 0} can only be the stone.
  EXPECT_EQ(SeenAt(0, 0, 3), (Places{{0, 0}}));
}

// The second Update may find the culling for x = 300 still running. SeenAt then leaves the camera
// at 600, where the distance moved is 0, so the view is culled only because the plants still owe
// it.
TEST_F(VegetationTest, AViewThatComesToRestWhileTheLastCullingRunsIsCulledToo) {
  const auto render = Plant();
  SeenAt(0, 0, 1);
  for (const float x : {300, 600}) {
    camera->GetTransform()->SetPosition({x, 100, 0});
    render->Update();
  }
  EXPECT_EQ(SeenAt(600, 0, 1), (Places{{600, 0}}));
}

TEST_F(VegetationTest, EachPlantIsDrawnByAStepThatScriptsCanReplace) {
  Plant();
  Run("hotfix(CS.Vegetation.VegetationInstanceRender, 'RenderEnQueue', function(_, i) last = i "
      "end)");
  // The replacement only notes the index and passes nothing on, so nothing is drawn. The index 0
  // is that of the first chunk's plant.
  EXPECT_EQ(SeenAt(0, 0, 1), Places());
  Run("Same(last, 0)");
}

}  // namespace
}  // namespace Vegetation
