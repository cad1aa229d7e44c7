#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "engine/web/web_request.h"

namespace Druv::Base {

// What the parts of the bundle manager's start-up have in common.
struct StartUp {
  static constexpr int32_t kRounds = 6;  // over all hosts, before a run gives up

  static void Step(const std::string& title);  // marks a step for the log at the end
  static scenix::SharedRef<scenix::WebRequest> Get(const std::string& url, int32_t timeout);
  static bool IsGood(const scenix::WebRequest& request);
  static void TrackFetch(const std::string& event, const std::string& url, int32_t times,
                         const scenix::WebRequest* failed = nullptr);
};

}  // namespace Druv::Base
