#pragma once

#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include <fmt/core.h>

#include "engine/base/log.h"

namespace scenix {

// For tests: keeps the log lines of its lifetime, and keeps them off the terminal.
class LogRecorder {
 public:
  LogRecorder() {
    Log::SetTerminal(false);
    Log::Listeners().Add(Bind<&LogRecorder::OnLine>(this));
  }
  ~LogRecorder() {
    Log::Listeners().Remove(Bind<&LogRecorder::OnLine>(this));
    Log::SetTerminal(true);
  }
  LogRecorder(const LogRecorder&) = delete;
  LogRecorder& operator=(const LogRecorder&) = delete;

  // The lines since the last call: "Error: no file".
  std::vector<std::string> Take() {
    std::lock_guard lock(mutex_);
    return std::exchange(lines_, {});
  }

 private:
  void OnLine(const LogLine& line) {
    std::lock_guard lock(mutex_);
    lines_.push_back(fmt::format("{}: {}", ToText(line.level), line.text));
  }

  std::mutex mutex_;
  std::vector<std::string> lines_;
};

}  // namespace scenix
