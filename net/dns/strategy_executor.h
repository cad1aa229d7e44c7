#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/base/bytes.h"
#include "engine/frame/routine.h"
#include "net/dns/dns_config.h"
#include "net/dns/dns_entity.h"

namespace Kelvo::Network::DNS {

class KelvoScenixDNSApi;

// Sends a request of KelvoScenixDNSApi to its host's name, to the resolved addresses, or to both in
// the strategy's order, and calls back exactly once. An answer with any status is a success and
// ends the attempts.
class KelvoDNSStrategyExecutor {
 public:
  using RequestCallback = scenix::Delegate<void(
      bool success, const MaybeText& responseBody, int64_t httpCode,
      const std::optional<TextMap>& responseHeaders, const MaybeText& errorMsg)>;

  struct Request {
    std::string url;
    std::string method;  // empty: "GET"
    scenix::Bytes body;
    TextMap headers;
    int32_t timeout;   // seconds, for each attempt and for resolving
    int32_t maxRetry;  // further attempts at the name, when that is all there is
    RequestCallback callback;
  };

  // Of one attempt.
  struct HttpResult {
    bool IsNetworkSuccess = false;
    bool IsHttpSuccess = false;
    MaybeText Body = {};
    int64_t HttpCode = 0;
    std::optional<TextMap> Headers = {};
    MaybeText Error = {};
  };

  explicit KelvoDNSStrategyExecutor(KelvoScenixDNSApi& api) : api_(api) {}

  // To be run on the facade.
  scenix::Routine ExecuteRequest(Request request, DNSStrategy strategy);
  static void InvokeCallback(const RequestCallback& callback, const HttpResult& result);

 private:
  static const bool kSteps;

  // These are only waited for by ExecuteRequest, which holds what they refer to.
  scenix::Routine ExecuteDisable(const Request& request);
  scenix::Routine ExecuteFixedInterval(const Request& request);
  scenix::Routine ExecuteOnFailure(const Request& request);

  KelvoScenixDNSApi& api_;
};

// Waits until `flag` is set, for `seconds` of unscaled time at most.
scenix::Routine WaitUnscaled(const bool& flag, float seconds);

}  // namespace Kelvo::Network::DNS
