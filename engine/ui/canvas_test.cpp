/*
 * Lays out, draws and hits small UI trees on a screen of 400 by 400 pixels and compares corners,
 * sizes and pixels with values that can be worked out by hand. The fixture supplies the canvas and
 * the helpers that add elements by left, bottom, width and height. Changes to rectangles can be
 * read at once, whereas scaling, layouts, meshes and pixels need a Step first.
 */
#include "engine/draw/drawing.h"
#include "engine/draw/sprite.h"
#include "engine/scene/stored.h"
#include "engine/ui/graphics/mask.h"
#include "engine/ui/layout/layout_group.h"
#include "engine/ui/test_screen.h"
#include "engine/ui/text/text.h"

namespace scenix {
namespace {

using CanvasTest = ScreenTest;

constexpr Color kRedTint{1, 0, 0, 1};
constexpr Color kGreen{0, 1, 0, 1};

Ref<UIRectangle> RectangleOf(const Ref<SceneObject>& object) {
  return object->GetComponent<UIRectangle>();
}

TEST_F(CanvasTest, RectangleAndTransformAreTwoViewsOfOnePlace) {
  const auto box = RectangleOf(Add("Box", {0, 0, 100, 50}));
  // The middle of the box is (50, 25) from the lower left corner and the canvas has its origin at
  // (200, 200), so 50 - 200 = -150 and 25 - 200 = -175.
  EXPECT_EQ(box->GetTransform()->GetLocalPosition(), Vector3(-150, -175, 0));
  box->GetTransform()->SetLocalPosition({0, 0, 3});
  EXPECT_EQ(box->GetAnchoredPosition(), Vector2(200, 200));

  box->SetAnchoredPosition({0.1f, 0.7f});
  box->SetPivot({0, 1});
  box->SetAnchors({1, 1}, {1, 1});
  EXPECT_EQ(box->GetAnchoredPosition(), Vector2(0.1f, 0.7f));
  // The pivot, now the upper left corner, is at (400.1, 400.7), and the box is 50 high, so its
  // lower left corner is at 350.7.
  EXPECT_TRUE(Near(box->GetWorldCorners()[0], {400.1f, 350.7f, 3}));
}

TEST_F(CanvasTest, StretchedRectanglesFollowTheirParents) {
  const auto outer = Add("Outer", {0, 0, 200, 100});
  const auto inner = Add("Inner", {}, outer);
  const auto corner = RectangleOf(Add("Corner", {0, 0, 10, 10}, inner));
  RectangleOf(inner)->SetAnchors({0, 0}, {1, 1});
  RectangleOf(inner)->SetOffsetMin({10, 20});
  RectangleOf(inner)->SetOffsetMax({-10, 0});
  // 200 - 10 - 10 = 180 and 100 - 20 - 0 = 80.
  EXPECT_EQ(RectangleOf(inner)->GetSize(), Vector2(180, 80));

  // The outer one shrinks to a width of 150, so the inner one is 150 - 20 = 130 wide and starts at
  // 50 + 10 = 60.
  RectangleOf(outer)->SetOffsetMin({50, 0});
  EXPECT_EQ(RectangleOf(inner)->GetSize(), Vector2(130, 80));
  EXPECT_TRUE(Near(corner->GetWorldCorners()[0], {60, 20, 0}));

  inner->GetTransform()->SetParent(canvas->GetTransform(), true);
  EXPECT_EQ(RectangleOf(inner)->GetSize(), Vector2(130, 80));
  EXPECT_TRUE(Near(corner->GetWorldCorners()[0], {60, 20, 0}));

  const Vector2 position = RectangleOf(inner)->GetAnchoredPosition();
  // Here the size relative to the parent is kept, not the place in the world. Against the canvas
  // the width was 130 - 400 = -270, so in the new parent it is 600 - 270 = 330.
  inner->GetTransform()->SetParent(Add("Large", {0, 0, 600, 400})->GetTransform(), false);
  EXPECT_EQ(RectangleOf(inner)->GetAnchoredPosition(), position);
  EXPECT_EQ(RectangleOf(inner)->GetSize(), Vector2(330, 80));
}

TEST_F(CanvasTest, CopyOfATemplateHangsInItsNewParent) {
  const auto original = ReadTemplate(R"({"name": "Bar", "components": [
      {"class": "UIRectangle", "fields": {"anchorMin": [0, 1], "anchorMax": [1, 1],
        "pivot": [0.5, 1], "sizeDelta": [-20, 30], "anchoredPosition": [0, -5]}}],
      "children": [{"name": "Icon", "components": [{"class": "UIRectangle", "fields": {
        "anchorMin": [1, 0], "anchorMax": [1, 0], "sizeDelta": [2, 2]}}]}]})",
                                     "bar", {});
  const auto copy = SceneObject::Instantiate(original, canvas->GetTransform());
  // The bar is 20 narrower than the canvas, so it starts at 10. Its top is at 400 - 5 = 395 and
  // its bottom 30 lower. The icon sits on its lower right corner.
  EXPECT_TRUE(Near(RectangleOf(copy)->GetWorldCorners()[0], {10, 365, 0}));
  EXPECT_TRUE(Near(copy->GetTransform()->Find("Icon")->GetPosition(), {390, 365, 0}));
}

