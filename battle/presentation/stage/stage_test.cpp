/*
 * Exercises the stage components on a running test stage: camera focus, light groups, time scale,
 * material catalogue, dim plane and node snapshots. Tests move time on with Pass and then look at
 * the components, and they compare reported errors as whole lists, so an extra error fails them as
 * well. The dim plane and snapshot fixtures build their scene objects in SetUp. Switches and time
 * scales outlive a single test, which is why those that change them put them back.
 */
#include "battle/playback/player/role_id_set.h"
#include "battle/presentation/stage/dim_plane.h"
#include "battle/presentation/stage/lensrig_controller.h"
#include "battle/presentation/stage/light_controller.h"
#include "battle/presentation/stage/material_asset.h"
#include "battle/presentation/stage/node_snapshot_manager.h"
#include "battle/presentation/stage/time_scale_controller.h"
#include "battle/presentation/test_stage.h"
#include "core/config/config.h"
#include "engine/draw/camera.h"
#include "engine/draw/mesh.h"
#include "engine/draw/render_target.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/rig/target_group.h"
#include "engine/scene/layers.h"
#include "engine/scene/scenes.h"

namespace Druv::Battle {
namespace {

using scenix::Ref;
using scenix::SceneObject;
using scenix::Vector2;
using testing::ElementsAre;
using testing::HasSubstr;

using StageTest = TestStage;

TEST_F(StageTest, TheFocusRecoversAndOnlyTheCentreOutlastsTheBattle) {
  LensrigController& rig = *player->lensrigController;
  const auto& members = rig.targetGroup->members;
  const auto centre = SceneObject::Create("Center")->GetTransform();
  rig.Add(centre, 4);
  rig.Add(SceneObject::Create("Last")->GetTransform(), 4);
  rig.DefendFouces(NodeOf(7));
  // A reference into the group's own list, read before later calls change that list.
  const auto& defender = members.at(rig.targetGroup->FindMember(NodeOf(7)->GetTransform()));
  EXPECT_EQ(std::pair(defender.weight, defender.radius), std::pair(1.5f, 2.0f));
  rig.Recover();
  // Recover applies to the whole group, including the two members added with a radius of 4.
  for (const auto& member : members)
    EXPECT_EQ(std::pair(member.weight, member.radius), std::pair(1.0f, 0.5f));
  rig.Stop();
  ASSERT_EQ(members.size(), 1u);
  // Taking out the centre must empty the group for the error below to appear, which proves that
  // the one survivor of Stop was the centre.
  rig.targetGroup->RemoveMember(centre);
  rig.SkillFouces(NodeOf(7));
  EXPECT_THAT(TakeErrors(), ElementsAre("Error: LensrigTargetGroup目标组为空"));
}

TEST_F(StageTest, OneGroupOfLightsIsOnInEachLayer) {
  const auto lights = SceneObject::Create("Lights")->AddComponent<LightController>();
  // There are no groups yet, so this gives the first of the two errors expected at the end.
  lights->SwitchLight(0);
  using Layer = LightController::ConflictType;
  // Group 0 has the skill layer to itself, while groups 1 and 2 compete for the node layer.
  for (const auto layer : {Layer::skill, Layer::node, Layer::node}) {
    const auto light = SceneObject::Create("Light")->AddComponent<scenix::Light>();
    lights->lightGroup.push_back(std::make_shared<LightGroup>(LightGroup{light, {}, true, layer}));
  }
  // One digit for each group in list order: "010" means that only group 1 is lit.
  const auto lit = [&] {
    std::string groups;
    for (const auto& group : lights->lightGroup)
      groups += group->mainLight->IsActiveAndEnabled() ? '1' : '0';
    return groups;
  };
  lights->startOn = 1;
  // The first frame runs Start, which darkens all three lights and then lights group 1.
  Pass(kFrame);
  EXPECT_EQ(lit(), "010");
  EXPECT_EQ(lights->lightGroup[1]->mainLight->shadows, scenix::LightShadows::Hard);
  // Group 0 joins group 1 because their layers differ; group 2 replaces group 1 in the shared
  // layer; asking for it again leaves it on; index 3 has no group and changes nothing but the
  // error list.
  for (const auto& [index, expected] : {std::pair(0, "110"), {2, "101"}, {2, "101"}, {3, "101"}}) {
    lights->SwitchLight(index);
    EXPECT_EQ(lit(), expected);
  }
  // Group 1 is already dark. Its index stands for the node layer, so it is group 2 that goes out.
  lights->TurnOffLight(1);
  EXPECT_EQ(lit(), "100");
  EXPECT_THAT(TakeErrors(), ElementsAre("Error: Light group has none",
                                        "Error: Can't find light group，index =3"));
}

TEST_F(StageTest, ALightThatIsAskedForBeforeTheFirstFrameStaysOn) {
  const auto lights = SceneObject::Create("Lights")->AddComponent<LightController>();
  const auto light = SceneObject::Create("Light")->AddComponent<scenix::Light>();
  lights->lightGroup = {std::make_shared<LightGroup>(LightGroup{light, {}})};
  // Start has not run yet and would turn every light off; the request made here has to survive
  // that, with startOn left at -1.
  lights->SwitchLight(0);
  Pass(kFrame);
  EXPECT_TRUE(light->IsActiveAndEnabled());
}

TEST(TimeScale, IsThePlainOneAgainWhenTheGameStartsOver) {
  auto& controller = *Script::TSControllerManeger::Instance();
  // This scale of 0 must not outlast the start over; if it did, the final reset could not give 1.
  controller.SetTimeScaleByGame(0);
  scenix::Scenes::AddSource("again.scene", R"({"objects": []})");
  scenix::Scenes::StartOver([] { scenix::Scenes::LoadAsync("again"); });
  scenix::FrameLoop::Step(0);
  controller.SetTimeScaleByTimelineTrack(0.5f, 1);
  EXPECT_EQ(scenix::Time::GetScale(), 0.5f);
  controller.ResetSaveTimeScale();
  EXPECT_EQ(scenix::Time::GetScale(), 1);
  // This test has no fixture to tidy up after it, so it resets the frame loop itself.
  scenix::FrameLoop::Reset();
}

TEST_F(StageTest, ACatalogueKeepsTheFirstMaterialOfAName) {
  auto* catalogue = scenix::Create<MaterialAsset>();
  auto *first = scenix::Create<scenix::Material>(), *second = scenix::Create<scenix::Material>();
  catalogue->SetName("Looks");
  first->SetName("Stone");
  second->SetName("Stone");
  // The null sits at index 1 and the second Stone at index 2, so the errors below come in that
  // order.
  catalogue->AddMatetialList({first, nullptr, second});
  EXPECT_FALSE(catalogue->GetMatetialByName("Stone"));
  catalogue->OnLoaded();
  EXPECT_EQ(catalogue->GetMatetialByName("Stone").Get(), first);
  // Three entries make 2 the last index, and 3 the first one outside.
  EXPECT_THROW(catalogue->GetMatetialByIndex(3), scenix::Error);
  EXPECT_THAT(TakeErrors(),
              ElementsAre("Error: [Looks]MaterialAsset中有Material为空！",
                          "Error: [Looks]MaterialAsset中已存在名叫[Stone]的Material！"));
}

class MaterialCatalogue : public TestBattle {
 protected:
  // The bundle holds a catalogue whose single entry is null, and its JSON gives no name.
  MaterialCatalogue()
      : TestBattle({{"bundles/looks.data.json",
                     R"({"class": "MaterialAsset", "fields": {"m_MaterialList": [null]}})"}}) {}
};

TEST_F(MaterialCatalogue, OneOutOfABundleReportsUnderItsName) {
  RunScript(
      "CS.Druv.Base.AssetLoader.LoadAssetAsync('looks', '', function(it) name = it.name end)");
  // The script sets the global in its callback, so waiting for it means waiting for the load. The
  // error then shows that the asset already had its bundle's name when OnLoaded ran.
  ASSERT_TRUE(game.RunUntil([&] { return Global<std::string>("name").has_value(); }));
  EXPECT_THAT(TakeErrors(), ElementsAre("Error: [looks]MaterialAsset中有Material为空！"));
}

class DimPlaneTest : public TestStage {
 protected:
  // Puts the plane below the player and the renderer on the player's own object, then registers
  // role 7 from a script, with Jumpout as the layer it moves to while dimmed.
  void SetUp() override {
    TestStage::SetUp();
    Base::Config::EnableDimEffect = true;
    const Object object = SceneObject::Create("DimPlane");
    object->GetTransform()->SetParent(player->GetTransform());
    object->AddComponent<DimPlaneConfig>();
    sprite = object->AddComponent<scenix::SpriteRenderer>();
    dim = player->GetSceneObject()->AddComponent<DimPlaneRenderer>();
    RunScript(R"(
      dim = player.sceneObject:GetComponent("DimPlaneRenderer")
      dim:SetBattlePlayer(player)
      local info = CS.Druv.Battle.DimPlaneRenderer.DimRendererInfo()
      info.roleId, info.rootObj = 7, player:GetRole(7, true).roleGO
      info.dimSortingLayerName, info.dimPlaneRenderer = "Jumpout", dim
      dim:AddDimObject(info))");
  }
  void TearDown() override {
    // A test may have left the switch off; it is on again for Clear and goes off afterwards for
    // the tests that follow.
    Base::Config::EnableDimEffect = true;
    dim->Clear();
    Base::Config::EnableDimEffect = false;
    scenix::Time::SetScale(1);
  }

