/*
 * Turns stored bytes into objects through a table of makers by kind. PrepareAsset does the part
 * that may run on a worker and keeps a failure as text; MakeAsset throws it later on the main
 * thread.
 */
#include "engine/asset/asset_maker.h"

#include <exception>
#include <unordered_map>
#include <utility>

#include "engine/base/error.h"

namespace scenix {

namespace {

std::unordered_map<std::string_view, AssetMaker>& Makers() {
  // Created on first use, because makers register while other globals are being initialised, in no
  // fixed order across files. The keys are views, so the text of a kind must outlive the table.
  static std::unordered_map<std::string_view, AssetMaker> makers;
  return makers;
}

const AssetMaker& Find(std::string_view kind) {
  const auto found = Makers().find(kind);
  if (found == Makers().end()) throw Error("there are no assets of the kind " + std::string(kind));
  return found->second;
}

}  // namespace

bool RegisterAssetMaker(std::string_view kind, AssetMaker maker) {
  // A second maker for a kind is ignored, and the result is false.
  return Makers().emplace(kind, maker).second;
}

StoredAsset PrepareAsset(std::string_view kind, std::string_view name, Bytes bytes) noexcept {
  StoredAsset stored{std::string(name), std::move(bytes)};
  try {
    if (const auto prepare = Find(kind).prepare) prepare(stored);
  } catch (const std::exception& error) {
    stored.fault = error.what();
  }
  return stored;
}

Object* MakeAsset(std::string_view kind, StoredAsset stored) {
  if (!stored.fault.empty()) throw Error(stored.fault);
  return Find(kind).make(std::move(stored));
}

}  // namespace scenix
