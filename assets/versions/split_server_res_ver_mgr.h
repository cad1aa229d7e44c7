/*
 * Declares static access to the mark and the optional update text.
 */
#pragma once

#include <optional>
#include <string>

namespace Druv::Base {

class SplitServerResVerMgr {
 public:
  static std::string UseSeMark();
  static std::optional<std::string> GetLocalUpdateJson();
};

}  // namespace Druv::Base
