#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "core/runtime/singleton.h"
#include "engine/base/event.h"
#include "platform/java/java_proxy.h"

namespace com::vuro::logcat {

// The lines of the phone's system log. Listeners are called on the Java reader's thread; the rest
// belongs to the main thread. Failures are logged.
class LogcatManager : public Druv::Base::Singleton<LogcatManager> {
 public:
  using LogcatCallbackDelegate = scenix::Delegate<void(const std::string& info)>;

  class LogcatCallback {
   public:
    static constexpr std::string_view kInterface = "com.kelvo.sample.logcat.ILogcatCallback";
    explicit LogcatCallback(const LogcatCallbackDelegate& callback);
    void onReceiveLog(const std::string& info);

   private:
    const LogcatCallbackDelegate logMessageReceivedThreaded;
  };

  // False when the preference "LogcatMgrOff" is set, or the package has no reader.
  bool isEnable();
  void Start();
  void Destroy();

  // With patterns, only lines that hold one of them pass.
  void AddPattern(const std::string& p);
  void RemovePattern(const std::string& p);
  void ClearPattern();

  void LogCallback(const std::string& info);

  scenix::EventOf<LogcatCallbackDelegate> logMessageReceivedThreaded;

 private:
  static const bool kPatterns;

  bool IsWanted(const std::string& info);

  std::mutex patternMutex_;
  std::vector<std::string> patternList;
};

}  // namespace com::vuro::logcat
