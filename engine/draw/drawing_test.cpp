/*
 * Tests drawing from the outside: they set up a camera and squares, step the frame loop and
 * compare pixels of the screen or of a target. Reading a pixel of the screen is what gets its
 * passes painted. The fixture makes one world unit one pixel, so expected pixels follow from
 * positions by adding 4. The last two tests look at the order of hooks and at the ownership of
 * materials instead.
 */
#include "engine/draw/drawing.h"

#include <functional>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/log_recorder.h"
#include "engine/device/device.h"
#include "engine/draw/sprite_renderer.h"
#include "engine/frame/frame_loop.h"
#include "engine/math/test_near.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/stored.h"

namespace scenix {
namespace {

using testing::ElementsAre;

constexpr Color kRed{1, 0, 0, 1};
constexpr Color kBlue{0, 0, 1, 1};

// Reports its hooks by a word each. `tell` must be set before a frame runs, as calling an empty
// std::function throws.
struct DrawingWitness : Component, RenderHooks {
  void OnPreRender() override { tell("before"); }
  void OnPostRender() override { tell("after"); }
  ImageStep GetImageStep() const override { return ImageStep::Last; }
  void OnRenderImage(Ref<RenderTarget>, Ref<RenderTarget>) override { tell("image"); }
  void OnWillRenderObject(Ref<Camera>) override { tell("object"); }
  void OnBecameVisible() override { tell("visible"); }
  void OnBecameInvisible() override { tell("invisible"); }
  std::function<void(const std::string&)> tell;
};
const auto kWitness = Register<DrawingWitness, Component>("test.DrawingWitness");

// A screen of 8 x 8 pixels, of one unit each, around the origin.
class DrawingTest : public testing::Test {
 protected:
  DrawingTest() {
    DeviceProfile profile;
    profile.screenWidth = profile.screenHeight = 8;
    Device::SetProfile(profile);
    camera_->orthographic = true;
    // Half the height: 8 units on 8 pixels, so the world's origin lies at the corner between
    // pixels 3 and 4.
    camera_->orthographicSize = 4;
    camera_->GetTransform()->SetPosition({0, 0, -10});
  }
  ~DrawingTest() override {
    // The frames are static and outlive a test, so they are emptied here for the next one.
    FrameLoop::Reset();
    Device::SetProfile({});
  }

  static Ref<SpriteRenderer> Square(const Vector3& place, const Color& color) {
    const Ref<Texture> white = Create<Texture>(1, 1);
    white->SetPixel(0, 0, kWhite);
    const auto square = SceneObject::Create("square")->AddComponent<SpriteRenderer>();
    // One pixel at 0.25 pixels per unit makes a square of 4 units around its centre; at the origin
    // it covers pixels 2 to 5.
    square->sprite = Sprite::Create(white, {0, 0, 1, 1}, {0.5f, 0.5f}, 0.25f);
    square->color = color;
    square->GetTransform()->SetPosition(place);
    return square;
  }
  static Color Seen(int x, int y) { return RenderTarget::GetScreen().GetPixel(x, y); }

