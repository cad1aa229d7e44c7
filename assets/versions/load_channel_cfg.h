/*
 * Gives static access to one integer parameter by its key.
 */
#pragma once

#include <cstdint>
#include <string_view>

namespace Druv::Base {

class LoadChannelCfg {
 public:
  static int32_t TryGetResKeyInt(std::string_view key);
};

}  // namespace Druv::Base