  std::string Layer() const {
    return RoleOf(7)->roleGO->GetComponentInChildren<scenix::Renderer>()->GetSortingLayerName();
  }
  int FramesOfFade() {
    int frames = 0;
    // The limit turns a fade that does not end into a wrong count instead of an endless loop.
    for (; dim->IsFading() && frames < 100; ++frames) Pass(kFrame);
    return frames;
  }

  Ref<scenix::SpriteRenderer> sprite;
  Ref<DimPlaneRenderer> dim;
};

TEST_F(DimPlaneTest, TheLitStandInFrontFromBeforeItDarkensUntilItIsGone) {
  int ends = 0;
  const DimPlaneRenderer::Action count = [&] { ++ends; };
  player->lightTargetsSet->Add(7);
  // The same action is handed in here and again with the fade, yet it is expected to run once in
  // all, even after the second fade.
  dim->AddAnimationCompleteAction(count);
  EXPECT_TRUE(dim->SetDimPlaneActive(true, false, count));
  Pass(kFrame);
  EXPECT_EQ(Layer(), "Jumpout");
  // One frame adds 0.0625, so the full 0.75 takes 12 frames: this one and the 11 counted next.
  EXPECT_FLOAT_EQ(sprite->color.a, 0.0625f);
  EXPECT_EQ(FramesOfFade(), 11);
  EXPECT_EQ(sprite->color.a, 0.75f);

  // The fade follows the scaled time: at double speed the 12 frames become 6.
  scenix::Time::SetScale(2);
  dim->SetDimPlaneActive(false, false, nullptr);
  player->lightTargetsSet->Clear();
  // Asked for in the middle of the fade, the reset waits: role 7 stays in front until the plane
  // has gone.
  dim->ResetSortingLayer(false);
  EXPECT_EQ(Layer(), "Jumpout");
  EXPECT_EQ(FramesOfFade(), 6);
  EXPECT_EQ(Layer(), "Default");
  EXPECT_FALSE(sprite->IsEnabled());
  EXPECT_EQ(ends, 1);
}

TEST_F(DimPlaneTest, AFadeBeginsAgainTurnsRoundOrIsCutShort) {
  dim->SetDimPlaneActive(true, false, nullptr);
  Pass(4 * kFrame);
  dim->SetDimPlaneActive(true, false, nullptr);
  Pass(6 * kFrame);
  // Six frames of 0.0625 give 0.375. The second call began again from zero; carrying on would have
  // given 0.625 after ten frames.
  EXPECT_FLOAT_EQ(sprite->color.a, 0.375f);
  dim->SetDimPlaneActive(false, false, nullptr);
  Pass(6 * kFrame);
  // Turning round starts from the present 0.375 and takes the full 12 frames, so half of it is
  // left after six.
  EXPECT_FLOAT_EQ(sprite->color.a, 0.1875f);
  dim->SetDimPlaneActive(true, true, nullptr);
  EXPECT_EQ(sprite->color.a, 0.75f);
  EXPECT_TRUE(dim->IsDim() && !dim->IsFading());
}

TEST_F(DimPlaneTest, WithoutItsSwitchOrItsPlaneItRefuses) {
  dim->AddDimObject(std::make_shared<DimPlaneRenderer::DimRendererInfo>());
  scenix::DestroyImmediate(sprite->GetSceneObject());
  EXPECT_FALSE(dim->SetDimPlaneActive(true, false, nullptr));
  Base::Config::EnableDimEffect = false;
  // With the switch off the refusal is silent: the list below has just the errors of the empty
  // info and the missing plane.
  EXPECT_FALSE(dim->SetDimPlaneActive(true, false, nullptr));
  EXPECT_THAT(TakeErrors(),
              ElementsAre("Error: AddDimObject rootObj不能为空", HasSubstr("未找到 DimPlane")));
}

class SnapshotTest : public TestStage {
 protected:
  void SetUp() override {
    TestStage::SetUp();
    snapshots = SceneObject::Create("Snapshots")->AddComponent<NodeSnapshotManager>();
    camera = snapshots->snapshotCamera = SceneObject::Create("Eye")->AddComponent<scenix::Camera>();
    // Disabled, so that it draws when the manager calls Render and not with each frame.
    camera->SetEnabled(false);
    camera->orthographic = true;
    // The camera sees the snapshot layer alone, so a red pixel proves that the frame was moved
    // there for the picture.
    camera->cullingMask = scenix::Layers::Mask("Snapshot");
  }

