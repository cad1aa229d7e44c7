/*
 * Drives the event system with a finger on a test screen. The fixture puts images and probes on a
 * canvas, and the calls that the probes note are compared in order. Further tests check which
 * graphic is hit and how stored listeners, lists and controls respond.
 */
#include <gmock/gmock.h>

#include "engine/object/register.h"
#include "engine/scene/stored.h"
#include "engine/ui/graphics/mask.h"
#include "engine/ui/test_screen.h"
#include "engine/ui/text/text.h"
#include "engine/ui/widgets/button.h"
#include "engine/ui/widgets/input_field.h"
#include "engine/ui/widgets/scroll_view.h"
#include "engine/ui/widgets/slider.h"

namespace scenix {

// Notes each call as its object's name and a word, or the click count for a click. All probes
// share one list, so the order across objects shows.
class PointerProbe : public Component,
                     public DownHandler,
                     public UpHandler,
                     public ClickHandler,
                     public BeginDragHandler,
                     public DragHandler,
                     public EndDragHandler,
                     public DropHandler {
 public:
  static inline std::vector<std::string> heard;

  void OnPointerDown(const PointerData&) override { Note("down"); }
  void OnPointerUp(const PointerData&) override { Note("up"); }
  void OnPointerClick(const PointerData& event) override { Note(ToText(event->clickCount)); }
  void OnBeginDrag(const PointerData&) override { Note("begin"); }
  void OnDrag(const PointerData&) override { Note("drag"); }
  void OnEndDrag(const PointerData&) override { Note("end"); }
  void OnDrop(const PointerData&) override { Note("drop"); }

 private:
  void Note(const std::string& what) { heard.push_back(GetName() + " " + what); }
};

namespace {

const auto kProbe = Register<PointerProbe, Component>();

using testing::ElementsAre;

class EventSystemTest : public ScreenTest {
 protected:
  Ref<SceneObject> AddProbe(std::string_view name, const Rect& area) {
    const auto object = AddImage(name, area);
    object->AddComponent<PointerProbe>();
    // Raycasts find graphics as last drawn, so a new one needs a frame first.
    Step();
    return object;
  }
  static std::vector<std::string> Heard() { return std::exchange(PointerProbe::heard, {}); }
  static std::string FrontAt(const Vector2& point) {
    Step();
    const auto hits = UIEventSystem::RaycastAt(point);
    return hits.empty() ? "" : hits.front().sceneObject->GetName();
  }
};

// The first move is 5 pixels, under the threshold of 10, and starts nothing; the second ends 200
// from the press. The release finds b's ClickHandler instead of a's, so there is a drop but no
// click.
TEST_F(EventSystemTest, ReleaseGoesUpThenDropThenEnd) {
  AddProbe("a", {0, 0, 100, 100});
  AddProbe("b", {200, 0, 100, 100});
  Press({50, 50});
  EXPECT_TRUE(UIEventSystem::IsPointerOverUI());
  MoveTo({55, 50});
  EXPECT_THAT(Heard(), ElementsAre("a down"));
  MoveTo({250, 50});
  Release();
  EXPECT_THAT(Heard(), ElementsAre("a begin", "a drag", "a up", "b drop", "a end"));
  Step();
  EXPECT_FALSE(UIEventSystem::IsPointerOverUI());
}

// The pause before the third tap outlasts kDoubleClickSeconds, so its count starts again at 1.
TEST_F(EventSystemTest, QuickClicksAreCounted) {
  AddProbe("a", {0, 0, 100, 100});
  Tap({5, 5});
  Tap({5, 5});
  Step(20);
  Tap({5, 5});
  EXPECT_THAT(Heard(), ElementsAre("a down", "a up", "a 1", "a down", "a up", "a 2", "a down",
                                   "a up", "a 1"));
}

// The pointer is still over a, yet OnDisable clears the hit, so neither click nor drop follows.
// The later Release finds no enabled system and adds nothing.
TEST_F(EventSystemTest, SwitchingOffEndsTheDrag) {
  AddProbe("a", {0, 0, 100, 100});
  Press({5, 5});
  MoveTo({50, 5});
  Heard();
  UIEventSystem::GetCurrent()->SetEnabled(false);
  Release();
  EXPECT_THAT(Heard(), ElementsAre("a up", "a end"));
}

// The child reaches past its 50 by 50 window, so at 75 it is hit until the mask cuts it off there.
TEST_F(EventSystemTest, SortingMasksAndGroupsDecideWhatIsHit) {
  const auto first = AddImage("first", {0, 0, 100, 100});
  const auto window = Add("window", {0, 0, 50, 50});
  AddImage("second", {0, 0, 100, 100}, window);
  EXPECT_EQ(FrontAt({75, 75}), "second");
  window->AddComponent<UIMask>();
  EXPECT_EQ(FrontAt({75, 75}), "first");
  EXPECT_EQ(FrontAt({25, 25}), "second");

  // A canvas of its own needs its own raycaster, as a graphic raycaster looks only at the canvas
  // on its object.
  const auto own = first->AddComponent<UICanvas>();
  own->overrideSorting = true;
  own->sortingOrder = 1;
  first->AddComponent<UIGraphicRaycaster>();
  EXPECT_EQ(FrontAt({25, 25}), "first");
  canvas->AddComponent<UICanvasGroup>()->blocksRaycasts = false;
  EXPECT_EQ(FrontAt({25, 25}), "");
}

// The stored call names its own object as the target. In the copy that must mean the copy, so the
// tap hides it and not the original.
TEST_F(EventSystemTest, StoredListenerOfACopyActsOnTheCopy) {
  const auto original = ReadTemplate(R"({"name": "Close", "id": "me", "components": [
      {"class": "UIImage"}, {"class": "UIButton", "fields": {"onClick": {"calls": [
        {"target": "#me", "method": "SetActive", "arguments": [false]}]}}}]})",
                                     "close", {});
  const auto copy = SceneObject::Instantiate(original, canvas->GetTransform());
  Step();
  Tap({200, 200});
  EXPECT_FALSE(copy->IsActiveSelf());
  EXPECT_TRUE(original->IsActiveSelf());
}

