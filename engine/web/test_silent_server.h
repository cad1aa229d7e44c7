#pragma once

#include <chrono>
#include <latch>
#include <utility>
#include <vector>

#include "engine/web/host_queue.h"
#include "engine/web/test_server.h"

namespace scenix {

// For tests: a server with requests that it leaves without an answer. Only what asks for "/good"
// gets one. `patience` is how long they may be silent before others take their places.
class SilentServer {
 public:
  explicit SilentServer(int requests, std::chrono::milliseconds patience = std::chrono::hours(1))
      : patience_(HostQueue::patience.exchange(patience)) {
    for (int i = 0; i < requests; ++i) Ask({.method = "POST", .url = "/", .body = {'a'}});
  }
  ~SilentServer() {
    if (!over_.try_wait()) Speak();
    HostQueue::patience = patience_;
  }

  // With a path for its URL. Held until the end of this, or until DropFirst.
  SharedRef<WebRequest> Ask(WebRequestOptions options) {
    options.url = server_.Url(options.url);
    return requests_.emplace_back(WebRequest::Send(std::move(options)));
  }
  void DropFirst() { requests_.erase(requests_.begin()); }
  void Speak() { over_.count_down(); }  // answers all

  std::string Url(std::string_view path) const { return server_.Url(path); }
  int GetMostConnections() const { return server_.GetMostConnections(); }

 private:
  const std::chrono::milliseconds patience_;  // from before
  std::latch over_{1};
  TestServer server_{[this](const TestServer::Request& request) {
    if (request.target != "/good") over_.wait();
    return TestServer::Answer{.body = "good"};
  }};
  std::vector<SharedRef<WebRequest>> requests_;
};

}  // namespace scenix
