#pragma once

#include <string>
#include <string_view>

#include "engine/asset/bundle_file.h"
#include "engine/object/value.h"

namespace scenix::pack {

// A data asset of the class `type` whose field "keys" lists texts or bytes by name.
BundleContent MakeKeyStore(std::string name, std::string_view type, const ValueMap& values);

}  // namespace scenix::pack
