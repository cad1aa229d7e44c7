#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/logging/log_debug.h"
#include "core/logging/log_file.h"
#include "core/runtime/worker_thread.h"

namespace Druv::Base {

// Carries captured lines to the log file: callers append to a bounded list, one thread writes it
// out in batches. A caller waits for another caller at most, never for the disk.
//
// While the disk takes nothing the thread keeps its batch and tries again; callers meanwhile fill
// the list up to its bound, and what they add then is dropped.
class LogWriter {
 public:
  LogWriter() = default;
  virtual ~LogWriter() = default;

  void PushLog(std::string_view logString, std::string_view stackTrace, scenix::LogLevel type);

  std::optional<std::string> GetFilePath() const { return file_.GetPath(); }

  // Writes what waits and ends the thread. Lines are dropped from then on, until Restart.
  void Destroy();
  void Restart();

 private:
  static const bool kSteps;

  using Batch = std::vector<LogDebug::LogInfo>;

  void ThreadWriteFile();
  void WriteFile(const Batch& batch);
  bool OpenFile();
  // Sleeps for the interval; true when woken because of the end.
  bool RestUntilDestroyed();

  std::mutex logSetLock_;  // guards these
  std::condition_variable_any rest_;
  Batch logSet_;
  bool bDestroyLog_ = false;
  LogFile file_;  // of the thread, but for its path
  WorkerThread writeThread_;
};

}  // namespace Druv::Base
