#pragma once

#include <cstdint>
#include <exception>
#include <string_view>

#include "platform/sdk/kelvo_helper.h"
#include "platform/sdk/kelvo_sdk_android.h"

// The SDK's callback interfaces, for the files of the bridge. Their methods run on Java's threads
// and stand beside the operations that they answer.
namespace Kelvo {

// Sends an analytics event with the error's message.
void ReportFailure(Text event, const std::exception& error);
// Runs `action`. A failure is logged with its message for "{0}" and, with an `event`, reported.
void Watch(std::string_view failure, Text event, const Notice& action);

// Has the main thread call `callback`.
template <class... A, class... B>
void Queue(const scenix::Delegate<void(A...)>& callback, const B&... arguments) {
  KelvoHelper::RunOnGameThread([=] { callback(arguments...); });
}
// The same, for a callback whose failure has a text of its own.
void QueueWatched(std::string_view failure, Text event, const Result& callback, bool success,
                  int32_t code, const MaybeText& text);
// A callback for the main thread that queues once more: by then `stored` holds the caller's.
TextCallback QueueFor(scenix::SharedRef<const TextCallback> stored);

// `info` is the SDK's record of the user; null after a failure.
using UserAnswer = scenix::Delegate<void(bool success, int32_t code, MaybeText msg, JavaRef info)>;

// How a login ended.
struct LoginOutcome {
  enum Code : int32_t { kLoggedIn = 0, kCancelled = 1, kFailed = 2 };

  static LoginOutcome Of(const JavaRef& info);  // throws JavaError
  void Tell(const LoginAction& callback) const;

  Code code = kFailed;
  MaybeText errMsg = {}, token = {}, userID = {}, openInfo = {};
  std::string emailInfo = {};
};

class KelvoSDK_Android::KelvoSDKLoginCallback {
 public:
  static constexpr std::string_view kInterface = "com.kelvo.sdk.callback.IKelvoSdkLoginCallback";
  void onLogin(const JavaRef& info);
  void onError(int32_t errorCode, const MaybeText& msg);
  void onSwitch(const MaybeText& msg);

  Locked<UserAnswer> callback;
  Locked<TextCallback> switchCallback;
};

class KelvoSDK_Android::KelvoSdkLastSessionCallback {
 public:
  static constexpr std::string_view kInterface = "com.kelvo.sdk.callback.IKelvoSessionCallback";
  void success(const MaybeText& session);
  void failure(int32_t id, const MaybeText& msg);

  Locked<Result> callback;
};

class KelvoSDK_Android::KelvoBindingCallback {
 public:
  static constexpr std::string_view kInterface = "com.kelvo.sdk.callback.IKelvoBindingCallback";
  void onSuccess(const JavaRef& info);
  void hasBound();
  void onError(const MaybeText& msg);

  Locked<UserAnswer> callback;
};

class KelvoSDK_Android::KelvoSDKEmailCallback {
 public:
  static constexpr std::string_view kInterface = "com.kelvo.sdk.callback.IKelvoSDKEmailCallback";
  void onEmailSendCodeSuccess(bool issuccess, int32_t type, int32_t data, const MaybeText& msg);
  void onEmailBindSuccess(int32_t data);
  void onEmailCheckSuccess(bool issuccess, int32_t type, int32_t data, const MaybeText& msg);
  void onEmailLoginSuccess(int32_t data);
  void onError(int32_t type, int32_t errorCode, const MaybeText& msg);

  Locked<EmailStep> sendCodeSuccessCallback;
  Locked<CodeCallback> bindSuccessCallback;
  Locked<EmailStep> checkSuccessCallback;
  Locked<CodeCallback> loginSuccessCallback;
};

class KelvoSDK_Android::KelvoSdkPayCallback {
 public:
  static constexpr std::string_view kInterface = "com.kelvo.sdk.callback.IKelvoSdkPayCallback";
  explicit KelvoSdkPayCallback(const Result& buyer) : callback(buyer) {}
  void onResponse(int32_t code, const MaybeText& text);
  void onErrorResponse(int32_t code, const MaybeText& text);

  const Result callback;
};

class KelvoSDK_Android::QueryDetailCallback {
 public:
  static constexpr std::string_view kInterface = "com.kelvo.sdk.callback.IKelvoQueryDetailCallback";
  void success(const MaybeText& result);
  void failed(int32_t code);

  Locked<Result> callback;
};

class KelvoSDK_Android::KelvoSdkProductsInfoCallback {
 public:
  static constexpr std::string_view kInterface =
      "com.kelvo.sdk.callback.IKelvoSdkProductsInfoCallback";
  void onSuccess(const MaybeText& text);
  void onError(int32_t code, const MaybeText& text);

  Locked<Result> callback;
};

class KelvoSDK_Android::KelvoSdkAIHelpInitCallBack {
 public:
  static constexpr std::string_view kInterface = "com.kelvo.sdk.callback.IKelvoSDKCallback";
  void onInitialized();

  Locked<Notice> callback;
};

class KelvoSDK_Android::KelvoSdkAIHelpUnReadMsgCallBack {
 public:
  static constexpr std::string_view kInterface =
      "com.kelvo.sdk.callback.IKelvoSDKAIHelpOnMessageCountArrivedCallback";
  void onMessageCountArrived(int32_t msgCount);

  Locked<CodeCallback> callback;
};

class KelvoSDK_Android::KelvoSDKShareCallback {
 public:
  static constexpr std::string_view kInterface = "com.kelvo.sdk.callback.IKelvoShareCallback";
  void onSuccess();
  void onError(const MaybeText& message);
  void onCancel();

  Locked<Result> callback;  // no operation sets it: how sharing went shows in the log
};

class KelvoSDK_Android::KelvoSdkUploadImageCallback {
 public:
  static constexpr std::string_view kInterface = "com.kelvo.sdk.callback.IKelvoUploadImageCallback";
  void onSuccess(const MaybeText& data);
  void onError(int32_t code, const MaybeText& msg);

  Locked<Result> callback;
};

class KelvoSDK_Android::KelvoSdkImageStatusResultCallback {
 public:
  static constexpr std::string_view kInterface =
      "com.kelvo.sdk.callback.IKelvoImageStatusResultCallback";
  void onSuccess(const MaybeText& data);
  void onError(int32_t code, const MaybeText& msg);

  Locked<Result> callback;
};

class KelvoSDK_Android::KelvoPrivacyCallback {
 public:
  static constexpr std::string_view kInterface = "com.kelvo.sdk.callback.IKelvoPrivacyCallback";
  void onSuccess(const MaybeText& privacyCbType);
  void onError(const MaybeText& text);

  Locked<TextCallback> callback;
};

class KelvoSDK_Android::KelvoCMPCallback {
 public:
  static constexpr std::string_view kInterface = "com.kelvo.sdk.callback.IKelvoCMPCallback";
  void onSuccess(const MaybeText& resultJson);
  void onError(const MaybeText& text);

  Locked<TextCallback> callback;
};

// The activity's two go through the engine's dispatcher, so they arrive without KelvoHelper too.
class KelvoSDK_Android::DeepLinkCallback {
 public:
  static constexpr std::string_view kInterface = "com.kelvo.ext.DeepLinkCallback";
  void OnUserActivity(Text msg);
};

class KelvoSDK_Android::CommonCallback {
 public:
  static constexpr std::string_view kInterface = "com.kelvo.ext.CommonCallback";
  void OnConfigurationChanged();
  void OnGooglePointData();
};

}  // namespace Kelvo
