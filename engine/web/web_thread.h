#pragma once

#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>
#include <thread>
#include <vector>

#include "engine/web/file_transfer.h"
#include "engine/web/host_queue.h"

namespace scenix {

// The background thread that runs all exchanges of the process. Any thread.
class WebThread {
 public:
  static WebThread& Get();

  void Start(SharedRef<WebExchange> exchange);
  // After a caller ended an exchange or took pieces of its body.
  void Wake();

 private:
  WebThread();
  ~WebThread();

  void Run(std::stop_token stop);
  void Begin(SharedRef<WebExchange> exchange);
  void EndFinished();
  void Advance();
  void Wait();

  CURLM* multi_;
  std::map<std::string, HostQueue> hosts_;
  std::list<FileTransfer> files_;

  std::mutex mutex_;  // guards the exchanges that haven't begun
  std::vector<SharedRef<WebExchange>> started_;

  std::jthread thread_;
};

}  // namespace scenix
