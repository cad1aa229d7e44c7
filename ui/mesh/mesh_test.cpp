/*
 * Tests four mesh and sprite components through the geometry or the shader values they produce.
 * Dial and radar are checked by reading mesh vertices, indices and UVs back, while the outline and
 * the sprite position are checked through the text meshes and the property block that they write.
 * Where a component does its work at its start or when the interface is drawn, the test calls Step
 * before it looks.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/math/test_near.h"
#include "engine/ui/test_screen.h"
#include "ui/mesh/filled_sprite.h"
#include "ui/mesh/outline_text_mesh_wrapper.h"
#include "ui/mesh/radar.h"
#include "ui/mesh/sprite_uv_translate.h"

namespace Druv::Render {
namespace {

using namespace scenix;
using MeshWidgetTest = ScreenTest;

// A point is covered if it lies strictly to the right of all three sides of some triangle, with y
// pointing up. A triangle wound anticlockwise therefore covers nothing, and neither does a point
// exactly on an edge, so the check also tests the winding.
bool Covers(const Mesh& mesh, const Vector2& point) {
  for (size_t i = 0; i < mesh.triangles.size(); i += 3) {
    int clockwise = 0;
    for (size_t side = 0; side < 3; ++side) {
      const Vector2 from = mesh.vertices[static_cast<size_t>(mesh.triangles[i + side])];
      const Vector2 to = mesh.vertices[static_cast<size_t>(mesh.triangles[i + (side + 1) % 3])];
      clockwise += (to.x - from.x) * (point.y - from.y) < (to.y - from.y) * (point.x - from.x);
    }
    if (clockwise == 3) return true;
  }
  return false;
}

TEST_F(MeshWidgetTest, ADialCoversExactlyItsSector) {
  const Ref<SceneObject> object = SceneObject::Create("dial");
  // The object stays inactive while it is put together, so that the dial has its sprite and
  // renderer before it becomes active.
  object->SetActive(false);
  const auto filter = object->AddComponent<MeshFilter>();
  object->AddComponent<MeshRenderer>()->SetSharedMaterial(Create<Material>());
  const auto dial = object->AddComponent<FilledSprite>();
  dial->sprite = Sprite::Create(Create<Texture>(200, 200), {0, 0, 200, 200});
  object->SetActive(true);
  const Mesh& mesh = *filter->sharedMesh;
  EXPECT_EQ(mesh.vertices.size(), 4u);

  // Where each begins, in degrees clockwise from the top.
  for (const auto& [side, start] : {std::pair(FillDirection::Top, 0),
                                    {FillDirection::Right, 90},
                                    {FillDirection::Bottom, 180},
                                    {FillDirection::Left, 270}}) {
    dial->fillDirection = side;
    for (const bool clockwise : {true, false}) {
      dial->SetFillClockwise(clockwise);
      for (int filled = 0; filled < 360; filled += 15) {
        dial->SetFillAmount(static_cast<float>(filled) / 360);
        // Turns of 7, 22, 37 and so on fall between the multiples of 15 used for the fill, so no
        // probe lies on the sector's edge. With 15 filled, 7 must be covered and 22 must not.
        for (int turn = 7; turn < 360; turn += 15) {
          const float angle =
              glm::radians(static_cast<float>(clockwise ? start + turn : start - turn));
          ASSERT_EQ(Covers(mesh, Vector2(std::sin(angle), std::cos(angle)) * 0.9f), turn < filled)
              << start << " " << clockwise << " " << filled << " " << turn;
        }
        // The corners run from -1 to 1 and the UVs from 0 to 1, so this relation shows that
        // cutting the sector does not shift or stretch the picture.
        for (size_t i = 0; i < mesh.uv.size(); ++i)
          ASSERT_TRUE(Near(mesh.uv[i] * 2.0f - 1.0f, mesh.vertices[i]));
      }
    }
  }
}

TEST_F(MeshWidgetTest, ARadarKeepsItsChartWhenGivenTooFewValues) {
  const auto radar = Add("radar", {0, 0, 100, 100})->AddComponent<Script::Radar>();
  radar->EasyRadar({10, 0, 0, 10, 10});
  radar->EasyRadar({1, 1, 1, 1});
  Step();
  // A single entry also shows that the first call, with exactly five values, was accepted without
  // a message.
  EXPECT_THAT(log.Take(), testing::ElementsAre(testing::HasSubstr("not less than 5 value!!!")));
  const UIMesh& mesh = radar->GetMesh();
  // Centre and five rim points, then four corners for each of five band quads: 26 in all. The
  // triangles are five of the fan, two for each quad and two for each of four joints, 23 in all.
  ASSERT_EQ(mesh.GetVertexCount(), 6 + 5 * 4);
  EXPECT_EQ(mesh.GetTriangles().size(), (5 + 5 * 2 + 4 * 2) * 3u);
  EXPECT_EQ(mesh.GetTriangles()[14], 1);
  EXPECT_TRUE(Near(mesh.GetVertex(1).position, {0, 10, -1}));
  // The first edge runs straight down from (0, 10) to the centre, so half the width of 1.6 is laid
  // off sideways, to x = -0.8.
  EXPECT_TRUE(Near(mesh.GetVertex(6).position, {-0.8f, 10, 0}));
  EXPECT_TRUE(Near(mesh.GetVertex(10).position, {0, 0, 0}));
}

TEST_F(MeshWidgetTest, AnOutlineFollowsItsTextFromBehind) {
  const Ref<SceneObject> label = SceneObject::Create("label");
  label->AddComponent<TextMesh>()->sortingOrder = 5;
  for (const char* name : {"@@@@@@0", "other", "@@@@@@1", "@@@@@@2"}) {
    SceneObject::Create(name)->AddComponent<TextMesh>()->GetTransform()->SetParent(
        label->GetTransform());
  }
  // Added after the children, because Awake gathers the copies that exist at that moment. "other"
  // lacks the prefix, which leaves the text itself and three copies.
  const auto outline = label->AddComponent<OutlineTextMeshWrapper>();
  outline->SetText("Gate");
  outline->SetOutlineColor(kClear);
  ASSERT_EQ(outline->m_AllTextMesh.size(), 4u);
  const TextMesh& copy = *outline->m_AllTextMesh[3];
  EXPECT_EQ(copy.text, "Gate");
  EXPECT_EQ(copy.sortingOrder, 4);
  EXPECT_EQ(copy.color, kClear);
  EXPECT_EQ(copy.GetTransform()->GetLocalPosition(), Vector3(-0.01f, 0.01f, 0.001f));

  OutlineTextMeshWrapper::outlineTextMeshWrapperSetHandle = [](Ref<OutlineTextMeshWrapper>,
                                                               const std::string&) {};
  outline->SetText("Tower");
  // The handle is static and so shared by all wrappers; left in place, it would swallow the writes
  // of later tests too.
  OutlineTextMeshWrapper::outlineTextMeshWrapperSetHandle = nullptr;
  EXPECT_EQ(outline->GetText(), "Gate");
}

TEST_F(MeshWidgetTest, AShaderLearnsWhereItsSpriteLies) {
  const auto renderer = SceneObject::Create("icon")->AddComponent<SpriteRenderer>();
  renderer->sprite = Sprite::Create(Create<Texture>(8, 4), {2, 1, 4, 3});
  renderer->GetSceneObject()->AddComponent<global::Render::SpriteUVTranslate>();
  Step();
  // On a texture of 8 by 4, the rectangle gives 2/8, 1/4, 4/8 and 3/4.
  EXPECT_EQ(renderer->GetPropertyBlock().GetVector("_Rect"), Vector4(0.25f, 0.25f, 0.5f, 0.75f));
}

}  // namespace
}  // namespace Druv::Render
