#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

#include "assets/download/signals.h"
#include "assets/download/socket_poller.h"
#include "assets/download/task.h"
#include "assets/download/web_req_code.h"
#include "engine/object/shared_ref.h"

namespace Druv::Base {

class HttpDownload;

// The threads that carry a queue's tasks. Made with make_shared, started once and stopped for good.
class IHttpThread {
 public:
  virtual ~IHttpThread() = default;
  virtual void Start(scenix::SharedRef<HttpDownload> mgr) = 0;
  // Breaks off every transfer and wakes whoever waits; the threads then end by themselves.
  virtual void Stop() = 0;
  virtual void End() noexcept = 0;  // the same, but no script can stand in for it
  virtual bool IsRunning() const = 0;
  virtual void SetEvent() = 0;  // there is a new task
  virtual void Run(const scenix::SharedRef<HttpDownload>& mgr) = 0;
};

// The normal mode: five threads, each with one blocking transfer at a time.
class HttpThread : public IHttpThread, public std::enable_shared_from_this<HttpThread> {
 public:
  void Start(scenix::SharedRef<HttpDownload> mgr) override;
  void Stop() override;
  void End() noexcept override;
  bool IsRunning() const override;
  void SetEvent() override;
  void Run(const scenix::SharedRef<HttpDownload>& mgr) override;

  static constexpr int m_threadNum = 5;

 private:
  static constexpr size_t kBufferSize = 102400;
  struct Buffers {
    scenix::Bytes body = scenix::Bytes(kBufferSize);
    scenix::Bytes head = scenix::Bytes(kBufferSize);
  };
  struct Outcome {
    WEB_REQ_CODE code;
    std::string text;
  };

  using TaskPtr = scenix::SharedRef<Task>;

  void Carry(const TaskPtr& task);
  void Do(const TaskPtr& task);
  Outcome Transfer(class HttpRequest& request, const TaskPtr& task, Buffers& buffers);
  Outcome Receive(class HttpRequest& request, const TaskPtr& task, Buffers& buffers);

  static const bool kSteps;
  SocketPoller m_poller;
  Signals m_autoResetEvent{1};
  std::atomic<int> m_running = 0;
};

}  // namespace Druv::Base