// The content is 300 taller than the window. The drag begins at 40, past the threshold, and takes
// the press from the button; going on to 190 moves it 150, half of 300. Only the first tap counts
// as a click.
TEST_F(EventSystemTest, ListTakesTheDragFromItsButtonAndSpringsBack) {
  const auto window = Add("List", {0, 0, 100, 200});
  const auto content = Add("Content", {0, -300, 100, 500}, window);
  const auto button = AddImage("Button", {0, 0, 100, 500}, content)->AddComponent<UIButton>();
  const auto view = window->AddComponent<UIScrollView>();
  view->content = content->GetComponent<UIRectangle>();
  view->horizontal = false;
  int clicks = 0;
  button->onClick->AddListener([&] { ++clicks; });
  Step();
  Tap({50, 50});

  Press({50, 20});
  MoveTo({50, 40});
  MoveTo({80, 190});
  EXPECT_NEAR(view->GetNormalizedPosition().y, 0.5f, 1e-4);
  Release();
  EXPECT_GT(view->velocity.y, 0);
  Step(200);
  EXPECT_NEAR(view->GetNormalizedPosition().y, 0, 1e-3);
  EXPECT_EQ(view->content->GetAnchoredPosition().x, 50);
  EXPECT_EQ(clicks, 1);
}

// The finger leaves the bar on its way, but a drag stays with the object pressed: x 150 of 200
// gives 0.75. The tap on the toggle also ends the edit in the field.
TEST_F(EventSystemTest, ControlsTakeTheirInput) {
  const auto bar = AddImage("Slider", {0, 0, 200, 50});
  const auto slider = bar->AddComponent<UISlider>();
  slider->fill = Add("Fill", {}, bar)->GetComponent<UIRectangle>();
  const auto toggle = AddImage("Toggle", {0, 100, 50, 50})->AddComponent<UIToggle>();
  const auto field = AddImage("Field", {0, 200, 50, 50})->AddComponent<UIInputField>();
  field->characterLimit = 3;
  std::string edited;
  field->onEndEdit->AddListener([&](const std::string& text) { edited = text; });
  Step();

  Swipe({10, 10}, {150, 90});
  EXPECT_EQ(slider->GetValue(), 0.75f);
  EXPECT_EQ(slider->fill->GetSize().x, 150);

  Tap({10, 210});
  UIInputField::GetFocused()->Type("ab\U0001F600");
  Tap({10, 110});
  EXPECT_EQ(edited, "ab");
  EXPECT_TRUE(toggle->IsOn());
  toggle->SetInteractable(false);
  Tap({10, 110});
  EXPECT_TRUE(toggle->IsOn());
}

}  // namespace
}  // namespace scenix
