#include "assets/download/http_request.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string>
#include <utility>

#include "assets/download/http_download.h"
#include "assets/download/http_socket.h"
#include "assets/download/https_socket.h"
#include "engine/object/register.h"

namespace Druv::Base {

std::unique_ptr<WebRequest> MakeTransport(const Uri& uri, SocketPoller& poller, bool keepAlive) {
  if (uri.scheme == "https") return std::make_unique<HttpsSocket>(poller);
  return std::make_unique<HttpSocket>(poller, keepAlive);
}

HttpRequest::HttpRequest(SocketPoller& poller) : m_poller(poller) {}

HttpRequest::~HttpRequest() = default;

WEB_REQ_CODE HttpRequest::HttpDownload(scenix::SharedRef<Task> task, std::span<uint8_t> buffer) {
  TASK_STATE ready = TASK_STATE::Ready;  // a cancelled task stays so and ends at its first bytes
  task->State.compare_exchange_strong(ready, TASK_STATE::Downloading);
  m_task = std::move(task);
  m_cache = buffer;
  m_nCacheLength = 0;
  const Uri uri = Uri::Parse(m_task->Url);
  m_webRequest = MakeTransport(uri, m_poller, Base::HttpDownload::isHttpRepeatUse);
  m_webRequest->SetTimeout(Timeout);
  if (!m_webRequest->Connect(uri)) return WEB_REQ_CODE::ConnectFailure;

  const std::string head = HttpUtil::BuildHeaders(uri, m_task, HttpHeaders.Cookies);
  for (size_t sent = 0; sent < head.size();) {
    sent += static_cast<size_t>(
        m_webRequest->SendData(reinterpret_cast<const uint8_t*>(head.data()) + sent,
                               static_cast<int>(head.size() - sent)));
  }
  return ReadHead();
}

WEB_REQ_CODE HttpRequest::ReadHead() {
  HttpHeadReader reader;
  const int capacity = static_cast<int>(m_cache.size());
  while (reader.GetSize() < capacity) {
    const int received =
        m_webRequest->RecvData(m_cache.data() + m_nCacheLength, capacity - m_nCacheLength);
    if (received <= 0) return WEB_REQ_CODE::HeadError;
    m_nCacheLength += received;
    if (reader.Read(m_cache.data(), m_nCacheLength, HttpHeaders)) {
      m_task->Status = GetResponseCode();
      return HttpUtil::AcceptHead(HttpHeaders, m_task);
    }
  }
  return WEB_REQ_CODE::HeadError;
}

int HttpRequest::ReadData(uint8_t* buffer, int size) {
  if (m_nCacheLength == 0) return m_webRequest->RecvData(buffer, size);
  const int taken = std::min(size, m_nCacheLength);
  std::memcpy(buffer, m_cache.data(), static_cast<size_t>(taken));
  m_nCacheLength -= taken;
  std::memmove(m_cache.data(), m_cache.data() + taken, static_cast<size_t>(m_nCacheLength));
  return taken;
}

void HttpRequest::Close() {
  if (!m_webRequest) return;
  const bool isReadToEnd = m_task->State == TASK_STATE::Finished && m_nCacheLength == 0;
  m_webRequest->Close(isReadToEnd);
  m_webRequest.reset();
}

int64_t HttpRequest::GetResponseCode() const {
  return HttpHeaders.ResponseStatusCode;
}

int64_t HttpRequest::GetContentLength() const {
  return HttpHeaders.ContentLength;
}

namespace {
const auto kBlockingRequest = scenix::Register<HttpRequest>()
                                  .AnyThread()
                                  .Field<&HttpRequest::HttpHeaders>()
                                  .Field<&HttpRequest::Timeout>()
                                  .Step<&HttpRequest::Close>()
                                  .Step<&HttpRequest::GetResponseCode>()
                                  .Step<&HttpRequest::GetContentLength>();
}

}  // namespace Druv::Base
