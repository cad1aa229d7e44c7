/*
 * Carries a GET as a task that the executor resumes frame by frame. Request hooks this object to a
 * download handler, sends the web request and queues itself. Body bytes go from the sink through
 * ReceivePieces into the download handler, whose events come back as ReceiveDownloadLength and
 * ReceiveByteData and from there reach the response handler. OnExcute meanwhile watches for the
 * end and for silence, and leaves through Finish or TimeOut, both of which call Release. Two Kind
 * objects hold what differs between the two classes.
 */
#include "net/http/scenix_web_request.h"

#include <algorithm>

#include "core/config/utility_tool.h"
#include "engine/base/log.h"
#include "engine/base/numbers.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "net/http/www.h"

namespace Druv::Base {

using scenix::Log;

namespace {
uint32_t Ticks() {
  return static_cast<uint32_t>(UtilityTool::GetTickCount());
}
}  // namespace

struct StreamingRequest::Kind {
  // Used when the caller's time-out is below 0.
  int32_t ownTimeoutMs;
  // If true, the web request gets the time-out too, in whole seconds; if false it gets 0, and the
  // count in OnExcute is what ends the wait.
  bool boundsWholeRequest;
  // Log lines; of the URL and the time-out, and of the reason and the URL.
  const char* timeoutLine;
  const char* dataErrorLine;
  // For the handler; of the time-out, the status, the engine's error and the time-out in seconds.
  const char* timeoutText;
  const char* failureText;

