#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "assets/download/http_util.h"
#include "assets/download/web_request.h"
#include "engine/object/shared_ref.h"

namespace Druv::Base {

// One transfer with blocking calls, used by one thread. Failures of the connection throw Error.
class HttpRequest {
 public:
  explicit HttpRequest(SocketPoller& poller);
  ~HttpRequest();

  // Sends the request and reads the answer's head into `buffer`, which has to stay until Close.
  WEB_REQ_CODE HttpDownload(scenix::SharedRef<Task> task, std::span<uint8_t> buffer);
  // The next body bytes; 0 when the server ended the connection.
  int ReadData(uint8_t* buffer, int size);
  void Close();

  int64_t GetResponseCode() const;
  int64_t GetContentLength() const;

  HttpHeader HttpHeaders;
  int Timeout = 5;  // seconds without any progress

 private:
  WEB_REQ_CODE ReadHead();

  SocketPoller& m_poller;
  std::span<uint8_t> m_cache;
  int m_nCacheLength = 0;  // body bytes at the front of m_cache that came with the head
  std::unique_ptr<WebRequest> m_webRequest;
  scenix::SharedRef<Task> m_task;
};

// A transport for the scheme of an address.
std::unique_ptr<WebRequest> MakeTransport(const Uri& uri, SocketPoller& poller, bool keepAlive);

}  // namespace Druv::Base
