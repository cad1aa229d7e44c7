#include "engine/asset/asset_maker.h"

#include <unordered_map>

#include "engine/base/error.h"

namespace scenix {

namespace {

std::unordered_map<std::string_view, AssetMaker>& Makers() {
  static std::unordered_map<std::string_view, AssetMaker> makers;
  return makers;
}

}  // namespace

bool RegisterAssetMaker(std::string_view kind, AssetMaker maker) {
  return Makers().emplace(kind, maker).second;
}

Object* MakeAsset(std::string_view kind, StoredAsset stored) {
  const auto found = Makers().find(kind);
  if (found == Makers().end()) throw Error("there are no assets of the kind " + std::string(kind));
  return found->second(std::move(stored));
}

}  // namespace scenix
