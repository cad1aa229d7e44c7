#pragma once

#include <cstdint>
#include <string>

#include "engine/scene/component.h"
#include "net/requests/script_requests.h"

namespace Druv::Script {

// Fetches a text, such as the notice board, for the scripts. After a failure it is what has
// arrived. Main thread.
class Notice : public scenix::Component {
 public:
  struct UrlItem {
    std::string url;
    TextCallback luaGetJsonCallback;
  };

  // The answer comes even if this component ends before, as long as the scripts run.
  void GetJson(const std::string& url, const TextCallback& callback);
  scenix::Routine ReqGetJson(int32_t index);

  scenix::OrderedMap<int32_t, UrlItem> requestList;  // those that wait, by their number
  int32_t requestIndex = 0;
};

}  // namespace Druv::Script
