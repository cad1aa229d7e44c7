/*
 * Reads a manifest, in which bundles are known by number, into maps by bundle name, and builds the
 * server's file names from them. The JSON is first taken as it stands; then numbers become names,
 * and a number out of range is refused. RefuseRings comes last, as it needs the finished
 * dependencies.
 */
#include "minigames/host/manifest.h"

#include <algorithm>
#include <unordered_set>

#include "engine/base/text.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "minigames/host/catalogue.h"

namespace MiniGame::Preload {

using namespace scenix;

namespace {

// Of dependencies of dependencies. Loading goes down them by recursion.
constexpr int kDeepest = 200;

template <class T>
void AddOnce(OrderedMap<std::string, T>& map, const std::string& name, T item) {
  if (map.Contains(name)) throw Error("the manifest has " + name + " twice");
  map.Set(name, std::move(item));
}

}  // namespace

MiniGameManifestJson::MiniGameManifestJson(std::string_view text) {
  const Value json = ParseJson(text);
  if (json["assetbundles"].AsList() == nullptr) throw Error("the manifest has no assetbundles");
  assetbundles = FromValue<decltype(assetbundles)>(json["assetbundles"]);
  versionhashs = FromValue<decltype(versionhashs)>(json["versionhashs"]);
  dependencies = FromValue<decltype(dependencies)>(json["dependencies"]);
}

MiniGameManifest::MiniGameManifest(std::string_view text) {
  const MiniGameManifestJson json(text);
  assetbundles = json.assetbundles;
  versionhashs.Reserve(assetbundles.size());
  dependencies.Reserve(assetbundles.size());
  // A hash belongs to the bundle at the same place. One too many has no name and throws; one too
  // few passes here, and GetABNameWitchHash throws for the bundle left without.
  for (size_t i = 0; i < json.versionhashs.size(); ++i) {
    AddOnce(versionhashs, NameAt(static_cast<int64_t>(i)), json.versionhashs[i]);
  }
  for (const auto& [key, indices] : json.dependencies) {
    std::vector<std::string> names;
    for (const int64_t index : indices) names.push_back(NameAt(index));
    AddOnce(dependencies, NameAt(NumberFromKey(key)), std::move(names));
  }
  RefuseRings();
}

std::string MiniGameManifest::GetABNameWitchHash(const std::string& assetbundleName) const {
  const std::string* hash = versionhashs.Find(assetbundleName);
  if (hash == nullptr) throw Error("the manifest has no bundle " + assetbundleName);
  // For "fx/hit.bundle" the stem is 6 long, so "_9f2c" goes in before the dot; a name without an
  // extension gets it at the end.
  const size_t stem = zerk::MiniGameBase::WithoutExtension(assetbundleName).size();
  return std::string(assetbundleName).insert(stem, "_" + *hash);
}

const std::string& MiniGameManifest::NameAt(int64_t index) const {
  if (index < 0 || index >= std::ssize(assetbundles)) {
    throw Error(Format("the manifest has no bundle number {0}", index));
  }
  return assetbundles[static_cast<size_t>(index)];
}

// Each round takes away the bundles that need none of those which are left.
void MiniGameManifest::RefuseRings() const {
  std::unordered_set<std::string_view> left;
  for (const auto& [name, needed] : dependencies) left.insert(name);
  for (int round = 0; round < kDeepest && !left.empty(); ++round) {
    // Judged by this copy, a round takes off one level whatever the set's order, so rounds count
    // depth. If a needs b, and b needs c, which has no entry, b goes in the first round and a in
    // the second.
    const auto before = left;
    std::erase_if(left, [&](std::string_view name) {
      return std::ranges::none_of(*dependencies.Find(name),
                                  [&](const std::string& other) { return before.contains(other); });
    });
  }
  // What is left is in a ring, leads to one or is more than 200 levels deep; the Error is the
  // same.
  if (!left.empty()) throw Error(Format("the dependencies of {0} have no end", *left.begin()));
}

namespace {
const auto kManifest = Register<MiniGameManifest>()
                           .Constructor<std::string_view>()
                           .Field<&MiniGameManifest::assetbundles>()
                           .Field<&MiniGameManifest::versionhashs>()
                           .Field<&MiniGameManifest::dependencies>()
                           .Method<&MiniGameManifest::GetABNameWitchHash>();
}

}  // namespace MiniGame::Preload
