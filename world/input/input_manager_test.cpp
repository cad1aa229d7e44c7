/*
 * Plays presses, moves and releases against an InputManager and compares the resulting events as
 * text. Script listeners write their name and arguments into a shared table, which Notes returns
 * and empties, so the order of the events is checked along with their values. Other tests ask the
 * manager directly whether the interface blocks the pointer, or place boxes for the ray casts to
 * find.
 */
#include "engine/physics/colliders.h"
#include "engine/ui/widgets/button.h"
#include "world/input/ui_blocking.h"
#include "world/test_touch_map.h"

namespace Druv::Script {
namespace {

using namespace scenix;

class InputManagerTest : public TouchMapTest {
 protected:
  InputManagerTest() {
    Run(R"(
      notes = {}
      function Noting(name)
        return function(...) notes[#notes + 1] = name .. " " .. table.concat({...}, ",") end
      end
      input:AddLuaTouch2DEvent(Noting "began", Noting "moved", Noting "ended")
      input:SetLuaTouchZoomEvent(Noting "pinch", Noting "zoom"))");
  }
  std::string Notes() {
    return scripts->Load("local text = table.concat(notes, '; ') notes = {} return text")
        .Call<std::string>();
  }
  Ref<SceneObject> AddButton(std::string_view name, Ref<SceneObject> parent = {}) {
    const auto button = AddImage(name, {0, 0, 100, 100}, parent);
    button->AddComponent<UIButton>();
    return button;
  }
  // The parent is called "id" plus the box's own name, so the notes tell the two apart. Without a
  // parent the object checks pass the box over.
  static void AddBox(std::string_view name, const Vector3& place, bool hasParent = true) {
    const auto box = Make<BoxCollider>(name);
    box->SetSize({20, 1, 20});
    box->GetSceneObject()->SetLayer(Layers::Find("Snapshot"));
    if (hasParent)
      box->GetTransform()->SetParent(SceneObject::Create("id" + std::string(name))->GetTransform());
    box->GetTransform()->SetPosition(place);
  }
};

// The step without movement adds no note. (-1, 210) is off the screen and so is no move, but the
// release there still ends the touch.
TEST_F(InputManagerTest, ATouchMovesOnceItHasLeftItsDeadZone) {
  Run("input:AddTouch2DEvent(Noting 'native', nil, nil)");
  Press({400, 200.9f});
  MoveTo({390, 210});
  MoveTo({389, 210});
  MoveTo({388, 210});
  Step();
  MoveTo({-1, 210});
  Release();
  EXPECT_EQ(Notes(), "native 400,200; began 400,200; moved 389,210; moved 388,210; ended -1,210");
}

// The first press reaches just the raw begin listener: the button covers the background, so
// isTouching_ stays false and the release raises no raw end.
TEST_F(InputManagerTest, APressOnAButtonIsNoTouchOfTheMap) {
  Run("input:AddLuaTouchEvent(Noting 'raw', nil, Noting 'raw end')");
  const auto button = AddButton("button");
  Step();
  Press({50, 50});
  EXPECT_TRUE(input->IsTouchedUI());
  EXPECT_TRUE(input->IsTouchUIGiven({nullptr, button}));
  EXPECT_TRUE(EventListenerHepler::IsRayCastUI());
  Release();
  Press({200, 200});
  EXPECT_FALSE(input->IsTouchedUI() || input->IsTouchUIGiven({button}) ||
               EventListenerHepler::IsRayCastUI());
  Release();
  EXPECT_EQ(Notes(), "raw 50,50; began 200,200; raw 200,200; ended 200,200; raw end 200,200");
}

// The distances run 100, 101, 200, 400. The step to 101 is not more than one pixel and passes
// silently. The map hears no end, as the second finger cleared isTouching_.
TEST_F(InputManagerTest, APinchReportsTheRatioOfTheStepBefore) {
  Press({150, 200});
  Press({250, 200}, 1);
  MoveBoth({149, 200}, {250, 200});
  MoveBoth({100, 200}, {300, 200});
  MoveBoth({0, 200}, {400, 200});
  Release(1);
  Release();
  EXPECT_EQ(Notes(), "began 150,200; pinch -1,-1; zoom 200,200,1; zoom 200,200,0.5");

  AddButton("button");
  Step();
  Press({10, 10});
  Press({90, 90}, 1);
  MoveBoth({20, 20}, {50, 50});
  Release(1);
  Release();
  EXPECT_EQ(Notes(), "");
}

TEST_F(InputManagerTest, BlockersAndIgnoredPanelsLetThePointerThrough) {
  // Without the background a tap doesn't set IsBgActived, so the answers come from FindUIBlocking.
  DestroyImmediate(InputHandler::Instance->GetSceneObject());
  const std::string without = "BLOCK_UI_ONLY_WITHOUT_COLLECT";
  const struct {
    std::vector<std::string> backToFront;
    std::string selected;
    bool blocks;
  } kCases[] = {{{}, "", false},
                {{"image"}, "", true},
                {{"BLOCK_UI_ONLY_X"}, "BLOCK_UI_ONLY_X", false},
                {{"image", "BLOCK_UI_ONLY"}, "BLOCK_UI_ONLY", true},
                {{without}, without, false},
                {{"Cavox_PopUp_Res", without, "FTEButton"}, without, false},
                {{"Cavox_PopUp_CDPopUp2", without, "FTEButton"}, without, false},
                {{"image", without, "FTEButton"}, without, true},
                {{"Chat", "send"}, "send", false},
                {{"chat", "send"}, "send", true}};
  input->SetIgnoreUITouchPanels({"Chat"});
  Tap({50, 50});
  for (const auto& each : kCases) {
    const auto root = Add("root", {});
    Ref<SceneObject> parent = root;
    // Each button becomes the child of the one before and covers the same square, so the last name
    // ends up in front.
    for (const auto& name : each.backToFront) parent = AddButton(name, parent);
    Step();
    UIEventSystem::GetCurrent()->SetSelected(
        each.selected.empty() ? nullptr : SceneObject::Find(each.selected));
    EXPECT_EQ(input->IsTouchedUI(), each.blocks) << testing::PrintToString(each.backToFront);
    DestroyImmediate(root);
  }
}

TEST_F(InputManagerTest, TouchesNameTheObjectsUnderThem) {
  Run("input:RemoveLuaTouch2DEvent() input:SetLuaTouch3DEvent(Noting 'on', Noting 'hit', Noting "
      "'off', Noting 'outside')");
  // High stands at 5 and so is the one touched. Low joins it in the names at the release, and
  // Loose is left out for want of a parent. The swipe ends beside the boxes, so its last names are
  // empty.
  AddBox("Low", {0, 2, 0});
  AddBox("High", {0, 5, 0});
  AddBox("Loose", {0, 3, 0}, false);
  Tap({200, 200});
  EXPECT_EQ(Notes(), "on 200,200,idHigh,High; hit 200,200,High,High; off 200,200,High#Low,High");
  Swipe({200, 200}, {300, 200});
  EXPECT_EQ(Notes(), "on 200,200,idHigh,High; outside 300,200,idHigh,; off 300,200,,");
  Run("local hits, index = input:RayCashHit3D(0, 0) Same(#hits, 0) Same(index, -1)");
}

TEST_F(InputManagerTest, AFailingListenerDoesNotLeaveTheBackgroundTouched) {
  Run("input:AddLuaTouch2DEvent(function() error('broken') end, nil, nil)");
  // The listener's error leaves the poll early; the destructor of EndOfPoll clears the flag even
  // so.
  Press({200, 200});
  EXPECT_TRUE(Logged("broken"));
  EXPECT_FALSE(InputManager::IsBgActived);
}

TEST_F(InputManagerTest, AProxyPassesClicksOn) {
  Give("proxy", AddImage("proxy", {0, 0, 100, 100})->AddComponent<EventSystemProxy>());
  Run("proxy:SetDelegate(Noting 'first', Noting 'second') Step()");
  Tap({50, 50});
  // Clicks are passed on without arguments, so each note is the name and a space.
  EXPECT_EQ(Notes(), "first ; second ");
}

}  // namespace
}  // namespace Druv::Script
