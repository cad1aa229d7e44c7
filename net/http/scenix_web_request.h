#pragma once

#include <memory>
#include <span>
#include <string>

#include "net/http/download_handler.h"
#include "net/http/http_request.h"
#include "net/http/task_executor.h"

namespace scenix {
class WebRequest;
}

namespace Druv::Base {

// What the two backends over an engine request share: the body streams to the handler, any status
// below 400 is a success, and a time without activity ends the request. Main thread.
class StreamingRequest : public IRequest,
                         public IRunnableTask,
                         public std::enable_shared_from_this<StreamingRequest> {
 public:
  bool Request(EMHTTP_METHOD requestType, const std::string& strFileUrl,
               const scenix::SharedRef<HTTP_Response_Handler>& handler, int32_t timeout,
               const std::string& hostName) override;
  void Release() override;
  float GetProgress() override;
  scenix::Routine OnExcute() override;

  void ReceiveComplete();
  void ReceiveDownloadLength(int32_t length);
  void ReceiveByteData(const scenix::SharedRef<ScenixWebDownloadHandler>& sender,
                       const scenix::SharedRef<ScenixWebRequestReceiveArgs>& args);

 protected:
  struct Kind;
  StreamingRequest(const Kind& kind, scenix::Ref<RunableTaskExecutor> executor);

 private:
  bool ReceivePieces(std::span<const uint8_t> pieces);
  void AnnounceLength();
  void TimeOut();
  void Finish();
  void Fail(uint32_t code, const char* pattern);

  const Kind& kind_;
  bool isAnnounced_ = false;
  bool hasLostChunk_ = false;  // the handler failed on one; the rest is of no use
  int64_t m_totalByteLength = 0;
  int64_t m_downloadedLenth = 0;
  uint32_t m_nTimer = 0;  // tick count of the last activity
  int64_t m_nTimeoutMiliSec = 0;
  std::string m_strFileUrl;
  scenix::SharedRef<scenix::WebRequest> m_pWebRequest;
  scenix::SharedRef<ScenixWebDownloadHandler> m_pDownloadHandler;
  scenix::SharedRef<HTTP_Response_Handler> m_pHandler;
  scenix::Ref<RunableTaskExecutor> m_pExecutor;
};

// Its time-out also bounds the whole request.
class CScenixWebRequest : public StreamingRequest {
 public:
  static constexpr int32_t REQUESTTIMEOUT = 30000;
  explicit CScenixWebRequest(scenix::Ref<RunableTaskExecutor> executor);
};

// A slow but steady download never times out.
class CScenixWebRequestReadTimout : public StreamingRequest {
 public:
  static constexpr int32_t REQUESTTIMEOUT = 5000;
  explicit CScenixWebRequestReadTimout(scenix::Ref<RunableTaskExecutor> executor);
};

}  // namespace Druv::Base
