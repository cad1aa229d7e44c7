#include "core/logging/log_writer.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <string>
#include <string_view>
#include <utility>

#include "core/logging/log_prune.h"
#include "engine/base/guard.h"

namespace Druv::Base {

namespace {

std::string ToLines(const std::vector<LogDebug::LogInfo>& batch) {
  size_t size = 0;
  for (const auto& info : batch) size += info.logString.size() + info.stackTrace.size() + 16;
  std::string text;
  text.reserve(size);
  for (const auto& info : batch) {
    text.append(ToText(info.type)).append(info.logString).append("\n");
    text.append(info.stackTrace).append("\n");
  }
  return text;
}

}  // namespace

void LogWriter::PushLog(std::string_view logString, std::string_view stackTrace,
                        scenix::LogLevel type) {
  // Copied before the lock is taken, so that it is held for a moment only.
  LogDebug::LogInfo info{std::string(logString), std::string(stackTrace), type};
  const auto limit = static_cast<size_t>(LogDebug::Instance()->GetMaxCachedCount());
  std::lock_guard lock(logSetLock_);
  if (bDestroyLog_ || logSet_.size() >= limit) return;
  logSet_.push_back(std::move(info));
  if (!writeThread_) writeThread_ = WorkerThread([this](std::stop_token) { ThreadWriteFile(); });
}

void LogWriter::ThreadWriteFile() {
  Batch logWritingSet;
  for (;;) {
    const bool last = WorkerThread::ThisStop().stop_requested();
    {
      std::lock_guard lock(logSetLock_);
      logWritingSet.swap(logSet_);
    }
    WriteFile(logWritingSet);
    if (last) return;
    if (logWritingSet.empty()) RestUntilDestroyed();
    logWritingSet.clear();
  }
}

void LogWriter::WriteFile(const Batch& batch) {
  if (batch.empty()) return;
  const std::string lines = ToLines(batch);
  std::string_view rest = lines;
  if (file_.GetSize() > LogDebug::MAX_SIZE) {
    file_.Close();
    scenix::Guard([this] { PruneLogFiles(GetFilePath()); });
  }
  bool reported = false;
  while (!OpenFile() || !file_.Append(rest)) {
    const int reason = errno;
    if (!std::exchange(reported, true)) {
      // Not through the log: that would come back here.
      std::fprintf(stderr, "can't write the log file: %s\n", std::strerror(reason));
    }
    // A full disk may get room again; a file that fails otherwise is lost.
    if (reason != ENOSPC && reason != EDQUOT) file_.Close();
    if (RestUntilDestroyed()) return;
  }
}

bool LogWriter::OpenFile() {
  return file_.IsOpen() || file_.Open(LogDebug::Instance()->GetLogFilePath());
}

bool LogWriter::RestUntilDestroyed() {
  const std::chrono::milliseconds interval(
      std::max(LogDebug::Instance()->GetCheckLogIntervalTime(), 1));
  const std::stop_token stop = WorkerThread::ThisStop();
  std::unique_lock lock(logSetLock_);
  rest_.wait_for(lock, stop, interval, [] { return false; });
  return stop.stop_requested();
}

void LogWriter::Destroy() {
  WorkerThread ending;
  {
    std::lock_guard lock(logSetLock_);
    bDestroyLog_ = true;
    ending = std::move(writeThread_);
  }
  ending.End();
  file_.Close();
}

void LogWriter::Restart() {
  std::lock_guard lock(logSetLock_);
  bDestroyLog_ = false;
}

}  // namespace Druv::Base
