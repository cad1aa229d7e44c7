/*
 * Sets up one fetch over several addresses of the same file. Addresses that fail the server check
 * are dropped before the fetch learns of them, so `take` sees answers to the remaining ones only.
 */
#include "launch/fetch/multi_fetch.h"

#include <algorithm>
#include <iterator>

#include "assets/download/proven_server.h"
#include "net/http/vezi_diva.h"

namespace Launch {

using global::VeziDiva;

scenix::SharedRef<VeziDiva> FetchFromAny(const std::string& key,
                                         const std::vector<std::string>& urls, int32_t timeout,
                                         std::function<bool(const FetchedFile&)> take) {
  const auto fetch = std::make_shared<VeziDiva>();
  fetch->timeout = timeout;
  fetch->accept = [take = std::move(take)](const VeziDiva::Response& answer) {
    return take({answer->url, answer->data()});
  };
  std::vector<std::string> proven;
  std::ranges::copy_if(urls, std::back_inserter(proven), &Druv::Base::CheckProvenServer);
  // The fetch is returned without being started, so `take` is never called and the caller still
  // gets an object, not null.
  if (proven.empty()) return fetch;
  fetch->SetUrls(key, proven);
  fetch->Start();
  return fetch;
}

void StopAsking(VeziDiva& fetch) {
  // Only sets a flag, so `take` must be ready for a late answer.
  fetch.finish = true;
}

}  // namespace Launch
