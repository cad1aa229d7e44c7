/*
 * Drives the world camera by simulated touches, direct calls and scripts, and checks where the
 * view and its zoom end up. The fixture gives every test the same bounds, three presets and a
 * script listener that collects taps. Time passes in steps of 20 ms, so expected values follow
 * from the number of steps. Several tests replace methods from script, to show that the camera's
 * own calls go through them.
 */
#include "world/camera/world_camera.h"

#include "engine/ui/widgets/button.h"
#include "world/lod/client_utils.h"
#include "world/test_touch_map.h"

namespace Druv::Script {
namespace {

using namespace scenix;

// The zoom begins at 9000, rests from 4500 on and ends at 2250 and 36000.
class WorldCameraTest : public TouchMapTest {
 protected:
  WorldCameraTest() {
    // Puts the clock just past a whole second, because settled reports are timed by whole seconds
    // and their count would otherwise vary.
    Time::Advance(1.0005 - std::fmod(Time::SinceStartup(), 1));
    view->eventSystemObj = canvas;
    Give("view", view);
    // The products of distance and field of view are 2250, 4500 and 36000. `usual` saves the list
    // found after OnInit before Presets replaces it, and `calls` stays nil until Count first runs.
    Run(R"(
      view.worldMinX, view.worldMaxX, view.worldMinY, view.worldMaxY = -500, 500, -500, 500
      view:OnInit()
      view:OnInitAfter()
      function Presets(list)
        for i, values in ipairs(list) do
          local preset = CS.Druv.Script.WorldCamera.cameraInfoItem()
          preset.Id, preset.dist, preset.fov = unpack(values)
          preset.dxf = preset.dist * preset.fov
          list[i] = preset
        end
        view:ResetCamera(list)
      end
      usual = {unpack(view.cameraInfoList)}
      Presets {{"limit_min", 25, 90}, {"min", 50, 90}, {"limit_max", 400, 90}}
      taps = {}
      view:SetMapClickListener(function(x, z) taps[#taps + 1] = {x = x, y = z} end)
      function Count() calls = (calls or 0) + 1 end)");
  }
  float X() const { return view->GetViewCenter().x; }
  float Dxf() const { return view->getCurrentCameraDxf(); }

  // Initialized before the constructor's body, which already needs it.
  Ref<WorldCamera> view = camera->GetSceneObject()->AddComponent<WorldCamera>();
};

// With the usual presets, 10 is raised to 70 * 5 and 30000 is cut to 4000 * 5 by the custom
// maximum. In the second list 3000 lies between 100 * 10 and 200 * 30, where both parts move half
// way, while 8000 lies between equal distances and changes the field of view alone. The last lens
// is refused because 600 exceeds 100 * 5.
TEST_F(WorldCameraTest, AZoomDividesIntoDistanceAndFieldOfViewWithinItsLimits) {
  Run(R"(
    local function Check(dxf, dist, fov)
      local found, foundDist, foundFov = view:GetDistFovByDxf(dxf)
      assert(found)
      At({x = foundDist, y = foundFov}, dist, fov)
    end
    view:ResetCamera(usual)
    view:ResetCamera(view.cameraInfoList)
    Check(100000, 7275, 5)  Check(10, 70, 5)  Check(3500, 700, 5)
    view.customMaxDxf = 20000
    Check(30000, 4000, 5)
    view:setAdditionHeightForMinDxf(100)
    Check(0, 90, 5)
    view.customMinDxf = 500
    Check(0, 100, 5)
    Same(view:GetCameraShowMinDxf(), 1000)

    Presets {{"limit_min", 100, 10}, {"min", 200, 30}, {"limit_max", 200, 50}}
    Check(3000, 150, 20)  Check(6000, 200, 30)  Check(8000, 200, 40)
    assert(not view:GetDistFovWithTwoCameraInfo(70, 5, 100, 5, 600))
    Same(view:getCameraDxf("unknown"), 0))");
  EXPECT_TRUE(Logged("error id on getCameraDxf!!!!!!"));
}

TEST_F(WorldCameraTest, ADragKeepsTheGroundUnderTheFingerAndGlidesOn) {
  Run("view.gridSize = {50, 50} view:SetLuaViewChange(function(x, z, dxf) told = {x = x, y = z, z "
      "= dxf} end)");
  Press({300, 200});
  // Two pixels are one unit here, so 60 pixels to the left move the view 30 units to the right.
  for (const float x : {280, 260, 240}) MoveTo({x, 200});
  EXPECT_TRUE(Near(camera->GetTransform()->GetPosition(), {30, 100, 0}));
  Run("At(told, 40, 0, 9000)");
  Release();  // 30 units in 60 ms
  Step(100);
  // The glide adds its speed of 0.5 times the decay time of 180 ms.
  EXPECT_NEAR(X(), 30 + 0.5 * 180, 6);
  EXPECT_FALSE(view->IsSlipping());

  const float rest = X();
  Press({300, 200});
  MoveTo({200, 200});
  // Eight steps are 160 ms, more than the 100 ms from which a release takes its speed, so the view
  // stays 50 units further on.
  Step(8);
  Release();
  Step(10);
  EXPECT_NEAR(X(), rest + 50, 0.01);
  Run("Same(#taps, 0)");
}

// The bound at 0 blocks the first move, and the second wants a step of zero length. Normalizing
// that would yield NaN, which the comparison with {0, 0} would catch.
TEST_F(WorldCameraTest, AFingerBackAtItsStartLeavesASoundGlide) {
  view->worldMaxX = 0;
  view->OnTouchBegan(200, 200);
  view->OnTouchMoved(150, 200);
  Step();
  view->OnTouchMoved(200, 200);
  view->OnTouchEnded(200, 200);
  Step(100);
  EXPECT_TRUE(Near(view->GetViewCenter(), {0, 0}));
  EXPECT_FALSE(view->IsSlipping());
}

TEST_F(WorldCameraTest, TapsAreShortAndNotMeantForAButton) {
  // Removing the entry gives true only if the listener heard this tap, and leaves the list empty
  // for the next.
  const auto tap = [&](int way) {
    view->OnTouchBegan(300, 100);
    view->OnTouchEnded(300 + way, 100);
    return scripts->Load("return table.remove(taps) ~= nil").Call<bool>();
  };
  Tap({300, 100});
  Run("At(table.remove(taps), 50, -50) At(view:GetTouchMovePos(), 50, -50)");
  EXPECT_TRUE(tap(9));
  EXPECT_FALSE(tap(10));

  const auto button = Make<UIButton>("button");
  // A selected button takes the tap for itself; its name alone then decides whether the map gets
  // it too.
  UIEventSystem::GetCurrent()->SetSelected(button->GetSceneObject());
  EXPECT_FALSE(tap(0));
  button->SetName("ALLOW_MAP_CLICK");
  EXPECT_TRUE(tap(0));
  view->SetCanClick(false);
  EXPECT_FALSE(tap(0));
  // This name lets a tap through although clicks were switched off above.
  button->SetName("BLOCK_UI_ONLY_WITH_ARROW");
  EXPECT_TRUE(tap(0));
}

TEST_F(WorldCameraTest, APinchZoomsAroundTheFingersAndSpringsBackFromTooNear) {
  Press({250, 200});
  Press({350, 200}, 1);
  MoveBoth({200, 200}, {400, 200});
  MoveBoth({202, 200}, {398, 200});
  EXPECT_NEAR(Dxf(), 4500, 1);
  EXPECT_NEAR(ClientUtils::GetLodDistance(), 4500, 1);
  // The ground midway between the fingers hasn't moved while the zoom halved.
  EXPECT_TRUE(Near(view->GetTouchTerrainPos(camera, 300, 200), {50, 0, 0}));

  // Leads to 3375, half way from the resting 4500 to the bottom at 2250.
  view->OnTouchZoomed(200, 200, 0.375f);
  view->OnTouchZoomed(200, 200, 0.275f);  // half way down it follows by a quarter
  EXPECT_NEAR(Dxf(), 9000 * 0.35, 1);
  // Both fingers are still down, so nothing springs back yet.
  Step(5);
  EXPECT_NEAR(Dxf(), 3150, 1);
  Release(1);
  Release();
  Step(5);
  // The return runs at 2250 / 500 = 4.5 a millisecond, or 90 a step.
  EXPECT_NEAR(Dxf(), 3150 + 5 * 90, 25);
  Step(20);
  EXPECT_FLOAT_EQ(Dxf(), 4500);

  // Touches that come after the view is gone must do no harm.
  DestroyImmediate(view);
  Press({250, 200});
  Press({350, 200}, 1);
}

TEST_F(WorldCameraTest, BeyondElasticBoundsADragIsDampedAndTheViewReturns) {
  view->enableReboundXY = true;
  view->additionBorder = 1;  // over a limit of -1: the view may leave the bounds
  view->Update();
  view->SetCameraPosByViewPos(camera, {520, 0, 0}, false);
  view->OnTouchBegan(200, 200);
  view->OnTouchMoved(184, 200);
  // Sixteen pixels are 8 units, of which an eighth is left at 20 beyond the bound.
  EXPECT_NEAR(X(), 520 + 8 * 0.125, 0.01);
  // Waiting with the finger down lets the step expire, so the release starts no glide and the view
  // returns by the rebound alone.
  Step(10);
  view->OnTouchEnded(184, 200);
  view->UpdateInertial(camera, 50);
  EXPECT_NEAR(X(), 514, 0.01);
  view->UpdateInertial(camera, 50);
  // Again 7 units: a speed taken anew from the 14 that are left would bring less.
  EXPECT_NEAR(X(), 507, 0.01);
  Step(5);
  EXPECT_EQ(X(), 500);
}

// The replacement records its arguments, which have to be the view's centre and not the touched
// point.
TEST_F(WorldCameraTest, ADragAsksWhetherTheViewIsWithinTheBounds) {
  Run(R"(
    local at
    hotfix(CS.Druv.Script.WorldCamera, "CheckCanDragout", function(_, x, y)
      at = {x, y}
      return true
    end)
    local center = view:GetViewCenter()
    view:OnTouchBegan(200, 200)
    view:OnTouchMoved(184, 200)
    assert(at[1] == center.x and at[2] == center.y))");
}

// Between presets that differ in both parts, the computed lens can miss the resting zoom by
// rounding. Forty steps are 800 ms, longer than a return takes, so a view still slipping
// afterwards would be chasing that last fraction.
TEST_F(WorldCameraTest, TheZoomComesToRestAlsoWhereNoLensMeetsItExactly) {
  Run(R"(
    Presets {{"limit_min", 25, 60}, {"min", 50, 70}, {"limit_max", 400, 90}}
    for extra = 100, 900, 100 do
      view:setAdditionHeightForMinDxf(extra)
      view:SetCameraDxf(3400, -999)
      Step(40)
      assert(math.abs(view:getCurrentCameraDxf() - 3500 - extra) < 0.01)
      assert(not view:IsSlipping(), extra)
    end)");
}

// The listener throws on being told, yet both moves must arrive, call back and give the UI its
// events again.
TEST_F(WorldCameraTest, AFailingListenerStopsNoFlight) {
  Run(R"(
    view:SetLuaViewChange(function() error "broken" end)
    for _, x in ipairs {7, 9} do
      view:ViewTerrainPos(x, 0, 100, Count)
      Step(10)
      At(view:GetViewCenter(), x, 0)
      assert(not view:IsAutoMoving() and CS.scenix.UIEventSystem.current)
    end
    Same(calls, 2))");
  EXPECT_FALSE(log.Take().empty());
}

// 900 is cut to the bound at 500 and NaN keeps y. After 300 of 400 ms the curve stands at 0.6,
// hence 300, while the script listener has already heard the goal.
TEST_F(WorldCameraTest, AnAnimatedMoveKeepsTouchesAwayAndASecondCutsItShort) {
  Run(R"(
    view:SetLuaViewChange(function(x) told = x end)
    view:ViewTerrainPosCurve(900, 0 / 0, 400, {0, 0.2, 1}, Count)
    Step(15)
    At(view:GetViewCenter(), 300, 0)
    Same(told, 500))");
  EXPECT_FALSE(UIEventSystem::GetCurrent());
  // The move to 0, 0 is cut short by the next one: its callback, which would raise an error, must
  // not run, and the view is at 7, 8 without a step in between.
  Run(R"(
    Step(5)
    At(view:GetViewCenter(), 500, 0)
    Same(calls, 1)
    view:ViewTerrainPos(0, 0, 1000, error)
    view:ViewTerrainPos(7, 8, 1000, Count)
    At(view:GetViewCenter(), 7, 8)
    assert(calls == 2 and not view.isMovingToPos))");
  EXPECT_TRUE(UIEventSystem::GetCurrent());
}

// Switching the option off in mid-move must not leave the UI without events at the end. A disabled
// view returns them and takes them again once enabled, as its zoom is still running.
TEST_F(WorldCameraTest, TheUIGetsItsEventsBackHoweverAnAnimationIsLeft) {
  Run(R"(
    local Events = CS.scenix.UIEventSystem
    view:ViewTerrainPos(9, 0, 100)
    view.stopUITouchWhenAutoMoving = false
    Step(6)
    assert(Events.current)
    view.stopUITouchWhenAutoMoving = true

    view:SetCameraDxf(18000, 1000)
    assert(not Events.current)
    view.enabled = false
    assert(Events.current)
    view.enabled = true
    assert(not Events.current))");
  // The zoom of 1000 ms hasn't finished, so the events have to come back through the destruction
  // itself.
  Destroy(view);
  Step();
  EXPECT_TRUE(UIEventSystem::GetCurrent());
}

// 18000 is 200 * 90. A duration of 0 still waits for the next update. The zoom to 5000 is refused,
// so half of the 200 ms later the distance reads 18000, midway from 9000 to 27000. The callback at
// its end starts another zoom, which has to be accepted.
TEST_F(WorldCameraTest, AnAnimatedZoomRunsToItsEndBeforeAnother) {
  Run(R"(
    view:SetCameraDxf(18000, -999, Count)
    assert(calls == 1 and view:getCurrentCameraDist() == 200)
    view:SetCameraDxf(9000, 0, Count)
    Same(calls, 1)
    Step()
    view:SetCameraDxfAtScreenPos(27000, 200, {300, 200}, function() view:SetCameraDxf(9000, 100, Count) end)
    view:SetCameraDxfCurve(5000, -999, nil, error)
    Step(5)
    Near(CS.Druv.Script.ClientUtils.GetLodDistance() / 1000, 18)
    Step(10)
    assert(calls == 3 and not view:IsAutoMoving()))");
}

// The minimum becomes 4500 + 13500 = 18000, or 200 * 90, and the placement lifts the camera to
// 200.
TEST_F(WorldCameraTest, ARaisedMinimumAndThePitchComeWithTheNextPlacement) {
  Run(R"(
    view:setAdditionHeightForMinDxf(13500)
    view:SetCameraPosByViewPos(camera, {1, 0, 2}, false)
    At(camera.transform.position, 1, 200, 2)
    view:HideByCullMask()
    Same(camera.cullingMask, 0)
    view:ShowByCullMask()
    Same(camera.cullingMask, -1))");
  view->useCameraAngleZoom = true;
  // At 18000 the curve gives 30 degrees: from a distance of 200 that is 100 up and 173.205 back.
  // The NaN position keeps the centre at 1, 2.
  view->m_angle_curve = Curve::Linear(0, 0, 36000, 60);
  view->SetCameraPosByViewPos(camera, Vector3(NAN), false);
  EXPECT_TRUE(Near(camera->GetTransform()->GetPosition(), {1, 100, 2 - 173.205f}, 0.01f));
}

TEST_F(WorldCameraTest, NativeListenersAlsoHearOfTheViewAfterItMoved) {
  int native = 0;
  view->AddViewChange([&](float, float, float) { ++native; });
  // Twenty steps end at about 0.4 s into the second, before the settled reports begin.
  Run("view:SetLuaViewChange(Count) view:ViewTerrainPos(1, 1, -999) Step(20)");
  EXPECT_EQ(native, 4);
  Step(100);
  EXPECT_EQ(native, 4 + 26);  // from the middle of that second to its end
  Run("Same(calls, 1)");
}

// The fixed lens of 123 * 45 shows that zooming asks the replaced method. The replaced damping
// yields 500 / 100 = 5 on both axes, whatever the finger did. At the end the replaced touch
// handler keeps the press from the view, so no tap is counted.
TEST_F(WorldCameraTest, ItsOwnWorkGoesThroughTheStepsThatScriptsReplace) {
  Run(R"(
    local Camera = CS.Druv.Script.WorldCamera
    hotfix(Camera, "GetDistFovWithTwoCameraInfo", function() return true, 123, 45 end)
    view:SetCameraDxf(10000, -999)
    Same(view:getCurrentCameraDxf(), 123 * 45)
    hotfix(Camera, "InitParam", Count)
    view:OnInitAfter()
    Same(calls, 1)

    view.enableReboundXY = true
    hotfix(Camera, "CalcSlowDrag", function(_, value, viewPos, minValue, maxValue) return maxValue / 100 end)
    view:OnTouchBegan(200, 200)
    view:OnTouchMoved(100, 200)
    At(view:GetViewCenter(), 5, 5)
    view:OnTouchEnded(100, 200)
    hotfix(CS.Druv.Script.InputManager, "OnTouchBegan", function(_, x, y) began = {x = x, y = y} end))");
  Tap({300, 100});
  Run("At(began, 300, 100) Same(#taps, 0)");
}

}  // namespace
}  // namespace Druv::Script
