#pragma once

#include <memory>
#include <string>

#include "engine/frame/routine.h"
#include "launch/splitserver/download_request.h"

namespace Druv::Res {

// The downloader that drives the engine's web request from a routine; only the check has a thread.
// While it is paused the transfer goes on, and is only looked at less often.
class SplitServerScenixWebRequest : public DownloadRequest {
 public:
  static inline bool IsEnableDns = false;
  static inline bool IsCloseDnsOnFail = false;
  static inline int32_t Timeout = 20;  // seconds for the whole request
  static inline bool IsDeleteOnCancel = false;
  static inline int64_t UseRangeMinSize = 204800;
  static inline bool IsUpdateProgress = false;  // DownloadedLen follows the file

  void Cancel() override;  // sends no event, and always leaves the file

 private:
  static const bool kSteps;

  Kind GetKind() const override;
  void Launch(const scenix::SharedRef<Transfer>& transfer, const std::string& dnsUrl) override;
  scenix::Routine DownloadCoroutine();
  scenix::Routine Fetch(scenix::SharedRef<Transfer> transfer, std::string dnsUrl,
                        scenix::SharedRef<Outcome> outcome);
  scenix::Routine Check(scenix::SharedRef<Transfer> transfer, scenix::SharedRef<Outcome> outcome);

  scenix::RoutineHandle routine_;
  std::string resolvedUrl_;  // of the running download; empty: its own address
};

}  // namespace Druv::Res
