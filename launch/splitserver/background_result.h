#pragma once

#include <chrono>
#include <future>
#include <memory>
#include <utility>

#include "core/runtime/worker_tasks.h"

namespace Druv::Res {

// What a piece of work on a thread of its own gives, for a routine that looks once a frame. The
// routine may end first: the work must own what it touches.
template <class T>
class BackgroundResult {
 public:
  template <class Work>
  explicit BackgroundResult(Work work) {
    const auto task = std::make_shared<std::packaged_task<T()>>(std::move(work));
    result_ = task->get_future();
    Base::WorkerTasks::Run([task](std::stop_token) { (*task)(); });
  }

  bool IsReady() const {
    return result_.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
  }
  T Take() { return result_.get(); }  // once; throws what the work threw

 private:
  std::future<T> result_;
};

}  // namespace Druv::Res
