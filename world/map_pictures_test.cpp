/*
 * Draws one sprite and similar labels in several ways and compares pixels of the result. The
 * sprite is shown by a SpriteRenderer, an entity made from a template and a SpriteRenderBehaviour,
 * side by side at x -60, 0 and 60. The labels come from a VTTextSprite, an entity with a TextMesh
 * and a VTTextBatchRenderer seen by a second camera, and are compared with the text atlas itself.
 */
#include <gtest/gtest.h>

#include "engine/draw/render_target.h"
#include "engine/scene/stored.h"
#include "world/batching/lua_barrier_system.h"
#include "world/batching/mesh_systems.h"
#include "world/batching/sprite_render_behaviour.h"
#include "world/ecs/test_entities.h"
#include "world/labels/vt_text_atlas_shelf.h"
#include "world/labels/vt_text_batch_renderer.h"
#include "world/labels/vt_text_sprite.h"

namespace Scenix::Entities {
namespace {

using namespace scenix;
using Behaviour = global::SpriteRenderBehaviour;

constexpr Color kYellow{1, 1, 0, 1};

// Sprites and labels lie flat, with their upper edge away from the camera's lower one.
class MapPicturesTest : public EntityMapTest {
 protected:
  MapPicturesTest() {
    AddShader("Custom/SpriteEcs",
              R"("tint": "_SpriteColor", "part": "_SpriteRectParam", "size": "_SpritePivotScale",
                 "flipX": "_SpriteFlipX", "flipY": "_SpriteFlipY")");
    AddShader("Custom/VTFontEcs", R"("tint": "_SpriteColor", "part": "_SpriteRectParam",
                                     "size": "_SpritePivotScale")");
    AddShader("Sprites/VTAtlas-Unlit", R"("texture": "_AtlasTex", "part": "_AtlasRect")");
    AddShader("VT/VTAtlas-InstancedUnlit", R"("texture": "_AtlasTex")");
  }
  static void AddShader(const std::string& path, const std::string& shown) {
    ReadDataAsset(
        R"({"class": "Shader", "fields": {"path": ")" + path + R"(", "shown": {)" + shown + "}}}",
        path, {});
  }

