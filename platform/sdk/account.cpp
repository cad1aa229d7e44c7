// Login, session, binding, and what identifies the player and the phone.

#include <exception>
#include <utility>

#include "engine/base/text.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "platform/sdk/proxies.h"

namespace Kelvo {

using Druv::Android::JavaErrorLine;
using Druv::Android::TextOrNull;
using Druv::Android::Try;
using scenix::Log;
using Sdk = KelvoSDK_Android;

namespace {

constexpr char kGuestWay[] = "guestLogin";
constexpr char kBrixWay[] = "brixLogin";
constexpr char kThirdWay[] = "thridLogin";  // as the SDK spells it

enum BindCode : int32_t { kBound = 0, kBoundBefore = 1, kBindFailed = 2 };

}  // namespace

void Sdk::KelvoSDKLoginCallback::onLogin(const JavaRef& info) {
  Try("KelvoCallback onLogin: {0}", [&] { callback.Get()(true, 0, {}, info); });
}

void Sdk::KelvoSDKLoginCallback::onError(int32_t errorCode, const MaybeText& msg) {
  Try("KelvoCallback onError: {0}", [&] { callback.Get()(false, errorCode, msg, nullptr); });
}

void Sdk::KelvoSDKLoginCallback::onSwitch(const MaybeText& msg) {
  Try("KelvoCallback onSwitch: {0}", [&] { switchCallback.Get()(msg); });
}

void Sdk::Login(const LoginAction& callback, Text ways) {
  const bool namesUser = ways == kGuestWay || ways == kBrixWay || ways == kThirdWay;
  kelvocallback->callback.Set([callback, namesUser, answered = answered_,
                               cancel = KELVO_LOGIN_CANCEL](bool success, int32_t code,
                                                            const MaybeText& msg,
                                                            const JavaRef& info) {
    Log::Info("Kelvo Login: {0} - {1}", success, code);
    LoginOutcome outcome{code == cancel ? LoginOutcome::kCancelled : LoginOutcome::kFailed, msg};
    if (success) {
      outcome = LoginOutcome::Of(info);
      answered->emailInfo.Set(outcome.emailInfo);
      if (namesUser) answered->userIDStr.Set(*outcome.userID);
    }
    KelvoHelper::RunOnGameThread([outcome, callback] { outcome.Tell(callback); });
  });
  PluginInstCallStatic(ways, {kelvocallback});
}

void Sdk::BrixLogin(const LoginAction& callback) {
  Login(callback, kBrixWay);
}

void Sdk::ThirdLogin(const LoginAction& callback) {
  Login(callback, kThirdWay);
}

void Sdk::ChannelSwitchAccount(const LoginAction& callback) {
  Login(callback, "channelSwitchAccount");
}

void Sdk::ChannelInitCallback(const TextCallback& switchCallback) {
  kelvocallback->switchCallback.Set(
      [switchCallback](const MaybeText& msg) { Queue(switchCallback, msg); });
  CallWrapper("ChannelInitCallback error: {0}", "initSDKCallback", {kelvocallback});
}

void Sdk::Logout() {
  CallWrapper(JavaErrorLine("Logout"), "logout");
}

void Sdk::LogoutAccountAction() {
  CallWrapper("logoutAccountAction error: {0}", "logoutAccountAction");
}

void Sdk::ClearPlatformAccountCache() {
  CallWrapper(JavaErrorLine("ClearPlatformAccountCache"), "clearCache");
}

void Sdk::KelvoSdkLastSessionCallback::success(const MaybeText& session) {
  Log::Warning("Session success");
  QueueWatched("KelvoCallback getLatestSession: {0}", "last_session_valid", callback.Get(), true, 0,
               session);
}

void Sdk::KelvoSdkLastSessionCallback::failure(int32_t id, const MaybeText& msg) {
  Log::Warning("Session failure");
  QueueWatched("KelvoCallback getLatestSession Error: {0}", "last_session_valid", callback.Get(),
               false, id, msg.value_or(""));
}

void Sdk::getLatestSession(const Result& callback) {
  sessionCallback->callback.Set(callback);
  CallWrapperReported("getLatestSession", "getLatestSession", {sessionCallback});
}

void Sdk::KelvoBindingCallback::onSuccess(const JavaRef& info) {
  Try("{0}", [&] { Queue(callback.Get(), true, 0, MaybeText(), info); });
}

void Sdk::KelvoBindingCallback::hasBound() {
  Try("{0}", [&] { callback.Get()(false, 0, "", nullptr); });
}

void Sdk::KelvoBindingCallback::onError(const MaybeText& msg) {
  Try("{0}", [&] { Queue(callback.Get(), false, -1, msg, JavaRef()); });
}

JavaProxy<Sdk::KelvoBindingCallback> Sdk::MakeBinding(const BindAction& callback,
                                                      scenix::Delegate<std::string()> userInfo) {
  const auto proxy = JavaProxy<KelvoBindingCallback>::Make();
  proxy->callback.Set(
      [callback, userInfo](bool success, int32_t code, const MaybeText&, const JavaRef&) {
        Log::Info("Kelvo Bind: {0} - {1}", success, code);
        if (!callback) return;
        if (success)
          Queue(callback, true, kBound, MaybeText(""), userInfo());
        else
          Queue(callback, false, code == 0 ? kBoundBefore : kBindFailed, MaybeText(), MaybeText());
      });
  return proxy;
}

scenix::Delegate<std::string()> Sdk::UserWith(std::string key, scenix::Value value) const {
  return [answered = answered_, key = std::move(key), value = std::move(value)] {
    const int32_t user = scenix::ParseInt32(answered->userIDStr.Get()).value_or(0);
    return scenix::WriteJson(scenix::ValueMap{{"user", user}, {key, value}});
  };
}

// The SDK counts platforms from 0, the game from 1.
void Sdk::UserBind(int32_t platform, const BindAction& callback) {
  CallWrapper(JavaErrorLine("UserBind"), "userBind",
              {platform - 1, MakeBinding(callback, UserWith("partner_id", platform))});
}

void Sdk::UserBindingCallback(const BindAction& callback) {
  CallWrapper(JavaErrorLine("userBindingCallback"), "userBindingCallback",
              {MakeBinding(callback, [] { return std::string(); })});
}

std::string Sdk::GetCurrentUser() {
  try {
    return ToText(Wrapper()->Call("currentUserOpenInfo"));
  } catch (const std::exception& error) {
    Log::Warning("currentUser:{0}", error.what());
    return {};
  }
}

MaybeText Sdk::GetThirdUserInfo() {
  MaybeText info = "";
  Try("GetThirdUserInfo: {0}", [&] { info = TextOrNull(Wrapper()->Call("getThirdUserInfo")); });
  return info;
}

std::string Sdk::GetEmailInfo() const {
  return answered_->emailInfo.Get();
}

void Sdk::SetEmailInfo(Text info) {
  answered_->emailInfo.Set(info);
}

bool Sdk::Visitor() {
  return CallWrapper("{0}", "visitor").ToBool();
}

bool Sdk::IsSimulator() {
  return Wrapper()->Call("isEmulator").ToBool();
}

MaybeText Sdk::GetUUID() {
  return TextOrNull(CallWrapper(JavaErrorLine("GetUUID"), "uuid"));
}

MaybeText Sdk::GetImeiMD5() {
  return TextOrNull(CallWrapper(JavaErrorLine("GetImeiMD5"), "imeiMD5"));
}

MaybeText Sdk::GetRadid() {
  return TextOrNull(CallWrapper(JavaErrorLine("GetRadid"), "radid"));
}

MaybeText Sdk::GetRsid() {
  return TextOrNull(CallWrapper(JavaErrorLine("GetRsid"), "rsid"));
}

void Sdk::SetIsChannel(bool value) {
  CallWrapper("isChannel: {0}", "isChannel", {value});
}

namespace {

using LoginProxy = Sdk::KelvoSDKLoginCallback;
const auto kLogin = scenix::Register<LoginProxy>()
                        .Method<&LoginProxy::onLogin>()
                        .Method<&LoginProxy::onError>()
                        .Method<&LoginProxy::onSwitch>();

using SessionProxy = Sdk::KelvoSdkLastSessionCallback;
const auto kSession = scenix::Register<SessionProxy>()
                          .Method<&SessionProxy::success>()
                          .Method<&SessionProxy::failure>();

using BindingProxy = Sdk::KelvoBindingCallback;
const auto kBinding = scenix::Register<BindingProxy>()
                          .Method<&BindingProxy::onSuccess>()
                          .Method<&BindingProxy::hasBound>()
                          .Method<&BindingProxy::onError>();

const auto kAccount = scenix::Extend<Sdk>()
                          .Property<&Sdk::GetEmailInfo, &Sdk::SetEmailInfo>("emailInfo")
                          .Method<&Sdk::Login>()
                          .Method<&Sdk::BrixLogin>()
                          .Method<&Sdk::ThirdLogin>()
                          .Method<&Sdk::ChannelSwitchAccount>()
                          .Method<&Sdk::ChannelInitCallback>()
                          .Method<&Sdk::Logout>()
                          .Method<&Sdk::LogoutAccountAction>()
                          .Method<&Sdk::ClearPlatformAccountCache>()
                          .Method<&Sdk::getLatestSession>()
                          .Method<&Sdk::UserBind>()
                          .Method<&Sdk::UserBindingCallback>()
                          .Method<&Sdk::GetCurrentUser>()
                          .Method<&Sdk::GetThirdUserInfo>()
                          .Method<&Sdk::Visitor>()
                          .Method<&Sdk::IsSimulator>()
                          .Method<&Sdk::GetUUID>()
                          .Method<&Sdk::GetImeiMD5>()
                          .Method<&Sdk::GetRadid>()
                          .Method<&Sdk::GetRsid>()
                          .Method<&Sdk::SetIsChannel>();

}  // namespace

}  // namespace Kelvo
