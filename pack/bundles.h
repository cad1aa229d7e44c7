#pragma once

#include <filesystem>
#include <functional>
#include <string>

#include "engine/asset/bundle_file.h"

namespace scenix::pack {

using BundleTaker =
    std::function<void(const std::string& name, PackedBundle bundle, const std::string& hash)>;

// Hands over each bundle that a folder of sources holds, and last the manifest of them all.
void PackBundles(const std::filesystem::path& folder, const std::string& manifestName,
                 const BundleTaker& take);

}  // namespace scenix::pack
