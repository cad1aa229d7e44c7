#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/bytes.h"
#include "engine/object/shared_ref.h"

namespace global {
class VeziDiva;
}

namespace Launch {

struct FetchedFile {
  std::string url;  // that answered
  scenix::Bytes content;
};

// Asks all addresses of one file at once, and those that fail again, until `take` has accepted an
// answer. Only proven servers are asked (proven_server.h). `timeout`: seconds for each request.
// Main thread.
scenix::SharedRef<global::VeziDiva> FetchFromAny(const std::string& key,
                                                 const std::vector<std::string>& urls,
                                                 int32_t timeout,
                                                 std::function<bool(const FetchedFile&)> take);

// No further request is sent. One that is under way may still be answered.
void StopAsking(global::VeziDiva& fetch);

}  // namespace Launch
