#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>

#include "net/http/http_request.h"

namespace scenix {
class WebStream;
}

namespace Druv::Base {

// The backend that needs no frames: a worker reads the answer over HTTP/1.0 and calls the handler.
// Only a whole answer with status 200 is a success. `timeout` bounds each read of the body;
// whatever it is, REQUESTTIMEOUT without a chunk ends the request. Release and GetProgress: any
// thread.
class CHTTPWebRequest : public IRequest, public std::enable_shared_from_this<CHTTPWebRequest> {
 public:
  static constexpr int32_t BUFFER_SIZE = 131072;
  static constexpr int32_t REQUESTTIMEOUT = 30000;  // milliseconds

  bool Request(EMHTTP_METHOD requestType, const std::string& strFileUrl,
               const scenix::SharedRef<HTTP_Response_Handler>& handler, int32_t timeout,
               const std::string& hostName) override;
  void Release() override;
  float GetProgress() override;

 private:
  scenix::SharedRef<HTTP_Response_Handler> TakeHandler();

  // On the worker.
  void Run(int32_t timeout);
  bool ReadHead(std::optional<scenix::WebStream>& stream);
  void ReadBody(scenix::WebStream& stream, int32_t timeout);
  bool Deliver(const scenix::Bytes& data, uint32_t size);
  void Fail(uint32_t code, const std::string& reason);
  void FailReceiving(const char* step, const std::exception& error);
  void FailSilent();
  template <class F>
  void Tell(const F& call);

  std::string m_strFileUrl;  // these two don't change once the worker runs
  std::string m_hostName;
  std::recursive_mutex mutex_;  // held while the handler is called, so that Release comes after
  scenix::SharedRef<HTTP_Response_Handler> m_pHandler;
  std::stop_source released_;
  std::atomic<int64_t> m_totalByteLength = 0;
  std::atomic<int64_t> m_downloadedLenth = 0;
};

}  // namespace Druv::Base
