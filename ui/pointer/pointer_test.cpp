/*
 * Plays presses, swipes, taps, wheel and gyroscope turns on a test screen and checks what the
 * pointer components report. The tests build their objects on the fixture's canvas, let frames
 * pass, send input and compare what the handlers collected. Errors are read from the fixture's
 * log.
 */
#include <gmock/gmock.h>

#include "engine/lua/lua_env.h"
#include "engine/ui/test_screen.h"
#include "ui/pointer/click_catchers.h"
#include "ui/pointer/click_helpers.h"
#include "ui/pointer/device_input.h"
#include "ui/pointer/g_raycaster.h"
#include "ui/pointer/over_ui.h"

namespace Druv::UI {
namespace {

using namespace scenix;
using testing::ElementsAre;
using PointerTest = ScreenTest;

TEST_F(PointerTest, ListenerTellsSwipesFromClicks) {
  LuaEnv env;
  env.GetGlobals().Set("card", AddImage("Card", {0, 0, 200, 400}));
  // Each handler writes its name, then a blank if it got an event and an exclamation mark if not,
  // so the order and the missing event of a swipe can both be read from one string.
  env.Run(R"(local listener = CS.Druv.UI.EventTriggerListener.Get(card)
             assert(listener == CS.Druv.UI.EventTriggerListener.Get(card))
             for _, name in ipairs {"onUp", "onClick", "onSwipeLeft", "onSwipeRight"} do
               listener[name]:Add(function(go, event) heard = heard .. name .. (event and " " or "!") end)
             end)");
  Step();
  // All swipes start at (100, 200). The ways are (60, 10) and (-60, 0), which are swipes, then
  // (50, 0), which is just at the threshold, (80, 80), which is as high as it is wide, and (120,
  // -200), which is mostly vertical and ends outside the card but still clicks.
  for (const auto& [to, heard] : {std::pair(Vector2(160, 210), "onUp onSwipeRight!"),
                                  {{40, 200}, "onUp onSwipeLeft!"},
                                  {{150, 200}, "onUp onClick "},
                                  {{180, 280}, "onUp onClick "},
                                  {{220, 0}, "onUp onClick "}}) {
    env.Run("heard = ''");
    Swipe({100, 200}, to);
    EXPECT_EQ(env.GetGlobals().Get<std::string>("heard"), heard);
  }
}

TEST_F(PointerTest, RaycasterSkipsWhatFacesAwayAndCanBeBlocked) {
  DestroyImmediate(canvas->GetComponent<UIGraphicRaycaster>());
  const auto raycaster = canvas->AddComponent<GRaycaster>();
  // Half a turn about the vertical axis shows the camera the back of the image, which is a hit
  // only once ignoreReversedGraphics is off.
  AddImage("Back", {0, 0, 100, 100})->GetTransform()->SetEulerAngles({0, 180, 0});
  Step();
  const auto isHit = [] { return ClickIsOverUI::Instance->IsPointerOverUIObject(Vector2(50)); };
  EXPECT_FALSE(isHit());
  raycaster->ignoreReversedGraphics = false;
  EXPECT_TRUE(isHit());
  GRaycaster::BlockAll = true;
  EXPECT_FALSE(isHit());
  // The switch is static, so leaving it on would silence the press below and the raycasters of
  // later tests.
  GRaycaster::BlockAll = false;

  Press({50, 50});
  // The touch has just begun here, so its point is tested and the answer logged. After the move it
  // is no longer in that phase and the event system answers without logging, which is why the log
  // holds a single line.
  EXPECT_TRUE(global::PointIsOverUI::Instance->IsOverUICanvas(canvas->GetComponent<UICanvas>()));
  MoveTo({300, 50});
  EXPECT_FALSE(ClickIsOverUI::Instance->IsOverUI());
  EXPECT_THAT(log.Take(), ElementsAre("Error: SCENIX_ANDROIDTrue"));
}

TEST_F(PointerTest, ClickIsPassedOnToWhatLiesBeneath) {
  std::vector<Vector2> onUI, beside;
  Add("Catcher", {0, 0, 100, 100})->AddComponent<ClickedOnUI>()->onMouseClick = [&](Vector2 point) {
    onUI.push_back(point);
  };
  AddImage("Cover", {0, 0, 100, 100})->AddComponent<UIEventPass>();
  canvas->AddComponent<ClickedOnScreen>()->onClick->AddListener(
      [&](Vector2 point) { beside.push_back(point); });
  const auto hint = Add("Hint", {})->AddComponent<AnyTouch>();
  Step();
  Tap({60, 70});
  Tap({300, 300});
  // The point counts from the middle of the catcher: (60, 70) less (50, 50) is (10, 20). The cover
  // lies on top, so this also shows that the tap was passed on.
  EXPECT_THAT(onUI, ElementsAre(Vector2(10, 20)));
  EXPECT_THAT(beside, ElementsAre(Vector2(300, 300)));
  EXPECT_FALSE(hint->GetSceneObject()->IsActiveSelf());
}

TEST_F(PointerTest, SwipeFollowsOneFingerFromTheFreeRightSide) {
  AddImage("Button", {300, 300, 100, 100});
  const auto swipe = canvas->AddComponent<SwipeOnScreen>();
  std::vector<Vector2> steps;
  swipe->onMove->AddListener([&](Vector2 step) { steps.push_back(step); });
  swipe->onMoveEnd->AddListener([&](Vector2 step) { steps.push_back(step); });
  Step();
  // This swipe begins in the forbidden left share and the next one on the button, so neither is
  // followed. Then finger 1 starts on free ground, and the swipe of the other finger must not
  // disturb it.
  Swipe({100, 100}, {200, 100});
  Swipe({350, 350}, {200, 100});
  Press({200, 100}, 1);
  Swipe({210, 100}, {300, 100});
  MoveTo({240, 120}, 1);
  Release(1);
  // Finger 1 moves by (40, 20). On a screen 400 wide that is (0.1, 0.05) widths, and the
  // sensitivity of 10 makes it (1, 0.5). The zero step comes from the release.
  EXPECT_THAT(steps, ElementsAre(Vector2(1, 0.5f), Vector2(0)));
}

TEST_F(PointerTest, GyroscopeAndWheelAreReported) {
  const auto gyroscope = canvas->AddComponent<GyroscopeInput>();
  float turned = 0;
  double zoomed = 0;
  gyroscope->onGetGyroscopeInput = [&](float, float y, float) { turned += y; };
  canvas->AddComponent<Zoomer>()->onZoom = [&](Vector2, double notches) { zoomed += notches; };
  Input::TurnPhone({0, 2, 0});
  Input::TurnWheel({0, -3});
  // The handlers add up what the frames report, so it does not matter how the turn is spread over
  // them; the sum of floats is compared with a tolerance.
  Step(50);
  gyroscope->SetEnabled(false);
  Step();
  EXPECT_NEAR(turned, 2, 1e-3);
  EXPECT_EQ(zoomed, -3);
}

TEST_F(PointerTest, ButtonCoolsDown) {
  int clicks = 0;
  AddImage("Buy", {0, 0, 100, 100})
      ->AddComponent<Common_Util::UICDButton>()
      ->onClick->AddListener([&] { ++clicks; });
  // The tap 13 frames after the first click is too early, and 10 frames later the next one counts.
  // Had the refused tap started the wait anew, 10 frames would not be enough.
  for (const auto& [pause, total] : {std::pair(30, 1), {13, 1}, {10, 2}}) {
    Step(pause);
    Tap({5, 5});
    EXPECT_EQ(clicks, total);
  }
}

TEST_F(PointerTest, LinkOfALabelIsReported) {
  const auto object = Add("Label", {0, 0, 100, 20});
  const auto label = object->AddComponent<UILabel>();
  label->SetFontSize(20);
  label->SetText("to <link=7>me</link>");
  std::string links;
  object->AddComponent<global::TMPLinkHandler>()->m_OnLinkClick->AddListener(
      [&](const std::string& id) { links += id; });
  Step();
  // The first tap falls on the plain word before the link and must report nothing.
  Tap({5, 10});
  Tap({35, 10});
  EXPECT_EQ(links, "7");

  const auto camera = SceneObject::Create("Camera");  // sees the map below the window
  camera->SetTag("MainCamera");
  camera->AddComponent<Camera>();
  // The same tap has to find the link again although a main camera now exists; "77" is the id 7
  // heard twice.
  Tap({35, 10});
  EXPECT_EQ(links, "77");
}

}  // namespace
}  // namespace Druv::UI
