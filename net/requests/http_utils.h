#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "core/runtime/component_singleton.h"
#include "net/requests/script_requests.h"

namespace Druv::Script {

// GET and form POST for the scripts, each tried once and reported in full. While UseDNSOptimize
// holds, they go to HttpUtilsWithDNS instead. An empty URL, or a body that is no list of pairs, is
// refused without a callback. Main thread.
class HttpUtils : public Singleton<HttpUtils> {
 public:
  static bool UseDNSOptimize();

  void Get(const std::string& url, int32_t timeout, const OutcomeCallback& callback);
  // Throws Error for a key that is absent or comes twice.
  void Post(const std::string& url, int32_t timeout, const FormBody& body,
            const OutcomeCallback& callback);
  // Blocks until the data has left, 3 s at most, and tells only that: not what the server made of
  // it.
  void ReqPostBytes(const std::string& uri, const MaybeBytes& data, const FlagCallback& callback);

  scenix::Routine InternalSend(scenix::SharedRef<scenix::WebRequest> request,
                               OutcomeCallback callback);
};

}  // namespace Druv::Script
