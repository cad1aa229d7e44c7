#include "core/logging/log_reader.h"

#include <cstdint>
#include <exception>
#include <filesystem>
#include <string>
#include <utility>

#include "engine/base/file.h"
#include "engine/base/guard.h"
#include "engine/base/gzip.h"
#include "engine/base/text.h"
#include "engine/base/walk.h"
#include "engine/frame/dispatcher.h"

namespace Druv::Base {

void LogReader::ReadFile(const std::string& filePath, const Callback& callback,
                         bool shouldCompressZip) {
  if (!callback || filePath.empty()) return;
  WorkerThread last;  // past its last step; joined outside of the lock
  std::lock_guard lock(readInfoSetLock_);
  if (bDestroyLog_) return;
  for (const Request& waiting : readingFileSet_) {
    if (waiting->filePath == filePath && waiting->callback == callback) return;
  }
  auto info = std::make_shared<LogDebug::FileInfo>();
  info->filePath = filePath;
  info->shouldCompressZip = shouldCompressZip;
  info->callback = callback;
  readingFileSet_.push_back(std::move(info));
  if (std::exchange(reading_, true)) return;
  last = std::exchange(readThread_, WorkerThread([this](std::stop_token) { ThreadReadingFile(); }));
}

void LogReader::ThreadReadingFile() {
  for (;;) {
    Request info;
    {
      std::lock_guard lock(readInfoSetLock_);
      if (WorkerThread::ThisStop().stop_requested() || readingFileSet_.empty()) {
        reading_ = false;
        return;
      }
      info = std::move(readingFileSet_.front());
      readingFileSet_.pop_front();
    }
    Read(*info);
    {
      std::lock_guard lock(finished_->lock);
      finished_->requests.push_back(std::move(info));
    }
    scenix::Dispatcher::Post([finished = finished_] { MainThreadReadCallBack(finished->Take()); });
  }
}

void LogReader::Read(LogDebug::FileInfo& info) {
  try {
    std::error_code ignored;
    if (!std::filesystem::exists(info.filePath, ignored)) {
      info.errCode = LogDebug::FileInfo::kNotFound;
      const std::string root = LogDebug::Instance()->GetLogFileRootPath();
      info.errorDes = "can not find file:" +
                      scenix::Replace(scenix::Replace(info.filePath, root, ""), "\\", "/");
    } else {
      info.content = scenix::ReadFile(info.filePath);
      if (info.shouldCompressZip) info.content = scenix::Gzip(info.content);
      info.size = static_cast<int32_t>(info.content.size());
    }
  } catch (const std::exception& error) {
    info.errCode = LogDebug::FileInfo::kReadFailed;
    info.errorDes = error.what();
    scenix::Log::Error(info.errorDes);
  }
  if (info.errCode != 0) info.content = {0};
}

std::vector<LogReader::Request> LogReader::Finished::Take() {
  const std::lock_guard guard(lock);
  return std::exchange(requests, {});
}

void LogReader::MainThreadReadCallBack(const std::vector<Request>& delivered) {
  for (const Request& info : scenix::Walk(delivered)) scenix::Guard([&] { info->callback(info); });
}

void LogReader::Destroy() {
  WorkerThread ending;
  std::lock_guard lock(readInfoSetLock_);
  bDestroyLog_ = true;
  readingFileSet_.clear();
  ending = std::move(readThread_);
}

void LogReader::Restart() {
  std::lock_guard lock(readInfoSetLock_);
  if (!std::exchange(bDestroyLog_, false)) return;
  finished_ = std::make_shared<Finished>();
}

}  // namespace Druv::Base
