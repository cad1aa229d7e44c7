#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/ui/rectangle.h"

namespace global {

// The chat screens' way to the phone's keyboard: it tells them its height in units of the canvas
// "/UIRoot/CanvasWithMesh", and works on the input field that had it last. Main thread.
class MobileInputMgr : public scenix::Component {
 public:
  using Listener = scenix::Delegate<void(bool isShown, int height)>;
  using Text = const std::string&;

  static inline scenix::Ref<MobileInputMgr> ins;
  static inline float screenHeightAdaptScale = 1;

  static void Init();  // makes the instance, when there is none
  static void SetScreenHeightAdaptScale(float scale);
  // A listener is there once, and no longer than the instance. One that fails ends the round.
  static void AddOnKeyboardAction(const Listener& listener);
  static void RemoveOnKeyboardAction(const Listener& listener);

  // A keyboard above three quarters of the canvas is a false report, and is dropped.
  void OnKeyboardAction(bool isShow, int height, int nativeScreenHeight);
  void ExecuteKeyboardAction(bool isShow, float keyboardHeight);

  // The pixels of the window that the keyboard leaves free; 0 when Android doesn't tell.
  static int GetKeyboardHeight();
  static void ResetSoftInputLayoutAttributes(int value);  // the y of the keyboard's own text box
  static bool IsEnable();
  static bool IsNativeInputEnable();

  // Without a field these do nothing.
  static void InsertEmoji(Text emoji);  // a sprite tag, or a sprite's name
  static std::optional<std::string> GetTMPFormattedText();
  static void AppendText(Text text);
  static void SetText(Text text);
  static void ClearInputText();
  static void HideKeyboard();
  static void SetVisible(bool isVisible);
  static void DisableMobileInputField();

  static std::string ProcessEmojiTags(Text text);  // stored to displayed

  void Awake() override;
  void OnDestroy() override;

  scenix::Ref<scenix::UIRectangle> CanvasRect;
  float lastKeyboardHeight = 0;

 private:
  static inline std::vector<Listener> funMap;
};

class AndroidHelper {
 public:
  // The action runs later, on that thread. Throws JavaError.
  static void RunOnAndroidUIThread(const scenix::Delegate<void()>& action);
};

}  // namespace global
