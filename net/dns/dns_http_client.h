#pragma once

#include <cstdint>
#include <string>

#include "engine/frame/routine.h"
#include "net/dns/dns_entity.h"

namespace Kelvo::Network::DNS {

// One query to a resolver. Each routine calls back exactly once, before its end. Main thread.
class DNSHttpClient {
 public:
  using DNSRequestCallback = scenix::Delegate<void(bool success, const MaybeText& responseData,
                                                   const MaybeText& errorMsg)>;

  static inline bool ForceSslStream = false;  // the phones' way on every platform

  // `timeout` in seconds.
  static scenix::Routine SendDNSRequest(std::string url, DNSRequestCallback callback,
                                        int32_t timeout);
  // Succeeds with a status of 200 to 299 only.
  static scenix::Routine SendDNSRequestViaSslStream(std::string url, DNSRequestCallback callback,
                                                    int32_t timeout);
  // Succeeds with any status.
  static scenix::Routine SendDNSRequestViaScenixWebRequest(std::string url,
                                                           DNSRequestCallback callback,
                                                           int32_t timeout);
  static bool ShouldUseSslStream();
};

bool IsHttps(const std::string& url);
bool IsPhone();

}  // namespace Kelvo::Network::DNS
