// Codes by e-mail, and binding and login with them. No log line may hold a code.

#include "engine/object/register.h"
#include "platform/sdk/proxies.h"

namespace Kelvo {

using Druv::Android::Try;
using scenix::Log;
using Sdk = KelvoSDK_Android;
using EmailProxy = Sdk::KelvoSDKEmailCallback;

namespace {

// The SDK's kinds of flow; those of sending and binding are the caller's to choose.
constexpr int32_t kLoginType = 0;
constexpr int32_t kCheckType = 2;

CodeCallback TellAccepted(std::string flow, const EmailResult& callback, Text email, Text code) {
  return [=](int32_t data) {
    Log::Info("{0} : {1}", flow, email);
    Queue(callback, true, email, code, scenix::ToText(data));
  };
}

void LogAndTell(const LoginOutcome& outcome, const LoginAction& callback) {
  if (!callback) return;
  const std::string message = outcome.errMsg.value_or("");
  if (outcome.code == LoginOutcome::kLoggedIn)
    Log::Info("emailLogin success: {0} - {1}", *outcome.userID, outcome.openInfo.value_or(""));
  else if (outcome.code == LoginOutcome::kCancelled)
    Log::Info("emailLogin KELVO_LOGIN_CANCEL : {0} - {1}", message, "");  // there is no user
  else
    Log::Info("emailLogin : {0} - {1}", message, "");
  outcome.Tell(callback);
}

}  // namespace

void EmailProxy::onEmailSendCodeSuccess(bool issuccess, int32_t type, int32_t data,
                                        const MaybeText& msg) {
  Try("IKelvoSDKEmailCallback onEmailSendCodeSuccess: {0}",
      [&] { sendCodeSuccessCallback.Get()(issuccess, type, data, msg); });
}

void EmailProxy::onEmailBindSuccess(int32_t data) {
  Try("IKelvoSDKEmailCallback onEmailBindSuccess: {0}", [&] { bindSuccessCallback.Get()(data); });
}

void EmailProxy::onEmailCheckSuccess(bool issuccess, int32_t type, int32_t data,
                                     const MaybeText& msg) {
  Try("IKelvoSDKEmailCallback onEmailCheckSuccess: {0}",
      [&] { checkSuccessCallback.Get()(issuccess, type, data, msg); });
}

void EmailProxy::onEmailLoginSuccess(int32_t data) {
  Try("IKelvoSDKEmailCallback onEmailLoginSuccess: {0}", [&] { loginSuccessCallback.Get()(data); });
}

void EmailProxy::onError(int32_t type, int32_t errorCode, const MaybeText& msg) {
  Try("IKelvoSDKEmailCallback onError: {0}",
      [&] { sendCodeSuccessCallback.Get()(false, type, errorCode, msg); });
}

void Sdk::RequestEmailCode(std::string_view name, Text method, Text email, int32_t type,
                           const EmailStep& callback) {
  kelvosdkEmailCallback->sendCodeSuccessCallback.Set(
      [name, callback](bool success, int32_t kind, int32_t code, const MaybeText& msg) {
        Log::Info("{0} : {1} - {2} - {3}", name, success, code, msg.value_or(""));
        Queue(callback, success, kind, code, msg);
      });
  PluginInstCallStatic(method, {email, type, kelvosdkEmailCallback});
}

void Sdk::EmailSendCode(Text email, int32_t type, const EmailStep& callback) {
  RequestEmailCode("EmailSendCode", "emailSending", email, type, callback);
}

void Sdk::EmailQueryBindAndSendCode(Text email, int32_t type, const EmailStep& callback) {
  RequestEmailCode("EmailQueryBindAndSendCode", "emailQueryBindAndSending", email, type, callback);
}

void Sdk::EmailSendCheck(Text email, Text code, const EmailStep& callback) {
  kelvosdkEmailCallback->checkSuccessCallback.Set(
      [callback](bool success, int32_t, int32_t data, const MaybeText& msg) {
        Log::Info("EmailSendCheck : {0} - {1} - {2}", success, data, msg.value_or(""));
        Queue(callback, success, kCheckType, data, msg);
      });
  PluginInstCallStatic("emailCheck", {email, code, kCheckType, kelvosdkEmailCallback});
}

void Sdk::EmailSendBinding(Text email, Text code, int32_t email_type,
                           const EmailResult& emailCallback, const BindAction& callback) {
  kelvosdkEmailCallback->bindSuccessCallback.Set(
      TellAccepted("EmailSendBinding", emailCallback, email, code));
  PluginInstCallStatic("emailBinding",
                       {email, code, email_type, MakeBinding(callback, UserWith("email", email))});
}

void Sdk::EmailSendLogin(Text email, Text code, const EmailResult& emailCallback,
                         const LoginAction& callback) {
  kelvosdkEmailCallback->loginSuccessCallback.Set(
      TellAccepted("EmailSendLogin", emailCallback, email, code));
  kelvocallback->callback.Set([callback, answered = answered_, cancel = KELVO_LOGIN_CANCEL](
                                  bool success, int32_t error, const MaybeText& msg,
                                  const JavaRef& info) {
    Log::Info("Kelvo Login emailLogin : {0} - {1}", success, error);
    LoginOutcome outcome{error == cancel ? LoginOutcome::kCancelled : LoginOutcome::kFailed, msg};
    if (success) {
      outcome = LoginOutcome::Of(info);
      answered->emailInfo.Set(outcome.emailInfo);
    }
    KelvoHelper::RunOnGameThread([outcome, callback] { LogAndTell(outcome, callback); });
  });
  PluginInstCallStatic("emailLogin", {email, code, kLoginType, kelvocallback});
}

namespace {

const auto kProxy = scenix::Register<EmailProxy>()
                        .Method<&EmailProxy::onEmailSendCodeSuccess>()
                        .Method<&EmailProxy::onEmailBindSuccess>()
                        .Method<&EmailProxy::onEmailCheckSuccess>()
                        .Method<&EmailProxy::onEmailLoginSuccess>()
                        .Method<&EmailProxy::onError>();

const auto kEmail = scenix::Extend<Sdk>()
                        .Method<&Sdk::EmailSendCode>()
                        .Method<&Sdk::EmailQueryBindAndSendCode>()
                        .Method<&Sdk::EmailSendCheck>()
                        .Method<&Sdk::EmailSendBinding>()
                        .Method<&Sdk::EmailSendLogin>();

}  // namespace

}  // namespace Kelvo
