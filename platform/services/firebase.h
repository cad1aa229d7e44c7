#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/scene/component.h"

namespace com::firebase::sdk {

enum class LastFetchStatus { Success, Failure, Pending };
enum class FetchFailureReason { Invalid, Throttled, Error };

// How the last fetch of the remote configuration went. Times are seconds since 1970.
struct ConfigInfo {
  sdk::LastFetchStatus LastFetchStatus = sdk::LastFetchStatus::Pending;
  FetchFailureReason LastFetchFailureReason = FetchFailureReason::Invalid;
  int64_t ThrottledEndTime = 0;
  int64_t FetchTime = 0;
};

// Seconds.
struct ConfigSettings {
  int64_t FetchTimeout = 0;
  int64_t MinimumFetchInterval = 0;
};

// Events, push token and consent, through the publisher's Java class. Until Init has succeeded they
// are dropped. Failures are logged. Main thread.
class FirebaseAndroid {
 public:
  static void Init();
  static void LogEvent(const std::string& key, const std::string& value);
  static std::string GetToken();
  static void SetConsent(int32_t adStorage, int32_t analyticsStorage, int32_t adUserData,
                         int32_t adPersonalization);
  static void SetUserId(const std::string& userId);  // of crash reports; needs no Init
};

// Analytics, crash reports and the remote configuration, as scripts use them. Main thread, where
// callbacks come too. As a component it raises errors on purpose while the test mode is on.
class Firebase : public scenix::Component {
 public:
  using Action = scenix::Delegate<void()>;

  static void Init();
  static void LogEvent(const std::string& key, const std::string& value);
  static void RechargeSuccessTrackEvent(const std::string& eventname, const std::string& data,
                                        double value);  // does nothing
  static void GetToken();  // only asks: scripts get it from FirebaseLuaBridge
  static void SetUserId(const std::string& userId);
  static void SetConsent(int32_t adStorage, int32_t analyticsStorage, int32_t adUserData,
                         int32_t adPersonalization);

  // Both call back after a success only. The fetch is done once its outcome has been logged.
  static void CheckDependenciesAsync(const Action& callback);
  static scenix::SharedRef<scenix::AsyncOperation> FetchDataAsync(const Action& completedCallback);

  // These throw JavaError when the package has no such service.
  static std::vector<std::string> GetRemoteKeys();
  static int64_t GetRemoteDefaultCacheExpiration();  // seconds
  static ConfigInfo GetRemoteInfo();
  static ConfigSettings GetRemoteSettings();
  static std::string GetRemoteValueString(const std::string& key);
  static bool GetRemoteValueBool(const std::string& key);
  static double GetRemoteValueDouble(const std::string& key);
  static int64_t GetRemoteValueLong(const std::string& key);

  static void OpenCrash();  // switches the test mode on, from the next Init on
  static void ThrowExceptionForFirebaseTest();
  void Update() override;

 private:
  static inline int32_t isOpenCrash = 0;
  int32_t updatesBeforeException = 0;
};

}  // namespace com::firebase::sdk
