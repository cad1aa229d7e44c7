#pragma once

#include <cstdint>
#include <string>

#include "net/requests/http_utils_with_dns.h"

// The routines behind the requests of HttpUtilsWithDNS. Each gives its outcome the shape that its
// callers in the scripts expect; these differ in where they say nil and where "".
namespace Druv::Script {

scenix::Routine GetWithRetry(std::string url, int32_t timeout, OutcomeCallback callback);
scenix::Routine PostWithRetry(std::string url, int32_t timeout, scenix::WebHeaders fields,
                              OutcomeCallback callback);
scenix::Routine GetRawWithRetry(std::string url, int32_t timeout, RawCallback callback);
scenix::Routine PostJsonWithRetry(std::string url, int32_t timeout, std::string json,
                                  RecordCallback callback);
scenix::Routine RequestRecordCoroutine(std::string url, int32_t timeout, TextCallback callback);
scenix::Routine RequestRecord_TimeoutCoroutine(std::string url, int32_t timeout,
                                               RecordCallback callback);
scenix::Routine PostBytesCoroutine(std::string url, MaybeBytes data, FlagCallback callback);
scenix::Routine ResolveAndReplaceIPCoroutine(std::string originalUrl,
                                             HttpUtilsWithDNS::ReplaceCallback callback,
                                             float timeout);

}  // namespace Druv::Script
