#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "core/runtime/static_cleanup.h"
#include "engine/object/value.h"
#include "net/http/http_request.h"

namespace Druv::Base {

// Collects the answer to one request in memory and calls its owner back once, on the main thread.
// The owner makes it there, in a shared_ptr. What it reads before the callback is what a worker has
// brought so far. It serves one request at a time: Init throws Error while another one runs.
class CCallbackResponse : public HTTP_Response_Handler,
                          public IStaticCleanup,
                          public std::enable_shared_from_this<CCallbackResponse> {
 public:
  using Callback =
      scenix::Delegate<void(const scenix::SharedRef<CCallbackResponse>& handler, bool success)>;

  EMHTTP_METHOD cMethod = EMHTTP_METHOD::EMHTTP_METHOD_WWW;
  Callback callback;
  std::string url;
  scenix::Value param;  // the owner's tag

  CCallbackResponse();

  scenix::Bytes data() const;
  std::string text();               // decoded at first use, by the answer's character set
  std::string error() const;        // "code|reason"; empty: none
  double timeSinceStartup() const;  // the request's age in seconds
  scenix::SharedRef<IRequest> GetRequest() const;  // while it runs

  virtual std::string GetText();
  std::string GetTextEncoder() const;  // the name of an encoding that the platform knows
  std::string ToString();
  void OnCallback(const scenix::SharedRef<CCallbackResponse>& cCallback, bool success);

  void OnResponse(const scenix::Bytes& pContent, uint32_t dwLen, const std::string& url) override;
  void OnError(uint32_t dwError, const std::string& err, const std::string& url) override;
  void OnLocation(const std::string& new_url, const std::string& url) override;
  bool OnDataStream(const scenix::Bytes& pData, uint32_t dwLen, float fProgress,
                    const std::string& url) override;
  EMHTTP_METHOD GetCurrentHttpMethod() override;
  std::string GetDesc() override;
  void ReceiveDownloadLength(int64_t total, const std::string& contentType,
                             const std::string& url) override;
  void Init(const std::vector<scenix::SharedRef<IRequest>>& args) override;
  void CompleteTask() override;

  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

 private:
  void CallOwner(const CCallbackResponse& named, bool success);
  void Append(const scenix::Bytes& from, size_t begin, size_t end);

  static inline int32_t _gid = 0;

  const int32_t _id;
  const double _start;
  mutable std::mutex mutex_;  // guards what follows; nothing is logged under it
  bool isServing_ = false;
  std::weak_ptr<IRequest> pRequest;
  int64_t m_totalByteLength = 0;
  int64_t m_nowLength = 0;
  std::string mContentType;
  scenix::Bytes _dataS;
  std::string _text;
  std::string _error;
};

}  // namespace Druv::Base
