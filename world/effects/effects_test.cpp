/*
 * Checks the components for effects and world text as a scene uses them: built or read from a
 * template, stepped by frames, then compared with exact places, sizes and counts. Several tests
 * instantiate a copy first, because what they check is settled at creation or has to survive the
 * copying. The expected numbers follow from the settings given in each test.
 */
#include "engine/physics/colliders.h"
#include "engine/scene/stored.h"
#include "world/effects/particle_quality_controller.h"
#include "world/effects/simple_tm_outline.h"
#include "world/effects/simple_transform_tween.h"
#include "world/effects/sprite_button.h"
#include "world/effects/sprite_fit_size.h"
#include "world/test_map.h"

namespace {

using namespace scenix;

using ViewEffectsTest = MapTest;

TEST_F(ViewEffectsTest, AWeakDeviceThinsEffectsOutAtTheirCreation) {
  using Engine::Effect::ParticleQualityController;
  const auto effect = ReadTemplate(R"({"name": "fire", "components": [
      {"class": "ParticleQualityController", "fields": {
        "m_LowSettings": {"nodesToHide": ["#smoke", null], "emissionRateMultiplier1": 0.5}}}],
      "children": [{"name": "flames", "components": [{"class": "ParticleSystem"}]},
                   {"name": "smoke", "id": "smoke", "components": [{"class": "ParticleSystem"}]}]})",
                                   "test", {});
  for (const auto& system : effect->GetComponentsInChildren<ParticleSystem>()) {
    system->noiseEnabled = true;
    system->rateOverTime = {
        .mode = MinMaxCurve::Mode::TwoConstants, .constant = 30, .constantMin = 10};
    system->rateOverDistance.mode = MinMaxCurve::Mode::Curve;
  }
  ParticleQualityController::SetDeviceLevel(0);
  // The low settings are still expected below, so this second call must not replace level 0. The
  // level has to be set before the instantiation, which applies it.
  ParticleQualityController::SetDeviceLevel(3);
  // Inactive objects are included because the smoke is hidden by then and would be missing from
  // the list. The null beside it in the stored nodes must do no harm.
  const auto systems =
      SceneObject::Instantiate(effect)->GetComponentsInChildren<ParticleSystem>(Include::Inactive);
  EXPECT_EQ(systems[0]->rateOverTime.Evaluate(0), 10);
  EXPECT_EQ(systems[0]->rateOverDistance.curveMultiplier, 0.5f);
  EXPECT_FALSE(systems[0]->noiseEnabled);
  // The hidden system keeps its noise, so the thinning is expected only for the flames, which stay
  // visible.
  EXPECT_TRUE(systems[1]->noiseEnabled && !systems[1]->GetSceneObject()->IsActiveSelf());
}

TEST_F(ViewEffectsTest, ATweenSwingsAroundThePoseThatItFound) {
  using Tween = global::SimpleTransformTween;
  const auto tween = Make<Tween>();
  tween->GetTransform()->SetLocalPosition({0, 10, 0});
  tween->tweenType = static_cast<Tween::TweenType>(Tween::Position | Tween::Scale);
  tween->positionSetting = {
      .endValue = {0, 1, 0}, .duration = 1, .easeType = Tween::EaseType::EaseInOutQuad};
  tween->scaleSetting = {
      .duration = 1, .pingPong = false, .easeType = Tween::EaseType::EaseOutQuad};
  // The eased values are added to the pose at the start, y = 10 and scale 1. After 0.25 s the
  // position has 2 * 0.25² = 0.125 and the scale 1 - 0.75² = 0.4375. In the fifth step, past the
  // duration, the position swings back to 10.875, while the scale, without ping-pong, starts again
  // at 1.4375.
  for (const Vector2 expected :
       {Vector2(10.125, 1.4375), {10.5, 1.75}, {10.875, 1.9375}, {11, 2}, {10.875, 1.4375}}) {
    FrameLoop::Step(0.25);
    EXPECT_TRUE(Near(Vector2(tween->GetTransform()->GetLocalPosition().y,
                             tween->GetTransform()->GetLocalScale().x),
                     expected));
  }
  tween->ResetTween();
  Step();
  // After the reset and one more step the origin is expected, not the height of 10 from which the
  // tween began.
  EXPECT_EQ(tween->GetTransform()->GetPosition(), Vector3(0));
}