  static const Kind kWhole;
  static const Kind kRead;
};

const StreamingRequest::Kind StreamingRequest::Kind::kWhole = {
    CScenixWebRequest::REQUESTTIMEOUT,
    true,
    "CScenixWebRequest request timeout! ---url:{0}.",
    "CScenixWebRequest ReceivedDataStream Fail:{0}, m_strFileUrl={1}",
    "RequestTimeout:30000",
    "{3}:{1}:{2}"};

const StreamingRequest::Kind StreamingRequest::Kind::kRead = {
    CScenixWebRequestReadTimout::REQUESTTIMEOUT,
    false,
    "CScenixWebRequestReadTimout request timeout! ---url:{0}.timeout:{1}",
    "CScenixWebRequestTimeOut ReceivedDataStream Fail:{0}, m_strFileUrl={1}",
    "CScenixWebRequestReadTimout:{0}:{1}:{2}",
    "CScenixWebRequest request error:{0}:{1}:{2}"};

CScenixWebRequest::CScenixWebRequest(scenix::Ref<RunableTaskExecutor> executor)
    : StreamingRequest(Kind::kWhole, executor) {}

CScenixWebRequestReadTimout::CScenixWebRequestReadTimout(scenix::Ref<RunableTaskExecutor> executor)
    : StreamingRequest(Kind::kRead, executor) {}

StreamingRequest::StreamingRequest(const Kind& kind, scenix::Ref<RunableTaskExecutor> executor)
    : kind_(kind), m_pExecutor(executor) {}

bool StreamingRequest::Request(EMHTTP_METHOD, const std::string& strFileUrl,
                               const scenix::SharedRef<HTTP_Response_Handler>& handler,
                               int32_t timeout, const std::string& hostName) {
  const auto self = shared_from_this();
  m_strFileUrl = strFileUrl;
  m_pHandler = handler;
  m_totalByteLength = m_downloadedLenth = 0;
  m_pDownloadHandler = std::make_shared<ScenixWebDownloadHandler>();
  // Hooked up before Send, so that the first piece already finds its receivers.
  m_pDownloadHandler->CompleteEvent.Add(scenix::Bind<&StreamingRequest::ReceiveComplete>(self));
  m_pDownloadHandler->ReceiveDataEvent.Add(scenix::Bind<&StreamingRequest::ReceiveByteData>(self));
  m_pDownloadHandler->ReceiveDownloadLengthEvent.Add(
      scenix::Bind<&StreamingRequest::ReceiveDownloadLength>(self));

  // The product is made in 64 bits: 3,000,000 seconds are 3,000,000,000 ms, more than an int32_t
  // holds.
  m_nTimeoutMiliSec = timeout < 0 ? kind_.ownTimeoutMs : int64_t{timeout} * 1000;
  const auto seconds =
      static_cast<int32_t>(kind_.boundsWholeRequest ? m_nTimeoutMiliSec / 1000 : 0);
  scenix::WebRequestOptions options = MakeGet(strFileUrl, seconds, hostName);
  options.headers.emplace_back("Range", "bytes=0-");
  // This object holds the web request, so a strong reference in the sink could keep both alive.
  // Once the object is gone, the sink answers false.
  options.sink = [weak = weak_from_this()](const uint8_t* data, size_t size) {
    const auto request = weak.lock();
    return request && request->ReceivePieces({data, size});
  };
  m_pWebRequest = scenix::WebRequest::Send(std::move(options));
  m_nTimer = Ticks();
  m_pExecutor->AddTask(self);
  return true;
}

scenix::Routine StreamingRequest::OnExcute() {
  for (;; co_await scenix::NextFrame()) {
    // The sink announces the length too, but an answer without a body doesn't pass there. The
    // handler may call Release during the announcement, hence the null check after it.
    AnnounceLength();
    if (!m_pWebRequest) co_return;  // released
    // Looked at before the time-out, so a finished answer counts even if this frame comes late.
    if (m_pWebRequest->IsDone()) co_return Finish();
    if (!m_pWebRequest->HasBegun()) m_nTimer = Ticks();  // the server can't know of it yet
    if (Ticks() - m_nTimer > m_nTimeoutMiliSec) co_return TimeOut();
  }
}

void StreamingRequest::AnnounceLength() {
  if (isAnnounced_ || !m_pWebRequest) return;
  const auto length = m_pWebRequest->GetHeader("content-length");
  if (!length) return;
  // Set before the call, so that the length is passed on once. The local copy below keeps the
  // download handler alive if the call leads to Release.
  isAnnounced_ = true;
  const auto download = m_pDownloadHandler;
  // A length of 5,000,000,000 is capped at 2,147,483,647; a negative or unreadable one counts as
  // 0.
  download->ReceiveContentLength(static_cast<int32_t>(
      std::clamp<int64_t>(scenix::ParseInt64(*length).value_or(0), 0, INT32_MAX)));
}

bool StreamingRequest::ReceivePieces(std::span<const uint8_t> pieces) {
  // The length has to come first, because ReceiveByteData compares the bytes received with it.
  AnnounceLength();
  const auto download = m_pDownloadHandler;
  return download && download->ReceivePieces(pieces) && !hasLostChunk_;
}

void StreamingRequest::ReceiveDownloadLength(int32_t length) {
  m_totalByteLength = length;
  // For kRead the length restarts the count of silence, as data does for both kinds.
  if (!kind_.boundsWholeRequest) m_nTimer = Ticks();
  if (const auto handler = m_pHandler) {
    handler->ReceiveDownloadLength(length, m_pWebRequest->GetHeader("content-type").value_or(""),
                                   m_strFileUrl);
  }
}

void StreamingRequest::ReceiveComplete() {}  // the routine finds the end by itself

void StreamingRequest::ReceiveByteData(const scenix::SharedRef<ScenixWebDownloadHandler>&,
                                       const scenix::SharedRef<ScenixWebRequestReceiveArgs>& args) {
  if (!args) return Log::Error("CScenixWebRequest receiveArgs == null! url:{0}", m_strFileUrl);
  m_downloadedLenth += args->length;
  if (!args->data.empty()) m_nTimer = Ticks();
  const auto handler = m_pHandler;
  if (!handler) return;
  try {
    // Arguments without data mark the end of the content.
    if (args->data.empty()) return handler->OnResponse({}, 0, m_strFileUrl);
    handler->OnDataStream(args->data, args->length, GetProgress(), m_strFileUrl);
    // With 10 bytes announced and chunks of 6 and 4, OnResponse follows the second chunk.
    if (m_downloadedLenth >= m_totalByteLength) {
      handler->OnResponse({}, static_cast<uint32_t>(m_totalByteLength), m_strFileUrl);
    }
  } catch (const std::exception& error) {
    Log::Error(kind_.dataErrorLine, error.what(), m_strFileUrl);
    // Makes ReceivePieces answer false from here on, since the content now has a gap.
    hasLostChunk_ = true;
    handler->OnError(0, error.what(), m_strFileUrl);
  }
}

void StreamingRequest::TimeOut() {
  Log::Error(kind_.timeoutLine, m_strFileUrl, m_nTimeoutMiliSec);
  // When all announced bytes have arrived, only the web request's own end is late, and the request
  // ends without an error. Without a known length the progress is 0, so the time-out is a failure.
  if (GetProgress() < 1) Fail(kHttpTimeoutCode, kind_.timeoutText);
  Release();
}

void StreamingRequest::Finish() {
  if (const MaybeText error = m_pWebRequest->GetError()) {
    const int64_t status = m_pWebRequest->GetStatus();
    Log::Error("CScenixWebRequest request error! ---errorMsg:{0};---responseCode:{1};---url:{2}.",
               *error, status, m_strFileUrl);
    Fail(static_cast<uint32_t>(status), kind_.failureText);
  } else {
    // Has to come before Release, which drops the handler that any last content goes to.
    m_pDownloadHandler->CompleteContent();
  }
  Release();
}

// The arguments keep one order, and each pattern picks those it needs: for a 404 with 30,000 ms,
// "{3}:{1}:{2}" begins with 30:404. It reads m_pWebRequest, so it must run before Release.
void StreamingRequest::Fail(uint32_t code, const char* pattern) {
  const auto handler = m_pHandler;
  if (!handler) return;
  handler->OnError(code,
                   scenix::Format(pattern, m_nTimeoutMiliSec, m_pWebRequest->GetStatus(),
                                  m_pWebRequest->GetError().value_or(""), m_nTimeoutMiliSec / 1000),
                   m_strFileUrl);
}

void StreamingRequest::Release() {
  // The field is emptied before the call, so a second Release, even one from inside CompleteTask,
  // finds nothing to complete.
  if (const auto handler = std::move(m_pHandler)) handler->CompleteTask();
  m_totalByteLength = m_downloadedLenth = 0;
  m_strFileUrl.clear();
  // OnExcute takes the null as its sign to end.
  m_pWebRequest = nullptr;
  m_pDownloadHandler = nullptr;
}

float StreamingRequest::GetProgress() {
  // Covers the time before a length is known and avoids a division by 0.
  if (m_totalByteLength < 1) return 0;
  return static_cast<float>(static_cast<double>(m_downloadedLenth) / m_totalByteLength);
}

namespace {
// Registered without a constructor, unlike the two classes below, which are built with an
// executor.
const auto kStreaming = scenix::Register<StreamingRequest, IRequest>()
                            .Method<&StreamingRequest::OnExcute>()
                            .Method<&StreamingRequest::ReceiveDownloadLength>()
                            .Method<&StreamingRequest::ReceiveByteData>()
                            .Method<&StreamingRequest::ReceiveComplete>();
const auto kWhole = scenix::Register<CScenixWebRequest, StreamingRequest>()
                        .Constructor<scenix::Ref<RunableTaskExecutor>>()
                        .Constant<&CScenixWebRequest::REQUESTTIMEOUT>();
const auto kRead = scenix::Register<CScenixWebRequestReadTimout, StreamingRequest>()
                       .Constructor<scenix::Ref<RunableTaskExecutor>>()
                       .Constant<&CScenixWebRequestReadTimout::REQUESTTIMEOUT>();
}  // namespace

}  // namespace Druv::Base
