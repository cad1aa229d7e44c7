#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>

#include "assets/download/http_request_a.h"
#include "assets/download/http_thread.h"

namespace Druv::Base {

// The asynchronous mode: one thread hands the tasks to five slots, a second one moves all their
// bytes and calls their handlers.
class HttpThreadA : public IHttpThread, public std::enable_shared_from_this<HttpThreadA> {
 public:
  void Start(scenix::SharedRef<HttpDownload> mgr) override;
  void Stop() override;
  void End() noexcept override;
  bool IsStoped() const;
  bool IsRunning() const override;
  void SetEvent() override;
  void Run(const scenix::SharedRef<HttpDownload>& mgr) override;

  static constexpr int m_nAsyncNum = 5;

 private:
  static constexpr int kNewTask = 0;  // the signals above it are the slots'

  struct Slot {
    std::unique_ptr<HttpRequestA> request;
    uint32_t taskId = 0;
    bool TakeTask(HttpDownload& mgr);
  };

  std::array<Slot, m_nAsyncNum> m_slots;
  Signals m_autoResetEvent{1};
  std::atomic<bool> m_isRunning = false;
  SocketPoller m_poller;  // its thread uses what stands above, so it has to end before that
};

}  // namespace Druv::Base
