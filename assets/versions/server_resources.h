#pragma once

#include <optional>
#include <string>

namespace Druv::Base {

// What was settled about the current game server's own resources. SplitServerResVerMgr writes it,
// and the bundle manager reads it. Main thread.
struct ServerResources {
  static inline std::optional<std::string> LocalUpdateJson;  // the server's own update file
  static inline std::string UseSeMark;                       // the mark whose lists are in use
};

}  // namespace Druv::Base