  static Object Flat(Object node, float x, float z, float scale = 1) {
    node->GetTransform()->SetPosition({x, 0, z});
    node->GetTransform()->SetEulerAngles({90, 0, 0});
    node->GetTransform()->SetLocalScale(Vector3(scale));
    return node;
  }
  // Two pixels to a unit, with the origin at (200, 200): the point (-60, 0) is at (80, 200).
  static glm::ivec2 PixelAt(float x, float z) { return {200 + 2 * x, 200 + 2 * z}; }
};

TEST_F(MapPicturesTest, AllKindsOfSpritesShowTheirPartTheirSizeAndTheirColour) {
  const Ref<Texture> sheet = Create<Texture>(8, 8);
  sheet->filter = TextureFilter::Point;
  // Magenta surrounds the sprite's part. The yellow tint turns it to red, so reading outside the
  // part shows up where green, black or yellow is expected.
  std::ranges::fill(sheet->GetPixels(), Pixel{255, 0, 255, 255});
  const Color kQuarters[2][2] = {{{1, 0, 0, 1}, {0, 1, 0, 1}}, {{0, 0, 1, 1}, {1, 1, 1, 1}}};
  // Fills the 4 by 4 pixels from (2, 4) on with one colour for each quarter: i = 13 is pixel (3,
  // 7) and takes kQuarters[1][0], the blue of the upper left.
  for (int i = 0; i < 16; ++i) sheet->SetPixel(2 + i % 4, 4 + i / 4, kQuarters[i / 8][i % 4 / 2]);
  // 20 by 20 units around its pivot.
  const auto sprite = Sprite::Create(sheet, {2, 4, 4, 4}, {0.5f, 0.5f}, 0.2f);

  const auto asRenderer = Flat(SceneObject::Create("renderer"), -60, 0);
  const auto inTemplate = Flat(Node("template"), 0, 0);
  for (const Object& object : {asRenderer, inTemplate}) {
    const auto renderer = object->AddComponent<SpriteRenderer>();
    renderer->sprite = sprite;
    renderer->color = kYellow;
    renderer->flipX = true;
  }
  Utility::Instantiate(inTemplate, 0, 0, false, 0);
  const auto batching = Make<::Entities::World>();
  Make<::Entities::LuaBarrierSystem>();
  batching->GetOrCreateSystem<::Entities::SpriteMeshSytem>();
  const auto follower = Flat(SceneObject::Create("follower"), 60, 0)->AddComponent<Behaviour>();
  follower->material = Create<Material>();
  follower->sprite = Sprite::Create(Create<Texture>(), {0, 0, 2, 2});  // shown before
  Step();
  // The other sprite has been shown for a step by now, so the new texture, part and size must be
  // taken over by something that already exists.
  follower->sprite = sprite;
  follower->color = kYellow;
  follower->flipX = true;
  Step(2);

  const Texture& screen = RenderTarget::GetScreen();
  for (const float x : {-60.f, 0.f, 60.f}) {
    const auto seen = [&](float right, float up) {
      const glm::ivec2 pixel = PixelAt(x + right, up);
      return screen.GetPixel(pixel.x, pixel.y);
    };
    // Mirrored, the red lower left quarter is on the right. The yellow tint lets red and green
    // pass, makes blue black and turns white to yellow.
    EXPECT_EQ(seen(9, -9), (Color{1, 0, 0, 1})) << x;
    EXPECT_EQ(seen(-9, -9), (Color{0, 1, 0, 1})) << x;
    EXPECT_EQ(seen(9, 9), kBlack) << x;
    EXPECT_EQ(seen(-9, 9), kYellow) << x;
    for (const float outside : {-11.f, 11.f}) {
      EXPECT_EQ(seen(outside, 0), kBlack) << x;
      EXPECT_EQ(seen(0, outside), kBlack) << x;
    }
  }
}

// A pixel of the atlas is one of the screen.
TEST_F(MapPicturesTest, AllKindsOfLabelsShowTheirTextAloneInItsColour) {
  const auto atlas = Make<Vendar::VTTextAtlasShelf>();
  atlas->atlasSize = 256;
  atlas->Initialize();
  // Scaled by this they are 10 units high, which is 20 pixels on the screen.
  constexpr float kScale = 100;  // texts of 20 pixels are baked as 0.1 units high

  const auto renderer = Make<SpriteRenderer>();
  const auto sprite = renderer->GetSceneObject()->AddComponent<Vendar::VTTextSprite>();
  sprite->GetTransform()->SetParent(
      Flat(SceneObject::Create("sign"), 0, 50, kScale)->GetTransform(), false);
  sprite->text = "Rome";
  sprite->pixelHeight = 20;
  sprite->faceColor = kYellow;

  const Object town = Node("town");
  const auto text = Flat(Node("name", town), 0, 0, kScale)->AddComponent<TextMesh>();
  text->text = "Pisa";
  text->fontSize = 20;
  text->color = kYellow;
  const Entity entity = Utility::Instantiate(town, 0, 0, false, 1);

  // This one stands upright, before a camera of its own.
  Vendar::TextBakeParamsNative style;
  style.pixelHeight = 20;
  const Vendar::SpriteUVNative place = atlas->GetOrBake("Bari", style);
  const auto batch = Make<Vendar::VTTextBatchRenderer>();
  batch->SetAtlasTexture(atlas->GetAtlasRT());
  // A label of 40 by 20 pixels becomes 20 by 10 units here. The second camera shows 200 units on
  // 400 pixels, since orthographicSize is half the height, so it covers 40 by 20 pixels again.
  batch->pixelsPerUnit = 2;
  batch->AddInstance(place.atlasRect01, place.pixelSize, {500, 500, 0}, kYellow, 0, {}, 0);
  const auto second = Make<Camera>();
  second->GetTransform()->SetPosition({500, 500, -10});
  second->orthographic = true;
  second->orthographicSize = 100;
  second->target = RenderTarget::GetTemporary(400, 400);
  Step(3);

  const auto expectText = [&](const std::string& label, const Vector4& rect, const Texture& picture,
                              const glm::ivec2& center) {
    // The rectangle is given in fractions of the atlas, whose side is 256.
    const Vector4 pixels = rect * 256.f;
    const glm::ivec2 corner(pixels.x, pixels.y), size(pixels.z, pixels.w);
    ASSERT_EQ(size, glm::ivec2(40, 20)) << label;
    int ink = 0;
    // Two pixels beyond each edge are compared too, where a quad that is too large or a neighbour
    // in the atlas would show.
    for (int y = -2; y < size.y + 2; ++y) {
      for (int x = -2; x < size.x + 2; ++x) {
        const float share = atlas->GetAtlasRT()->GetPixel(corner.x + x, corner.y + y).r;
        const Color seen = picture.GetPixel(center.x - size.x / 2 + x, center.y - size.y / 2 + y);
        // The atlas holds the text's coverage in red. Yellow on black shows it in red and green
        // alike, with no blue.
        ASSERT_NEAR(seen.r, share, 0.05) << label << " at " << x << ", " << y;
        ASSERT_EQ(seen.r, seen.g);
        ASSERT_EQ(seen.b, 0);
        ink += share > 0.5f;
      }
    }
    // An empty or a filled box would match its own atlas and pass the comparison above, so the ink
    // among the label's 800 pixels is bounded on both sides.
    EXPECT_GT(ink, 50) << label;
    EXPECT_LT(ink, 700) << label;
  };
  const Texture& screen = RenderTarget::GetScreen();
  expectText("Rome", renderer->GetPropertyBlock().GetVector("_AtlasRect"), screen, PixelAt(0, 50));
  expectText("Pisa", store.Find<SpriteRectParam>(Utility::GetChild(entity, 1))->Value, screen,
             PixelAt(0, 0));
  expectText("Bari", place.atlasRect01, *second->target, {200, 200});
}

}  // namespace
}  // namespace Scenix::Entities
