/*
 * Runs camera effects, outlines and scene batches in a small scene and checks what they leave
 * behind: blits, material properties, shader globals and entities. Most tests place an effect from
 * JSON, change it from Lua under the name `effect`, let frames pass and then look at the last
 * frame's drawing. OutlineTest builds on the same fixture with four outlined objects and looks at
 * what the hidden outline camera draws.
 */
#include <gmock/gmock.h>

#include "engine/device/device.h"
#include "engine/draw/graphics_device.h"
#include "engine/entity/entity_world.h"
#include "engine/math/test_near.h"
#include "engine/object/object_table.h"
#include "minigames/effects/scene_batch.h"
#include "minigames/effects/single_outline.h"
#include "minigames/test_mini_scene.h"

namespace CasualGame::lib_Pelvar::ImageEffects {
namespace {

using namespace scenix;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class MiniEffectsTest : public zerk::MiniScene {
 protected:
  MiniEffectsTest() {
    AddAsset("paint", R"({"class": "Material"})");
    AddAsset(
        "cube",
        R"({"class": "Mesh", "fields": {"bounds": {"center": [0, 1, 0], "extents": [1, 1, 1]}}})");
    SetScreen(32, 16);
  }
  // These settings are static and would carry over into the next test: the bloom test switches
  // high range targets off, and the height fog test fills the shader globals.
  ~MiniEffectsTest() override {
    Device::SetProfile({});
    GraphicsDevice::hasHighRangeTargets = true;
    Shader::Globals().Clear();
  }

  // Starts from a fresh profile, so everything but the size goes back to its default.
  static void SetScreen(int width, int height) {
    DeviceProfile profile;
    profile.screenWidth = width;
    profile.screenHeight = height;
    Device::SetProfile(profile);
  }
  // On a camera; scripts have it as `effect`.
  void PlaceEffect(const std::string& type, const std::string& fields) {
    // Both strings are pasted into the JSON, so `fields` has to be a list of members without the
    // braces around it.
    Place(R"({"name": "Eye", "components": [{"class": "Camera"}, {"class": ")" + type +
          R"(", "fields": {)" + fields + "}}]}");
    Lua("effect = Find('Eye', '" + type + "')");
  }
  // Of the next frame: "pass:width".
  static std::string Blits() {
    Frames();
    std::string text;
    // Each entry ends in a space, which is why the expected strings do too. An empty string means
    // that nothing was blitted.
    for (const Blit& blit : Drawing::GetBlits()) text += Format("{0}:{1} ", blit.pass, blit.size.x);
    return text;
  }
  // Needs at least one blit in the last frame.
  static const PropertyBlock& LastProperties() { return Drawing::GetBlits().back().properties; }

  const std::string kPaint = R"("material": "paint")";
};

TEST_F(MiniEffectsTest, BloomGoesDownAndUpItsLevels) {
  PlaceEffect("FastBloom_Opaque", kPaint + R"(, "BloomColor": [0, 0, 0, 1], "BloomAmount": 2)");
  // Counted before the first frame, so that the comparison below shows that drawing leaves no
  // additional objects alive.
  const size_t objects = ObjectTable::LivingCount();
  // From a width of 32 it goes down to 16, 8 and 4, then up again to 8 and 16, and pass 3 writes
  // the full size.
  EXPECT_EQ(Blits(), "0:16 1:8 1:4 2:8 2:16 3:32 ");
  const auto blits = Drawing::GetBlits();
  // On the way up each step reads the result of the blit before it: the one to 8 pixels takes the
  // level of 4.
  EXPECT_EQ(blits[3].properties.GetTexture("_BloomTex"), blits[2].destination);
  EXPECT_EQ(blits[5].properties.GetTexture("_BloomTex"), blits[4].destination);
  EXPECT_TRUE(Near(LastProperties().GetVector("_BloomData"), {1, 1, 0, 10000}, 0.01f));
  // The black colour is expected to act as white: times the amount of 2, all four parts are 2.
  EXPECT_TRUE(Near(LastProperties().GetVector("_BloomColor"), {2, 2, 2, 2}));
  EXPECT_THAT(blits[0].keywords, IsEmpty());
  EXPECT_EQ(ObjectTable::LivingCount(), objects);

  SetScreen(8, 8);
  GraphicsDevice::hasHighRangeTargets = false;
  // At 8 pixels there is a single level, so the way down is followed directly by the last pass.
  EXPECT_EQ(Blits(), "0:4 3:8 ");
  EXPECT_THAT(Drawing::GetBlits()[0].keywords, ElementsAre("_USE_RGBM"));
  SetScreen(1920, 1080);
  Frames();
  // A number of levels n takes 2n blits: n down, n - 1 up and the last one. Three levels made 6
  // above; here there are eight.
  EXPECT_EQ(Drawing::GetBlits().size(), 2u * 8);
  Lua("effect.material = nil");
  EXPECT_EQ(Blits(), "");
  // The material is still nil. With amount and diffusion at 0 a single blit of pass -1 at full
  // width is expected, where before there was none.
  Lua("effect.BloomAmount, effect.BloomDiffusion = 0, 0");
  EXPECT_EQ(Blits(), "-1:1920 ");
}

