/*
 * Packs every source bundle in turn, hands each to the taker with the MD5 of its bytes, and lists
 * name, hash and needs for the manifest.
 */
#include "pack/bundles.h"

#include "core/crypto/algorithm_utils.h"
#include "engine/asset/bundle_manifest.h"
#include "pack/dependencies.h"
#include "pack/sources.h"

namespace scenix::pack {

void PackBundles(const std::filesystem::path& folder, const std::string& manifestName,
                 const BundleTaker& take) {
  const auto pack = [&](const std::string& name, const std::vector<BundleContent>& contents) {
    PackedBundle packed = PackBundle(name, contents);
    // Taken before the bundle is moved into `take`.
    std::string hash = Druv::Common::AlgorithmUtils::HashMD5(packed.bytes);
    take(name, std::move(packed), hash);
    return hash;
  };
  const std::vector<SourceBundle> sources = FindBundles(folder);
  // Built from all sources before the first is packed, since a bundle may need a later one.
  const Dependencies dependencies(sources);
  std::vector<BundleManifest::Bundle> listed;
  for (const SourceBundle& source : sources) {
    std::vector<BundleContent> contents = source.Read();
    std::vector<uint32_t> needed = dependencies.Find(source, contents);
    listed.push_back(
        {source.name, pack(source.name, contents), source.isVariant, std::move(needed)});
  }
  // Comes last because it holds the hashes of all the others; its own goes only to the taker.
  pack(manifestName,
       {{std::string(asset_kind::kManifest), "manifest", BundleManifest::Pack(listed)}});
}

}  // namespace scenix::pack
