#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/bytes.h"
#include "engine/object/shared_ref.h"

namespace Druv::Base {

// The backends that can carry a GET.
enum class EMHTTP_METHOD : int32_t {
  EMHTTP_METHOD_WWW,
  EMHTTP_METHOD_HTTPWEB,
  EHHTTP_METHOD_SCENIXWEB,
  EHHTTP_METHOD_SCENIXWEB_TIMEOUT,
  EMHTTP_MAX
};

// The code of OnError for time-outs and for all failures of the WWW backend; others have 0 or the
// answer's status.
constexpr uint32_t kHttpTimeoutCode = 6;

class HTTP_Response_Handler;

// A backend. One serves one request and lives in a shared_ptr.
class IRequest {
 public:
  virtual ~IRequest() = default;

  // False when it couldn't begin. `timeout` in seconds, below 0 the backend's own; a `hostName`
  // goes out as the "Host" line.
  virtual bool Request(EMHTTP_METHOD requestType, const std::string& strFileUrl,
                       const scenix::SharedRef<HTTP_Response_Handler>& handler, int32_t timeout,
                       const std::string& hostName) = 0;
  // Completes the handler, once, and ignores what still arrives.
  virtual void Release() = 0;
  virtual float GetProgress() = 0;
};

// What a backend reports to, on the backend's thread: Init, perhaps ReceiveDownloadLength, any
// number of OnDataStream, perhaps OnResponse and OnError, and one CompleteTask. The request has
// failed when there was an OnError.
class HTTP_Response_Handler {
 public:
  virtual ~HTTP_Response_Handler() = default;

  // The whole content, part of which may have come as chunks; without content only the end.
  virtual void OnResponse(const scenix::Bytes& pContent, uint32_t dwLen,
                          const std::string& url) = 0;
  virtual void OnError(uint32_t dwError, const std::string& err, const std::string& url) = 0;
  virtual void OnLocation(const std::string& new_url, const std::string& url) = 0;
  // A chunk, in a buffer that is used again; without data only the progress.
  virtual bool OnDataStream(const scenix::Bytes& pData, uint32_t dwLen, float fProgress,
                            const std::string& url) = 0;
  virtual EMHTTP_METHOD GetCurrentHttpMethod() = 0;
  virtual std::string GetDesc() = 0;  // one line for logs
  virtual void ReceiveDownloadLength(int64_t m_totalByteLength, const std::string& contentType,
                                     const std::string& url) = 0;
  virtual void Init(const std::vector<scenix::SharedRef<IRequest>>& args) = 0;  // the backend
  virtual void CompleteTask() = 0;
};

}  // namespace Druv::Base
