/*
 * Picks a platform's folder by exact name, returning literals that outlive the argument.
 */
#include "core/util/platform_folder.h"

namespace Druv::Base {

std::string_view GetPlatformFolder(std::string_view platform) noexcept {
  for (std::string_view own : {"Windows", "OSX", "iOS", "WebGL"}) {
    if (platform == own) return own;
  }
  return "Android";
}

}  // namespace Druv::Base
