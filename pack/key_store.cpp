/*
 * Turns a map into the JSON text of a data asset, with one pair of key and value in a list for
 * each entry.
 */
#include "pack/key_store.h"

#include "engine/object/json.h"

namespace scenix::pack {

BundleContent MakeKeyStore(std::string name, std::string_view type, const ValueMap& values) {
  ValueList keys;
  for (const auto& [key, value] : values) keys.push_back(ValueMap{{"key", key}, {"value", value}});
  const std::string text =
      WriteJson(ValueMap{{"class", type}, {"fields", ValueMap{{"keys", std::move(keys)}}}});
  return {std::string(asset_kind::kData), std::move(name), Bytes(text.begin(), text.end())};
}

}  // namespace scenix::pack
