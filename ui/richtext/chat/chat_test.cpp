/*
 * Checks how chat texts, emoji and the soft keyboard are handled. The converter is tested first as
 * plain functions from text to text, with tables of input and expected output. The later tests put
 * labels, an input field and the chat box on a test screen, or run work on Android's thread and
 * wait for it. Scripts for Java and the keyboard manager are shared state, so tests that change
 * them also clean up or start them anew.
 */
#include <gmock/gmock.h>

#include "engine/device/scripted_java.h"
#include "engine/lua/lua_env.h"
#include "engine/object/json.h"
#include "engine/ui/test_screen.h"
#include "engine/ui/widgets/soft_keyboard.h"
#include "ui/richtext/chat/chat_tmp.h"
#include "ui/richtext/chat/emoji_converter.h"
#include "ui/richtext/chat/emoji_tmp.h"
#include "ui/richtext/chat/mobile_input_mgr.h"

namespace global {
namespace {

using namespace scenix;
using Texts = std::initializer_list<std::pair<std::string, std::string>>;
using ChatTest = ScreenTest;

const std::string kAnimated = R"(<sprite name="tmp_bq3_5" anim=5,8,6>)";

TEST(EmojiConverterTest, TypedEmojiGetTheirNames) {
  // A skin tone stays with the emoji before it, and regional indicators join in pairs, so the
  // third one stands alone. The last row holds half of a surrogate pair and a character that is no
  // emoji; both come back unchanged.
  for (const auto& [typed, named] :
       Texts{{"a\U0001F600b", "a(1F600)b"},
             {"\U0001F468\u200D\U0001F469\U0001F600", "(1F468-200D-1F469-1F600)"},
             {"\U0001F44D\U0001F3FB\U0001F600", "(1F44D-1F3FB)(1F600)"},
             {"\U0001F1E8\U0001F1F3\U0001F1E8", "(1F1E8-1F1F3)(1F1E8)"},
             {"\xED\xA0\xBDx\U00020000", "\xED\xA0\xBDx\U00020000"}}) {
    EXPECT_EQ(EmojiConverter::ConvertEmojiToUnicodeCode(typed, "({0})"), named);
  }
}

TEST(EmojiConverterTest, StoredFormsAreDisplayedAndStoredAgain) {
  struct Case {
    std::string stored, displayed, storedAgain;
  };
  // The way back need not give the first text: the third row loses its blank and its capital, and
  // a typed emoji returns as a tag. Without a key the sprite is animated, with key 7 it is still.
  // A key of 99999999999 does not fit 32 bits, so that tag stays plain text. A sprite tag that has
  // lost its opening bracket is dropped up to its end.
  for (const Case& each : std::vector<Case>{
           {"a[&ej_5]", "a" + kAnimated, "a[&ej_5]"},
           {"[7&ej_5]", R"(<sprite name="tmp_bq7_5">)", "[7&ej_5]"},
           {"[3 EAB&Smile]", R"(<sprite name="smile">)", "[3EAB&smile]"},
           {"\U0001F468\u200D\U0001F469", R"(<sprite name="1f468">)", "[3EAB&1f468]"},
           {"[1&plain][99999999999&a_1]", "[1&plain][99999999999&a_1]",
            "[1&plain][99999999999&a_1]"},
           {R"(sprite name="cut">x)", "x", "x"},
           {"<sprite name=tmp_bqx>", "<sprite name=tmp_bqx>", "<sprite name=tmp_bqx>"}}) {
    EXPECT_EQ(EmojiConverter::GetOutputText(each.stored, true), each.displayed);
    EXPECT_EQ(EmojiConverter::TMPToTextEmoji(each.displayed), each.storedAgain);
  }
}

TEST(EmojiConverterTest, CutTagsGoAndWholeOnesCountAsOne) {
  const std::string still = R"(<sprite name="abcd">)";
  // A whole tag stays. The second text breaks off within the animation numbers and loses the tag
  // to its end; the third lacks just the closing bracket, and the letter after it must survive.
  for (const auto& [text, cleaned] : Texts{{"a" + kAnimated + still, "a" + kAnimated + still},
                                           {"a" + kAnimated.substr(0, 33), "a"},
                                           {"a" + still.substr(0, 19) + "b", "ab"}}) {
    EXPECT_EQ(EmojiConverter::ClsBadEmoji(text), cleaned);
  }
  const std::string tooLong = "<sprite name=" + std::string(26, 'x') + ">";
  // Each emoji counts as one character, so the deduction is the tag's length less one: 20 gives 19
  // and 36 gives 35. The tag of 40 characters is too long for an emoji and adds nothing.
  EXPECT_EQ(EmojiConverter::DeductEmojiLength(still + "x" + kAnimated + tooLong), 19 + 35);
  EXPECT_TRUE(EmojiConverter::CheckOneEmoji(still));
  EXPECT_FALSE(EmojiConverter::CheckOneEmoji(still + still));
}

TEST_F(ChatTest, LabelShowsWhatItWasGivenBeforeItsStart) {
  const auto label = Add("Label", {})->AddComponent<UILabel>();
  const auto view = label->GetSceneObject()->AddComponent<EmojiTMP>();
  // Set before the first frame, so the view has to keep the text until its start. Afterwards the
  // label holds the sprite tag while the view still returns the stored form.
  view->SetText("[&ej_5]", false);
  Step();
  EXPECT_EQ(label->GetText(), kAnimated);
  EXPECT_EQ(view->GetText(), "[&ej_5]");
}

TEST(AndroidHelperTest, AScriptOnTheUIThreadComputesButMakesNoEngineObjects) {
  LuaEnv lua;
  lua.Run(R"(
    refused = 0
    for i = 1, 20 do
      CS.AndroidHelper.RunOnAndroidUIThread(function()
        local isGood, text = pcall(CS.scenix.SceneObject.Create, "made")
        if not isGood and text:find "main thread" then refused = refused + 1 end
      end)
    end
  )");
  // The functions run on another thread, so the counter is complete only after this wait.
  ScriptedJava::Get().Wait();
  EXPECT_EQ(lua.GetGlobals().Get<int>("refused"), 20);
  EXPECT_FALSE(SceneObject::Find("made"));
}

TEST_F(ChatTest, KeyboardIsReportedInCanvasUnitsAlsoAfterARestart) {
  DeviceProfile profile = Device::Profile();
  profile.keyboardHeight = 100;
  Device::SetProfile(profile);
  canvas->SetName("CanvasWithMesh");
  canvas->GetTransform()->SetParent(SceneObject::Create("UIRoot")->GetTransform());
  canvas->AddComponent<UICanvasScaler>();  // two units for a pixel
  const auto field = AddImage("Field", {0, 0, 100, 100})->AddComponent<UIInputField>();
  MobileInputMgr::Init();
  // This listener belongs to the instance that is destroyed next. If it outlived the restart, its
  // error would appear in the log checked at the end.
  MobileInputMgr::AddOnKeyboardAction([](bool, int) { throw Error("its screen is gone"); });
  DestroyImmediate(MobileInputMgr::ins->GetSceneObject());
  MobileInputMgr::Init();
  std::string heard;
  const MobileInputMgr::Listener listener = [&](bool isShown, int height) {
    heard += Format("{0} {1} ", isShown, height);
  };
  MobileInputMgr::AddOnKeyboardAction(listener);
  MobileInputMgr::AddOnKeyboardAction(listener);
  Step();

  Tap({10, 10});
  SoftKeyboard::Changed()(true, 301, 400);
  MobileInputMgr::HideKeyboard();
  MobileInputMgr::RemoveOnKeyboardAction(listener);
  // The listener was added twice but hears each change once. The 100 pixels become 200 canvas
  // units, and hiding reports 0, while GetKeyboardHeight still gives the last height afterwards.
  EXPECT_EQ(heard, "True 200 False 0 ");
  EXPECT_EQ(MobileInputMgr::GetKeyboardHeight(), 300);

  MobileInputMgr::SetText("\U0001F600");
  MobileInputMgr::InsertEmoji("ok");
  EXPECT_EQ(MobileInputMgr::GetTMPFormattedText(), R"(<sprite name="1f600"><sprite name="ok">)");
  MobileInputMgr::DisableMobileInputField();
  // Disabling destroys the input field, so there is no text left to format, which is told by
  // nullopt and not by an empty string.
  EXPECT_FALSE(field);
  EXPECT_EQ(MobileInputMgr::GetTMPFormattedText(), std::nullopt);
  FrameLoop::Reset();
  EXPECT_THAT(log.Take(), testing::Each(testing::StartsWith("Log: [Keyboard] ")));
}

TEST_F(ChatTest, InputDialogIsMovedOnAndroidsThread) {
  MobileInputMgr::ResetSoftInputLayoutAttributes(30);  // there is none
  EXPECT_THAT(log.Take(), testing::ElementsAre(testing::StartsWith("Error: ")));

  ScriptedJava& java = ScriptedJava::Get();
  // Gives the scripted player an input dialog, so the same call that just logged an error now
  // reaches the window.
  java.SetScript(*ParseJson(R"({"org.scenix.Player": {"fields": {
      "inputDialog": {"new": "org.scenix.GameActivity"}}}})")
                      .AsMap());
  MobileInputMgr::ResetSoftInputLayoutAttributes(30);
  java.Wait();
  EXPECT_THAT(java.TakeCalls(), testing::Contains(testing::HasSubstr("Window.setAttributes")));
  // The script is shared by all tests, so it is emptied again.
  java.SetScript({});
}

