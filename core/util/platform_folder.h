#pragma once

#include <string_view>

namespace Druv::Base {

// The folder that holds what belongs to a platform, such as its asset bundles: "Windows", "OSX",
// "iOS", "WebGL", and "Android" for every other platform.
std::string_view GetPlatformFolder(std::string_view platform) noexcept;

}  // namespace Druv::Base
