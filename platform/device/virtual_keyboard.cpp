/*
 * Measures the keyboard as the part of the screen that the window's visible frame lacks. GetHeight
 * asks the player's view for that frame, brings the engine's screen height to the device's pixels
 * and subtracts. On request it adds the height of a dialog's decor view. Each step is stored in
 * the caller's KeyboardInfo, so the parts can be read beside the sum.
 */
#include "platform/device/virtual_keyboard.h"

#include "engine/device/screen.h"
#include "engine/object/register.h"
#include "platform/java/java_calls.h"

namespace VirtualKeyboardArea {

using Druv::Android::JavaRef;
using Druv::Android::ObjectOrNull;

namespace {

int32_t DeviceHeight(float factor) {
  const float height = static_cast<float>(scenix::Screen::GetHeight()) / factor;
  // Written as a negation so that NaN is refused too. A factor of 0 gives infinity or NaN, and
  // from 2^31 on the cast to int32_t would be undefined. The cast drops the fraction: 1000 / 1.25
  // gives 800.
  if (!(height >= 0 && height < 0x1p31f))
    throw scenix::Error(scenix::Format("{0} is no factor of a resolution", factor));
  return static_cast<int32_t>(height);
}

JavaRef DecorOf(const JavaRef& dialog) {
  // The dialog, its window and the decor view may each be null; any of them ends in null here,
  // which GetHeight reports as NoDecor.
  const JavaRef window = dialog ? ObjectOrNull(dialog->Call("getWindow")) : nullptr;
  return window ? ObjectOrNull(window->Call("getDecorView")) : nullptr;
}

}  // namespace

int32_t VirtualKeyboard::GetHeight(scenix::InOut<KeyboardInfo> keyboardInfo, bool includeInput,
                                   const std::string& inputDlgFiledName,
                                   float screenResolutionFactor) {
  KeyboardInfo& info = keyboardInfo;
  // Clears what an earlier call left. OK stands from the start, so after an exception the returned
  // 0 may come with OK and with the fields filled so far.
  info = {.error = KeyboardError::OK};
  return Druv::Android::Try(Druv::Android::JavaErrorLine("VirtualKeyboardArea.GetHeight"), [&] {
    const JavaRef player = Druv::Android::Player();
    const JavaRef view = ObjectOrNull(player->Call("getView"));
    if (view == nullptr) {
      info.error = KeyboardError::NoScenixView;
      return 0;
    }
    info.visibleDisplayHeight = Druv::Android::VisibleHeightOf(*view);
    info.screenHeight = DeviceHeight(screenResolutionFactor);
    // Both heights must be in the device's pixels, hence the factor above.
    info.graphicHeight = info.screenHeight - info.visibleDisplayHeight;
    if (!includeInput) return info.graphicHeight;

    if (const JavaRef decor = DecorOf(ObjectOrNull(player->GetField(inputDlgFiledName))))
      info.decorHeight = scenix::FromValue<int32_t>(decor->Call("getHeight"));
    else
      info.error = KeyboardError::NoDecor;
    // Without a decor view decorHeight is still 0, so the keyboard's height alone is returned.
    return info.graphicHeight + info.decorHeight;
  });
}

namespace {

using enum KeyboardError;
const bool kError =
    scenix::RegisterEnum<KeyboardError, Unknown, OK, NoScenixView, NoDialog, NoDecor>();

const auto kInfo = scenix::Register<KeyboardInfo>()
                       .Field<&KeyboardInfo::screenHeight>()
                       .Field<&KeyboardInfo::graphicHeight>()
                       .Field<&KeyboardInfo::decorHeight>()
                       .Field<&KeyboardInfo::visibleDisplayHeight>()
                       .Field<&KeyboardInfo::error>();

const auto kKeyboard = scenix::Register<VirtualKeyboard>().Method<&VirtualKeyboard::GetHeight>();

}  // namespace

}  // namespace VirtualKeyboardArea
