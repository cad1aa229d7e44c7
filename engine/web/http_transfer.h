#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include <curl/curl.h>

#include "engine/web/web_exchange.h"

namespace scenix {

// An exchange over http or https, as libcurl runs it. Web thread only.
class HttpTransfer {
 public:
  // Throws Error when the options can't be sent.
  explicit HttpTransfer(SharedRef<WebExchange> exchange);

  using TimePoint = std::chrono::steady_clock::time_point;

  CURL* GetHandle() const noexcept { return handle_.get(); }
  WebExchange& GetExchange() const noexcept { return *exchange_; }
  const std::string& GetServer() const noexcept { return server_; }  // where it connects to

  // Its times begin, because libcurl gets it.
  void Begin(TimePoint now);
  TimePoint GetLastSign() const noexcept { return lastSign_; }  // when something moved last
  // When it is late: for its turn at first, and then for its answer.
  TimePoint GetDeadline() const;
  void EndAsLate();

  // Goes on with a body that had to wait for room.
  void Resume();
  // What libcurl's end of the transfer means to the caller.
  void End(CURLcode code);

 private:
  struct Free {
    void operator()(CURL* handle) const noexcept { curl_easy_cleanup(handle); }
    void operator()(curl_slist* list) const noexcept { curl_slist_free_all(list); }
  };

  void SetAddress();
  void SetHeaders();
  void SetBody();
  void NoteSign();

  static size_t OnHeader(char* data, size_t size, size_t count, HttpTransfer* self);
  static size_t OnBody(char* data, size_t size, size_t count, HttpTransfer* self);
  static int OnProgress(HttpTransfer* self, curl_off_t, curl_off_t received, curl_off_t size,
                        curl_off_t sent);

  void OnHeaderLine(std::string_view line);
  void OnEndOfHead();
  void PublishHead();
  int64_t GetStatus() const;

  SharedRef<WebExchange> exchange_;
  std::unique_ptr<curl_slist, Free> headerList_;
  std::unique_ptr<curl_slist, Free> connectTo_;
  std::unique_ptr<CURL, Free> handle_;
  std::string server_;
  char reason_[CURL_ERROR_SIZE] = {};
  std::string statusLine_;
  WebHeaders headers_;  // of the answer that is being read
  bool paused_ = false;
  bool hasBegun_ = false;
  TimePoint start_;  // of its present state: waiting, then running
  TimePoint lastSign_;
  std::chrono::seconds silence_{0};  // the most between two signs; 0: any
  curl_off_t moved_ = 0;             // bytes of both bodies
};

}  // namespace scenix
