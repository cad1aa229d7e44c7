#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "pack/settings.h"

namespace scenix::pack {

// Makes the launcher's files, which both ship and are served, from a folder with
//
//   metas/     images of metadata, loaded in the order of their names (engine/code/code_loader.h)
//   datas/     images of assemblies, loaded after them in the same way
//   bundles/   sources of the launcher's own bundles (sources.h), such as scenes that scripts load
//
// `url` is where the folder `served` will be found.
void WriteLauncherFiles(const std::filesystem::path& source, const Settings& settings,
                        const std::filesystem::path& shipped, const std::filesystem::path& served,
                        const std::string& url);

}  // namespace scenix::pack
