/*
 * Exercises the image components through the screen-test fixture: greying, hit shapes, gradient,
 * selection, flip book, compass, crosshair and window background. A test adds objects to the
 * fixture's canvas, sets up the component, and then reads graphics, mesh vertices, screen pixels
 * or raycast results. Where a result needs frames to pass, Step runs them, so the step counts are
 * part of the expectations. Changing a component's speed or default values can therefore break a
 * test whose calls stay the same.
 */
#include <gmock/gmock.h>

#include "engine/draw/readback.h"
#include "engine/physics/colliders.h"
#include "engine/ui/test_screen.h"
#include "engine/ui/text/text.h"
#include "ui/images/compass_image.h"
#include "ui/images/crosshair.h"
#include "ui/images/flip_book_controller.h"
#include "ui/images/gradient.h"
#include "ui/images/hit_shapes.h"
#include "ui/images/image_gray.h"
#include "ui/images/image_select_animation.h"
#include "ui/images/load_black_blur_bg.h"

namespace Druv::UI {
namespace {

using namespace scenix;

class ImagesTest : public ScreenTest {
 protected:
  // Runs one frame before the raycast, so that changes made just before the call count. Each check
  // therefore also moves anything animated on by a frame.
  static bool IsHit(const Vector2& point) {
    Step();
    return !UIEventSystem::RaycastAt(point).empty();
  }
  // The sprite spans its whole texture, so its texture coordinates run from 0 to 1; the compass
  // cases rely on this.
  static Ref<Sprite> MakeSprite() { return Sprite::Create(Create<Texture>(8, 8), {0, 0, 8, 8}); }
};

// ImageGray touches only the image on its own object, while PanelkitGray also reaches the text
// below it.
TEST_F(ImagesTest, GreyGoesToTheRightGraphics) {
  const Ref<Material> grey = Create<Material>();
  const auto panel = AddImage("Panel", {});
  const auto text = Add("Text", {}, panel)->AddComponent<scenix::UIText>();
  const auto single = panel->AddComponent<ImageGray>();
  single->grayMaterial = grey;
  single->SetEnable(true);
  EXPECT_EQ(panel->GetComponent<UIImage>()->GetMaterial(), grey);
  EXPECT_FALSE(text->GetMaterial());
  // With no mesh renderer on the object there is nothing to grey, which the false result reports;
  // the same call succeeds once one is added.
  EXPECT_FALSE(single->SetMeshGrayEnable(true));
  const auto renderer = panel->AddComponent<MeshRenderer>();
  EXPECT_TRUE(single->SetMeshGrayEnable(true));
  EXPECT_EQ(renderer->GetSharedMaterial(), grey);

  const auto group = panel->AddComponent<PanelkitGray>();
  group->GrayMaterial = grey;
  group->SetEnable(true);
  EXPECT_EQ(text->GetMaterial(), grey);
  // The text goes while the group still has it greyed, so disabling the group has to cope with a
  // graphic that no longer exists and still restore the panel.
  DestroyImmediate(text);
  group->SetEnable(false);
  EXPECT_FALSE(panel->GetComponent<UIImage>()->GetMaterial());
}

TEST_F(ImagesTest, PolygonDecidesWhereAnImageIsHit) {
  const auto object = Add("Triangle", {-200, -200, 400, 400});
  object->GetComponent<UIRectangle>()->SetAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
  object->AddComponent<IrregularImage>();
  object->AddComponent<PolygonCollider2D>()->points = {{0, 0}, {100, 0}, {0, 100}};
  // Measured from an origin at (200, 200), the three points are (20, 20), (80, 80) and (-50, 20).
  // The first has x + y = 40, below the triangle's 100; the second has 160 and lies beyond the
  // slanted side; the third is left of the triangle. All three are inside the 400 wide rectangle,
  // so only the polygon can tell them apart.
  EXPECT_TRUE(IsHit({220, 220}));
  EXPECT_FALSE(IsHit({280, 280}));
  EXPECT_FALSE(IsHit({150, 220}));
}

TEST_F(ImagesTest, HolesLetTouchesThrough) {
  const auto overlay = Add("Overlay", {0, 0, 400, 400});
  const auto hole = overlay->AddComponent<UIMakeHole>();
  hole->SetColor({1, 0, 0, 1});
  hole->SetArrow(Add("Arrow", {-50, -50, 100, 100}, overlay)->GetComponent<UIRectangle>());
  hole->arrow->SetAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
  // The arrow is 100 wide around the overlay's centre, so the hole runs from 150 to 250 both ways.
  // 200 is inside it and 260 is 10 outside, for touches as for drawing.
  EXPECT_FALSE(IsHit({200, 200}));
  EXPECT_TRUE(IsHit({260, 200}));
  EXPECT_NE(RenderTarget::GetScreen().GetPixel(200, 200), hole->GetColor());
  EXPECT_EQ(RenderTarget::GetScreen().GetPixel(200, 260), hole->GetColor());
  hole->RemoveArrow();
  EXPECT_TRUE(IsHit({200, 200}));
  // Without its arrow the overlay is solid and would take the touch at (50, 50) that the mask
  // below must let through.
  DestroyImmediate(overlay);

  const auto mask = Add("Mask", {0, 0, 100, 100})->AddComponent<global::HoleMask>();
  AddImage("Cover", {0, 0, 400, 400}, mask->GetSceneObject());
  // The mask works the other way round: its own 100 by 100 area lets touches through its child,
  // and the rest of the child is still hit.
  EXPECT_FALSE(IsHit({50, 50}));
  EXPECT_TRUE(IsHit({150, 50}));
  mask->SetEnabled(false);
  EXPECT_TRUE(IsHit({50, 50}));
}

TEST_F(ImagesTest, GradientReplacesColoursByHeight) {
  const auto object = Add("Text", {0, 0, 10, 40});
  const auto text = object->AddComponent<scenix::UIText>();
  text->SetFontSize(20);
  text->SetText("ab");
  object->AddComponent<Gradient>();
  Step();
  // The gradient keeps its default colours here, so these values also pin those defaults.
  EXPECT_EQ(text->GetMesh().GetVertex(0).color, (Pixel{255, 255, 255, 255}));
  EXPECT_EQ(text->GetMesh().GetVertex(2).color, (Pixel{127, 127, 127, 255}));
}

TEST_F(ImagesTest, SelectionMovesThereAndBack) {
  const auto animation = Add("Tab", {})->AddComponent<ImageSelectAnimation>();
  animation->m_PosOffset = {0, 10, 0};
  animation->m_ScaleFactor = Vector3(2);
  const Ref<Transform> place = animation->GetTransform();
  Step();
  animation->Select();
  Step(2);
  // Two frames bring the position to 4 of 10, so the move is still under way when UnSelect comes.
  EXPECT_TRUE(Near(place->GetLocalPosition(), {0, 4, 0}));
  animation->UnSelect();
  // No frame has passed since UnSelect, yet the scale is already the full factor: the way back
  // starts from the selected state, not from where the move was interrupted.
  EXPECT_TRUE(Near(place->GetLocalScale(), Vector3(2)));
  Step(7);
  EXPECT_EQ(place->GetLocalPosition(), Vector3(0));
}

TEST_F(ImagesTest, BookStopsAfterItsLastTurns) {
  const auto object = SceneObject::Create("Book");
  // The object stays inactive until materials, meshes and loop count are set, so that its
  // activation finds them in place.
  object->SetActive(false);
  const auto book = object->AddComponent<FlipBookController>();
  for (int i = 0; i < 4; ++i) book->page_material.push_back(Create<Material>());
  book->mesh = object->AddComponent<SkinnedMeshRenderer>();
  book->di_mesh = SceneObject::Create("Under")->AddComponent<MeshRenderer>();
  book->minLoop = 2;
  object->SetActive(true);
  int ends = 0;
  book->Stop([&] { ++ends; });
  for (int i = 0; i < 3; ++i) book->OnFlipLast();
  EXPECT_EQ(book->mesh->GetSharedMaterial(), book->page_material[3]);
  EXPECT_FALSE(book->di_mesh->GetSceneObject()->IsActiveSelf());
  // The third turn shows the last material at once, but the callback waits for a later frame and
  // then comes exactly once.
  EXPECT_EQ(ends, 0);
  Step(2);
  EXPECT_EQ(ends, 1);
}

TEST_F(ImagesTest, CompassWindowWrapsAround) {
  const auto compass = Add("Compass", {0, 0, 100, 10})->AddComponent<CompassImage>();
  compass->SetSprite(MakeSprite());
  struct Case {
    float offset, range;
    int vertices;
    float firstU, seam;
  };
  // The window starts at offset - range / 2. For 0.1 and 0.4 that is -0.1, which wraps to 0.9; the
  // texture's end is reached after 0.1 of 0.4, a quarter of the 100 wide image, so the seam is at
  // -50 + 25 = -25 and two quads are needed. The first case runs from 0.25 to 0.75 without a seam,
  // so its vertex 2 is at the right edge, 50.
  for (const Case& each :
       {Case{0.5f, 0.5f, 4, 0.25f, 50}, {0.1f, 0.4f, 8, 0.9f, -25}, {0.25f, 1, 8, 0.75f, -25}}) {
    compass->SetOffset(each.offset);
    compass->SetRange(each.range);
    Step();
    EXPECT_EQ(compass->GetMesh().GetVertexCount(), each.vertices);
    EXPECT_NEAR(compass->GetMesh().GetVertex(0).uv.x, each.firstU, 1e-4);
    EXPECT_NEAR(compass->GetMesh().GetVertex(2).position.x, each.seam, 1e-3);
  }
}

TEST_F(ImagesTest, CrosshairSpreadsAndFadesIn) {
  const auto crosshair = Add("Crosshair", {200, 200, 0, 0})->AddComponent<Crosshair>();
  crosshair->m_CrosshairSprite = MakeSprite();
  crosshair->fadeInSpeed = 20;
  crosshair->CreateImgs();
  crosshair->Show();
  crosshair->SpreadChange(10);
  // Enough frames for both the spread and the fade to reach their ends. Hiding, in contrast, must
  // be complete after one.
  Step(100);
  EXPECT_TRUE(Near(crosshair->images[0]->GetTransform()->GetPosition(), {185, 200, 0}));
  EXPECT_TRUE(Near(crosshair->images[1]->GetTransform()->GetPosition(), {200, 185, 0}));
  EXPECT_EQ(crosshair->images[3]->GetColor().a, 1);
  crosshair->Hide();
  Step();
  EXPECT_EQ(crosshair->images[3]->GetColor().a, 0);
}

TEST_F(ImagesTest, BackgroundIsAPictureOfTheWindowsBehind) {
  constexpr Color kRed{1, 0, 0, 1};
  // The names form the path at which the background looks for its camera, so both objects must
  // exist before the component is added.
  const auto camera = SceneObject::Create("UICamera")->AddComponent<Camera>();
  camera->GetTransform()->SetParent(SceneObject::Create("UIRoot")->GetTransform());
  canvas->GetComponent<UICanvas>()->SetMode(CanvasMode::Camera);
  canvas->GetComponent<UICanvas>()->SetCamera(camera);
  AddImage("Behind", {0, 0, 100, 100})->GetComponent<UIImage>()->SetColor(kRed);
  Step();
  const auto image = Add("Background", {})->AddComponent<UIRawImage>();
  const auto background = image->GetSceneObject()->AddComponent<global::LoadBlackBlurBg>();
  for (const bool isWholeScreen : {false, true}) {
    const Ref<Texture> before = image->GetTexture();
    // Each pass checks the picture left by the way before it: first the one made on enabling, then
    // the one read back from the GPU. The whole-screen one is checked after the loop.
    EXPECT_EQ(before->GetPixel(50, 50), kRed);
    background->StartRoutine(isWholeScreen ? background->OnRenderingBlackBlurBg()
                                           : background->OnRenderingBlackBlurBgByGPU());
    Step(3);
    // Showing a new picture must end the old one, or each opening of a window would leave a
    // texture behind.
    EXPECT_FALSE(before);
  }
  // Pixel 5 of 40 samples at 0.125 of the screen, which is inside the 100 wide red square while
  // the screen is less than 800 wide and high.
  EXPECT_EQ(global::LoadBlackBlurBg::ScaleTexture(image->GetTexture(), 40, 40)->GetPixel(5, 5),
            kRed);
  EXPECT_FALSE(camera->target);
  EXPECT_FALSE(RenderTarget::GetActive());
}

}  // namespace
}  // namespace Druv::UI
