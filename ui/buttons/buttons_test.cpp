/*
 * Drives the button widgets with simulated presses, keys and frames, and checks what their
 * listeners heard and how the object looks. The fixture places one image on a test screen, and the
 * tests add the widget they need to it. Note makes a listener append a word to `heard`, so a
 * single string shows both which events came and in what order.
 */
#include "engine/animation/animation_clip.h"
#include "engine/lua/lua_env.h"
#include "engine/ui/test_screen.h"
#include "ui/buttons/button_scale.h"
#include "ui/buttons/double_click_button.h"
#include "ui/buttons/execute_ui_events.h"
#include "ui/buttons/pre_heat_toggle.h"
#include "ui/buttons/press_buttons.h"
#include "ui/buttons/state_button.h"

namespace Druv::UI {
namespace {

using namespace scenix;

class ButtonsTest : public ScreenTest {
 protected:
  // The member initialisers run before this body, so the image already exists when the first step
  // is taken.
  ButtonsTest() { Step(); }
  void Note(const WidgetEvent<>& event, const char* word) {
    event->AddListener([this, word] { heard += word; });
  }
  static Ref<Sprite> MakeSprite() { return Sprite::Create(Create<Texture>(), {0, 0, 2, 2}); }

  // Must be declared before `image`, which is initialised from it.
  const Ref<SceneObject> object = AddImage("Button", {0, 0, 100, 100});
  const Ref<UIImage> image = object->GetComponent<UIImage>();
  const Vector2 on{50};
  std::string heard;
};

TEST_F(ButtonsTest, MirroredButtonSpringsMirrored) {
  const Ref<Transform> place = object->GetTransform();
  place->SetLocalScale({-1, 1, 1});
  object->AddComponent<ButtonScale>();
  Press(on);
  // The easing overshoots its goal, so an exact comparison holds only once the tween has ended.
  Step(12);
  EXPECT_EQ(place->GetLocalScale(), Vector3(-1.05f, 1.05f, 1.05f));
  Release();
  Step(12);
  EXPECT_EQ(place->GetLocalScale(), Vector3(-1, 1, 1));

  Press(on);
  // Three steps leave the tween midway. If disabling didn't end it, the following steps would
  // carry y on towards 1.05.
  Step(3);
  object->SetActive(false);
  Step(12);
  EXPECT_EQ(place->GetLocalScale().y, 1);
}

TEST_F(ButtonsTest, ScriptsWorkAPressButtonByNumber) {
  const auto button = object->AddComponent<PressButton>();
  Note(button->m_OnPress, "down ");
  Note(button->m_OnExit, "up ");
  for (const int type : {-1, 3, 4, 1, 2}) Script::ExecuteUIEvents(object, type);
  EXPECT_EQ(heard, "down up down ");
}

TEST_F(ButtonsTest, AFailingListenerStopsTheOthersOnlyWhereItsErrorReachesTheCaller) {
  const auto button = object->AddComponent<PressButton>();
  const auto alarm = AddImage("Alarm", {200, 0, 100, 100})->AddComponent<ClickButton>();
  // "Alarm" was added after the step in the constructor, so it needs one of its own.
  Step();
  for (const auto& [event, name] :
       {std::pair(button->m_OnPress, "press "), {alarm->m_OnClick, "alarm "}}) {
    event->calls.push_back({object, "NoSuchMethod", {}});
    event->AddListener([] { throw Error("careless"); });
    // Added after the listener that throws, so its word shows whether the error stopped the rest.
    // "press " is expected and "alarm " is not: the press event goes on, while the click event
    // breaks off.
    Note(event, name);
  }
  // The second point has x = 250, inside "Alarm", which spans 200 to 300.
  for (const Vector2 point : {on, on + Vector2(200, 0)}) Tap(point);
  EXPECT_EQ(heard, "press ");
  EXPECT_EQ(log.Take().size(), 3u);
}

TEST_F(ButtonsTest, SecondClickCancelsTheSingleOne) {
  const auto button = object->AddComponent<DoubleClickButton>();
  Note(button->m_OnClick, "1");
  Note(button->m_OnDoubleClick, "2");
  Tap(on);
  Step(10);
  EXPECT_EQ(heard, "");
  Step(10);
  for (int i = 0; i < 3; ++i) Tap(on);
  Step(20);
  // The lone tap gives "1" once the wait for a second has passed. The three quick taps give one
  // "2", and the third adds nothing.
  EXPECT_EQ(heard, "12");
}

TEST_F(ButtonsTest, ClickButtonActsAtThePressForScripts) {
  LuaEnv env;
  env.GetGlobals().Set("button", object->AddComponent<ClickButton>());
  env.Run("clicks = 0; button.onClick:AddListener(function() clicks = clicks + 1 end)");
  Press(on);
  // Checked before the release, so the press alone must have counted.
  EXPECT_EQ(env.GetGlobals().Get<int>("clicks"), 1);
  Release();
  env.Run("button.interactable = false");
  Tap(on);
  // Invoke counts although the button is disabled, which makes 2. The taps on the disabled button
  // and after the listeners are set to nil must add nothing.
  env.Run("button.onClick:Invoke(); button.interactable = true; button.onClick = nil");
  Tap(on);
  EXPECT_EQ(env.GetGlobals().Get<int>("clicks"), 2);
}

TEST_F(ButtonsTest, PressButtonReportsAReleaseElsewhereAndLooksPressedOnSubmit) {
  const auto button = object->AddComponent<PressButton>();
  Note(button->m_OnPress, "press ");
  Note(button->m_OnExit, "exit");
  // The swipe ends outside the button, yet the exit must still be heard.
  Swipe(on, {300, 300});
  Step(10);
  Input::PressKey(UIEventSystem::kSubmitKey);
  Step(5);
  EXPECT_LT(image->GetTint().r, 0.9f);
  Step(15);
  EXPECT_EQ(image->GetTint(), button->colors.selected);
  // Unchanged after the submit key, which alters the look without raising the press event.
  EXPECT_EQ(heard, "press exit");
}

TEST_F(ButtonsTest, SelectButtonFlips) {
  const auto button = object->AddComponent<SelectButton>();
  button->selectedSprite = MakeSprite();
  Note(button->m_OnSelect, "+");
  Note(button->m_UnSelect, "-");
  // An odd number of taps ends in the selected state, so the override sprite must be showing.
  for (int i = 0; i < 3; ++i) Tap(on);
  EXPECT_EQ(heard, "+-+");
  EXPECT_EQ(image->GetOverrideSprite(), button->selectedSprite);
}

TEST_F(ButtonsTest, StateButtonUndoesEachLook) {
  const auto button = object->AddComponent<StateButton>();
  const Ref<Sprite> normal = MakeSprite();
  image->SetSprite(normal);
  button->selectedSprite = MakeSprite();
  button->blankOpacity = 0.25f;
  // The state may come as a fraction: 2.9 must show the selected sprite.
  button->SetState(2.9);
  EXPECT_EQ(image->GetSprite(), button->selectedSprite);
  button->SetState(0);
  // The repeat must not take the faded look for the normal one. If 0.25 were remembered as the
  // original opacity, state 1 below would not return to 1.
  button->SetState(0);
  EXPECT_EQ(image->GetSprite(), normal);
  EXPECT_EQ(image->GetColor().a, 0.25f);
  button->SetState(1);
  EXPECT_EQ(image->GetColor().a, 1);
}

TEST_F(ButtonsTest, StateButtonThatIsHiddenWhileHeldGetsItsSizeBack) {
  object->AddComponent<StateButton>()->pressedSize = 2;
  Step();
  Press(object->GetTransform()->GetPosition());
  EXPECT_EQ(object->GetTransform()->GetLocalScale(), Vector3(2));
  // Hidden before the release, so the size must come back without the button relying on that
  // event.
  object->SetActive(false);
  Release();
  EXPECT_EQ(object->GetTransform()->GetLocalScale(), Vector3(1));
}

TEST_F(ButtonsTest, ToggleOnlyAsks) {
  const auto toggle = object->AddComponent<PreHeatToggle>();
  toggle->graphic = AddImage("Mark", {})->GetComponent<UIImage>();
  toggle->switchImage = AddImage("Knob", {})->GetComponent<UIImage>();
  toggle->onValueWillChanged->AddListener([&](bool value) { heard += value ? "on" : "off"; });
  Tap(on);
  // The listener was told "on", but the value and the mark stay as they are until Set is called.
  EXPECT_FALSE(toggle->IsOn());
  EXPECT_EQ(toggle->graphic->GetTint().a, 0);
  toggle->Set(true);
  // Neither call to Set may raise the event, so `heard` still holds the single "on" from the tap.
  toggle->Set(true);
  Step(7);
  EXPECT_EQ(heard, "on");
  EXPECT_EQ(toggle->graphic->GetTint().a, 1);
  EXPECT_EQ(toggle->switchImage->GetTransform()->GetPosition().x, 37);

  // A clip that writes the value takes the knob and the mark along.
  toggle->toggleTransition = PreHeatToggle::ToggleTransition::None;
  const Ref<AnimationClip> clip = Create<AnimationClip>();
  // The curve falls from 1 to 0, so the samples give 1, about 0.1 and 0. No step follows them:
  // with the transition off, the mark and the knob must follow at once.
  clip->channels = {{"", "Druv.UI.PreHeatToggle", "m_IsOn", {Curve::Linear(0, 1, 1, 0)}}};
  for (const float time : {0.0f, 0.9f, 1.0f}) clip->Sample(object, time);
  EXPECT_EQ(toggle->graphic->GetTint().a, 0);
  EXPECT_EQ(toggle->switchImage->GetTransform()->GetPosition().x, 0);
}

}  // namespace
}  // namespace Druv::UI