TEST_F(CanvasTest, WhatHangsInAnObjectKeepsItsPlaceWhenThatBecomesAnElement) {
  const auto object = SceneObject::Create("Panel");
  object->GetTransform()->SetParent(canvas->GetTransform(), false);
  const auto corner = RectangleOf(Add("Corner", {10, 20, 0, 0}, object));
  object->AddComponent<UIImage>();
  EXPECT_EQ(corner->GetAnchoredPosition(), Vector2(10, 20));
  // The new element is 100 by 100 around (200, 200), so its corner is at (150, 150), to which (10,
  // 20) is added.
  EXPECT_TRUE(Near(corner->GetWorldCorners()[0], {160, 170, 0}));
}

TEST_F(CanvasTest, ScalerMeetsTheScreen) {
  const auto scaler = canvas->AddComponent<UICanvasScaler>();
  scaler->referenceResolution = {800, 200};
  // The screen has half the width of the reference and twice its height. Factors of 0.5, 1, 0.5
  // and 2 give the widths 800, 400, 800 and 200. If the shares listed with Expand and Shrink
  // counted, those two widths would be swapped.
  for (const auto& [match, share, width] : {std::tuple(ScreenMatch::WidthOrHeight, 0.0f, 800),
                                            {ScreenMatch::WidthOrHeight, 0.5f, 400},
                                            {ScreenMatch::Expand, 1, 800},
                                            {ScreenMatch::Shrink, 0, 200}}) {
    scaler->screenMatch = match;
    scaler->matchWidthOrHeight = share;
    Step();
    EXPECT_NEAR(RectangleOf(canvas)->GetSize().x, width, 1e-3);
    EXPECT_TRUE(Near(RectangleOf(canvas)->GetWorldCorners()[2], {400, 400, 0}));
  }
}

TEST_F(CanvasTest, ScreenShowsGraphicsInOrderThroughMasksAndGroups) {
  const auto window = AddImage("Window", {0, 0, 100, 100});
  window->GetComponent<UIImage>()->SetColor(kRedTint);
  window->AddComponent<UIMask>();
  const auto content = AddImage("Content", {50, 50, 100, 100}, window);
  content->GetComponent<UIImage>()->SetColor(kGreen);
  Step();
  // The content reaches from 50 to 150 and the mask ends at 100: the first point has only the
  // window, the second has both, the third lies in the part cut off.
  EXPECT_EQ(RenderTarget::GetScreen().GetPixel(10, 10), kRedTint);
  EXPECT_EQ(RenderTarget::GetScreen().GetPixel(90, 90), kGreen);
  EXPECT_NE(RenderTarget::GetScreen().GetPixel(110, 110), kGreen);

  content->AddComponent<UICanvasGroup>()->alpha = 0;
  Step();
  EXPECT_EQ(RenderTarget::GetScreen().GetPixel(90, 90), kRedTint);
}

