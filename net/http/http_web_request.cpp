/*
 * Fetches a URL with blocking reads on a worker thread and calls the handler from there. Request
 * stores its arguments and starts Run, which reads the head, then the body, and ends with Release.
 * Release may also come from another thread: released_ then tells the stream to stop, and mutex_
 * makes the caller wait for a handler call in progress. Whoever takes m_pHandler out first
 * completes the handler, so CompleteTask comes once.
 */
#include "net/http/http_web_request.h"

#include <system_error>

#include "core/runtime/worker_tasks.h"
#include "engine/base/log.h"
#include "engine/lua/script_lock.h"
#include "engine/object/register.h"
#include "engine/web/http_head.h"
#include "engine/web/web_stream.h"
#include "net/http/www.h"

namespace Druv::Base {

using scenix::Format;
using scenix::Log;

namespace {

constexpr std::chrono::milliseconds kLongestSilence(CHTTPWebRequest::REQUESTTIMEOUT);

// "NoContent:No Content"
std::string DescribeStatus(int64_t status) {
  const std::string phrase(scenix::ReasonPhrase(status));
  // A status without a phrase goes by its number, with nothing after the colon.
  std::string name = phrase.empty() ? scenix::ToText(status) : phrase;
  std::erase_if(name, [](char c) { return c == ' ' || c == '-'; });
  return name + ':' + phrase;
}

}  // namespace

bool CHTTPWebRequest::Request(EMHTTP_METHOD, const std::string& strFileUrl,
                              const scenix::SharedRef<HTTP_Response_Handler>& handler,
                              int32_t timeout, const std::string& hostName) {
  // m_strFileUrl is never cleared, so once set it marks the object as used.
  if (!m_strFileUrl.empty()) throw scenix::Error("a request is sent twice: " + m_strFileUrl);
  m_strFileUrl = strFileUrl;
  m_hostName = hostName;
  m_pHandler = handler;
  try {
    // The worker's own shared reference keeps the object alive until Run ends, even if everyone
    // else lets go.
    WorkerTasks::Run([self = shared_from_this(), timeout](std::stop_token stop) {
      // At the client's end nobody is left to hear of it.
      const std::stop_callback onStop(stop, [&] { self->released_.request_stop(); });
      self->Run(timeout);
    });
    return true;
  } catch (const std::system_error& error) {
    Log::Error("CHTTPWebRequest BeginGetResponse Fail:m_strFileUrl={0}", m_strFileUrl);
    Fail(0, error.what());
    Release();
    return false;
  }
}

void CHTTPWebRequest::Run(int32_t timeout) {
  std::optional<scenix::WebStream> stream;
  if (ReadHead(stream)) ReadBody(*stream, timeout);
  if (!released_.stop_requested()) Release();
}

bool CHTTPWebRequest::ReadHead(std::optional<scenix::WebStream>& stream) {
  try {
    scenix::WebRequestOptions options = MakeGet(m_strFileUrl, 0, m_hostName);
    // Without compression the announced length counts the same bytes that Read delivers, and
    // HTTP/1.0 has no chunked coding.
    options.headers.emplace_back("Accept-Encoding", "identity");
    options.http10 = true;
    const int64_t status =
        stream.emplace(std::move(options), kLongestSilence, released_.get_token()).GetStatus();
    // From 400 on, the throw leads to a log line as well: "the server answered 404 Not Found".
    // Other statuses but 200 fail without one.
    if (status >= 400) {
      throw scenix::Error(
          Format("the server answered {0} {1}", status, scenix::ReasonPhrase(status)));
    }
    if (status != 200) {
      Fail(0, DescribeStatus(status));
      return false;
    }
    m_totalByteLength = stream->GetLength();
    const std::string type = stream->GetHeader("content-type").value_or("");
    Tell([&](auto& to) { to.ReceiveDownloadLength(m_totalByteLength, type, m_strFileUrl); });
    return true;
  } catch (const scenix::WebSilence&) {
    FailSilent();
  } catch (const std::exception& error) {
    // A stream that breaks off because of Release is no failure to report.
    if (released_.stop_requested()) return false;
    Fail(0, error.what());
    Log::Error("CHTTPWebRequest AsyncCallback Fail:{0}, m_strFileUrl={1}", error.what(),
               m_strFileUrl);
  }
  return false;
}

// The stream itself fails when it ends before the announced length.
void CHTTPWebRequest::ReadBody(scenix::WebStream& stream, int32_t timeout) {
  // A timeout of 10 gives each read 10 seconds; -1, 0, 30 or more leave the 30 seconds set in
  // ReadHead.
  const bool isImpatient = timeout > 0 && std::chrono::seconds(timeout) < kLongestSilence;
  if (isImpatient) stream.SetPatience(std::chrono::seconds(timeout));
  scenix::Bytes data(BUFFER_SIZE);
  try {
    while (const size_t size = stream.Read(data)) {
      if (!Deliver(data, static_cast<uint32_t>(size))) return;
      m_downloadedLenth += size;
      // The last announced byte ends the loop without a further Read and without OnResponse; the
      // handler knows success by a CompleteTask with no OnError before it. With a length of 0 or
      // none, the loop ends when Read returns 0.
      if (m_totalByteLength >= 0 && m_downloadedLenth >= m_totalByteLength) return;
    }
    Tell([&](auto& to) { to.OnResponse({}, 0, m_strFileUrl); });
  } catch (const scenix::WebSilence& error) {
    isImpatient ? FailReceiving("EndRead", error) : FailSilent();
  } catch (const std::exception& error) {
    FailReceiving("EndRead", error);
  }
}

bool CHTTPWebRequest::Deliver(const scenix::Bytes& data, uint32_t size) {
  try {
    Tell([&](auto& to) { to.OnDataStream(data, size, 0, m_strFileUrl); });
    return true;
  } catch (const std::exception& error) {
    FailReceiving("OnDataStream", error);
    return false;
  }
}

template <class F>
void CHTTPWebRequest::Tell(const F& call) {
  // Held through the call, so that a Release on another thread returns only after it. The mutex is
  // recursive for a handler that calls Release itself, and the local copy keeps that handler alive
  // until its call returns.
  std::lock_guard lock(mutex_);
  if (const auto handler = m_pHandler) call(*handler);
}

void CHTTPWebRequest::Fail(uint32_t code, const std::string& reason) {
  Tell([&](auto& to) { to.OnError(code, reason, m_strFileUrl); });
}

void CHTTPWebRequest::FailReceiving(const char* step, const std::exception& error) {
  if (released_.stop_requested()) return;
  Log::Error("CHTTPWebRequest ReceivedData Fail:{0}, m_strFileUrl={1}", error.what(), m_strFileUrl);
  Fail(0, Format("ReceivedData {0} fail:{1}", step, error.what()));
}

void CHTTPWebRequest::FailSilent() {
  Fail(kHttpTimeoutCode, Format("RequestTimeout:{0}", REQUESTTIMEOUT));
}

void CHTTPWebRequest::Release() {
  // The stop comes first, so that a waiting Read gives up. CompleteTask then runs without the
  // mutex, which TakeHandler has let go.
  released_.request_stop();
  if (const auto handler = TakeHandler()) handler->CompleteTask();
}

// The worker may be inside the handler, waiting for the script that calls this.
scenix::SharedRef<HTTP_Response_Handler> CHTTPWebRequest::TakeHandler() {
  // Locals end in reverse order, so the mutex is free before the script lock is taken back;
  // otherwise this thread could hold one while it waits for the other.
  const scenix::ScriptLock::Pause pause;
  std::lock_guard lock(mutex_);
  return std::move(m_pHandler);
}

float CHTTPWebRequest::GetProgress() {
  // Read once, so that test and division see the same length even if the worker sets it in
  // between.
  const int64_t total = m_totalByteLength;
  return total < 1 ? 0 : static_cast<float>(m_downloadedLenth) / static_cast<float>(total);
}

namespace {
const auto kCHTTPWebRequest = scenix::Register<CHTTPWebRequest, IRequest>()
                                  .Constant<&CHTTPWebRequest::BUFFER_SIZE>()
                                  .Constant<&CHTTPWebRequest::REQUESTTIMEOUT>();
}

}  // namespace Druv::Base
