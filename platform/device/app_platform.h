#pragma once

#include "platform/device/platform_types.h"

namespace Druv::Script {

// What the game runs on. This is a native build, so it is never the web.
class AppPlatform {
 public:
  static bool IsAndroid();
  static bool IsIOS();
  static bool IsPC();
  static bool IsHarlon();  // the engine's regional edition

  static bool IsWebGL();
  static bool IsRuntimeWebPlatform(WebGL::PlatformType platformType);
  static bool IsWeChat();
  static bool IsByteGame();
  static bool IsDevTools();
  static WebGL::PlatformType GetWebPlatform();
  static bool IsMiniProgramUse();
};

}  // namespace Druv::Script
