#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>

#include "engine/base/format.h"

namespace Druv::Res {

// The log of the per-server resources. A line has a level and is left out above the current one:
//
//   0 failures   1 milestones   2 requests   3 the steps of each file   4 details
//
// The main thread writes at once. Workers put their lines into a cache, which the main thread
// prints as one block when their work ends.
class SplitServerLogHelper {
 public:
  static inline std::atomic<int32_t> CacheMaxCount = 5000;  // the oldest lines make room
  static inline std::string LogTag = "sw_split_ser_res_log";

  static void SetLogLevel(int32_t logLevel);
  static bool IsOutputLog(int32_t level);

  static void LogWarning(std::string_view msg);
  static void LogError(std::string_view msg);
  static void LogWarning(int32_t level, std::string_view msg);
  template <class... A>
  static void LogWarning(int32_t level, std::string_view format, const A&... parameters) {
    if (IsOutputLog(level)) LogWarning(level, scenix::Format(format, parameters...));
  }
  static void PrintCacheMsg();

  // --- Any thread.
  static void CacheLog(int32_t level, std::string_view msg);
  template <class... A>
  static void CacheLog(int32_t level, std::string_view format, const A&... parameters) {
    if (IsOutputLog(level)) CacheLog(level, scenix::Format(format, parameters...));
  }
  static void CacheError(std::string_view msg);
  static void CacheMsg(std::string_view msg, std::string_view tag);
  static void InitLastTime();
  static int64_t timeSinceStartMilliSecond();  // since the first call
};

using SplitLog = SplitServerLogHelper;

}  // namespace Druv::Res