  const Ref<Camera> camera_ = SceneObject::Create("camera")->AddComponent<Camera>();
};

TEST_F(DrawingTest, PointsRaysAndTheFrustumAgreeOnWhatACameraSees) {
  camera_->GetTransform()->SetEulerAngles({45, 30, 0});
  camera_->viewport = {0.5f, 0, 0.5f, 1};
  for (const bool orthographic : {true, false}) {
    camera_->orthographic = orthographic;
    const Vector3 point = camera_->ScreenToWorld({5, 6, 20});
    // The viewport is the right half, pixels 4 to 8, so x 5 is a quarter of the way across it, and
    // y 6 of 8 is 0.75.
    EXPECT_TRUE(Near(camera_->WorldToViewport(point), {0.25f, 0.75f, 20}));
    const Ray ray = camera_->ScreenToRay({5, 6});
    EXPECT_TRUE(Near(ray.GetPoint(glm::distance(ray.origin, point)), point));
    const Frustum frustum = camera_->GetFrustum();
    EXPECT_TRUE(frustum.Intersects(point, 0));
    // Points just outside the left and the top edge must lie behind planes 0 and 3.
    EXPECT_LT(frustum.planes[0].DistanceTo(camera_->ViewportToWorld({-0.1f, 0.5f, 20})), 0);
    EXPECT_LT(frustum.planes[3].DistanceTo(camera_->ViewportToWorld({0.5f, 1.1f, 20})), 0);
    EXPECT_NEAR(frustum.planes[4].DistanceTo(point), 20 - camera_->nearClip, 1e-2);
  }
}

TEST_F(DrawingTest, TheNearCoversTheFarUnlessTheSortingSaysOtherwise) {
  Square({0, 0, 0}, kRed);
  // Covers pixels 4 to 7. So (5, 5) lies in both squares, (7, 7) in this one only and (1, 1) in
  // neither.
  const auto far = Square({2, 2, 5}, kBlue);
  FrameLoop::Step(0);
  EXPECT_EQ(Seen(5, 5), kRed);
  EXPECT_EQ(Seen(7, 7), kBlue);
  EXPECT_EQ(Seen(1, 1), kBlack);
  // The sorting layer is compared before the distance, so the far square is now drawn last.
  far->GetSceneObject()->AddComponent<SortingGroup>()->SetSortingLayerName("Hud");
  FrameLoop::Step(0);
  EXPECT_EQ(Seen(5, 5), kBlue);
  far->GetSceneObject()->SetLayer(31);
  // A mask of 1 has only the bit of layer 0, which hides the square on layer 31.
  camera_->cullingMask = 1;
  FrameLoop::Step(0);
  EXPECT_EQ(Seen(7, 7), kBlack);
}

TEST_F(DrawingTest, ThePixelsBetweenTwoTrianglesAreBlendedOnce) {
  Square({0, 0, 0}, WithAlpha(kWhite, 0.5f));
  camera_->target = RenderTarget::GetTemporary(8, 8);
  // Disabled, the camera draws only by the call below. Its target is painted at once, without a
  // step of the frame loop.
  camera_->SetEnabled(false);
  camera_->Render();
  // (3, 3) lies on a diagonal of the square, where its triangles may meet, and (2, 4) on neither
  // diagonal.
  EXPECT_EQ(camera_->target->GetPixel(3, 3), camera_->target->GetPixel(2, 4));
  // White at half alpha over black gives 0.5; blended twice it would be 0.75.
  EXPECT_NEAR(camera_->target->GetPixel(3, 3).r, 0.5f, 0.01f);
}

TEST_F(DrawingTest, WhatIsSubmittedIsDrawnInOneFrame) {
  const Ref<Mesh> quad = Create<Mesh>();
  quad->SetQuad({0, 0, 1, 1});
  // The unit quad covers pixel (4, 4) at the first matrix and pixel (0, 0) at the second.
  const Matrix4 places[] = {Matrix4(1), Compose({-4, -4, 0}, {1, 0, 0, 0}, Vector3(1))};
  // Kept in a variable, because Remove needs the same delegate that was added.
  const Delegate<void()> submit = [&] {
    Drawing::SubmitInstanced({.mesh = quad, .tint = kRed}, places);
    Drawing::SubmitOverlay({.mesh = quad, .tint = kBlue});
  };
  Drawing::BeforeCameras().Add(submit);
  FrameLoop::Step(0);
  Drawing::BeforeCameras().Remove(submit);
  EXPECT_EQ(Seen(4, 4), kRed);
  // A red instance lies here too, so blue shows that the overlay comes after the cameras.
  EXPECT_EQ(Seen(0, 0), kBlue);
  FrameLoop::Step(0);
  // Nothing was submitted for this frame, and nothing is left of the last one.
  EXPECT_EQ(Seen(4, 4), kBlack);
}

TEST_F(DrawingTest, HooksRunInOrderAndMayEndTheCamera) {
  std::vector<std::string> told;
  const auto square = Square({0, 0, 0}, kRed);
  const auto ofCamera = camera_->GetSceneObject()->AddComponent<DrawingWitness>();
  ofCamera->tell = square->GetSceneObject()->AddComponent<DrawingWitness>()->tell =
      [&](const std::string& what) { told.push_back(what); };
  FrameLoop::Step(0);
  // The camera's witness tells "before", "after" and "image", the square's the other two.
  // Visibility is settled last, when all cameras are done.
  EXPECT_THAT(told, ElementsAre("before", "object", "after", "image", "visible"));
  EXPECT_TRUE(square->IsVisible());

  LogRecorder log;
  told.clear();
  // Ends the camera in OnPreRender, its first hook. The pass stops before culling, so the square
  // is not seen and its witness, which still records, tells only "invisible".
  ofCamera->tell = [&](const std::string&) { DestroyImmediate(camera_->GetSceneObject()); };
  FrameLoop::Step(0);
  EXPECT_THAT(told, ElementsAre("invisible"));
  EXPECT_THAT(log.Take(), ElementsAre());
}

TEST_F(DrawingTest, ARendererChangesItsOwnCopyOfAStoredMaterial) {
  // The shader gives defaults for _Blink and _Rim. The material below overrides _Blink and also
  // brings _Stale, which the shader doesn't have.
  const Ref<Object> shader = ReadDataAsset(
      R"({"class": "scenix.Shader", "fields": {"path": "Lit/Hero", "renderQueue": 3000,
          "properties": {"floats": {"_Blink": 0, "_Rim": 2}}}})",
      "shader", {});
  EXPECT_EQ(Shader::Find("Lit/Hero"), shader);
  const Ref<Material> shared =
      dynamic_cast<Material*>(ReadDataAsset(
                                  R"({"class": "scenix.Material", "fields": {"shader": "hero",
          "properties": {"floats": {"_Blink": 1, "_Stale": 1}}}})",
                                  "material", [&](std::string_view) { return shader; })
                                  .Get());
  const auto renderer = Square({0, 0, 0}, kRed);
  renderer->SetSharedMaterial(shared);

  const Ref<Material> own = renderer->GetMaterial();
  own->SetFloat("_Rim", 5);
  // Called through reflection, the method takes the property by its name as a string.
  const ValueList byName{"_Rim"};
  EXPECT_EQ(ClassOf<Material>().FindMethod("GetFloat")->Call(&*own, byName), Value(5.0f));
  EXPECT_EQ(renderer->GetMaterial(), own);
  EXPECT_EQ(own->GetFloat("_Blink"), 1);
  EXPECT_EQ(own->GetRenderQueue(), 3000);
  EXPECT_FALSE(own->HasProperty("_Stale"));
  // The 5 went to the renderer's copy; the shared material still has the shader's default.
  EXPECT_EQ(shared->GetFloat("_Rim"), 2);
  // The copy belongs to the renderer and ends with it, while the shared material stays.
  Destroy(renderer);
  FrameLoop::Step(0);
  FrameLoop::Step(0);
  EXPECT_FALSE(own);
  EXPECT_TRUE(shared);
}

}  // namespace
}  // namespace scenix
