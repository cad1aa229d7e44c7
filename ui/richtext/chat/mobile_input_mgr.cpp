/*
 * Brings the height of the soft keyboard to the chat screens, and their text and emoji to the
 * input field that SoftKeyboard names. A report runs from SoftKeyboard::Changed through
 * OnKeyboardAction, which turns pixels into canvas units, to ExecuteKeyboardAction, which calls
 * the listeners. The listeners and the height scale are static, so they can be set before Init,
 * while the instance itself listens from Awake to OnDestroy. What concerns the Android window goes
 * through Java calls.
 */
#include "ui/richtext/chat/mobile_input_mgr.h"

#include <algorithm>

#include "engine/base/guard.h"
#include "engine/base/walk.h"
#include "engine/device/screen.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/ui/widgets/soft_keyboard.h"
#include "platform/java/java_calls.h"
#include "ui/richtext/chat/emoji_converter.h"

namespace global {

using namespace scenix;
namespace Android = Druv::Android;

namespace {
constexpr float kLargestShare = 0.75f;
}  // namespace

void MobileInputMgr::Init() {
  if (!ins) ins = SceneObject::Create("MobileInputMgr")->AddComponent<MobileInputMgr>();
}

void MobileInputMgr::Awake() {
  GetSceneObject()->KeepAcrossScenes();
  // Looked up once. Without the canvas CanvasRect stays empty, and OnKeyboardAction drops reports
  // until it is set.
  if (const Ref<SceneObject> canvas = SceneObject::Find("/UIRoot/CanvasWithMesh")) {
    CanvasRect = canvas->GetComponent<UIRectangle>();
    Log::Info("[Keyboard] CanvasRect:" + canvas->GetName());
  }
  SoftKeyboard::Changed().Add(Bind<&MobileInputMgr::OnKeyboardAction>(Ref<MobileInputMgr>(this)));
  Log::Info("[Keyboard] OnKeyboardAction++");
}

void MobileInputMgr::OnDestroy() {
  // This delegate is built anew from the same method and object, and must compare equal to the one
  // that Awake added, or nothing is removed.
  SoftKeyboard::Changed().Remove(
      Bind<&MobileInputMgr::OnKeyboardAction>(Ref<MobileInputMgr>(this)));
  Log::Info("[Keyboard] OnKeyboardAction--");
  // Another instance that ends leaves the listeners of the current one alone.
  if (ins.Get() == this) funMap.clear();  // their screens end with it
}

void MobileInputMgr::SetScreenHeightAdaptScale(float scale) {
  screenHeightAdaptScale = scale;
}

void MobileInputMgr::AddOnKeyboardAction(const Listener& listener) {
  if (listener && std::ranges::count(funMap, listener) == 0) funMap.push_back(listener);
}

void MobileInputMgr::RemoveOnKeyboardAction(const Listener& listener) {
  std::erase(funMap, listener);
}

void MobileInputMgr::OnKeyboardAction(bool /*isShow*/, int height, int /*nativeScreenHeight*/) {
  if (!CanvasRect) return;
  const float canvas = CanvasRect->GetSize().y;
  // With a canvas of 1920 and a screen of 2400 pixels, 1000 pixels are 800 units at scale 1 and
  // 400 at scale 0.5. A negative height counts as 0, which listeners get as a hidden keyboard.
  const float units =
      std::max(canvas * height / (Screen::GetHeight() / screenHeightAdaptScale), 0.0f);
  // For a canvas of 1920 the limit is 1440 units, which itself still passes.
  if (units <= kLargestShare * canvas) ExecuteKeyboardAction(false, units);
}

void MobileInputMgr::ExecuteKeyboardAction(bool /*isShow*/, float keyboardHeight) {
  // Done before the check for an empty list, so that with ended listeners alone nothing is stored
  // or called.
  std::erase_if(funMap, [](const Listener& listener) { return listener.HasEnded(); });
  if (funMap.empty()) return;
  Log::Info("[Keyboard] ExecuteKeyboardAction keyboardHeight:{0}, lastKeyboardHeight: {1}",
            keyboardHeight, lastKeyboardHeight);
  lastKeyboardHeight = keyboardHeight;
  // A copy, so a listener that removes itself is not destroyed while it runs.
  for (Listener listener : Walk(funMap)) {
    // The flag comes from the height before it is cut to a whole number: 0.4 gives true with 0.
    Notify(listener, keyboardHeight > 0, TruncateToInt(keyboardHeight));
  }
}

// The handler covers the whole body, so a JavaError at any step gives 0; other exceptions pass
// through.
int MobileInputMgr::GetKeyboardHeight() try {
  const auto window = Android::ObjectOf(Android::CurrentActivity()->Call("getWindow"));
  return Android::VisibleHeightOf(*Android::ObjectOf(window->Call("getDecorView")));
} catch (const JavaError&) {
  return 0;
}

void MobileInputMgr::ResetSoftInputLayoutAttributes(int value) {
  Android::Try("{0}", [&] {
    const auto dialog = Android::ObjectOf(Android::Player()->GetField("inputDialog"));
    const auto window = Android::ObjectOf(dialog->Call("getWindow"));
    const auto attributes = Android::ObjectOf(window->Call("getAttributes"));
    attributes->SetField("y", value);
    // Android lets only the thread that made a window's views change them. The captures are
    // copies, as the action can run after this method has returned.
    AndroidHelper::RunOnAndroidUIThread([=] { window->Call("setAttributes", attributes); });
  });
}

bool MobileInputMgr::IsEnable() {
  return true;
}

bool MobileInputMgr::IsNativeInputEnable() {
  return true;
}

void MobileInputMgr::InsertEmoji(Text emoji) {
  // A whole tag goes in as it is; a name such as 1f600 becomes <sprite name="1f600">.
  AppendText(EmojiConverter::CheckOneEmoji(emoji) ? emoji : "<sprite name=\"" + emoji + "\">");
}

std::optional<std::string> MobileInputMgr::GetTMPFormattedText() {
  const Ref<UIInputField> field = SoftKeyboard::GetField();
  if (!field) return std::nullopt;
  // The field's text counts as typed, so plain emoji in it are converted too, unlike in
  // ProcessEmojiTags.
  return EmojiConverter::GetOutputText(field->GetText(), true);
}

void MobileInputMgr::AppendText(Text text) {
  if (const Ref<UIInputField> field = SoftKeyboard::GetField()) field->Type(text);
}

void MobileInputMgr::SetText(Text text) {
  if (const Ref<UIInputField> field = SoftKeyboard::GetField()) field->SetText(text);
}

void MobileInputMgr::ClearInputText() {
  SetText("");
}

void MobileInputMgr::HideKeyboard() {
  SoftKeyboard::Hide();
}

void MobileInputMgr::SetVisible(bool isVisible) {
  // Switches the field's whole object, so whatever else is on it goes and comes with it.
  if (const auto field = SoftKeyboard::GetField()) field->GetSceneObject()->SetActive(isVisible);
}

void MobileInputMgr::DisableMobileInputField() {
  DestroyImmediate(SoftKeyboard::GetField());
}

std::string MobileInputMgr::ProcessEmojiTags(Text text) {
  return EmojiConverter::GetOutputText(text, false);
}

void AndroidHelper::RunOnAndroidUIThread(const Delegate<void()>& action) {
  // The action is copied into the proxy, as the thread may run it after this call returns.
  // Runnable's run gives nothing back, hence the empty value.
  const auto run = [action](std::span<const Value>) {
    action();
    return Value();
  };
  Android::CurrentActivity()->Call(
      "runOnUiThread", JavaWorld::Get().MakeProxy("java.lang.Runnable", {{"run", run}}));
}

namespace {
const auto kMobileInputMgr = Register<MobileInputMgr, Component>()
                                 .Field<&MobileInputMgr::ins>()
                                 .Field<&MobileInputMgr::screenHeightAdaptScale>()
                                 .Field<&MobileInputMgr::CanvasRect>()
                                 .Field<&MobileInputMgr::lastKeyboardHeight>()
                                 .Method<&MobileInputMgr::Init>()
                                 .Method<&MobileInputMgr::SetScreenHeightAdaptScale>()
                                 .Method<&MobileInputMgr::AddOnKeyboardAction>()
                                 .Method<&MobileInputMgr::RemoveOnKeyboardAction>()
                                 .Method<&MobileInputMgr::OnKeyboardAction>()
                                 .Method<&MobileInputMgr::ExecuteKeyboardAction>()
                                 .Method<&MobileInputMgr::GetKeyboardHeight>()
                                 .Method<&MobileInputMgr::ResetSoftInputLayoutAttributes>()
                                 .Method<&MobileInputMgr::IsEnable>()
                                 .Method<&MobileInputMgr::IsNativeInputEnable>()
                                 .Method<&MobileInputMgr::InsertEmoji>()
                                 .Method<&MobileInputMgr::GetTMPFormattedText>()
                                 .Method<&MobileInputMgr::AppendText>()
                                 .Method<&MobileInputMgr::SetText>()
                                 .Method<&MobileInputMgr::ClearInputText>()
                                 .Method<&MobileInputMgr::HideKeyboard>()
                                 .Method<&MobileInputMgr::SetVisible>()
                                 .Method<&MobileInputMgr::DisableMobileInputField>()
                                 .Method<&MobileInputMgr::ProcessEmojiTags>();
const auto kAndroidHelper =
    Register<AndroidHelper>().Method<&AndroidHelper::RunOnAndroidUIThread>();
}  // namespace

}  // namespace global
