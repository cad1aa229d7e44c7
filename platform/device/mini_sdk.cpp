/*
 * Describes the host of a web build and offers its services in a form that does nothing by
 * default. WebGLSDKMgr builds one BaseMiniSDK and hands it out; building it runs InitSDK, which
 * calls the virtual InitSystemInfo to log the host's details and derive the platform flags. Show
 * and hide events come in through OnShowCall and OnHideCall and go on to the registered listeners.
 */
#include "platform/device/mini_sdk.h"

#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/object/enum_name.h"
#include "engine/object/register.h"

namespace Druv::Script::WebGL {

using scenix::Log;

std::string WebSystemInfo::ToString() const {
  return scenix::Format(
      "[SystemInfo] system:{0},version:{1},platform:{2},model:{3},brand:{4},SDKVersion:{5},"
      "pixelRatio:{6}",
      system, version, platform, model, brand, SDKVersion, pixelRatio);
}

scenix::SharedRef<BaseMiniSDK> BaseMiniSDK::Build() {
  const auto sdk = std::make_shared<BaseMiniSDK>(PlatformType::WebGL);
  Log::Error("添加新平台类型PlatformType,并重写平台SDK");
  sdk->InitSDK();
  return sdk;
}

// Leaves InitSDK to the maker of the object, because a virtual call from a constructor would not
// reach the override of a derived class.
BaseMiniSDK::BaseMiniSDK(PlatformType type) : platformType(type) {
  Log::Info("Current PlatformType:{0}", scenix::EnumName(type));
}

void BaseMiniSDK::InitSDK() {
  InitSystemInfo();
}

void BaseMiniSDK::InitSystemInfo() {
  // Set before the early returns, so IsInit says that this has run, not that any host details were
  // found.
  isInit = true;
  if (systemInfo == nullptr) return;
  Log::Info(systemInfo->ToString());
  // Without a platform name the flags keep their values, even if the system is known.
  if (systemInfo->platform.empty()) return;

  // Hosts may write names such as "iOS", and the comparisons below are in lower case.
  const std::string platform = scenix::ToLower(systemInfo->platform);
  const std::string system = scenix::ToLower(systemInfo->system);
  const auto runsOn = [&](std::string_view name) {
    // The system text may carry a version: "iOS 16.1" becomes "ios 16.1", which contains "ios".
    return platform == name || system.find(name) != system.npos;
  };
  // These three flags hold once they are set, even if this runs again with other details, whereas
  // isAndroid is worked out anew. Several can be true together: platform "devtools" with system
  // "iOS 16.1" sets both isDevTools and isIOS.
  isIOS = isIOS || runsOn("ios");
  isDevTools = isDevTools || platform == "devtools";
  isPC = isPC || platform == "windows" || platform == "mac";
  isAndroid = runsOn("android");
}

void BaseMiniSDK::OnAddListerEvent() {}
void BaseMiniSDK::OnRemoveListerEvent() {}
// The callbacks of this and CheckScene are not called, so a caller must not wait for them.
void BaseMiniSDK::OpenCustomerServiceConversation(int32_t, const Answer&) {}
void BaseMiniSDK::CheckScene(const Answer&, const Action&, const Failure&, int32_t) {}

void BaseMiniSDK::RestartMiniProgram(const Action& success) {
  // Reports success at once without restarting anything; an empty callback is allowed.
  if (success) success();
}

void BaseMiniSDK::OnShow(const Shown& onShowCallback) {
  // Also drops listeners that were added to onShowAction directly.
  onShowAction.Clear();
  onShowAction.Add(onShowCallback);
}

void BaseMiniSDK::OnHide(const Action& onHideCallback) {
  onHideAction.Clear();
  onHideAction.Add(onHideCallback);
}

void BaseMiniSDK::OnShowCall(const std::string& result) {
  onShowAction(result);
}

void BaseMiniSDK::OnHideCall() {
  onHideAction();
}

void WebSDK::InitSystemInfo() {
  Log::Error("请重新实现浏览器平台信息及初始化系统信息");
  // Unlike the base version this needs systemInfo not to be null.
  WebSystemInfo& info = *systemInfo;
  // Resets the object in place, so those who share it see the new values. The platform becomes
  // empty, so the base call logs the details and returns before it touches the flags.
  info = {};
  info.system = scenix::Device::Profile().operatingSystem;
  BaseMiniSDK::InitSystemInfo();
}

void WebGLSDKMgr::InitSDK() {
  // Later calls keep the first object, and with it the listeners registered on it.
  if (sdk == nullptr) sdk = BaseMiniSDK::Build();
}

scenix::SharedRef<BaseMiniSDK> WebGLSDKMgr::GetSDK() const {
  return sdk;
}

bool BaseMiniSDK::IsInit() const {
  return isInit;
}

bool BaseMiniSDK::IsIOS() const {
  return isIOS;
}

bool BaseMiniSDK::IsDevTools() const {
  return isDevTools;
}

bool BaseMiniSDK::IsPC() const {
  return isPC;
}

bool BaseMiniSDK::IsAndroid() const {
  return isAndroid;
}

bool BaseMiniSDK::IsRuntimeWebPlatform(PlatformType type) const {
  // Compares with the type given at construction unless the public field was changed since; the
  // flags from systemInfo play no part.
  return type == platformType;
}

namespace {

// The constants of one source file are initialised from top to bottom, so BaseMiniSDK is
// registered before WebSDK, which names it as its base.
const bool kPlatformType = scenix::RegisterEnum<PlatformType, PlatformType::WebGL,
                                                PlatformType::WeChat, PlatformType::ByteGame>();

const auto kSystemInfo = scenix::Register<WebSystemInfo>()
                             .Field<&WebSystemInfo::system>()
                             .Field<&WebSystemInfo::version>()
                             .Field<&WebSystemInfo::platform>()
                             .Field<&WebSystemInfo::model>()
                             .Field<&WebSystemInfo::brand>()
                             .Field<&WebSystemInfo::SDKVersion>()
                             .Field<&WebSystemInfo::pixelRatio>()
                             .Method<&WebSystemInfo::ToString>();

const auto kBase = scenix::Register<BaseMiniSDK>()
                       .Constructor<PlatformType>()
                       .Field<&BaseMiniSDK::platformType>()
                       .Field<&BaseMiniSDK::systemInfo>()
                       .Field<&BaseMiniSDK::onShowAction>()
                       .Field<&BaseMiniSDK::onHideAction>()
                       .Method<&BaseMiniSDK::Build>()
                       .Method<&BaseMiniSDK::InitSDK>()
                       .Method<&BaseMiniSDK::InitSystemInfo>()
                       .Method<&BaseMiniSDK::OnAddListerEvent>()
                       .Method<&BaseMiniSDK::OnRemoveListerEvent>()
                       .Method<&BaseMiniSDK::OpenCustomerServiceConversation>()
                       .Method<&BaseMiniSDK::CheckScene>()
                       .Method<&BaseMiniSDK::RestartMiniProgram>()
                       .Method<&BaseMiniSDK::OnShow>()
                       .Method<&BaseMiniSDK::OnHide>()
                       .Method<&BaseMiniSDK::OnShowCall>()
                       .Method<&BaseMiniSDK::OnHideCall>()
                       .Method<&BaseMiniSDK::IsInit>()
                       .Method<&BaseMiniSDK::IsIOS>()
                       .Method<&BaseMiniSDK::IsDevTools>()
                       .Method<&BaseMiniSDK::IsPC>()
                       .Method<&BaseMiniSDK::IsAndroid>()
                       .Method<&BaseMiniSDK::IsRuntimeWebPlatform>();

const auto kWeb = scenix::Register<WebSDK, BaseMiniSDK>()
                      .Constructor<PlatformType>()
                      .Method<&WebSDK::InitSystemInfo>();

const auto kManager = scenix::Register<WebGLSDKMgr>()
                          .Property<&WebGLSDKMgr::Instance>()
                          .Method<&WebGLSDKMgr::InitSDK>()
                          .Method<&WebGLSDKMgr::GetSDK>();

}  // namespace

}  // namespace Druv::Script::WebGL
