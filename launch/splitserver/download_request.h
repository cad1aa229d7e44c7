#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "engine/base/delegate.h"
#include "launch/splitserver/file_task.h"

namespace Druv::Res {

class Transfer;

// Fetches one file at a time. Main thread.
class IDownloadRequest {
 public:
  using Result = scenix::Delegate<void(bool isDone)>;

  virtual ~IDownloadRequest() = default;
  // Calls back once, with true when the file is checked and in its place, unless it is cancelled
  // before. Afterwards the object is disposed, so the callback is where to read how it went.
  virtual void Download(const FileTask& task, const Result& onResult) = 0;
  virtual void Dispose() = 0;  // cancels; it can then take the next download
  virtual void Pause() = 0;
  virtual void Resume() = 0;
  virtual void Cancel() = 0;
};

// What the two downloaders have in common: everything but the transfer itself. A file that a failed
// request has begun stays, and the next download of it goes on there. It is held by a shared_ptr,
// and by its download while that runs.
class DownloadRequest : public IDownloadRequest,
                        public std::enable_shared_from_this<DownloadRequest> {
 public:
  const int32_t CheckSumFail = -11;  // the file is deleted
  const int32_t RenameFail = -121;
  const int32_t RequestError = -131;
  const int32_t CancelTask = -132;

  bool IsDone = false;
  bool IsDownloading = false;
  std::optional<std::string> ErrorMsg;
  int32_t ErrorCode = 0;
  std::optional<std::string> SavePath;

  int64_t DownloadedLen() const;  // bytes in the file
  bool IsPaused() const;

  void Download(const FileTask& task, const Result& onResult) override;
  void Dispose() override;
  void Pause() override;
  void Resume() override;
  void OnDnsCallBack(bool success, const std::string& newUrl, const std::string& error);
  void Start();

 protected:
  // The settings of a class of downloaders, as they are now.
  struct Kind {
    const char* className;
    const char* eventType;
    bool isEnableDns;
    bool isCloseDnsOnFail;
    bool& isCloseDns;
  };
  struct Outcome {
    int32_t code = 0;
    std::optional<std::string> message = {};
  };

  virtual Kind GetKind() const = 0;
  // Gets the transfer going. `dnsUrl` is empty when the task's own address is to be used.
  virtual void Launch(const scenix::SharedRef<Transfer>& transfer, const std::string& dnsUrl) = 0;

  // Moves or deletes the file of a finished transfer. Any thread.
  Outcome Conclude(Transfer& transfer, bool isGood) const;
  void Report(const Transfer& transfer, const Outcome& outcome) const;
  // Tells the caller and disposes. `whenItFails` is the log's pattern for an error of the callback,
  // and the save path.
  void Finish(const scenix::SharedRef<Transfer>& transfer, const Outcome& outcome,
              const char* whenItFails);

  scenix::SharedRef<Transfer> transfer_;

 private:
  void Fail(const std::exception& error);

  Result onResult_;
  std::string dnsUrl_;
};

}  // namespace Druv::Res
