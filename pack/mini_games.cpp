/*
 * Packs each bundle below a source folder into a file that carries its MD5 hash in the name, then
 * writes a JSON manifest of names, hashes and dependencies, which are linked by a bundle's place
 * in the list.
 */
#include "pack/mini_games.h"

#include "core/crypto/algorithm_utils.h"
#include "engine/object/json.h"
#include "engine/object/value_cast.h"
#include "pack/dependencies.h"
#include "pack/output.h"
#include "pack/sources.h"

namespace scenix::pack {

namespace fs = std::filesystem;

void PackMiniGame(const fs::path& source, const fs::path& output, const std::string& version) {
  const std::vector<SourceBundle> bundles = FindBundles(source);
  const Dependencies dependencies(bundles);
  ValueList names, hashes;
  ValueMap needed;
  for (const SourceBundle& bundle : bundles) {
    std::vector<BundleContent> contents = bundle.Read();
    // The name is pushed further down, so names.size() is still this bundle's own place: "0" for
    // the first. Find comes before PackBundle so that the contents passed on carry the references
    // it notes.
    needed.Set(ToText(names.size()), ToValue(dependencies.Find(bundle, contents)));
    const Bytes packed = PackBundle(bundle.name, contents).bytes;
    const std::string hash = Druv::Common::AlgorithmUtils::HashMD5(packed);
    // An extension stays last: ui/main.ab becomes ui/main_HASH.ab.
    const fs::path name = bundle.name;
    WriteOutput(output / "AssetBundles/WebGL" / name.parent_path() /
                    Format("{0}_{1}{2}", name.stem().native(), hash, name.extension().native()),
                packed);
    names.push_back(bundle.name);
    hashes.push_back(hash);
  }
  const ValueMap manifest = {
      {"assetbundles", names}, {"versionhashs", hashes}, {"dependencies", needed}};
  WriteOutput(
      output / Format("{0}_minigame_manifest_{1}.json", source.filename().native(), version),
      WriteJson(manifest));
}

}  // namespace scenix::pack
