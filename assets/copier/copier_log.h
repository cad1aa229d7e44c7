#pragma once

#include <atomic>
#include <cstdint>
#include <exception>
#include <string>
#include <string_view>
#include <vector>

#include "engine/object/value.h"

namespace Druv::Caching {

struct LogEntry;

// The log of the copier and its workers. It keeps the latest lines, whether they are switched on
// for the engine's log or not, so that a report of a failure can carry them. Any thread.
class CLogger {
 public:
  enum class LogLevel { Log = 0, Warning = 1, Error = 2 };
  using Entries = std::vector<LogEntry>;  // the oldest first
  using Context = scenix::Ref<scenix::Object>;

  static void Log(std::string_view message, Context context = {});
  static void LogWarning(std::string_view message, Context context = {});
  static void LogError(std::string_view message, Context context = {});
  static void LogFormat(std::string_view format, const scenix::ValueList& args);
  static void LogWarningFormat(std::string_view format, const scenix::ValueList& args);
  static void LogErrorFormat(std::string_view format, const scenix::ValueList& args);
  static void LogException(const std::exception& exception, Context context = {});
  static void LogException(const std::string& message, const std::string& stackTrace,
                           Context context);

  static inline std::atomic<bool> GlobalEnabled = true;
  static inline std::atomic<bool> LogEnabled = true;
  static inline std::atomic<bool> WarningEnabled = true;
  static inline std::atomic<bool> ErrorEnabled = true;
  static inline std::atomic<bool> ForceEnableInEditor = true;
  static inline std::atomic<bool> CacheEnabled = true;
  static void EnableAll();
  static void DisableAll();
  static void EnableErrorOnly();
  static void EnableWarningAndError();
  static void SetLogLevelEnabled(LogLevel level, bool enabled);
  static bool IsLogLevelEnabled(LogLevel level);  // its own switch alone
  static bool ShouldLog(LogLevel level);

  static int32_t GetMaxCacheCount();
  static void SetMaxCacheCount(int32_t count);
  static int32_t GetCacheCount();
  static void ClearCache();

  // Times are those of scenix::Time::UtcTicks; both ends count.
  static Entries GetLogs();
  static Entries GetLogs(LogLevel level);
  static Entries GetLogs(int64_t startTime, int64_t endTime);
  static Entries GetLogs(LogLevel level, int64_t startTime, int64_t endTime);
  static Entries GetRecentLogs(int32_t count);
  static Entries GetRecentLogs(LogLevel level, int32_t count);
  static std::string GetAllLogsAsString(bool includeStackTrace);
  static std::string GetLogsAsString(LogLevel level, bool includeStackTrace);
  static std::string GetAllErrorLogsAsString(bool includeStackTrace);
  static void GetLogStatistics(int32_t& totalCount, int32_t& logCount, int32_t& warningCount,
                               int32_t& errorCount);
};

struct LogEntry {
  int64_t Timestamp = 0;
  std::string localTime;
  CLogger::LogLevel Level = CLogger::LogLevel::Log;
  std::string Message;
  std::string StackTrace;

  std::string ToString() const;  // "[2024-05-01 09:03:07.045] [ERROR] abc"
};

}  // namespace Druv::Caching
