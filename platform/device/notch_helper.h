#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/math/shapes.h"
#include "platform/java/java_calls.h"

namespace com::notch {

// Finds out once whether the screen has a notch, and tells where controls are clear of it. Nothing
// throws: a probe that fails has found none, a size that can't be had is 0. Main thread.
class NotchHelper {
 public:
  static inline int32_t OFFSET = 80;  // pixels cut off the notch's side of a screen that lies
  static inline bool isNotch = false;
  static inline std::optional<bool> hasNotch;
  static inline int32_t VIVO_NOTCH = 0x20;
  static inline int32_t VIVO_FILLET = 8;
  static inline int32_t FLAG_FULLSCREEN = 0x400;
  static inline int32_t LAYOUT_IN_DISPLAY_CUTOUT_MODE_SHORT_EDGES = 1;
  static inline std::string WINDOW_SERVICE = "window";

  static void Init();  // takes the activity that everything else asks
  static scenix::Rect GetSafeArea();
  // False too when a setting of the phone hides the notch. Any notch makes the window fill the
  // screen.
  static bool hasNotchScreen();
  static void SetOffset(int32_t offset);

  static Druv::Android::JavaRef isAndroidP();  // the display's cut-out, from Android 9 on
  static int32_t getSystemVersion();
  static int32_t getInt(const std::string& key);  // a system property of a Xiaomi phone
  static bool isXiaomi();
  static bool hasNotchAtHuawei();
  static bool hasNotchAtOPPO();
  static bool hasNotchAtVivo();
  static std::vector<int32_t> getNotchSize_huawei();

  static void ForceFullScreen();
  static void ForceAndroidPFullScreen();
  static bool IsNotchSwitchOpen();

  static int32_t GetScreenHeight();
  static int32_t GetScreenWidth();
  static int32_t GetDisplayHeight();
  static int32_t GetDisplayWidth();
  static int32_t GetStatusbarHeight();
  static int32_t GetKeyboardHeight();
  static int32_t GetWindowVisibleBottom();

  static void Log(std::string_view str);  // silent, until a script replaces it

 private:
  static inline scenix::Rect safeArea;
};

}  // namespace com::notch
