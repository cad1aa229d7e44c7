#include "platform/services/firebase.h"

#include <ctime>
#include <functional>
#include <utility>

#include <fmt/chrono.h>

#include "engine/device/preferences.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/frame_loop.h"
#include "engine/object/enum_name.h"
#include "engine/object/register.h"
#include "platform/java/java_proxy.h"

namespace com::firebase::sdk {

using Druv::Android::FindClass;
using Druv::Android::JavaRef;
using Druv::Android::Try;
using scenix::FromValue;
using scenix::Log;

enum class DependencyStatus {
  Available,
  UnavailableDisabled,
  UnavailableInvalid,
  UnavailablePermission,
  UnavailableUpdateRequired,
  UnavailableUpdating,
  UnavailableMissing,
  UnavailableOther
};
using enum DependencyStatus;

// Hears on a thread of the client library how one of its tasks ended, and goes on in a frame.
class TaskListener {
 public:
  static constexpr std::string_view kInterface = "com.firebase.client.TaskListener";
  enum class End { Completed, Faulted, Canceled };
  using Continuation = std::function<void(End end, int32_t result)>;

  explicit TaskListener(Continuation continuation) : continuation_(std::move(continuation)) {}
  void onSuccess(int32_t result) { Continue(End::Completed, result); }
  void onFailure() { Continue(End::Faulted, 0); }
  void onCanceled() { Continue(End::Canceled, 0); }

 private:
  void Continue(End end, int32_t result) {
    scenix::Dispatcher::Post(std::bind(continuation_, end, result));
  }

