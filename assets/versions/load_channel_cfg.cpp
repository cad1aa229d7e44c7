/*
 * Looks up a number in the resource key's parameters, or 0 without an instance.
 */
#include "assets/versions/load_channel_cfg.h"

#include "core/config/res_key.h"

namespace Druv::Base {

int32_t LoadChannelCfg::TryGetResKeyInt(std::string_view key) {
  const auto parameters = Common::ResKey::Instance();
  return parameters ? parameters->GetInt(key) : 0;
}

}  // namespace Druv::Base