TEST_F(CanvasTest, CameraCanvasIsDrawnAndHitThroughItsCamera) {
  const auto camera = SceneObject::Create("Camera")->AddComponent<Camera>();
  // Turned on two axes, so the canvas lines up only if it takes over the rotation of the camera.
  camera->GetTransform()->SetEulerAngles({20, 130, 0});
  canvas->GetComponent<UICanvas>()->SetMode(CanvasMode::Camera);
  canvas->GetComponent<UICanvas>()->SetCamera(camera);
  AddImage("Back", {0, 0, 400, 400})->GetComponent<UIImage>()->SetColor(kRedTint);
  const auto front = AddImage("Front", {300, 0, 100, 100});
  front->GetComponent<UIImage>()->SetColor(kGreen);
  Step();
  // Ends the test when a hit is missing, so the next line can't index an empty list.
  ASSERT_EQ(UIEventSystem::RaycastAt({350, 50}).size(), 2u);
  EXPECT_EQ(UIEventSystem::RaycastAt({350, 50})[0].sceneObject, front);

  camera->target = RenderTarget::GetTemporary(400, 400);
  camera->Render();
  EXPECT_EQ(camera->target->GetPixel(350, 50), kGreen);
  EXPECT_EQ(camera->target->GetPixel(250, 50), kRedTint);
}

TEST_F(CanvasTest, ImagesFillAndSlice) {
  const auto image = AddImage("Image", {0, 0, 100, 100})->GetComponent<UIImage>();
  const auto cornerAt = [&](int vertex) {
    Step();
    return Vector2(image->GetMesh().GetVertex(vertex).position);
  };
  image->SetType(ImageType::Filled);
  image->SetFillAmount(0.25f);
  image->SetFillOrigin(1);
  // The image reaches from -50 to 50, so its right quarter starts at 25.
  EXPECT_EQ(cornerAt(0), Vector2(25, -50));

  image->SetFillMethod(FillMethod::Radial360);  // from the right to the bottom
  EXPECT_TRUE(Near(cornerAt(2), {50, -50}));
  EXPECT_TRUE(Near(cornerAt(3), {0, -50}));
  EXPECT_EQ(image->GetMesh().GetVertexCount(), 4);

  image->SetType(ImageType::Sliced);
  image->SetSprite(Sprite::Create(Create<Texture>(32, 32), {0, 0, 32, 32}, {}, 100, {4, 6, 4, 6}));
  // The border moves the inner corner in from the lower left: -50 + 4 and -50 + 6.
  EXPECT_EQ(cornerAt(2), Vector2(-46, -44));
}

TEST_F(CanvasTest, ListFollowsItsChildrenAndTheirTexts) {
  const auto list = Add("List", {0, 0, 100, 10});
  const auto group = list->AddComponent<UIVerticalLayout>();
  group->controlChildWidth = group->controlChildHeight = true;
  group->spacing = 2;
  group->padding = Vector4(10);
  list->AddComponent<UIContentFitter>()->fitHeight = true;
  std::vector<Ref<UIText>> texts;
  for (const char* line : {"one", "two"}) {
    texts.push_back(Add(line, {}, list)->AddComponent<UIText>());
    texts.back()->SetFontSize(20);
    texts.back()->SetText(line);
  }
  Step();
  // 10 + 20 + 2 + 20 + 10 = 62. The middle of the second text is 10 + 20 + 2 + 10 = 42 below the
  // top.
  EXPECT_EQ(RectangleOf(list)->GetSize().y, 62);
  EXPECT_EQ(texts[1]->GetRectangle()->GetAnchoredPosition(), Vector2(25, -42));

  // The paddings leave a width of 80, so this takes two lines and adds 20.
  texts[0]->SetText("wraps in eighty");
  Step();
  EXPECT_EQ(RectangleOf(list)->GetSize().y, 82);

  texts[1]->GetTransform()->SetAsFirstSibling();
  Step();
  EXPECT_EQ(texts[1]->GetRectangle()->GetAnchoredPosition().y, -20);

  texts[0]->GetSceneObject()->SetActive(false);
  Step();
  // A hidden text takes its spacing with it: 10 + 20 + 10 = 40.
  EXPECT_EQ(RectangleOf(list)->GetSize().y, 40);
}

}  // namespace
}  // namespace scenix
