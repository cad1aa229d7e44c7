// Bundles that scripts open themselves.

#include <algorithm>

#include "assets/bundles/hash_lists.h"
#include "engine/asset/asset_bundle.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "platform/utility/utility.h"

namespace Druv::Script {

using scenix::Value;

// Picks from a script's table the names that the hash lists count as local, each once and in the
// order met. Entries that aren't text are passed over without an error.
Utility::Texts Utility::IsLocalFile(const Value& names) {
  Texts local;
  const auto consider = [&](const Value& entry) {
    const std::string* name = entry.AsText();
    // The search runs over the names already accepted, so a repeated local name skips the hash
    // lists, while a repeated name that isn't local is looked up again.
    if (name == nullptr || std::ranges::find(local, *name) != local.end()) return;
    if (Base::HashLists::IsLocalFile(*name)) local.push_back(*name);
  };
  const Value table = names.OpenTable();
  if (const scenix::ValueList* list = table.AsList()) {
    std::ranges::for_each(*list, consider);
  } else if (const scenix::ValueMap* sparse = table.AsMap()) {
    for (const auto& [key, entry] : *sparse) {
      // A table may also open as a map with text keys. An entry counts if its key reads as a
      // 32-bit integer, so "7" is taken and "count" is not.
      if (scenix::ParseInt32(key)) consider(entry);
    }
  } else {
    scenix::ThrowWrongValue("table of bundle names", names);
  }
  return local;
}

// Finds nothing, whatever is asked. The two outputs are cleared so that a caller who reuses its
// variables doesn't take an earlier path or bundle for this answer.
Utility::Asset Utility::LoadSimulate(const std::string&, const std::string&, const scenix::Class*,
                                     std::string& path, Bundle& bundle) {
  path.clear();
  bundle = nullptr;
  return nullptr;
}

// The answer is no list at all rather than an empty one, so a caller can tell it from a bundle
// without assets.
std::optional<std::vector<Utility::Asset>> Utility::LoadSimulateAllAssets(const std::string&,
                                                                          const scenix::Class*,
                                                                          std::string& path,
                                                                          Bundle& bundle) {
  path.clear();
  bundle = nullptr;
  return std::nullopt;
}

namespace {
const auto kBundles = scenix::Extend<Utility>()
                          .Field<&Utility::m_StreamingAssetsPath>()
                          .Field<&Utility::m_StreamingPathLength>()
                          .Field<&Utility::initAndroidAssetLoader>()
                          .Method<&Utility::GetAssetPath>()
                          .Method<&Utility::LoadStreamingAssets>()
                          .Method<&Utility::LoadStreamingAssetsByWWW>()
                          .Method<&Utility::LoadAssetFile>()
                          .Method<&Utility::LoadAssetFileAsync>()
                          .Method<&Utility::LoadAllAssetAsync>(Value())
                          .Method<&Utility::IsLocalFile>()
                          .Method<&Utility::LoadSimulate>()
                          .Method<&Utility::LoadSimulateAllAssets>();
}  // namespace

}  // namespace Druv::Script
