#pragma once

#include <chrono>

#include "launch/splitserver/download_request.h"

namespace Druv::Res {

// The downloader that reads, writes and checks on a thread of its own. While it is paused it
// doesn't read.
class SplitServerHttpWebRequest : public DownloadRequest {
 public:
  static inline bool IsEnableDns = false;
  static inline bool IsCloseDnsOnFail = false;
  static inline int32_t Timeout = 20000;  // milliseconds that the server may be silent
  static inline int32_t SleepTime = 100;  // between two looks while it is paused
  static inline bool IsDeleteOnCancel = false;
  static inline int64_t UseRangeMinSize = 204800;

  int32_t BuffLen = 102400;

  void Cancel() override;

 private:
  // The settings as they were when a transfer began, for its thread.
  struct Job {
    std::string dnsUrl;
    std::chrono::milliseconds timeout;
    std::chrono::milliseconds sleepTime;
    int64_t useRangeMinSize;
    size_t bufferSize;
  };

  Kind GetKind() const override;
  void Launch(const scenix::SharedRef<Transfer>& transfer, const std::string& dnsUrl) override;
  Outcome Work(Transfer& transfer, const Job& job) const;
  static void Fetch(Transfer& transfer, const Job& job);
  void Complete(const scenix::SharedRef<Transfer>& transfer, const Outcome& outcome);
};

}  // namespace Druv::Res
