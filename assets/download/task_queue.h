#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <unordered_map>

#include "assets/download/task.h"

namespace Druv::Base {

// The tasks of a download queue, from their request to their end. Any thread.
class TaskQueue {
 public:
  // A task that waits or is being carried isn't added again.
  void Add(scenix::SharedRef<Task> task);
  // The task that waits longest, or null. It stays known until it is removed, so that it can be
  // cancelled.
  scenix::SharedRef<Task> GetTask();
  // A task that is being carried ends at its next piece; one that waits has to be removed as well.
  void CancelRequest(uint32_t id);
  void RemoveTask(uint32_t id);
  void Clear();

 private:
  struct Known {
    scenix::SharedRef<Task> task;
    bool isWaiting = true;
  };

  std::mutex m_dictLocker;
  std::unordered_map<uint32_t, Known> m_task;
  std::deque<uint32_t> m_lst;  // in order of adding; those that don't wait any more are skipped
};

}  // namespace Druv::Base