TEST_F(ViewEffectsTest, AnOutlineIsStoredWithItsTextAndFollowsIt) {
  const auto original = Make<TextMesh>();
  original->sortingOrder = 5;
  // The outline is made before the copy, so the copy has to bring its own outline objects and find
  // them again. Only the copy's text changes afterwards.
  original->GetSceneObject()->AddComponent<TextMeshUtil::SimpleTMOutline>()->CreateOutline();
  const auto copy = SceneObject::Instantiate(original->GetSceneObject());
  const auto outline = copy->GetComponent<TextMeshUtil::SimpleTMOutline>();
  copy->GetComponent<TextMesh>()->text = "Castle";
  outline->ManualUpdateOutline();

  const auto last =
      copy->GetTransform()->Find("outline_3")->GetSceneObject()->GetComponent<TextMesh>();
  // The outline is drawn one step behind its text, hence 4 for an order of 5.
  EXPECT_TRUE(last->text == "Castle" && last->sortingOrder == 4 && last->color == kBlack);
  EXPECT_EQ(last->GetTransform()->GetLocalPosition(), Vector3(0.01f, 0.01f, 0.001f));
  outline->SetEnabled(false);
  // A disabled outline keeps its objects and moves them far aside.
  EXPECT_EQ(last->GetTransform()->GetLocalPosition().x, -5000);
}

TEST_F(ViewEffectsTest, ASpriteButtonTakesSlowDriftForAClick) {
  const auto button = Make<TextMeshUtil::SpriteButton>();
  button->GetSceneObject()->AddComponent<BoxCollider>()->SetSize({20, 1, 20});
  int clicks = 0;
  button->RegisterClickEvent([&] { ++clicks; });
  const auto pressAndDrift = [&](float pixelsAFrame) {
    Press({200, 200});
    for (int frame = 1; frame <= 5; ++frame) MoveTo({200 + frame * pixelsAFrame, 200});
    Release();
    // Returns the clicks of this press alone and sets the count back for the next.
    return std::exchange(clicks, 0);
  };
  // Five frames of 2 pixels drift 10 in all, which is no longer a click; at 1 pixel a frame the 5
  // in all still are.
  EXPECT_EQ(pressAndDrift(2), 0);
  EXPECT_EQ(pressAndDrift(1), 1);
  // The image lies over the point of the press, so even a press without drift must no longer reach
  // the button.
  AddImage("window", {0, 0, 400, 400});
  Step();
  EXPECT_EQ(pressAndDrift(0), 0);
}

TEST_F(ViewEffectsTest, ScriptsFindStoredCurvesByTheirExactNames) {
  // A curve with a single key has that key's value at any time, so 3 and 7 come back at time 1.
  // The second "Rise" has no keys: the first of two equal names has to win.
  const auto stored = ReadTemplate(R"({"name": "curves", "components": [
      {"class": "UIZoomCurve", "fields": {"VeinCure": {"keys": [{"time": 0, "value": 3}]}}},
      {"class": "UIAnimationCurve", "fields": {"curves": [
        {"name": "Rise", "curve": {"keys": [{"time": 0, "value": 7}]}}, {"name": "Rise"}]}}]})",
                                   "test", {});
  Give("named", SceneObject::Instantiate(stored)->GetComponent("UIAnimationCurve"));
  Run(R"(
    Same(CS.Druv.Script.UIZoomCurve.Instance.VeinCure:Evaluate(1), 3)
    Same(named:GetAnimationCurveByName("Rise"):Evaluate(1), 7)
    Same(named:GetAnimationCurveByName("rise"), nil))");
}

TEST_F(ViewEffectsTest, ABackgroundGrowsWithItsText) {
  const auto text = Make<TextMesh>();
  text->text = "ab";
  const auto background = Make<SpriteRenderer>();
  background->drawMode = SpriteDrawMode::Sliced;
  background->GetTransform()->SetLocalScale(Vector3(2));
  const auto collider = background->GetSceneObject()->AddComponent<BoxCollider2D>();
  const auto fit = background->GetSceneObject()->AddComponent<TextMeshUtil::SpriteFitSize>();
  fit->textRenderer = fit->textMesh = text;
  fit->leftAlignmentGos = {SceneObject::Create("icon"), nullptr};
  // Lets the background settle on the short text first, as the icon's shift is measured from
  // there.
  Step();
  EXPECT_EQ(background->size, Vector2(1));

  const float before = text->GetBounds().Size().x;
  text->text = "abcdef";
  Step();
  const float after = text->GetBounds().Size().x;
  // The text's width is halved for the background's scale of 2, and 0.5 is added as a margin. If
  // the text grew from 1 to 3, the collider would be 2 wide and the icon at x = -0.5.
  EXPECT_TRUE(Near(collider->size, {after / 2 + 0.5f, 1}));
  EXPECT_TRUE(
      Near(fit->leftAlignmentGos[0]->GetTransform()->GetPosition(), {(before - after) / 4, 0, 0}));
}

}  // namespace
