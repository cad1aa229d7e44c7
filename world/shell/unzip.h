#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>
#include <vector>

#include "core/runtime/worker_thread.h"
#include "engine/base/delegate.h"
#include "engine/frame/routine.h"

namespace Druv::Script {

// Unpacks an archive into a folder and calls `onFile` with the path of each file written. Throws at
// the first failure, and for an entry whose name leads out of the folder; what is written stays.
// Any thread.
void Unzip(const std::string& archive, const std::string& folder,
           const std::function<void(std::string path)>& onFile = {}, std::stop_token stop = {});

// The same on a thread of its own. Its callbacks come on the main thread, in order; the last
// progress has `written` equal to `total`. It runs on when nobody holds it, until a restart.
class UnzipTask final : public scenix::AsyncOperation {
 public:
  struct Callbacks {
    scenix::Delegate<void()> onError;
    scenix::Delegate<void(int64_t total)> onTotalFileCount;
    scenix::Delegate<void(int64_t written, int64_t total, const std::string& path)> onProgress;
  };

  static scenix::SharedRef<UnzipTask> Start(std::string archive, std::string folder,
                                            Callbacks callbacks);

  bool IsDone() const override { return isDone_; }  // after its last callback

 private:
  static scenix::Routine Deliver(scenix::SharedRef<UnzipTask> task);
  void Work(const std::string& archive, const std::string& folder, std::stop_token stop);
  void Post(std::function<void()> call);

  Callbacks callbacks_;
  bool isDone_ = false;
  std::mutex mutex_;
  std::vector<std::function<void()>> posted_;
  Base::WorkerThread worker_;  // last: it uses the others
};

}  // namespace Druv::Script
