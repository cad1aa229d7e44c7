#include "engine/ui/test_screen.h"
#include "tools/drawing/material_property_helper.h"
#include "tools/drawing/render_object_tool.h"
#include "tools/drawing/skinned_mesh_renderer_helper.h"
#include "tools/drawing/switches.h"
#include "tools/drawing/ui_hero_helper.h"

namespace global {
namespace {

using namespace scenix;
using namespace Druv::Battle;
using DrawingToolsTest = ScreenTest;
using Texts = std::vector<std::string>;

TEST_F(DrawingToolsTest, PictureKeepsItsTargetUntilTheSizeChanges) {
  RenderObjectTool tool;
  const auto camera = SceneObject::Create("Camera")->AddComponent<Camera>();
  camera->clear = CameraClear::Color;
  camera->backgroundColor = {1, 0, 0, 1};
  const auto picture = tool.RenderGameObject({}, "face", 4, 4, camera);
  EXPECT_EQ(picture->GetPixels()[5], (Pixel{255, 0, 0, 255}));
  EXPECT_FALSE(camera->target);

  camera->clear = CameraClear::Nothing;
  EXPECT_EQ(tool.RenderGameObject({}, "face", 4, 4, camera), picture);
  EXPECT_EQ(picture->GetPixels()[5], (Pixel{0, 0, 0, 0}));

  const auto larger = tool.RenderGameObject({}, "face", 4, 8, camera);
  EXPECT_TRUE(larger && !picture);
  tool.ReleaseRenderTexture("face");
  EXPECT_FALSE(larger);
  EXPECT_FALSE(tool.RenderGameObject({}, "face", 4, 4, {}));
  EXPECT_EQ(log.Take(), Texts{"Error: 摄像机不能设置为空"});
}

TEST_F(DrawingToolsTest, OrdersAreListedAndChanged) {
  const auto helper = canvas->AddComponent<SkinnedMeshRendererHelper>();
  const auto hidden = Add("Hat", {})->AddComponent<MeshRenderer>();
  hidden->GetSceneObject()->SetActive(false);
  helper->SeqSorter();
  helper->FindAllMeshRenderer();
  helper->FindAllMeshRenderer();
  ASSERT_EQ(helper->list.size(), 1u);
  helper->list[0]->ChangeOrder();
  helper->select = hidden;
  helper->ChangeRenderer();
  helper->Edit->order = 3;
  helper->Edit->ChangeOrder();
  EXPECT_EQ(hidden->sortingOrder, 3);
  EXPECT_EQ(log.Take(), Texts{"Log: Change order in:Hat new:3 ,old:200"});
}

TEST_F(DrawingToolsTest, ValuesReachTheOwnMaterialAtTheNextEnabling) {
  const Ref<Material> shared = Create<Material>();
  const auto renderer = canvas->AddComponent<MeshRenderer>();
  renderer->SetSharedMaterial(shared);
  const auto helper = canvas->AddComponent<MaterialPropertyHelper>();
  helper->SetFloatValue("_A", 1);
  helper->SetFloatValue("_A", 2);
  EXPECT_EQ(helper->propertySet.size(), 1u);
  renderer->EditPropertyBlock().SetFloat("_B", 1);
  helper->SetEnabled(false);
  helper->SetEnabled(true);
  EXPECT_EQ(renderer->GetSharedMaterial()->GetFloat("_A"), 2);
  EXPECT_FALSE(shared->Has("_A"));
  EXPECT_TRUE(renderer->GetPropertyBlock().IsEmpty());
}

TEST_F(DrawingToolsTest, DepthIsOnlyAddedToACameraWithoutExtras) {
  for (const uint32_t before : {0u, Camera::kNormalsTexture}) {
    const auto camera = SceneObject::Create("Camera")->AddComponent<Camera>();
    camera->extraTextures = before;
    camera->GetSceneObject()->AddComponent<EnableDepthBuffer>();
    Step();
    EXPECT_EQ(camera->extraTextures, before == 0 ? Camera::kDepthTexture : before);
  }
}

TEST_F(DrawingToolsTest, HeroShadowIsWrittenWhenItChangesAndSaved) {
  const auto hero = SceneObject::Create("Hero");
  const auto body = hero->AddComponent<SkinnedMeshRenderer>();
  for (const char* name : {"Skin", "PlaneShadow"})
    body->sharedMaterials.emplace_back(Create<Material>())->SetName(name);
  const auto helper = canvas->AddComponent<UIHeroHelper>();
  helper->ChangeShadow();
  helper->uiActorObj = hero->AddComponent<Card>();
  log.Take();  // it misses its settings
  helper->ShadowAngle = 30;
  helper->ChangeShadow();
  const Ref<Material> shadow = body->sharedMaterials[1];
  EXPECT_EQ(shadow->GetFloat("_Shadow_Rotated"), 30);
  EXPECT_EQ(shadow->GetColor("_Shadow_Color").a, 0.6f);
  EXPECT_TRUE(body->sharedMaterials[0]->IsEmpty());
  shadow->Clear();
  helper->ShadowLength = 0.5f;
  helper->ChangeShadow();
  EXPECT_EQ(shadow->GetFloat("_Shadow_Length"), 0.5f);
  EXPECT_FALSE(shadow->Has("_Shadow_Rotated"));

  helper->config = Create<UIActorNodeConfig>();
  helper->controller = canvas->AddComponent<LightController>();
  EXPECT_THROW(helper->SaveData(), Error);
  const auto lights =
      std::make_shared<LightGroup>(hero->AddComponent<Light>(), canvas->AddComponent<Light>());
  lights->subLight->color = {0, 1, 0, 1};
  helper->controller->lightGroup = {nullptr, nullptr, lights};
  helper->SaveData();
  EXPECT_EQ(helper->config->m_subLightColor, lights->subLight->color);
  EXPECT_EQ(helper->config->m_shadowAngle, 30);
}

TEST_F(DrawingToolsTest, HeroWearsATrialMaterialUntilHisOwnIsResumed) {
  const auto hero = SceneObject::Create("Hero");
  const auto body = hero->AddComponent<SkinnedMeshRenderer>();
  const Ref<Material> skin = Create<Material>();
  body->SetSharedMaterial(skin);
  const auto helper = canvas->AddComponent<UIHeroHelper>();
  helper->uiActorObj = hero->AddComponent<Card>();
  log.Take();  // it misses its settings
  helper->targetMat = Create<Material>();
  helper->ChangeMat();
  EXPECT_EQ(body->GetSharedMaterial(), helper->targetMat);
  helper->ResumeOriginMaterial();
  EXPECT_EQ(body->GetSharedMaterial(), skin);
}

}  // namespace
}  // namespace global
