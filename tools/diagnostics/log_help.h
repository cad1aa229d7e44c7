#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <string>

#include "engine/object/shared_ref.h"

namespace global {

// A stopwatch log by the wall clock: steps go to the log at once, and are kept for the fight log.
// Main thread.
class LogHelp {
 public:
  static const scenix::SharedRef<LogHelp>& Instance();

  void Reset();  // the times start anew; the steps stay
  void Log(const std::string& title);
  // All steps, newest first, as one warning and as a new file in "../Log/LogHelp".
  void PrintAll() const;

  static void SaveText(const std::string& path, const std::string& content);  // throws Error
  static std::string GetClipboard();
  static void SetClipboard(const std::string& text);

 private:
  static constexpr size_t kFull = 10000;  // the oldest goes when there are more than this

  std::deque<std::string> cache;
  std::optional<int64_t> startTime;  // ticks
  int64_t last = 0;
};

}  // namespace global
