#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <string>

#include "engine/object/value.h"

namespace global {

// Notes with the milliseconds since start: lines that go to the log at once, and the steps of a
// long start-up, which are kept and printed together. Any thread.
//
//   LogHelpBase.LogMessage("makeWWW:" .. url)       -- in Lua
//   LogHelpBase.Instance:Log "manifest loaded"
class LogHelpBase {
 public:
  static const scenix::SharedRef<LogHelpBase>& Instance();

  // Since the first call, which logs when that was.
  static int64_t mTimeSinceStartMiliSecond();

  // Whether the three functions below write anything.
  static inline std::atomic<bool> bPrintT = true;
  static void LogMessage(const scenix::Value& message);
  static void LogError(const scenix::Value& message);
  // The message is a pattern for `ps`: "{0}", "{1:F2}".
  static void LogErrorFormat(const scenix::Value& message, const scenix::ValueList& ps);

  // Adds a step with the time it took since the one before or since Reset.
  void Log(const std::string& title);
  void Reset();
  // Logs all steps as one warning, newest first, and keeps them.
  void PrintAll();
  void ForgetSteps();

 private:
  static constexpr size_t kFull = 10000;  // the oldest goes when there are more than this

  std::mutex lock_;
  std::deque<std::string> cache_;
  int64_t last_ = 0;
};

}  // namespace global
