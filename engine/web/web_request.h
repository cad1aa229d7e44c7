#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/bytes.h"
#include "engine/frame/routine.h"

namespace scenix {

// What to ask for. `url` may be http, https, file, a plain absolute path or a path into the shipped
// package.
struct WebRequestOptions {
  std::string method = "GET";
  std::string url;
  // Sends the request to this address instead, while the Host line, the TLS server name and the
  // certificate check keep the URL's host.
  std::string connectTo;
  std::vector<std::pair<std::string, std::string>> headers;
  Bytes body;
  int timeoutSeconds = 0;  // for the whole request; 0: none
  // When set, gets the body piece by piece on the main thread instead of GetBody; false aborts.
  std::function<bool(const uint8_t* data, size_t size)> sink;
};

enum class WebResult { Running, Success, ConnectionError, ProtocolError, DataError };

// One HTTP exchange, run in the background by the engine and polled from the main thread. Letting
// go of the last pointer to a running request aborts it. Certificates are always checked.
class WebRequest : public AsyncOperation {
 public:
  static std::shared_ptr<WebRequest> Send(WebRequestOptions options);

  virtual void Abort() = 0;

  virtual WebResult GetResult() const = 0;
  virtual const std::string& GetUrl() const = 0;
  virtual float GetProgress() const = 0;  // 0 to 1; exactly 1 after a good end, also without a body
  virtual uint64_t GetDownloadedBytes() const = 0;
  virtual int64_t GetStatus() const = 0;  // 0 until there is an answer
  // Null while running and after success; else the transport's reason, or "404 Not Found".
  virtual const std::string* GetError() const = 0;
  // By name, whatever the case; null when the answer has none.
  virtual const std::string* GetHeader(std::string_view name) const = 0;
  virtual const Bytes& GetBody() const = 0;  // also readable after an HTTP error status
  virtual std::string GetText() const = 0;
};

}  // namespace scenix
