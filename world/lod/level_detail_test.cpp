/*
 * Drives the zoom through the manager and checks what follows from it: the levels told to a
 * script, the scales taken from curves, the view's corners on the ground and the tiles of the
 * background. Step lets a frame pass, which starts new components and fixes the distance that
 * later zooms are compared with.
 */
#include "world/lod/level_detail.h"

#include "engine/draw/shader.h"
#include "world/camera/world_camera.h"
#include "world/lod/background_repeater.h"
#include "world/lod/client_utils.h"
#include "world/test_map.h"

namespace Druv::Script {
namespace {

using namespace scenix;

class LevelDetailTest : public MapTest {
 protected:
  void ZoomTo(float dxf) {
    // The manager multiplies the two, so the distance becomes dxf itself.
    camera->fieldOfView = 2;
    ClientUtils::GetLodManager()->UpdateLodDistance(camera, dxf / 2);
  }
};

TEST_F(LevelDetailTest, CrossingAThresholdIsToldAgainstTheLastFramesEnd) {
  Give("levels", Make<LevelDetailCamera>());
  Run(R"(
    Same(levels:GetCurrentLodLevel(), 0)
    levels.m_lod_array = {}
    Same(levels:GetCurrentLodLevel(), -1)
    levels.m_lod_array = {300, 600, 1200}
    told = ""
    levels:SetLuaLodChange(function(from, to) told = told .. from .. ">" .. to .. " " end)
    Same(levels:GetLodLevelByDxf(5000), 2)
    Step())");
  // 300 still belongs to level 0 and tells nothing. 300.5 and 1000 are both compared with the 0 of
  // the last frame's end, which gives 0>1 and 0>2.
  for (const float dxf : {300.f, 300.5f, 1000.f}) ZoomTo(dxf);
  Step();
  // Compared with 1000 now: 1100 crosses nothing, and 1300 crosses 1200, which is told as 2>2
  // since there is no higher level.
  for (const float dxf : {1100, 1300}) ZoomTo(dxf);
  Run("Same(told, '0>1 0>2 2>2 ')");
}

TEST_F(LevelDetailTest, CurvesFollowTheZoomUntilTheirComponentIsGone) {
  const auto gone = Make<LevelDetailScale>();
  const auto scale = Make<LevelDetailScale>();
  scale->IsExplore = true;
  scale->m_scale_explore_curve = Curve::Linear(0, 0, 1000, 10);
  const auto scaler = Make<LevelDetailScalerManager>();
  scaler->m_tree_scale_curve = scaler->m_unit_scale_curve = Curve::Linear(0, 0, 1000, 1);
  Step();
  DestroyImmediate(gone);
  ZoomTo(500);
  EXPECT_TRUE(Near(scale->GetTransform()->GetLocalScale(), {5, 5, 5}));
  EXPECT_FLOAT_EQ(Shader::Globals().GetFloat("_TreeScale"), 0.5f);

  Base::StaticVariableCleanupManager::CleanupAll();
  log.Take();
  ZoomTo(1000);
  // The cleanup emptied the manager's handlers, so the zoom to 1000 leaves the value from 500.
  EXPECT_FLOAT_EQ(scaler->unitScale, 0.5f);
}

TEST_F(LevelDetailTest, CornersAboveTheHorizonLieBehindTheCamera) {
  EXPECT_TRUE(Near(ClientUtils::GetCameraCornors(camera, {})[1], {100, 0, -100}));
  camera->GetTransform()->SetEulerAngles({0, 0, 0});
  // The camera now looks level, so the ray of the upper right corner rises and only its opposite
  // meets the ground, to the left and behind.
  EXPECT_TRUE(Near(ClientUtils::GetCameraCornors(camera, {})[2], {-100, 0, -100}));
  EXPECT_EQ(ClientUtils::GetCenterByPos({250, -50}, 100), Vector2(250, 50));
  Run("CS.Druv.Script.ClientUtils.Print({a = 1}, 'it') CS.Druv.Script.ClientUtils.Print(nil, "
      "'no')");
  EXPECT_TRUE(Logged("it  {\"a\":1}"));
}

TEST_F(LevelDetailTest, TheBackgroundStaysUnderTheViewAndBlendsWithTheZoom) {
  const auto view = camera->GetSceneObject()->AddComponent<WorldCamera>();
  view->worldMinX = view->worldMinY = -9000;
  view->worldMaxX = view->worldMaxY = 9000;
  view->OnInit();
  view->OnInitAfter();
  const auto ground = SceneObject::Create("ground");
  const auto tile = Make<MeshRenderer>()->GetSceneObject();
  tile->GetTransform()->SetParent(ground->GetTransform());
  tile->AddComponent<MeshFilter>()->GetMesh()->bounds.extents = {50, 0, 25};
  const auto repeater = Make<global::BackgroundRepeater3DNew>();
  repeater->backgroundPrefab = tile;
  repeater->worldCamera = view;
  Step();
  // Without the template, the renderers found below the ground are the repeater's copies.
  DestroyImmediate(tile);
  const auto tiles = ground->GetComponentsInChildren<MeshRenderer>();

  const struct {
    Vector2 center, firstTile;
  } kSteps[] = {{{450, 0}, {300, -50}},       {{490, 49}, {300, -50}},
                {{510, 51}, {400, 0}},        {{-250, -380}, {-300, -400}},
                {{-150, -260}, {-300, -350}}, {{5000, 130}, {4900, 50}}};
  for (const auto& step : kSteps) {
    view->ViewTerrainPos(step.center.x, step.center.y, WorldCamera::INVALID_FLOAT_VALUE, {});
    std::set<std::pair<float, float>> places, expected;
    for (int i = 0; i < 12; ++i) {
      const Vector3 place = tiles.at(i)->GetTransform()->GetPosition();
      places.emplace(place.x, place.z);
      // Four columns 100 apart and three rows 50 apart, twice the extents of the mesh. Comparing
      // sets leaves open which tile stands in which place.
      expected.emplace(step.firstTile.x + 100 * (i % 4), step.firstTile.y + 50 * (i / 4));
    }
    EXPECT_EQ(places, expected) << step.center.x;
  }

  ZoomTo(2000);
  EXPECT_TRUE(tiles[11]->GetPropertyBlock().IsEmpty());
  ZoomTo(825);
  EXPECT_EQ(tiles[11]->GetPropertyBlock().GetFloat("_BlendFactor"), 0.25f);
  DestroyImmediate(repeater);
  // This change of the zoom comes after the repeater has gone.
  view->SetCameraDxf(400, WorldCamera::INVALID_FLOAT_VALUE, {});
}

}  // namespace
}  // namespace Druv::Script
