#include "assets/download/http_request_a.h"

#include <algorithm>
#include <cstdint>
#include <string>

#include <fmt/core.h>

#include "assets/download/http_request.h"
#include "engine/base/log.h"
#include "engine/object/register.h"

namespace Druv::Base {

HttpRequestA::HttpRequestA(SocketPoller& poller, std::function<void()> onFree)
    : m_poller(poller), m_event(std::move(onFree)) {}

void HttpRequestA::Init() {
  m_nCacheLength = 0;
  HttpHeaders = {};
  m_reader = {};
  m_bHeadOk = false;
  m_task.reset();
  m_webRequest.reset();
}

bool HttpRequestA::IsRunning() const {
  return m_bRunning;
}

int64_t HttpRequestA::GetResponseCode() const {
  return HttpHeaders.ResponseStatusCode;
}

int64_t HttpRequestA::GetContentLength() const {
  return HttpHeaders.ContentLength;
}

void HttpRequestA::AsyncHttpDownload(scenix::SharedRef<Task> task) {
  m_bRunning = true;
  m_task = std::move(task);
  TASK_STATE ready = TASK_STATE::Ready;
  m_task->State.compare_exchange_strong(ready, TASK_STATE::Downloading);
  try {
    const Uri uri = Uri::Parse(m_task->Url);
    m_head = HttpUtil::BuildHeaders(uri, m_task, HttpHeaders.Cookies);
    m_webRequest = MakeTransport(uri, m_poller, false);
    m_webRequest->SetTimeout(Timeout);
    m_webRequest->Connect(uri, [this](const auto&) { OnConnected(); });
  } catch (const std::exception& error) {
    OnError(static_cast<int>(WEB_REQ_CODE::Exception), error.what(), kStart);
  }
}

bool HttpRequestA::MayGoOn(Place place) {
  if (m_poller.IsStopped()) {
    OnError(WEB_REQ_CODE::ThreadStop, place);
  } else if (m_task->State == TASK_STATE::Canceling) {
    OnError(WEB_REQ_CODE::TaskCanceled, place);
  } else {
    return true;
  }
  return false;
}

void HttpRequestA::OnConnected() {
  if (MayGoOn(kConnected)) SendHead();
}

void HttpRequestA::SendHead() {
  const bool isStarted = m_webRequest->SendData(
      reinterpret_cast<const uint8_t*>(m_head.data()), static_cast<int>(m_head.size()),
      [this](const WebRequestAsyncObject& done) {
        if (!MayGoOn(kSent)) return;
        m_head.erase(0, static_cast<size_t>(done.RetLength));
        if (m_head.empty()) {
          Receive();
        } else {
          SendHead();  // also after a failure, which it then reports
        }
      });
  if (!isStarted) OnTransportError();
}

void HttpRequestA::Receive() {
  const int room = static_cast<int>(m_cache.size()) - m_nCacheLength;
  const bool isStarted = m_webRequest->RecvData(
      m_cache.data() + m_nCacheLength, room,
      [this](const WebRequestAsyncObject& done) { OnReceived(done.RetLength); });
  if (!isStarted) OnTransportError();
}

void HttpRequestA::OnReceived(int received) {
  if (!MayGoOn(kReceived)) return;
  if (m_webRequest->GetErrorCode() != 0) return OnTransportError();
  if (received <= 0) {
    return OnError(m_bHeadOk ? WEB_REQ_CODE::Exception : WEB_REQ_CODE::HeadError, kReceived);
  }
  m_nCacheLength += received;
  try {
    if (!m_bHeadOk) {
      const WEB_REQ_CODE code = ReadHead();
      if (code != WEB_REQ_CODE::Success) return OnError(code, GetResponseCode());
    }
  } catch (const std::exception& error) {
    return OnError(static_cast<int>(WEB_REQ_CODE::Exception), error.what(), kReceived);
  }
  try {
    if (m_bHeadOk) HandOn();
  } catch (const std::exception& error) {
    return OnError(static_cast<int>(WEB_REQ_CODE::SystemError), error.what(), kStart);
  }
  if (m_bHeadOk && m_task->Length >= m_task->Size) return OnFinished();
  Receive();
}

// Success also while the head is incomplete.
WEB_REQ_CODE HttpRequestA::ReadHead() {
  m_bHeadOk = m_reader.Read(m_cache.data(), m_nCacheLength, HttpHeaders);
  if (m_bHeadOk) {
    m_task->Status = GetResponseCode();
    return HttpUtil::AcceptHead(HttpHeaders, m_task);
  }
  const bool isTooLong = m_reader.GetSize() >= static_cast<int>(m_cache.size());
  return isTooLong ? WEB_REQ_CODE::HeadError : WEB_REQ_CODE::Success;
}

void HttpRequestA::HandOn() {
  const int64_t left = m_task->Size - m_task->Length;
  const int length = static_cast<int>(std::min<int64_t>(m_nCacheLength, left));
  m_nCacheLength = 0;
  if (length > 0) OnDataStream(m_cache, length);
}

void HttpRequestA::OnDataStream(const scenix::Bytes& buffer, int len) {
  m_task->Length += len;
  m_task->Handler->OnDataStream(m_task, buffer, len);
}

void HttpRequestA::OnFinished() {
  m_task->State = TASK_STATE::Finished;
  try {
    m_task->Handler->OnFinished(m_task);
  } catch (const std::exception& error) {
    scenix::Log::Exception(error);
  }
  Close();
}

void HttpRequestA::OnError(WEB_REQ_CODE code, int64_t place) {
  OnError(static_cast<int>(code),
          std::string(WEB_REQ_CODE_DESC::GetCodeDesc(static_cast<int>(code))), place);
}

void HttpRequestA::OnError(int code, const std::string& desc, int64_t place) {
  m_task->State = code == static_cast<int>(WEB_REQ_CODE::TaskCanceled) ? TASK_STATE::Canceled
                                                                       : TASK_STATE::Error;
  try {
    m_task->Handler->OnError(m_task, code, fmt::format("{}@{}", desc, place));
  } catch (const std::exception& error) {
    scenix::Log::Exception(error);
  }
  Close();
}

void HttpRequestA::OnTransportError() {
  OnError(m_webRequest->GetErrorCode(), m_webRequest->GetErrorDesc(), kStart);
}

void HttpRequestA::Close() {
  Init();
  m_bRunning = false;
  m_event();
}

const bool HttpRequestA::kSteps =
    scenix::Register<HttpRequestA>()
        .Step<&HttpRequestA::Init>()
        .Step<&HttpRequestA::AsyncHttpDownload>()
        .Step<&HttpRequestA::IsRunning>()
        .Step<&HttpRequestA::GetResponseCode>()
        .Step<&HttpRequestA::GetContentLength>()
        .Step<&HttpRequestA::OnDataStream>()
        .Step<&HttpRequestA::OnFinished>()
        .Step<&HttpRequestA::Close>()
        .Step<scenix::Overload<void(int, const std::string&, int64_t)>(&HttpRequestA::OnError)>();

}  // namespace Druv::Base
