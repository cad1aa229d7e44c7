/*
 * Answers scripts that ask what the game runs on. The native answers read the current device
 * profile at each call, so they follow a changed profile. IsWeChat and IsByteGame go through
 * IsRuntimeWebPlatform, which rests on IsWebGL and is therefore false as well.
 */
#include "platform/device/app_platform.h"

#include "engine/device/device.h"
#include "engine/object/register.h"
#include "platform/device/mini_sdk.h"

namespace Druv::Script {

using scenix::Device;

bool AppPlatform::IsAndroid() {
  return Device::Profile().platform == "Android";
}

bool AppPlatform::IsIOS() {
  return Device::Profile().platform == "iOS";
}

bool AppPlatform::IsPC() {
  return Device::Profile().platform == "Windows";
}

bool AppPlatform::IsHarlon() {
  // Looks for a lower-case t anywhere in the engine version, so "1.2t3" counts and "1.2f3" does
  // not.
  return Device::Profile().engineVersion.find('t') != std::string::npos;
}

bool AppPlatform::IsWebGL() {
  return false;
}

bool AppPlatform::IsRuntimeWebPlatform(WebGL::PlatformType platformType) {
  // IsWebGL comes first, so while it is false the web SDK's instance is never asked for.
  return IsWebGL() && WebGL::WebGLSDKMgr::Instance()->GetSDK()->IsRuntimeWebPlatform(platformType);
}

bool AppPlatform::IsWeChat() {
  return IsRuntimeWebPlatform(WebGL::PlatformType::WeChat);
}

bool AppPlatform::IsByteGame() {
  return IsRuntimeWebPlatform(WebGL::PlatformType::ByteGame);
}

bool AppPlatform::IsDevTools() {
  return false;
}

WebGL::PlatformType AppPlatform::GetWebPlatform() {
  // A fixed value, so it does not show that the game runs on the web.
  return WebGL::PlatformType::WebGL;
}

bool AppPlatform::IsMiniProgramUse() {
  return false;
}

namespace {
const auto kAppPlatform = scenix::Register<AppPlatform>()
                              .Method<&AppPlatform::IsAndroid>()
                              .Method<&AppPlatform::IsIOS>()
                              .Method<&AppPlatform::IsPC>()
                              .Method<&AppPlatform::IsHarlon>()
                              .Method<&AppPlatform::IsWebGL>()
                              .Method<&AppPlatform::IsRuntimeWebPlatform>()
                              .Method<&AppPlatform::IsWeChat>()
                              .Method<&AppPlatform::IsByteGame>()
                              .Method<&AppPlatform::IsDevTools>()
                              .Method<&AppPlatform::GetWebPlatform>()
                              .Method<&AppPlatform::IsMiniProgramUse>();
}  // namespace

}  // namespace Druv::Script
