#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/ordered_map.h"

namespace MiniGame::Preload {

// The manifest as its file has it; bundles are known by their place in the first list.
//
//   {"assetbundles": ["ui/main", "art"], "versionhashs": ["9f2c", "07d1"], "dependencies": {"0":
//   [1]}}
struct MiniGameManifestJson {
  explicit MiniGameManifestJson(std::string_view text);

  std::vector<std::string> assetbundles;
  std::vector<std::string> versionhashs;
  scenix::OrderedMap<std::string, std::vector<int64_t>> dependencies;
};

// The bundles of one mini-game.
class MiniGameManifest {
 public:
  // Throws Error for a text that is no manifest, and for bundles that depend on themselves.
  explicit MiniGameManifest(std::string_view text);

  std::vector<std::string> assetbundles;
  scenix::OrderedMap<std::string, std::string> versionhashs;
  scenix::OrderedMap<std::string, std::vector<std::string>> dependencies;

  // The file on the server: "fx/hit_9f2c.bundle". Throws Error for a bundle without a hash.
  std::string GetABNameWitchHash(const std::string& assetbundleName) const;

 private:
  const std::string& NameAt(int64_t index) const;
  void RefuseRings() const;
};

}  // namespace MiniGame::Preload
