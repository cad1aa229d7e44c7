#pragma once

#include <filesystem>
#include <string>

namespace scenix::pack {

// Packs the sources of one mini-game's bundles (sources.h) as its host fetches them from `output`:
//
//   NAME_minigame_manifest_VERSION.json     NAME is that of `source`, and of the game's entry class
//   AssetBundles/WebGL/ui/main_HASH         the hash stands before an extension
//
// Its bundles may refer to each other only.
void PackMiniGame(const std::filesystem::path& source, const std::filesystem::path& output,
                  const std::string& version);

}  // namespace scenix::pack
