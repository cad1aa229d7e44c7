#include "engine/web/web_thread.h"

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <memory>
#include <mutex>
#include <stop_token>
#include <utility>
#include <vector>

#include <fmt/core.h>
#include <signal.h>

#include "engine/base/error.h"

namespace scenix {

namespace {

constexpr long kConnectionsPerHost = 5;

}  // namespace

WebThread& WebThread::Get() {
  static WebThread thread;
  return thread;
}

WebThread::WebThread() {
  curl_global_init(CURL_GLOBAL_DEFAULT);
  multi_ = curl_multi_init();
  curl_multi_setopt(multi_, CURLMOPT_MAX_HOST_CONNECTIONS, kConnectionsPerHost);
  thread_ = std::jthread([this](std::stop_token stop) { Run(stop); });
}

WebThread::~WebThread() {
  thread_.request_stop();
  Wake();
  thread_.join();
  const auto end = [](WebExchange& exchange) {
    exchange.End(WebResult::ConnectionError, "the client ends");
  };
  for (const auto& exchange : started_) end(*exchange);
  for (FileTransfer& transfer : files_) end(transfer.GetExchange());
  for (HttpTransfer& transfer : https_) end(transfer.GetExchange());
  DropEnded();
  curl_multi_cleanup(multi_);
}

void WebThread::Start(SharedRef<WebExchange> exchange) {
  {
    std::lock_guard lock(mutex_);
    started_.push_back(std::move(exchange));
  }
  Wake();
}

void WebThread::Wake() {
  curl_multi_wakeup(multi_);
}

void WebThread::Run(std::stop_token stop) {
  // Writing to a connection that the server has closed is an error like others, not a signal.
  sigset_t pipe;
  sigemptyset(&pipe);
  sigaddset(&pipe, SIGPIPE);
  pthread_sigmask(SIG_BLOCK, &pipe, nullptr);

  while (!stop.stop_requested()) {
    std::vector<SharedRef<WebExchange>> started;
    {
      std::lock_guard lock(mutex_);
      started.swap(started_);
    }
    for (auto& exchange : started) Begin(std::move(exchange));
    bool reading = false;
    for (FileTransfer& file : files_) reading |= file.Step();
    for (HttpTransfer& transfer : https_) transfer.Resume();
    int running = 0;
    curl_multi_perform(multi_, &running);
    EndFinished();
    EndLate();
    DropEnded();
    if (!reading) Wait();
  }
}

void WebThread::Begin(SharedRef<WebExchange> exchange) {
  try {
    if (FileTransfer::Takes(exchange->GetOptions().url)) {
      files_.emplace_back(exchange);
      return;
    }
    https_.emplace_back(exchange);
    curl_multi_add_handle(multi_, https_.back().GetHandle());
  } catch (const Error& error) {
    exchange->End(WebResult::ConnectionError, error.what());
  }
}

void WebThread::EndFinished() {
  int left = 0;
  while (const CURLMsg* message = curl_multi_info_read(multi_, &left)) {
    if (message->msg != CURLMSG_DONE) continue;
    HttpTransfer* transfer = nullptr;
    curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &transfer);
    transfer->End(message->data.result);
  }
}

// Not left to libcurl: it sets no bound to the wait for a connection.
void WebThread::EndLate() {
  const auto now = std::chrono::steady_clock::now();
  for (HttpTransfer& transfer : https_) {
    if (now >= transfer.GetDeadline()) transfer.EndAsLate();
  }
}

// Until something arrives, somebody wakes the thread or the next request is late.
void WebThread::Wait() {
  using std::chrono::steady_clock;
  auto until = steady_clock::now() + std::chrono::minutes(1);
  for (HttpTransfer& transfer : https_) until = std::min(until, transfer.GetDeadline());
  const auto left = std::chrono::ceil<std::chrono::milliseconds>(until - steady_clock::now());
  const auto milliseconds = static_cast<int>(std::max<int64_t>(left.count(), 0));
  curl_multi_poll(multi_, nullptr, 0, milliseconds, nullptr);
}

// Those that reached their end, and those that their callers gave up.
void WebThread::DropEnded() {
  const auto isOver = [](auto& transfer) {
    return transfer.GetExchange().GetResult() != WebResult::Running;
  };
  std::erase_if(files_, isOver);
  std::erase_if(https_, [&](HttpTransfer& transfer) {
    if (!isOver(transfer)) return false;
    curl_multi_remove_handle(multi_, transfer.GetHandle());
    return true;
  });
}

}  // namespace scenix