  // Gives the node a red frame of 6 by 4 units.
  Ref<BattleActorNode> Framed(uint32_t id, std::vector<int32_t> triangles) {
    const auto node = NodeOf(id);
    node->Frame = SceneObject::Create("Frame");
    node->Frame->GetTransform()->SetParent(node->GetTransform(), false);
    auto* mesh = scenix::Create<scenix::Mesh>();
    // Starts at the lower left and goes up, right and down, the order in which FindCorners hands
    // out its corners.
    mesh->vertices = {{-3, -2, 0}, {-3, 2, 0}, {3, 2, 0}, {3, -2, 0}};
    mesh->triangles = std::move(triangles);
    mesh->RecalculateBounds();
    auto* red = scenix::Create<scenix::Material>();
    red->SetMainColor({1, 0, 0, 1});
    node->Frame->AddComponent<scenix::MeshFilter>()->sharedMesh = mesh;
    node->Frame->AddComponent<scenix::MeshRenderer>()->SetSharedMaterial(red);
    return node;
  }

  Ref<NodeSnapshotManager> snapshots;
  Ref<scenix::Camera> camera;
};

TEST_F(SnapshotTest, ANodeIsPicturedOnceAndStandsOnItsOwnLayerAfterwards) {
  const auto node = Framed(7, {0, 1, 2, 0, 2, 3});
  node->Frame->SetLayer(3);
  const auto info = snapshots->Snapshot(node, false);
  const auto picture = info->renderTexture;
  // 600 pixels of width are cut to 512, while 400 of height fit.
  EXPECT_EQ(std::pair(picture->GetWidth(), picture->GetHeight()), std::pair(512, 400));
  // Points next to two opposite corners: the frame fills the picture although the proportions
  // differ.
  for (const auto& [x, y] : {std::pair(1, 1), {510, 398}})
    EXPECT_EQ(picture->GetPixel(x, y), (scenix::Color{1, 0, 0, 1}));
  EXPECT_EQ(node->Frame->GetLayer(), 3);
  EXPECT_FALSE(camera->target);
  // The cached info comes back, and asking for a display copy now does not add one.
  EXPECT_EQ(snapshots->Snapshot(node, true), info);
  EXPECT_FALSE(info->displayGameObject);
  scenix::DestroyImmediate(snapshots);
  // Destroying the manager runs Clear, which releases the picture.
  EXPECT_FALSE(picture);
}

TEST_F(SnapshotTest, ADisplayCopyIsMappedByItsPlaceAndAlongItsOutline) {
  snapshots->displayMaterail = scenix::Create<scenix::Material>();
  // The walk goes 1, 2, 3, 0, so vertex 1 gets (0, 0) and vertex 0 the last corner, (1, 0). The uv
  // below goes by position instead and starts with vertex 0.
  const auto info = snapshots->Snapshot(Framed(7, {1, 2, 3, 1, 3, 0}), true);
  EXPECT_FALSE(info->displayGameObject->IsActiveSelf());
  EXPECT_EQ(info->mesh->GetName(), "Frame_tmpMesh");
  EXPECT_THAT(info->mesh->uv,
              ElementsAre(Vector2(0, 0), Vector2(0, 1), Vector2(1, 1), Vector2(1, 0)));
  EXPECT_THAT(info->mesh->uv2,
              ElementsAre(Vector2(1, 0), Vector2(0, 0), Vector2(0, 1), Vector2(1, 1)));
  EXPECT_EQ(info->tlPos, scenix::Vector3(-3, 2, 0));
  EXPECT_EQ(
      info->displayGameObject->GetComponent<scenix::Renderer>()->GetMaterial()->GetMainTexture(),
      info->renderTexture);
  EXPECT_FALSE(snapshots->displayMaterail->GetMainTexture());

  // Drops earlier messages, so that the last check sees the warning of the second snapshot alone.
  log.Take();
  // Both triangles are the same, so each edge counts 2 and none lies on the outline. The walk
  // stops at vertex 1, and uv2 falls back to the vertex order, which here equals uv. Node 8 is
  // used because node 7 is cached.
  const auto doubled = snapshots->Snapshot(Framed(8, {1, 2, 3, 1, 2, 3}), true);
  EXPECT_EQ(doubled->mesh->uv2, doubled->mesh->uv);
  EXPECT_THAT(log.Take(), ElementsAre("Warning: 1 边的相邻顶点计算失败"));
}

}  // namespace
}  // namespace Druv::Battle