TEST_F(MiniEffectsTest, OcclusionIsBlurredAtAHalfAndAQuarter) {
  PlaceEffect("FastSSAO", kPaint + R"(, "FastMode": true)");
  // Both effects use the material "paint", so what the occlusion sets on it can be read from the
  // last blit.
  Lua("Find('Eye'):AddComponent(Base.FXAA).material = paint");
  EXPECT_EQ(Blits(), "0:32 1:16 1:8 2:32 -1:32 ");
  EXPECT_EQ(LastProperties().GetTexture("_BlurTex"), Drawing::GetBlits()[2].destination);
  EXPECT_EQ(LastProperties().GetFloat("_Radius"), 0.5f);
  EXPECT_EQ(LastProperties().GetFloat("_Sharpness"), 4);
}

TEST_F(MiniEffectsTest, FogAndEdgesTellTheirSettingsAtTheStartOnly) {
  PlaceEffect("GradientFog", kPaint + R"(, "distanceGradient": {"keys": [
    {"time": 0, "color": [0, 0, 0, 1]}, {"time": 1, "color": [1, 0, 0, 1]}]})");
  Lua(R"(Find("Eye"):AddComponent("EdgeOutline").material = paint
         Find("Eye"):AddComponent("SetCameraDepth"))");
  Frames();
  // Changed after the start and without OnValidate, so the material is expected to keep the old
  // 100.
  Lua("effect.far = 5");
  EXPECT_EQ(Blits(), "-1:32 -1:32 ");
  const Ref<Texture> lookUp = LastProperties().GetTexture("_DistanceLUT");
  // Pixel 51 lies at 51 / 255 = 0.2 between black and red, which gives a red of 0.2 * 255 = 51.
  EXPECT_EQ(lookUp->GetPixels()[51].r, 51);
  EXPECT_EQ(LastProperties().GetFloat("_Far"), 100);
  // At a height of 16 the scaled thickness would be 16 / 1280 = 0.0125, so the lower limit of 1
  // applies.
  EXPECT_EQ(LastProperties().GetFloat("_Thickness"), 1);
  EXPECT_EQ(Find<Camera>("Eye")->extraTextures, Camera::kDepthTexture);
  Lua("effect:OnValidate()");
  // The new call rebuilds the look-up texture and destroys the old one, which empties this
  // reference.
  EXPECT_FALSE(lookUp);
}

TEST_F(MiniEffectsTest, ATextureScrollsUntilItIsDisabled) {
  PlaceEffect("UvScroller", R"("targetMaterial": "paint", "speedX": 4)");
  // Two frames of a quarter second at speed 4 move the offset by 4 * 0.5 = 2; it isn't wrapped at
  // 1. Disabling has to put it back to 0, as the material is an asset that outlives the effect.
  Frames(2, 0.25);
  Lua("Same(paint.mainTextureOffset.x, 2); effect.enabled = false; Same(paint.mainTextureOffset.x, "
      "0)");
}

