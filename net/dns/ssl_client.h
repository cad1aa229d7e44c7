#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <span>
#include <stop_token>
#include <string>

#include "engine/base/bytes.h"
#include "engine/frame/routine.h"
#include "net/dns/dns_entity.h"

namespace Kelvo::Network::DNS {

// One HTTP/1.1 exchange over a connection of its own, for small answers. The URL says where to
// connect, normally by address; `originalHost` is the name in the "Host" line, the TLS server name
// and the name that the certificate must be made for.
class KelvoDNSSslClient {
 public:
  struct HttpResult {
    bool Success = false;  // a whole answer with a status of 200 to 299
    int32_t HttpCode = 0;
    scenix::Bytes Data = {};
    std::string Body = {};  // the same as text
    TextMap Headers = {};
    MaybeText Error = {};
    int64_t ContentLength = 0;  // of Data
  };
  using Completion = scenix::Delegate<void(const HttpResult&)>;
  // Waits for at least one byte; 0 at the end of the stream. Throws Error when none comes.
  using Reader = std::function<size_t(std::span<uint8_t> buffer)>;

  // Runs the exchange on a worker and calls back once, on the main thread. `timeoutMs` bounds each
  // single wait; below 1 it is 30 s.
  static scenix::Routine SendRequest(std::string url, std::string originalHost, std::string method,
                                     TextMap headers, scenix::Bytes bodyData, int64_t timeoutMs,
                                     Completion callback);

  // The steps, for any thread. The first blocks, and throws Error for failures of socket and TLS.
  static HttpResult ExecuteRequest(const std::string& url, std::string originalHost,
                                   std::string method, const TextMap& headers,
                                   const scenix::Bytes& bodyData, std::chrono::milliseconds timeout,
                                   std::stop_token stop);
  static std::string BuildHttpRequest(const std::string& method, const std::string& pathAndQuery,
                                      const std::string& host, uint16_t port,
                                      const TextMap& headers, const scenix::Bytes& bodyData);
  // Throws Error for an answer of more than 64 MiB.
  static HttpResult ReadHttpResponse(const Reader& stream, bool headOnly = false);
};

}  // namespace Kelvo::Network::DNS
