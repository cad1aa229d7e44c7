/*
 * Tests the script helpers, and Utility functions for cameras and renderers, partly from Lua and
 * partly by direct calls. The fixture gives Lua the globals `object`, `button` and `X` that the
 * scripts here use. Run executes a script, Eval gives its results as one string joined by `|`, and
 * `log.Take` hands over what was logged.
 */
#include "ui/util/object_extention.h"

#include "engine/draw/camera.h"
#include "engine/draw/renderer.h"
#include "engine/ui/graphics/shadow.h"
#include "engine/ui/test_screen.h"
#include "engine/ui/widgets/button.h"
#include "platform/test_phone.h"
#include "platform/utility/utility.h"

namespace Druv::Script {
namespace {

using scenix::Ref;
using scenix::SceneObject;
using scenix::Vector3;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;
using Extention = ScenixEngineObjectExtention;

struct ObjectHelpers : Phone {
  ObjectHelpers() {
    const scenix::LuaTable globals = LuaEnvironment::LuaEnv()->GetGlobals();
    globals.Set("object", object);
    globals.Set("button", object->AddComponent<scenix::UIButton>());
    Run("X = CS.Druv.Script.ScenixEngineObjectExtention");
  }

  // Has to stand before `object`, whose initializer uses it; both are ready when the constructor's
  // body hands the object to Lua.
  scenix::TestScreen screen;
  const Ref<SceneObject> object = screen.AddImage("Button", {100, 50, 40, 20});
};

TEST_F(ObjectHelpers, PassOverClicksThatComeTooSoon) {
  Run("X.AddIntervalListener(button.onClick, note, 0.5)");
  EXPECT_THAT(Eval("X.AddIntervalListener(button.onClick, note, 9)"), StartsWith("error"));
  // The second click comes 0.3 after the one that counted and is dropped; the third comes 0.6
  // after it and counts.
  for (const auto& [wait, clicks] : {std::pair{0.0, 1u}, {0.3, 0u}, {0.3, 1u}}) {
    scenix::Time::Advance(wait);
    Run("U.ExecuteUIEvents(object, -1) U.ExecuteUIEvents(object, 0) U.ExecuteUIEvents(object, 2)");
    EXPECT_EQ(Heard(0).size(), clicks);
  }
  // Longer than the interval, so that silence below can only mean that no listener is left.
  scenix::Time::Advance(1);
  // The second removal finds nothing and logs the one expected error; the 5 is no event and is
  // passed over without a line in the log.
  Run(R"(X.RemoveIntervalListener(button.onClick, note) X.RemoveIntervalListener(button.onClick, note)
         button.onClick:AddListener(note) X.RemoveAllListeners(button.onClick) X.RemoveAllListeners(5)
         U.ExecuteUIEvents(object, -1))");
  EXPECT_THAT(Heard(0), IsEmpty());
  EXPECT_THAT(log.Take(), ElementsAre(StartsWith("Error: Remove listener that hasn't added")));
}

TEST_F(ObjectHelpers, SwitchTheObjectsOfComponents) {
  // One object goes through these in order, so a call that must do nothing shows by keeping the
  // state before it. The 0 switches on like other numbers, and nil switches off.
  const std::pair<std::string, bool> steps[] = {
      {"SetActive(object, false)", true},  {"SetActive(button)", false},
      {"SetActive(button, 0)", true},      {"SetActive(button, nil)", false},
      {"SetActiveEx(object, true)", true}, {"SetActive(nil, false)", true}};
  for (const auto& [call, isActive] : steps) {
    Run("X." + call);
    EXPECT_EQ(object->IsActiveSelf(), isActive) << call;
  }
  // Destroy only marks the object at first: IsNull tells at once, IsObjNull after the Step.
  scenix::Destroy(object);
  EXPECT_EQ(Eval("X.IsNull(object), U.IsObjNull(object)"), "true|false");
  Step();
  EXPECT_EQ(Eval("X.IsNull(button), U.IsObjNull(object)"), "true|true");
}

TEST_F(ObjectHelpers, FindComponentsByClassOrName) {
  EXPECT_EQ(
      Eval(
          R"(X.GetComponentEx(object, CS.scenix.UIButton) == button, X.GetComponentEx(button, 'UIButton') == button,
                    X.GetComponentEx(object, ''), X.GetComponentEx(button, 'NoSuchClass'))"),
      "true|true|nil|nil");
  EXPECT_THAT(log.Take(), ElementsAre(StartsWith("Error: GetComponentEx go  comp null or empty"),
                                      testing::HasSubstr("NoSuchClass")));
}

TEST_F(ObjectHelpers, ChangeTheLookOfGraphics) {
  const auto image = object->GetComponent<scenix::UIImage>();
  // The shader doesn't exist yet, so the image stays without a material of its own.
  Extention::SetGray(image, true);
  EXPECT_FALSE(image->GetMaterial());
  const Ref<scenix::Shader> gray = scenix::Create<scenix::Shader>("Unlit/Gray");
  Extention::SetGray(image, true);
  EXPECT_EQ(image->GetMaterial()->GetShader(), gray);
  Extention::SetGray(image, false);
  EXPECT_FALSE(image->GetMaterial());

  // The shadow is added first, as the lookup for a shadow would otherwise stop at the outline.
  const auto shadow = object->AddComponent<scenix::UIShadow>();
  const auto outline = object->AddComponent<scenix::UIOutline>();
  Extention::SetOutlineShadowColor(image, scenix::kWhite, scenix::kClear);
  EXPECT_EQ(outline->GetEffectColor(), scenix::kWhite);
  EXPECT_EQ(shadow->GetEffectColor(), scenix::kClear);
}

TEST_F(ObjectHelpers, CarryPlacesBetweenCamerasAndTheScreen) {
  Step();
  const auto camera = [](const Vector3& position, float size) {
    const auto made = SceneObject::Create("Camera")->AddComponent<scenix::Camera>();
    made->orthographic = true;
    made->orthographicSize = size;
    made->GetTransform()->SetPosition(position);
    return made;
  };
  const auto world = camera({0, 0, -10}, 5);       // 40 pixels a unit
  const auto flat = camera({200, 200, -10}, 200);  // as the screen
  const auto rectangle = object->GetComponent<scenix::UIRectangle>();
  // `flat` shows 400 units in height, one for each pixel, so the result equals the rectangle's
  // place on the screen.
  const scenix::Rect area = Utility::RectTransform2ScreenSpace(flat, rectangle);
  EXPECT_NEAR(
      glm::distance(scenix::Vector4(area.x, area.y, area.width, area.height), {100, 50, 40, 20}), 0,
      1e-3);
  EXPECT_EQ(Extention::GetWorldCornersEx(rectangle, false), Extention::cache4Vector3Array);
  EXPECT_NE(Extention::GetWorldCornersEx(rectangle, true), Extention::cache4Vector3Array);

  const auto place = object->GetTransform();
  EXPECT_EQ(Utility::SyncW2UI({1, 2, 0}, nullptr, nullptr, place, {3, 4}), Vector3(3, 4, 0));
  // The point (1, 2) lies 40 and 80 pixels from the middle; the offset of 3 and 4 makes 43 and 84.
  EXPECT_NEAR(
      glm::distance(Utility::SyncW2UI({1, 2, 0}, world, nullptr, place, {3, 4}), {43, 84, 0}), 0,
      1e-3);
  EXPECT_NEAR(glm::distance(rectangle->GetAnchoredPosition(), {43, 84}), 0, 1e-3);

  const auto hero = SceneObject::Create("Hero")->GetTransform();
  hero->SetPosition({1, 2, 0});
  Utility::SyncPos(hero, world, flat, place, {0, 1, 0});
  // From the middle at 200, 200 + 40 is 240 and 200 + 80 + 1 is 281: the offset is added after the
  // change of cameras, not scaled by 40.
  EXPECT_NEAR(glm::distance(place->GetPosition(), {240, 281, 0}), 0, 1e-3);
  Utility::SetLayer(screen.canvas, 9);
  EXPECT_EQ(object->GetLayer(), 9);
}

TEST_F(ObjectHelpers, KeepARenderersOtherValues) {
  const auto renderer = SceneObject::Create("Hero")->AddComponent<scenix::MeshRenderer>();
  const auto block = std::make_shared<scenix::PropertyBlock>();
  // Must not reach the renderer: the block passed in only carries values, and what it held before
  // is dropped.
  block->SetFloat("_Stale", 1);
  // With 1 a float is set from the first number alone; with 2 all four make a color. The second
  // call must keep what the first one set.
  Utility::SetMaterialBlockProperty(1, renderer, "_Alpha", {0.5, 9, 9, 9});
  Utility::SetMaterialBlockProperty(2, block, renderer, scenix::Shader::PropertyToId("_Color"),
                                    {0, 0, 0, 1});
  const scenix::PropertyBlock& values = renderer->GetPropertyBlock();
  EXPECT_EQ(values.GetFloat("_Alpha"), 0.5f);
  EXPECT_EQ(values.GetColor("_Color"), scenix::kBlack);
  EXPECT_FALSE(values.Has("_Stale"));
}

}  // namespace
}  // namespace Druv::Script