TEST_F(MiniEffectsTest, HeightFogIsToldAfterACameraHasDrawn) {
  PlaceEffect("EngineHeightFog", R"("m_fogData": {"_FogMode": "Additive"})");
  Frames();
  EXPECT_TRUE(Shader::Globals().Has("_FogEnabled"));
  // Until the fog is enabled only the switch is told, not the other parameters.
  EXPECT_FALSE(Shader::Globals().Has("_NoiseScale"));
  Lua("effect:EnableFog(true); Same(CS.MiniGame.Fog.FogShaderParams._NoiseMin, '_NoiseMin')");
  EXPECT_EQ(Shader::Globals().GetFloat("_FogEnabled"), 1);
  Frames();
  // The mode is given by name in the JSON and arrives in the shader as a number.
  EXPECT_EQ(Shader::Globals().GetFloat("_FogMode"), 1);
  EXPECT_EQ(Shader::Globals().GetFloat("_DistanceFogEnd"), 120);
  EXPECT_EQ(Shader::Globals().GetVector("_NoiseSpeed"), Vector4(0.1f, 0.1f, 0, 0));
}

TEST_F(MiniEffectsTest, ABatchBecomesEntitiesThatEndWithIt) {
  AddAsset("glass", R"({"class": "Material", "fields": {"tags": {"RenderType": "Transparent"}}})");
  // The second item has a mesh index of 9 although the list holds one mesh. It is still expected
  // to become an entity, with empty bounds.
  AddAsset("batch", R"({"class": "SceneBatchData", "fields": {"m_meshList": ["cube"],
    "m_materialList": ["paint", "glass"], "m_sceneItemDataLst": [
      {"m_localPosition": [1, 0, 0], "m_localScale": [1, 3, 1]}, {"m_meshIndex": 9, "m_materialIndex": 1}]}})");
  const std::string object =
      R"({"name": "Town", "layer": 8, "position": [0, 0, 7], "scale": [2, 2, 2],
    "components": [{"class": "SceneBatchRuntime", "fields": {"m_sceneBatchData": "batch"}}]})";
  Place(object);
  Frames();
  // The first object goes before the same JSON is placed again, so that Find can only meet the
  // second one.
  DestroyImmediate(SceneObject::Find("Town"));
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("no default entity world")));

  EntityStore& store = EntityWorld::CreateDefault("test")->GetStore();
  Place(object);
  Frames();
  const auto entities = Find<MiniGame::SceneBatchRuntime>("Town")->GetEntities();
  // The item's x of 1 is doubled by the object's scale, and the object's z of 7 is added: (2, 0,
  // 7).
  EXPECT_EQ(store.Find<LocalToWorld>(entities[0])->Value[3], Vector4(2, 0, 7, 1));
  // The mesh's centre and extent in y are both 1; times the item's scale of 3 and the object's of
  // 2 they are 6. The position plays no part in these bounds.
  EXPECT_EQ(store.Find<RenderBounds>(entities[0])->Value, (Bounds{{0, 6, 0}, {2, 6, 2}}));
  EXPECT_EQ(store.Find<RenderBounds>(entities[1])->Value, Bounds());
  EXPECT_EQ(store.Find<RenderFilterSettings>(entities[1])->Layer, 8);
  // Only the second item uses "glass", whose tag marks it as transparent.
  EXPECT_TRUE(store.Has<DepthSorted>(entities[1]) && !store.Has<DepthSorted>(entities[0]));
  EXPECT_FALSE(store.Has<Prefab>(entities[0]));
  DestroyImmediate(SceneObject::Find("Town"));
  EXPECT_EQ(store.GetCount(), 0u);
}

