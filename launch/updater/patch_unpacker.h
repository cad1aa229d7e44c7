#pragma once

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>

#include "engine/base/bytes.h"
#include "engine/base/delegate.h"
#include "engine/object/shared_ref.h"

namespace global {

struct ZipData {
  scenix::Bytes Data;
  scenix::Delegate<void()> callBack;  // on the unpacker's thread, when the archive is unpacked
};

// Unpacks archives into one folder, in their order, on a thread of its own. Any thread.
class PatchUnpacker {
 public:
  static scenix::SharedRef<PatchUnpacker> Start(const std::string& root);

  void Add(ZipData archive);
  bool IsIdle() const;
  // Whether an archive has failed since the last call; its callback isn't called.
  bool TakeFailure();
  void Stop();  // after the archive that is being unpacked

 private:
  void Work(const std::string& root, const std::stop_token& stop);

  mutable std::mutex mutex_;  // guards what follows
  std::condition_variable_any changed_;
  std::deque<ZipData> queue_;
  bool isBusy_ = false;
  bool hasFailed_ = false;
  bool isStopped_ = false;
};

}  // namespace global
