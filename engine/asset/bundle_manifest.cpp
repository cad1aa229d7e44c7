/*
 * Turns the packed list of bundles into an asset that can be asked about dependencies, variants
 * and hashes. When a stored manifest is made, its bytes go through Unpack into a plain list, and
 * the constructor indexes that list by name and checks its dependencies. The queries then look a
 * name up with Find and follow dependency numbers straight into the list without checking them
 * again. Pack writes the fields in the order in which Unpack reads them, so a change to one needs
 * the same change in the other.
 */
#include "engine/asset/bundle_manifest.h"

#include <algorithm>
#include <cstring>
#include <unordered_set>
#include <utility>

#include "engine/asset/asset_maker.h"
#include "engine/asset/bundle_file.h"
#include "engine/base/byte_stream.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

const auto kBundleManifest = Register<BundleManifest, Asset>()
                                 .Method<&BundleManifest::GetAllBundles>()
                                 .Method<&BundleManifest::GetAllBundlesWithVariant>()
                                 .Method<&BundleManifest::GetDirectDependencies>()
                                 .Method<&BundleManifest::GetAllDependencies>()
                                 .Method<&BundleManifest::GetBundleHash>();

Object* MakeManifest(StoredAsset stored) {
  auto* manifest = Create<BundleManifest>(BundleManifest::Unpack(stored.bytes));
  manifest->SetName(stored.name);
  return manifest;
}
const bool kMaker = RegisterAssetMaker(asset_kind::kManifest, {nullptr, &MakeManifest});

}  // namespace

// The keys of places_ are views of the names held in bundles_, so the list must not be changed
// once this has run. Of two bundles with one name, emplace keeps the first, and Find never gives
// the second.
BundleManifest::BundleManifest(std::vector<Bundle> bundles) : bundles_(std::move(bundles)) {
  places_.reserve(bundles_.size());
  for (uint32_t place = 0; place < bundles_.size(); ++place) {
    places_.emplace(bundles_[place].name, place);
    for (const uint32_t dependency : bundles_[place].dependencies) {
      // With three bundles, 0 to 2 pass and 3 throws. The queries index bundles_ with these
      // numbers unchecked.
      if (dependency >= bundles_.size()) {
        throw Error(bundles_[place].name + " depends on a bundle that isn't listed");
      }
    }
  }
}

const BundleManifest::Bundle* BundleManifest::Find(std::string_view name) const {
  const auto found = places_.find(name);
  return found == places_.end() ? nullptr : &bundles_[found->second];
}

std::vector<std::string> BundleManifest::GetAllBundles() const {
  std::vector<std::string> names;
  for (const Bundle& bundle : bundles_) names.push_back(bundle.name);
  return names;
}

std::vector<std::string> BundleManifest::GetAllBundlesWithVariant() const {
  std::vector<std::string> names;
  for (const Bundle& bundle : bundles_) {
    if (bundle.isVariant) names.push_back(bundle.name);
  }
  return names;
}

std::vector<std::string> BundleManifest::GetDirectDependencies(std::string_view bundle) const {
  std::vector<std::string> names;
  if (const Bundle* found = Find(bundle)) {
    for (const uint32_t place : found->dependencies) names.push_back(bundles_[place].name);
  }
  return names;
}

std::vector<std::string> BundleManifest::GetAllDependencies(std::string_view bundle) const {
  const Bundle* found = Find(bundle);
  if (found == nullptr) return {};
  // This list is both queue and result, and it grows while it is walked, hence the index instead
  // of an iterator. If A needs B and C, B needs D, and D needs A, it becomes A, B, C, D, and the
  // answer is B, C, D. The set of known bundles ends such a circle.
  std::vector<const Bundle*> reached = {found};
  std::unordered_set<const Bundle*> known = {found};
  for (size_t i = 0; i < reached.size(); ++i) {
    for (const uint32_t place : reached[i]->dependencies) {
      if (known.insert(&bundles_[place]).second) reached.push_back(&bundles_[place]);
    }
  }
  std::vector<std::string> names;
  for (size_t i = 1; i < reached.size(); ++i) names.push_back(reached[i]->name);
  return names;
}

std::string BundleManifest::GetBundleHash(std::string_view bundle) const {
  const Bundle* found = Find(bundle);
  return found == nullptr ? std::string() : found->hash;
}

Bytes BundleManifest::Pack(const std::vector<Bundle>& bundles) {
  ByteWriter writer;
  writer.Number(static_cast<uint32_t>(bundles.size()));
  for (const Bundle& bundle : bundles) {
    writer.Text(bundle.name);
    writer.Text(bundle.hash);
    writer.Number(static_cast<uint8_t>(bundle.isVariant));
    writer.Number(static_cast<uint32_t>(bundle.dependencies.size()));
    for (const uint32_t place : bundle.dependencies) writer.Number(place);
  }
  return writer.Take();
}

std::vector<BundleManifest::Bundle> BundleManifest::Unpack(const Bytes& bytes) {
  ByteParser parser(bytes);
  const auto count = parser.Number<uint32_t>();
  constexpr size_t kLeast = 9;  // bytes for a bundle: a damaged count claims no more memory
  std::vector<Bundle> bundles;
  // Only the reservation is limited: 900 bytes reserve room for at most 100 bundles, while the
  // loop still goes by the count.
  bundles.reserve(std::min<size_t>(count, bytes.size() / kLeast));
  while (bundles.size() < count) {
    Bundle& bundle = bundles.emplace_back();
    bundle.name = parser.Text();
    bundle.hash = parser.Text();
    bundle.isVariant = parser.Number<uint8_t>() != 0;
    const auto places = parser.Raw(sizeof(uint32_t) * parser.Number<uint32_t>());
    bundle.dependencies.resize(places.size() / sizeof(uint32_t));
    // The bytes needn't be aligned for uint32_t, so they are copied instead of read in place.
    // Without dependencies both pointers may be null, which memcpy doesn't allow even for a length
    // of zero.
    if (!places.empty()) std::memcpy(bundle.dependencies.data(), places.data(), places.size());
  }
  return bundles;
}

}  // namespace scenix