// Places four outlined objects that differ in one point each: "Hidden" is on another layer and
// "Eraser" erases, while "A" and "B" are alike so that they can share a material.
class OutlineTest : public MiniEffectsTest {
 protected:
  OutlineTest() {
    AddAsset("lines", R"({"class": "Shader"})");
    const auto textured = Create<Material>();
    textured->SetMainTexture(Create<Texture>());
    PlaceGame();
    for (const char* name : {"A", "B", "Hidden", "Eraser"}) {
      Place(R"({"name": ")" + std::string(name) + R"(", "position": [0, 0, 9], "components": [
        {"class": "MeshFilter", "fields": {"sharedMesh": "cube"}}, {"class": "MeshRenderer"},
        {"class": "SingleOutline", "fields": {"color": 1}}]})");
      Find<Renderer>(name)->sharedMaterials = {textured, textured};
      Find<Transform>(name)->SetParent(Find<Transform>("Game"));
    }
    SceneObject::Find("Hidden")->SetLayer(3);
    Find<SingleOutline>("Eraser")->eraseRenderer = true;
    PlaceEffect("SingleOutlineEffect", R"("outlineShader": "lines", "outlineBufferShader": "lines",
                                          "lineColor1": [0, 0.5, 0, 1], "lineThickness": 9)");
    // A mask of 1 takes in layer 0 only, so "Hidden" on layer 3 is left out of the silhouettes.
    Find<Camera>("Eye")->cullingMask = 1;
    Frames();
  }
  // What the hidden camera draws in the next frame; nothing when it doesn't.
  static std::optional<std::vector<Draw>> Silhouettes() {
    Frames();
    for (const Pass& pass : Drawing::GetPasses()) {
      if (pass.camera->GetName() == "Outline Camera") return pass.draws;
    }
    // Not the same as an empty list, which says that the camera did run but had nothing to draw.
    return std::nullopt;
  }
};

TEST_F(OutlineTest, SilhouettesShareTheirMaterialsByTextureAndColour) {
  const std::vector<Draw> draws = Silhouettes().value();
  // "A", "B" and "Eraser"; the order matters for the indices below.
  ASSERT_EQ(draws.size(), 3u);
  EXPECT_EQ(draws[0].material, draws[1].material);
  // The silhouette holds full green and not the green of 0.5 set as lineColor1, which shows that
  // it marks the colour's number and isn't the visible line.
  EXPECT_EQ(draws[0].material->GetMainColor(), (Color{0, 1, 0, 0}));
  EXPECT_TRUE(draws[0].material->GetMainTexture());
  EXPECT_EQ(draws[2].material->GetMainColor(), kClear);
  EXPECT_EQ(LastProperties().GetFloat("_LineThicknessY"), 1.0f / 16);
  EXPECT_EQ(LastProperties().GetColor("_LineColor2").g, 0.25f);

  SetScreen(64, 720);
  Lua("effect.addLinesBetweenColors = true");
  EXPECT_EQ(Blits(), "0:64 1:64 ");
  // A thickness of 9 counts as 18 pixels at a height of 720, while at 16 it came to a single
  // pixel.
  EXPECT_EQ(LastProperties().GetFloat("_LineThicknessY"), 18.0f / 720);
  DestroyImmediate(SceneObject::Find("Eye"));
  // The effect owns the silhouettes' materials, so they go with it, and the draw kept from before
  // has lost its own.
  EXPECT_FALSE(draws[0].material);
}

TEST_F(OutlineTest, OneMoreDrawingClearsTheBufferAndASecondEffectIsRefused) {
  for (const auto& outline : SceneObject::FindComponents<SingleOutline>())
    outline->SetEnabled(false);
  // In the first frame without outlines the camera still has to run once, or the old silhouettes
  // would stay in its buffer. In the frame after that it is expected to rest.
  EXPECT_THAT(Silhouettes(), testing::Optional(IsEmpty()));
  EXPECT_FALSE(Silhouettes());
  const auto second = SceneObject::Create("Other")->AddComponent<SingleOutlineEffect>();
  Frames();
  // The second effect has removed itself within the frame, so the reference is empty and one
  // problem is reported.
  EXPECT_FALSE(second);
  EXPECT_THAT(TakeProblems(),
              ElementsAre(HasSubstr("you can only have one outline camera in the scene")));
}

}  // namespace
}  // namespace CasualGame::lib_Pelvar::ImageEffects
