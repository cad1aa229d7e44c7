// Pages that open above the game, questions to the phone, and what the activity tells by itself.

#include "engine/frame/dispatcher.h"
#include "engine/object/register.h"
#include "platform/sdk/proxies.h"
#include "platform/services/deep_link.h"

namespace Kelvo {

using Druv::Android::JavaErrorLine;
using scenix::Log;
using Sdk = KelvoSDK_Android;
using LinkProxy = Sdk::DeepLinkCallback;
using EventsProxy = Sdk::CommonCallback;

namespace {

template <class F>
void PostToBridge(F action) {
  scenix::Dispatcher::Post([action] {
    if (const auto bridge = std::dynamic_pointer_cast<Sdk>(KelvoSDK::Instance())) action(*bridge);
  });
}

}  // namespace

void Sdk::OpenUrl(Text url) {
  CallWrapper(JavaErrorLine("OpenUrl"), "openUrl", {url});
}

void Sdk::OpenH5Url(Text url) {
  CallWrapper("openH5Url exception:{0}", "openH5Url", {url});
}

void Sdk::OpenH5Url_IsFullScreen(Text url, bool showTitle) {
  const bool isFullScreen = !showTitle;
  CallWrapper("OpenH5Url_IsFullScreen exception:{0}", "openH5Url", {url, isFullScreen});
}

bool Sdk::isSupportH5Url() {
  return true;
}

void Sdk::OpenUrlLoading(Text url, bool closable, bool loadable) {
  CallWrapper(JavaErrorLine("OpenUrlLoading"), "openUrlAddLoading", {url, closable, loadable});
}

void Sdk::requestRateView() {
  CallWrapper("requestRateView exception:{0}", "requestRateView");
}

bool Sdk::GetPushNotifiState() {
  Log::Warning("GetPushNotifiState");
  return CallWrapper("GetPushNotifiState Error: {0}", "getPushNotifiState").ToBool();
}

void Sdk::OpenNotificationSetting() {
  Log::Warning("OpenNotificationSetting");
  CallWrapper("OpenNotificationSetting Error: {0}", "openNotificationSetting");
}

bool Sdk::CheckDevicePermission(Text permissionStr) {
  if (CachedActivity() == nullptr) return false;
  return CallActivity(JavaErrorLine("CheckDevicePermission"), "checkDevicePermission",
                      {permissionStr})
      .ToBool();
}

std::string Sdk::GetPackageName() {
  return ToText(CallActivity("GetPackageName error: {0}", "getPackageName"));
}

bool Sdk::IsV3() {
  return true;
}

void LinkProxy::OnUserActivity(Text msg) {
  Log::Info("## KelvoSDK_Android OnUserActivty ##" + msg);
  PostToBridge([msg](Sdk& bridge) { bridge.OnUserActivity(msg); });
}

void Sdk::RegisterOnUserActivity(const Notice& action) {
  onUserActivity = action;
}

void Sdk::OnUserActivity(Text msg) {
  global::DeepLink::AddDeepLink(msg);
  if (onUserActivity) onUserActivity();
}

void EventsProxy::OnConfigurationChanged() {
  PostToBridge([](Sdk& bridge) { bridge.OnConfigurationChanged(); });
}

void EventsProxy::OnGooglePointData() {
  PostToBridge([](Sdk& bridge) { bridge.OnGooglePointData(); });
}

void Sdk::RegisterOnConfigurationChanged(const Notice& action) {
  onConfigurationChanged = action;
}

void Sdk::OnConfigurationChanged() {
  if (onConfigurationChanged) onConfigurationChanged();
}

namespace {

const auto kLink = scenix::Register<LinkProxy>().Method<&LinkProxy::OnUserActivity>();
const auto kEvents = scenix::Register<EventsProxy>()
                         .Method<&EventsProxy::OnConfigurationChanged>()
                         .Method<&EventsProxy::OnGooglePointData>();

const auto kActivity = scenix::Extend<Sdk>()
                           .Method<&Sdk::OpenUrl>()
                           .Method<&Sdk::OpenH5Url>()
                           .Method<&Sdk::OpenH5Url_IsFullScreen>()
                           .Method<&Sdk::isSupportH5Url>()
                           .Method<&Sdk::OpenUrlLoading>()
                           .Method<&Sdk::requestRateView>()
                           .Method<&Sdk::GetPushNotifiState>()
                           .Method<&Sdk::OpenNotificationSetting>()
                           .Method<&Sdk::CheckDevicePermission>()
                           .Method<&Sdk::GetPackageName>()
                           .Method<&Sdk::IsV3>()
                           .Method<&Sdk::RegisterOnUserActivity>()
                           .Method<&Sdk::OnUserActivity>()
                           .Method<&Sdk::RegisterOnConfigurationChanged>()
                           .Method<&Sdk::OnConfigurationChanged>();

}  // namespace

}  // namespace Kelvo
