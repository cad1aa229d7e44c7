#pragma once

#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "core/logging/log_debug.h"
#include "core/runtime/worker_thread.h"

namespace Druv::Base {

// Reads files in the background and hands them over on the main thread. Its thread lives only while
// requests wait.
class LogReader {
 public:
  using Callback = LogDebug::FileInfo::Callback;

  LogReader() = default;
  virtual ~LogReader() = default;

  // Any thread. The same request twice while it waits is one request.
  void ReadFile(const std::string& filePath, const Callback& callback, bool shouldCompressZip);

  // Finishes the file at hand, drops the requests that wait and takes no more until Restart.
  // Results on their way are still delivered.
  void Destroy();
  void Restart();

 private:
  static const bool kSteps;

  using Request = scenix::SharedRef<LogDebug::FileInfo>;

  // Results on their way. The dispatcher's actions share them: they may outlast a restart.
  struct Finished {
    std::mutex lock;
    std::vector<Request> requests;
    std::vector<Request> Take();
  };

  void ThreadReadingFile();
  static void MainThreadReadCallBack(const std::vector<Request>& delivered);
  static void Read(LogDebug::FileInfo& info);

  scenix::SharedRef<Finished> finished_ = std::make_shared<Finished>();

  std::mutex readInfoSetLock_;  // guards these
  std::deque<Request> readingFileSet_;
  bool reading_ = false;
  bool bDestroyLog_ = false;
  WorkerThread readThread_;
};

}  // namespace Druv::Base