TEST_F(ChatTest, BoxRisesAndGrowsAndBubblesTakeTurns) {
  const auto chat = canvas->AddComponent<ChatTMP>();
  chat->CanvasRect = canvas->GetComponent<UIRectangle>();
  chat->InputRect = Add("Input", {0, 0, 400, 144})->GetComponent<UIRectangle>();
  chat->ListRect = chat->Content = Add("List", {0, 160, 400, 240})->GetComponent<UIRectangle>();
  chat->OnKeyboardAction(true, 50);
  // The list now starts on top of the raised box: 50 for the keyboard and 144 for the box make
  // 194.
  EXPECT_EQ(chat->ListRect->GetOffsetMin().y, 194);
  chat->OnMessageInputChanged(std::string(70, 'a'));
  // The long message makes the box 48 higher on top of its raised place. Sending takes back both
  // the growth and the rise, and the list returns to 160.
  EXPECT_EQ(chat->InputRect->GetOffsetMax().y, 50 + 144 + 48);
  chat->Send();
  EXPECT_EQ(chat->InputRect->GetSize().y, 144);
  EXPECT_EQ(chat->ListRect->GetOffsetMin().y, 160);

  chat->ChatItem = AddImage("Bubble", {});
  const auto model = chat->ChatItem->AddComponent<ChatItemTMP>();
  model->Background = chat->ChatItem->GetComponent<UIImage>();
  model->Container = model->Background->GetRectangle();
  model->MessageText = Add("Text", {}, chat->ChatItem)->AddComponent<UILabel>();
  chat->AddChatItem("mine");
  chat->AddChatItem("yours");
  const auto bubbles = chat->Content->GetSceneObject()->GetComponentsInChildren<ChatItemTMP>();
  // A pivot with x of 1 holds the bubble by its right edge and 0 by its left, so the two messages
  // stand on opposite sides.
  EXPECT_EQ(bubbles.at(0)->Container->GetPivot(), Vector2(1, 1));
  EXPECT_EQ(bubbles.at(1)->Container->GetPivot(), Vector2(0, 1));
  EXPECT_EQ(bubbles.at(1)->MessageText->GetText(), "yours");
}

}  // namespace
}  // namespace global
