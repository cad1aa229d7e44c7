// The bridge's start, and the ways to Java that all of its operations take.

#include "platform/sdk/kelvo_sdk_android.h"

#include <exception>

#include "core/logging/trace_log.h"
#include "engine/asset/asset.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "platform/java/java_types.h"
#include "platform/sdk/proxies.h"

namespace Kelvo {

using Druv::Android::FindClass;
using Druv::Android::JavaErrorLine;
using Druv::Android::Try;
using scenix::JavaWorld;
using scenix::Log;
using scenix::Value;
using scenix::ValueList;

namespace {

constexpr std::string_view kWrapperClass = "com.kelvo.support.KelvoSDKWrapper";
constexpr std::string_view kLoggerClass = "com.kelvo.Facebook.FacebookLogger";
constexpr std::string_view kCodesClass = "com.kelvo.sdk.callback.KelvoCallBackCode";

// Asks Java for the number instead of keeping a copy here, so the codes match the SDK in the
// package. Without the class the lookup throws, and the bridge can't be made.
int32_t ReadCode(std::string_view name) {
  return scenix::FromValue<int32_t>(FindClass(kCodesClass)->GetField(name));
}

template <class... T>
void MakeAll(JavaProxy<T>&... proxies) {
  ((proxies = JavaProxy<T>::Make()), ...);
}

}  // namespace

// A text that parses but holds something else, such as [1, 2], is refused too, so callers may use
// AsMap() without a null check.
Value ReadPackagedObject(std::string_view name) {
  const auto text = scenix::Resources::Load<scenix::TextAsset>(name);
  if (!text) throw scenix::Error(scenix::Format("the package has no text \"{0}\"", name));
  const auto json = scenix::TryParseJson(text->GetText());
  if (!json || json->AsMap() == nullptr) {
    throw scenix::Error(scenix::Format("the package's \"{0}\" is no JSON object", name));
  }
  return *json;
}

// The codes come first: a package without the SDK throws before any proxy is made.
KelvoSDK_Android::KelvoSDK_Android() {
  KELVO_LOGIN_CANCEL = ReadCode("KELVO_LOGIN_CANCEL");
  KELVO_PAY_SUCCESS = ReadCode("KELVO_PAY_SUCCESS");
  MakeAll(kelvocallback, sessionCallback, shareCallback, detailCallback, deepLinkCallback,
          getProductsInfoCallback, commonCallback, kelvoprivacyCallback, kelvoCMPCallback,
          uploadCallback, resultCallback, kelvosdkEmailCallback);
}

// Both texts are read before anything is registered with Java, so a package that lacks one leaves
// no registration behind. Distributors are looked up by key alone, whatever the value: with
// CHANNEL_ID 7, a key "7" in distrib_channels sets isMajia. The outcome is true or an exception.
bool KelvoSDK_Android::Init() {
  const Value channel = ReadPackagedObject("game_config")["CHANNEL_ID"];
  const Value distributors = ReadPackagedObject("distrib_channels");
  if (channel.IsNone()) throw scenix::Error("the package's \"game_config\" has no CHANNEL_ID");
  isMajia = distributors.AsMap()->Contains(ToText(channel));
  RegisterAndroidDeepLink();
  RegisterAndroidCommonCallback();
  return true;
}

void KelvoSDK_Android::RegisterAndroidDeepLink() {
  CallActivity(JavaErrorLine("RegisterAndroidDeepLink"), "RegisterDeepLink", {deepLinkCallback});
}

// Has no Try, unlike the deep link: an exception here ends Init, and KelvoSDK::Start with it,
// before the component that delivers answers is made.
void KelvoSDK_Android::RegisterAndroidCommonCallback() {
  CurrrentActivity()->Call("RegisterCommonCallback", commonCallback);
}

void KelvoSDK_Android::SetDebug(bool on) {
  CallWrapper(JavaErrorLine("SetDebug"), "setLogcat", {on});
  Log::Warning("Kelvo SDK set Logcat: {0}", on);
}

void KelvoSDK_Android::GetExtParams(const TextCallback& callback) {
  std::string params;
  try {
    params = ToText(Wrapper()->Call("getSPStr", "extKeys"));
  } catch (const std::exception& error) {
    Log::Warning("KelvoSDK_Android_overseas GetExtParams Exception : {0}", error.what());
  }
  // One call for success and failure alike: an exception leaves params empty, as does an empty
  // answer. It stands outside the try, so an exception of the callback's own isn't taken for the
  // SDK's.
  if (callback) callback(params.empty() ? "not support" : params);
}

// The argument is the name of the Java method itself: "onPause" calls the wrapper's onPause
// without arguments.
void KelvoSDK_Android::CallSDKonPauseonResume(Text onPauseonResume) {
  CallWrapper(JavaErrorLine("CallSDKonPauseonResume"), onPauseonResume);
}

void KelvoSDK_Android::CallSDKInit() {
  // Since C++17 Wrapper() runs before the argument is evaluated, so on the first use it has
  // already looked up the activity that CachedActivity() then reads.
  Try(JavaErrorLine("CallSDKInit"), [&] { Wrapper()->Call("init", CachedActivity()); });
}

JavaRef KelvoSDK_Android::Wrapper() {
  return OpenClass(pluginClass, kWrapperClass);
}

JavaRef KelvoSDK_Android::Logger() {
  return OpenClass(pluginClass2, kLoggerClass);
}

// An exception from FindClass leaves the handle null, so the next call looks again. The first
// opening of either class also renews the activity, even one that CurrrentActivity had found. The
// result is a copy taken under the lock.
JavaRef KelvoSDK_Android::OpenClass(JavaRef& handle, std::string_view name) {
  std::lock_guard lock(handlesLock_);
  if (handle == nullptr) {
    handle = FindClass(name);
    activity = JavaWorld::Get().GetActivity();
  }
  return handle;
}

JavaRef KelvoSDK_Android::CachedActivity() {
  std::lock_guard lock(handlesLock_);
  return activity;
}

JavaRef KelvoSDK_Android::CurrrentActivity() {
  std::lock_guard lock(handlesLock_);
  if (activity == nullptr) activity = Druv::Android::CurrentActivity();
  return activity;
}

JavaRef KelvoSDK_Android::GetPluginClassInstance(Text packagePath) {
  if (packagePath.empty()) {
    Log::Error("pachagePath 不能为空");
    return nullptr;
  }
  // operator[] adds an empty entry for a new path; after a failed lookup it stays null, and the
  // next call with that path tries again.
  JavaRef& handle = pluginClassSet[packagePath];
  if (handle == nullptr) handle = Try("{0}", [&] { return FindClass(packagePath); });
  return handle;
}

Value KelvoSDK_Android::CallWrapper(std::string_view failure, std::string_view method,
                                    const ValueList& args) {
  return Try(failure, [&] { return Wrapper()->CallWith(method, args); });
}

Value KelvoSDK_Android::CallActivity(std::string_view failure, std::string_view method,
                                     const ValueList& args) {
  return Try(failure, [&] { return CurrrentActivity()->CallWith(method, args); });
}

void KelvoSDK_Android::CallWrapperReported(Text event, std::string_view method,
                                           const ValueList& args) {
  try {
    Wrapper()->CallWith(method, args);
  } catch (const std::exception& error) {
    ReportFailure(event, error);
  }
}

void KelvoSDK_Android::PluginInstCallStatic(Text methodName, const ValueList& args) {
  CallWrapperReported("PluginInstCallStatic", methodName, args);
}

void KelvoSDK_Android::PluginLogInstCallStatic(Text methodName, const ValueList& args) {
  try {
    Logger()->CallWith(methodName, args);
  } catch (const std::exception& error) {
    ReportFailure("PluginLogInstCallStatic", error);
    Log::Error("FacebookLogger {0} error: {1}", methodName, error.what());
  }
}

// Works on its own copy of arg, so conversions don't reach the caller's list. Arguments beyond the
// last type pass as they are.
void KelvoSDK_Android::CallStatic(Text classPath, Text methodName,
                                  const std::vector<std::string>& argTypes, ValueList arg) {
  if (classPath.empty()) return Log::Error("CallStatic classPath is null, name:" + classPath);
  const JavaRef javaClass = GetPluginClassInstance(classPath);
  if (javaClass == nullptr) return Log::Error("CallStatic javaClass is null, name:" + classPath);
  try {
    for (size_t i = 0; i < argTypes.size(); ++i) {
      // Empty types are skipped before the count is checked: {"I", ""} with one argument goes
      // through, while {"I", "I"} throws at i = 1, and the method isn't called.
      if (argTypes[i].empty()) continue;
      if (i >= arg.size()) throw scenix::Error("there are more types than arguments");
      // A type without a conversion costs only a log line: the argument stays as given, and the
      // call is still made.
      if (const auto converted = Druv::Android::ToJavaType(argTypes[i], arg[i]))
        arg[i] = *converted;
      else
        Log::Error("不支持的格式");
    }
    javaClass->CallWith(methodName, arg);
  } catch (const std::exception& error) {
    Log::Error(methodName + " exception:" + Druv::Base::TraceLog::TextOf(error));
  }
}

void KelvoSDK_Android::RunOnUIThread(const JavaRef& runnable) {
  CallActivity(JavaErrorLine("RunOnUIThread"), "runOnUiThread", {scenix::ToValue(runnable)});
}

namespace {
using Sdk = KelvoSDK_Android;
const auto kBridge = scenix::Register<Sdk, IKelvoSDK>()
                         .Field<&Sdk::KELVO_PAY_SUCCESS>()
                         .Field<&Sdk::isEnableAIHelp>()
                         .Field<&Sdk::isSupportTwitter>()
                         .Property<&Sdk::CurrrentActivity>()
                         .Method<&Sdk::Init>()
                         .Method<&Sdk::SetDebug>()
                         .Method<&Sdk::GetExtParams>()
                         .Method<&Sdk::CallSDKonPauseonResume>()
                         .Method<&Sdk::CallSDKInit>()
                         .Method<&Sdk::PluginInstCallStatic>()
                         .Method<&Sdk::PluginLogInstCallStatic>()
                         .Method<&Sdk::GetPluginClassInstance>()
                         .Method<&Sdk::CallStatic>()
                         .Method<&Sdk::RunOnUIThread>()
                         .Method<&Sdk::RegisterAndroidDeepLink>()
                         .Method<&Sdk::RegisterAndroidCommonCallback>();
}  // namespace

}  // namespace Kelvo
