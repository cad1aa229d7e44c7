/*
 * Runs the layout components in a small scene and checks where their objects end up: children on
 * an arc, a tiled background, a looping strip and two adapters. Each test builds its own objects,
 * lets frames pass with Step and compares the result with numbers worked out from the sizes set
 * here.
 */
#include "engine/draw/camera.h"
#include "engine/ui/test_screen.h"
#include "ui/layout/background_repeater_3d.h"
#include "ui/layout/circle_layout_group.h"
#include "ui/layout/common_tools.h"

namespace global {
namespace {

using namespace scenix;

class LayoutTest : public ScreenTest {
 protected:
  // Two units square.
  static Ref<SceneObject> MakeTile(const Ref<SceneObject>& parent) {
    const auto tile = SceneObject::Create("Tile");
    tile->GetTransform()->SetParent(parent->GetTransform());
    tile->AddComponent<SpriteRenderer>()->sprite =
        Sprite::Create(Create<Texture>(), {0, 0, 200, 200});
    return tile;
  }
};

// The second PlayTween replaces the first, whose callback never runs. The ends lie on a circle of
// radius 2, 90 degrees apart and even about straight down, as 2 * cos 45° = 1.4142. The inactive
// child takes no place.
TEST_F(LayoutTest, ChildrenFlyOntoTheArcLastFirst) {
  const auto object = Add("Menu", {});
  const auto circle = object->AddComponent<CircleLayoutGroup>();
  circle->spacingAngle = 90;
  circle->delay = 0.2f;
  const auto first = AddImage("First", {}, object), last = AddImage("Last", {}, object);
  AddImage("Hidden", {}, object)->SetActive(false);
  std::string done;
  circle->PlayTween([&] { done += "cancelled"; });
  circle->PlayTween([&] { done += "done"; });
  Step(8);
  EXPECT_TRUE(Near(last->GetTransform()->GetLocalPosition(), {1.4142f, -1.4142f, 0}));
  EXPECT_TRUE(Near(first->GetTransform()->GetLocalPosition(), {-2, 0, 0}));
  EXPECT_EQ(done, "");
  Step(12);
  EXPECT_TRUE(Near(first->GetTransform()->GetLocalPosition(), {-1.4142f, -1.4142f, 0}));
  EXPECT_EQ(done, "done");
}

TEST_F(LayoutTest, BackgroundFollowsTheCameraByWholeTiles) {
  const auto camera = SceneObject::Create("Camera");
  camera->AddComponent<Camera>()->orthographic = true;
  const auto ground = SceneObject::Create("Ground");
  const auto repeater = ground->AddComponent<BackgroundRepeater3D>();
  repeater->backgroundPrefab = MakeTile(ground);
  repeater->CameraOperationSmooth = camera->AddComponent<CameraPanner>();
  const auto middle = [&] {
    Step();
    Vector3 sum(0);
    // Child 0 is the template, so the twelve copies start at 1.
    for (int i = 1; i <= 12; ++i) sum += ground->GetTransform()->GetChild(i)->GetPosition();
    return sum / 12.0f;
  };
  EXPECT_TRUE(Near(middle(), {1, 0, 0}));
  // Tiles are 2 units wide, so the middle moves by even amounts: the last jump, from {7, -2} to
  // {-7, 20}, is 7 columns and 11 rows in one Step call.
  for (const auto& [to, expected] :
       {std::pair(Vector2(5, 0), Vector2(5, 0)), {{6.2f, -3}, {7, -2}}, {{-8.2f, 21}, {-7, 20}}}) {
    camera->GetTransform()->SetPosition({to, 0});
    EXPECT_TRUE(Near(middle(), {expected, 0}));
  }
  // The camera goes 5 units to the right, from -8.2 to -3.2, and the middle follows by two tiles,
  // from -7 to -3.
  Swipe({300, 200}, {100, 200});  // half of a view that is ten units wide
  Step(100);
  EXPECT_TRUE(Near(middle(), {-3, 20, 0}));
}

TEST_F(LayoutTest, LooperLeavesNoGap) {
  const auto strip = SceneObject::Create("Strip");
  for (int i = 0; i < 3; ++i) MakeTile(strip)->GetTransform()->SetPosition({2 * i, 0, 0});
  strip->AddComponent<CommonTools::SpriteLooper>();
  Step(160);
  const Transform& tiles = *strip->GetTransform();
  // The first tile has gone round to the far end. 1.99 is 0.01 less than a tile's width, so the
  // two overlap slightly.
  EXPECT_NEAR(tiles.GetChild(0)->GetPosition().x - tiles.GetChild(2)->GetPosition().x, 1.99f, 1e-3);
}

TEST_F(LayoutTest, AdaptersFitTheirObjectsAtTheStart) {
  const auto gap = Add("Gap", {0, 0, 7, 7})->AddComponent<CommonTools::UIRectTransformAdapt>();
  gap->type = CommonTools::UIRectTransformAdapt::AdaptType::Y;
  gap->point1 = Add("Top", {0, 300, 10, 100})->GetComponent<UIRectangle>();
  gap->point2 = Add("Bottom", {0, 0, 10, 50})->GetComponent<UIRectangle>();
  const auto mask = SceneObject::Create("Mask")->AddComponent<CommonTools::UISpriteMaskAdapt>();
  mask->rect = gap->point1;
  mask->defaultSize = {20, 50};
  Step();
  EXPECT_EQ(UIRectangle::Of(gap)->GetSize(), Vector2(7, 250));
  // The size of Top over `defaultSize`: 10 / 20 and 100 / 50.
  EXPECT_EQ(mask->GetTransform()->GetLocalScale(), Vector3(0.5f, 2, 1));
  EXPECT_EQ(log.Take(), std::vector<std::string>{"Log: rateX:0.5, rateY:2"});
}

}  // namespace
}  // namespace global
