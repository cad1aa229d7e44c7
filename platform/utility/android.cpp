// Calls of the activity, of Android, and of the publisher's small Java tools.

#include <exception>

#include "core/logging/trace_log.h"
#include "engine/device/device.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/register.h"
#include "platform/java/java_calls.h"
#include "platform/utility/utility.h"

namespace Druv::Script {

using Android::CurrentActivity;
using Android::FindClass;
using Android::JavaRef;
using Android::ObjectOf;
using Android::Try;
using scenix::JavaWorld;
using scenix::Log;
using scenix::Value;

namespace {

constexpr std::string_view kToolsClass = "com.kelvo.androidtools.AndroidUtils";
constexpr std::string_view kUnsupportedType = "不支持获取此数据类型";
constexpr int32_t kPropertyRead = 0;
constexpr int32_t kNoBundle = 2;

JavaRef pluginClass;
JavaRef activity;

const bool kEndsWithTheLoop = (scenix::FrameLoop::AddStep(scenix::FrameLoop::Phase::Reset,
                                                          [] { pluginClass = activity = nullptr; }),
                               true);

SCENIX_REPLACEABLE const JavaRef& GetPluginInstance() {
  if (pluginClass == nullptr) pluginClass = FindClass("com.kelvo.sdk.KelvoPlatformSDK");
  return pluginClass;
}

SCENIX_REPLACEABLE const JavaRef& GetActivity() {
  if (activity == nullptr) activity = JavaWorld::Get().GetActivity();
  return activity;
}

std::string Failure(const std::string& operation) {
  return Android::JavaErrorLine("Druv.Script.Utility." + operation);
}

// Java's getter for a value of this type; empty when there is none.
std::string_view GetterFor(const Value& defaultValue) {
  switch (defaultValue.GetKind()) {
    case Value::Kind::Int32:
      return "getInt";
    case Value::Kind::Bool:
      return "getBoolean";
    case Value::Kind::Text:
      return "getString";
    case Value::Kind::Int64:
      return "getLong";
    case Value::Kind::Double:
      return "getDouble";
    default:
      return {};
  }
}

}  // namespace

void Utility::CallSDKFunc_void(const std::string& method, const scenix::ValueList& args) {
  Try(Failure("CallSDKFunc_void"), [&] { GetPluginInstance()->CallWith(method, args); });
}

Value Utility::CallSDKFunc(const std::string& method, const scenix::ValueList& args) {
  return Try(Failure("CallSDKFunc"), [&] { return GetPluginInstance()->CallWith(method, args); });
}

void Utility::CallScenixFunc(const std::string& method, const scenix::ValueList& args) {
  try {
    if (const JavaRef& current = GetActivity()) current->CallWith(method, args);
  } catch (const std::exception& error) {
    Base::TraceLog::PrintError(Base::TraceLog::TextOf(error));
  }
}

void Utility::QuitGame() {
  Log::Warning("QuitGame Android Platform");
  try {
    CurrentActivity()->Call("QuitGame");
  } catch (const std::exception& error) {
    Log::Warning("QuitGame:" + Base::TraceLog::TextOf(error));
    scenix::FrameLoop::Quit();
  }
}

void Utility::Toast(const std::string& toastStr) {
  Try(Failure("Toast"), [&] { CurrentActivity()->Call("toastMessage", toastStr); });
}

void Utility::GotoAppSetting(const std::string& packageName) {
  Try(Failure("GotoAppSetting"),
      [&] { FindClass(CurrentActivity()->GetClassName())->Call("gotoAppSetting", packageName); });
}

void Utility::CopyTextToClipboard(const std::string& text) {
  Try(Failure("CopyTextToClipboard"), [&] {
    const JavaRef tools = JavaWorld::Get().Construct(kToolsClass);
    const JavaRef current = JavaWorld::Get().GetActivity();
    if (tools && current) tools->Call("copyTextToClipboard", current, text);
  });
}

std::string Utility::GetTextFromClipboard() {
  return Try(Failure("GetTextFromClipboard"), [] {
    const JavaRef tools = JavaWorld::Get().Construct(kToolsClass);
    const JavaRef current = JavaWorld::Get().GetActivity();
    return tools && current ? ToText(tools->Call("getTextFromClipboard")) : "";
  });
}

bool Utility::checkFacebookExist(const std::string& pageName) {
  return Try(Failure("checkFacebookExist"), [&] {
    const JavaRef manager = ObjectOf(CurrentActivity()->Call("getPackageManager"));
    const JavaRef packages = Android::ObjectOrNull(manager->Call("getInstalledPackages", 0));
    const int64_t count = packages ? packages->Call("size").ToInt() : 0;
    for (int32_t i = 0; i < count; ++i) {
      if (ObjectOf(packages->Call("get", i))->GetField("packageName") == Value(pageName))
        return true;
    }
    return false;
  });
}

void Utility::OpenFacebook(const std::string& url1, const std::string& url2) {
  scenix::Device::OpenUrl(checkFacebookExist("com.facebook.katana") ? url1 : url2);
}

Value Utility::GetAppProperty(const std::string& key, const Value& defaultValue, const std::string&,
                              int32_t) {
  Value value = defaultValue;
  const std::string_view getter = GetterFor(defaultValue);
  if (getter.empty() || defaultValue.GetKind() == Value::Kind::Double) {
    Log::Error(kUnsupportedType);
    return value;
  }
  Try(Failure("GetAppProperty"), [&] {
    value = FindClass("com.kelvo.common.util.MetaUtils")->Call(getter, key, defaultValue);
  });
  return value;
}

Value Utility::GetAppIntProperty(const std::string& key, int32_t defaultValue,
                                 const std::string& filedName, int32_t propertyType) {
  return GetAppProperty(key, defaultValue, filedName, propertyType);
}

int32_t Utility::GetApplicationProperty(const std::string& key, const Value& defaultValue,
                                        const std::string& bundleName, int32_t propertyType,
                                        Value& value) {
  const JavaRef current = CurrentActivity();
  const Value package = current->Call("getPackageName");
  const JavaRef manager = ObjectOf(current->Call("getPackageManager"));
  const JavaRef application = ObjectOf(manager->Call("getApplicationInfo", package, propertyType));
  const JavaRef bundle = Android::ObjectOrNull(application->GetField(bundleName));

  value = defaultValue;
  if (bundle == nullptr) return kNoBundle;
  if (const std::string_view getter = GetterFor(defaultValue); getter.empty())
    Log::Error(kUnsupportedType);
  else
    value = bundle->Call(getter, key, defaultValue);
  return kPropertyRead;
}

int32_t Utility::GetApplicationIntProperty(const std::string& key, int32_t defaultValue,
                                           const std::string& bundleName, int32_t propertyType,
                                           Value& value) {
  return GetApplicationProperty(key, defaultValue, bundleName, propertyType, value);
}

namespace {
const auto kAndroid = scenix::Extend<Utility>()
                          .Method<&Utility::GetAppProperty>("", 0)
                          .Method<&Utility::GetAppIntProperty>("", 0)
                          .Method<&Utility::CallSDKFunc_void>()
                          .Method<&Utility::CallScenixFunc>()
                          .Method<&Utility::QuitGame>()
                          .Method<&Utility::Toast>()
                          .Method<&Utility::GotoAppSetting>()
                          .Method<&Utility::CopyTextToClipboard>()
                          .Method<&Utility::GetTextFromClipboard>()
                          .Method<&Utility::checkFacebookExist>()
                          .Method<&Utility::OpenFacebook>()
                          .Method<&Utility::GetApplicationProperty>()
                          .Method<&Utility::GetApplicationIntProperty>()
                          .Step<&GetPluginInstance>()
                          .Step<&GetActivity>()
                          .Step<&Utility::CallSDKFunc>();
}  // namespace

}  // namespace Druv::Script
