#pragma once

namespace Druv::Script {

// The kinds of client, by the numbers that servers know them by.
enum class ClientType {
  None = 0,
  IOS = 1,
  Android = 2,
  Web = 3,
  PC = 4,
  Applet = 5,
  MiniProgram = 6,
  SubIOS = 7,
  DouYin = 8,
  Harmony = 10,
  HWQuickGame = 11,
  VivoMinGame = 12,
  XiaomiMinGame = 13,
  OppoMinGame = 14,
  ZFBMinGame = 15
};

namespace WebGL {
// What a web build runs in.
enum class PlatformType { WebGL = 0, WeChat = 1, ByteGame = 2 };
}  // namespace WebGL

}  // namespace Druv::Script
