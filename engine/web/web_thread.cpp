/*
 * Runs the transfers of the process on one background thread around a curl multi handle. Other
 * threads only put exchanges into started_ and wake the loop; Begin then sorts them into file
 * transfers and queues per server. Each round steps the files, lets curl work, ends what has
 * finished, drops what is over and sleeps until there is more to do. The mutex covers started_
 * alone, since files_ and hosts_ belong to the thread until the destructor has joined it.
 */
#include "engine/web/web_thread.h"

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <memory>
#include <mutex>
#include <stop_token>
#include <utility>
#include <vector>

#include <signal.h>

#include "engine/base/error.h"

namespace scenix {

WebThread& WebThread::Get() {
  static WebThread thread;
  return thread;
}

WebThread::WebThread() {
  curl_global_init(CURL_GLOBAL_DEFAULT);
  multi_ = curl_multi_init();
  // Comes last, because Run uses multi_ at once.
  thread_ = std::jthread([this](std::stop_token stop) { Run(stop); });
}

WebThread::~WebThread() {
  // The stop must be requested before the wake, or the thread could look too early and go back to
  // sleep. Only after the join may the lists be touched from here, and what is left in them is
  // ended so that it doesn't stay without a result.
  thread_.request_stop();
  Wake();
  thread_.join();
  constexpr char kReason[] = "the client ends";
  for (const auto& exchange : started_) exchange->End(WebResult::ConnectionError, kReason);
  for (FileTransfer& file : files_) file.GetExchange().End(WebResult::ConnectionError, kReason);
  for (auto& [server, queue] : hosts_) queue.End(kReason);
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
  // curl allows this call from other threads. A wake that comes before the poll makes the next
  // poll return at once, so none is lost in between.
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
      // Swapping keeps the lock short: Begin runs without it and doesn't hold up callers of Start.
      started.swap(started_);
    }
    for (auto& exchange : started) Begin(std::move(exchange));
    bool reading = false;
    // The operator doesn't short-circuit, so each file gets its step. If one has more to do, the
    // round ends without waiting.
    for (FileTransfer& file : files_) reading |= file.Step();
    for (auto& [server, queue] : hosts_) queue.Resume();
    int running = 0;
    curl_multi_perform(multi_, &running);
    EndFinished();
    Advance();
    if (!reading) Wait();
  }
}

void WebThread::Begin(SharedRef<WebExchange> exchange) {
  try {
    if (FileTransfer::Takes(exchange->GetOptions().url)) {
      files_.emplace_back(exchange);
      exchange->SetBegun();
      return;
    }
    HostQueue::Transfers made;
    const std::string& server = made.emplace_back(exchange).GetServer();
    // Requests to the same server share one queue, which is made with the first of them. An Error
    // on the way ends just this exchange, not the thread.
    hosts_.try_emplace(server, multi_).first->second.Add(made);
  } catch (const Error& error) {
    exchange->End(WebResult::ConnectionError, error.what());
  }
}

void WebThread::EndFinished() {
  int left = 0;
  while (const CURLMsg* message = curl_multi_info_read(multi_, &left)) {
    if (message->msg != CURLMSG_DONE) continue;
    HttpTransfer* transfer = nullptr;
    // The handle's private pointer leads from curl's message back to the transfer that it belongs
    // to.
    curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &transfer);
    transfer->End(message->data.result);
  }
}

void WebThread::Advance() {
  // This also removes files whose exchange was ended by a caller, not just those read to their
  // end.
  std::erase_if(files_, [](FileTransfer& file) {
    return file.GetExchange().GetResult() != WebResult::Running;
  });
  const auto now = std::chrono::steady_clock::now();
  for (auto& [server, queue] : hosts_) queue.Advance(now);
  std::erase_if(hosts_, [](const auto& host) { return host.second.IsEmpty(); });
}

// Until something arrives, somebody wakes the thread or a request is late.
void WebThread::Wait() {
  const auto now = std::chrono::steady_clock::now();
  auto until = now + std::chrono::minutes(1);
  for (const auto& [server, queue] : hosts_) until = std::min(until, queue.GetNextChange(now));
  // Rounded up: 0.4 ms left becomes 1 ms. Rounding down would give 0 and keep the loop spinning
  // until the moment is reached. A moment already past is raised to 0, as a negative time-out has
  // another meaning.
  const auto left = std::chrono::ceil<std::chrono::milliseconds>(until - now);
  const auto milliseconds = static_cast<int>(std::max<int64_t>(left.count(), 0));
  curl_multi_poll(multi_, nullptr, 0, milliseconds, nullptr);
}

}  // namespace scenix
