#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace scenix::pack {

// Packs a source folder:
//
//   pack.json      settings (settings.h); may be missing
//   bundles/       sources of bundles (sources.h)
//   minigames/     a folder of such sources for each mini-game (mini_games.h)
//   resources/     what Resources::Load finds
//   scenes/        the package's scenes: launch.scene.json
//   launch/        the hot-update code (launcher.h); may be missing
//   package/       files that ship as they are
//   package.json   switches of this package, which the updater reads
//   update.json    what the update file holds beside the addresses
//
// into `output`/package, which ships with the application, also as one archive,
// `output`/package.zip, and into `output`/server, which a web server serves at each of the
// addresses `servers`. The same sources give the same bytes.
//
// Throws Error naming the source or address that is wrong. `output` must be new, or hold nothing
// but what an earlier call made.
void Pack(const std::filesystem::path& source, const std::filesystem::path& output,
          const std::vector<std::string>& servers);

}  // namespace scenix::pack