  const Continuation continuation_;
};

namespace {

using End = TaskListener::End;

constexpr std::string_view kCrashPreference = "is_open_crash";
constexpr int32_t kFramesBetweenErrors = 60;

JavaRef j_FirebaseProxy;  // null until Init has succeeded

const bool kEndsWithTheLoop =
    (scenix::FrameLoop::AddStep(scenix::FrameLoop::Phase::Reset, [] { j_FirebaseProxy = nullptr; }),
     true);

struct Fetch : scenix::AsyncOperation {
  bool IsDone() const override { return isHandled; }
  bool isHandled = false;
};

JavaRef RemoteConfig() {
  return FindClass("com.firebase.client.RemoteConfig");
}

JavaRef CrashReports() {
  return FindClass("com.firebase.client.CrashReports");
}

scenix::Value Then(TaskListener::Continuation continuation) {
  return Druv::Android::JavaProxy<TaskListener>::Make(std::move(continuation));
}

scenix::Value CallProxy(std::string_view method, const scenix::ValueList& arguments = {}) {
  if (j_FirebaseProxy == nullptr) return {};
  return Try("{0}", [&] { return j_FirebaseProxy->CallWith(method, arguments); });
}

std::string TimeText(int64_t seconds) {
  return fmt::format("{:%Y-%m-%d %H:%M:%S}", fmt::gmtime(static_cast<std::time_t>(seconds)));
}

void Activate(const ConfigInfo& info, const Firebase::Action& callback) {
  Log::Info("firebase LastFetchStatus.Success switch");
  if (!callback) return Log::Info("firebase completedCallback is null!!!");
  RemoteConfig()->Call("activate", Then([info, callback](End, int32_t) {
                         Log::Info("Remote data loaded and ready (last fetch time {0}).",
                                   TimeText(info.FetchTime));
                         callback();
                       }));
}

void OnFetched(End end, const Firebase::Action& callback) {
  if (end == End::Canceled)
    Log::Info("firebase Fetch canceled.");
  else if (end == End::Faulted)
    Log::Info("firebase Fetch encountered an error.");
  else
    Log::Info("firebase Fetch completed successfully!");

  const ConfigInfo info = Firebase::GetRemoteInfo();
  Log::Info("firebase LastFetchStatus!{0}", scenix::EnumName(info.LastFetchStatus));
  if (info.LastFetchStatus == LastFetchStatus::Success)
    Activate(info, callback);
  else if (info.LastFetchStatus == LastFetchStatus::Pending)
    Log::Error("firebase Latest Fetch call still pending.");
  else if (info.LastFetchFailureReason == FetchFailureReason::Throttled)
    Log::Error("firebase Fetch throttled until " + TimeText(info.ThrottledEndTime));
  else if (info.LastFetchFailureReason == FetchFailureReason::Error)
    Log::Error("firebase Fetch failed for unknown reason");
}

}  // namespace

void FirebaseAndroid::Init() {
  Try("{0}", [] {
    const JavaRef proxy = FindClass("com.kelvo.Firebase.FirebaseProxy");
    proxy->Call("InitSdk");
    j_FirebaseProxy = proxy;
  });
}

void FirebaseAndroid::LogEvent(const std::string& key, const std::string& value) {
  CallProxy("LogEvent", {key, value});
}

std::string FirebaseAndroid::GetToken() {
  return ToText(CallProxy("GetToken"));
}

void FirebaseAndroid::SetConsent(int32_t adStorage, int32_t analyticsStorage, int32_t adUserData,
                                 int32_t adPersonalization) {
  CallProxy("SetConsent", {adStorage, analyticsStorage, adUserData, adPersonalization});
}

void FirebaseAndroid::SetUserId(const std::string& userId) {
  Log::Warning("Firebase SetUserId Android: " + userId);
  Try("{0}", [&] { CrashReports()->Call("setUserId", userId); });
}

void Firebase::Init() {
  isOpenCrash = scenix::Preferences::GetInt(kCrashPreference);
  FirebaseAndroid::Init();
}

void Firebase::LogEvent(const std::string& key, const std::string& value) {
  FirebaseAndroid::LogEvent(key, value);
}

void Firebase::RechargeSuccessTrackEvent(const std::string&, const std::string&, double) {}

void Firebase::GetToken() {
  FirebaseAndroid::GetToken();
}

void Firebase::SetUserId(const std::string& userId) {
  FirebaseAndroid::SetUserId(userId);
}

void Firebase::SetConsent(int32_t adStorage, int32_t analyticsStorage, int32_t adUserData,
                          int32_t adPersonalization) {
  FirebaseAndroid::SetConsent(adStorage, analyticsStorage, adUserData, adPersonalization);
}

void Firebase::CheckDependenciesAsync(const Action& callback) {
  static constexpr std::string_view kTask = "checkAndFixDependencies";
  const auto onChecked = [callback](End end, int32_t result) {
    Log::Warning("CheckDependenciesAsync ContinueWithOnMainThread:{0}", kTask);
    const auto state =
        end == End::Completed ? static_cast<DependencyStatus>(result) : UnavailableOther;
    if (state != Available) {
      return Log::Error("firebase Could not resolve all Firebase dependencies: {0}",
                        scenix::EnumName(state));
    }
    Try("{0}", [] { CrashReports()->Call("setCollectionEnabled", true); });
    if (!callback) return;
    callback();
    if (isOpenCrash == 1) ThrowExceptionForFirebaseTest();
  };
  Try("CheckDependenciesAsync Exception:{0}", [&] {
    FindClass("com.firebase.client.App")->Call(kTask, Then(onChecked));
    Log::Warning("CheckDependenciesAsync:{0}", kTask);
  });
}

scenix::SharedRef<scenix::AsyncOperation> Firebase::FetchDataAsync(
    const Action& completedCallback) {
  constexpr int64_t kNoCache = 0;
  Log::Info("firebase Fetching data...");
  const auto fetch = std::make_shared<Fetch>();
  const bool isStarted = Try("{0}", [&] {
    RemoteConfig()->Call("fetch", kNoCache, Then([fetch, completedCallback](End end, int32_t) {
                           fetch->isHandled = true;
                           OnFetched(end, completedCallback);
                         }));
    return true;
  });
  fetch->isHandled = !isStarted;
  return fetch;
}

std::vector<std::string> Firebase::GetRemoteKeys() {
  return FromValue<std::vector<std::string>>(RemoteConfig()->Call("getKeys"));
}

int64_t Firebase::GetRemoteDefaultCacheExpiration() {
  return RemoteConfig()->GetField("defaultCacheExpiration").ToInt();
}

ConfigInfo Firebase::GetRemoteInfo() {
  const JavaRef config = RemoteConfig();
  return {FromValue<LastFetchStatus>(config->GetField("lastFetchStatus")),
          FromValue<FetchFailureReason>(config->GetField("lastFetchFailureReason")),
          config->GetField("throttledEndTime").ToInt(), config->GetField("fetchTime").ToInt()};
}

ConfigSettings Firebase::GetRemoteSettings() {
  const JavaRef config = RemoteConfig();
  return {config->GetField("fetchTimeout").ToInt(),
          config->GetField("minimumFetchInterval").ToInt()};
}

std::string Firebase::GetRemoteValueString(const std::string& key) {
  return ToText(RemoteConfig()->Call("getString", key));
}

bool Firebase::GetRemoteValueBool(const std::string& key) {
  const bool value = RemoteConfig()->Call("getBoolean", key).ToBool();
  Log::Info("firebase remote_config GetRemoteValueBool: {0}", value);
  return value;
}

double Firebase::GetRemoteValueDouble(const std::string& key) {
  return RemoteConfig()->Call("getDouble", key).ToDouble();
}

int64_t Firebase::GetRemoteValueLong(const std::string& key) {
  return RemoteConfig()->Call("getLong", key).ToInt();
}

void Firebase::OpenCrash() {
  scenix::Preferences::SetInt(kCrashPreference, 1);
}

// The process lives on: nothing switches the test mode off, so it would never start again.
void Firebase::ThrowExceptionForFirebaseTest() {
  Log::Info("ScenixEngine ThrowExceptionForFirebaseTest!!!");
}

void Firebase::Update() {
  if (isOpenCrash != 1 || updatesBeforeException-- > 0) return;
  updatesBeforeException = kFramesBetweenErrors;
  throw scenix::Error("test exception please ignore");
}

namespace {

const bool kDependencies =
    scenix::RegisterEnum<DependencyStatus, Available, UnavailableDisabled, UnavailableInvalid,
                         UnavailablePermission, UnavailableUpdateRequired, UnavailableUpdating,
                         UnavailableMissing, UnavailableOther>();
const bool kStatus = scenix::RegisterEnum<LastFetchStatus, LastFetchStatus::Success,
                                          LastFetchStatus::Failure, LastFetchStatus::Pending>();
const bool kReason =
    scenix::RegisterEnum<FetchFailureReason, FetchFailureReason::Invalid,
                         FetchFailureReason::Throttled, FetchFailureReason::Error>();

const auto kListener = scenix::Register<TaskListener>()
                           .NoHotfix()
                           .Method<&TaskListener::onSuccess>()
                           .Method<&TaskListener::onFailure>()
                           .Method<&TaskListener::onCanceled>();

const auto kInfo = scenix::Register<ConfigInfo>()
                       .Field<&ConfigInfo::LastFetchStatus>()
                       .Field<&ConfigInfo::LastFetchFailureReason>()
                       .Field<&ConfigInfo::ThrottledEndTime>()
                       .Field<&ConfigInfo::FetchTime>();

const auto kSettings = scenix::Register<ConfigSettings>()
                           .Field<&ConfigSettings::FetchTimeout>()
                           .Field<&ConfigSettings::MinimumFetchInterval>();

const auto kAndroid = scenix::Register<FirebaseAndroid>()
                          .Method<&FirebaseAndroid::Init>()
                          .Method<&FirebaseAndroid::LogEvent>()
                          .Method<&FirebaseAndroid::GetToken>()
                          .Method<&FirebaseAndroid::SetConsent>()
                          .Method<&FirebaseAndroid::SetUserId>();

const auto kFirebase =
    scenix::Register<Firebase, scenix::Component>()
        .Property<&Firebase::GetRemoteKeys>("RemoteKeys")
        .Property<&Firebase::GetRemoteDefaultCacheExpiration>("RemoteDefaultCacheExpiration")
        .Property<&Firebase::GetRemoteInfo>("RemoteInfo")
        .Property<&Firebase::GetRemoteSettings>("RemoteSettings")
        .Method<&Firebase::Init>()
        .Method<&Firebase::LogEvent>()
        .Method<&Firebase::RechargeSuccessTrackEvent>()
        .Method<&Firebase::GetToken>()
        .Method<&Firebase::SetUserId>()
        .Method<&Firebase::SetConsent>()
        .Method<&Firebase::CheckDependenciesAsync>()
        .Method<&Firebase::FetchDataAsync>()
        .Method<&Firebase::GetRemoteValueString>()
        .Method<&Firebase::GetRemoteValueBool>()
        .Method<&Firebase::GetRemoteValueDouble>()
        .Method<&Firebase::GetRemoteValueLong>()
        .Method<&Firebase::OpenCrash>()
        .Method<&Firebase::ThrowExceptionForFirebaseTest>();

}  // namespace

}  // namespace com::firebase::sdk
