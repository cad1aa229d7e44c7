#include <unordered_map>

#include "engine/asset/asset.h"
#include "engine/asset/asset_maker.h"
#include "engine/asset/bundle_file.h"
#include "engine/base/log.h"
#include "engine/scene/scenes.h"

namespace scenix {

namespace {

struct Packaged {
  std::shared_ptr<const BundleFile> file;
  std::unordered_map<std::string_view, const BundleFile::Entry*> entries;
  std::unordered_map<std::string_view, Ref<Object>> assets;  // those made so far
};
Packaged packaged;

Ref<Object> LoadOne(std::string_view path) {
  return Resources::Load(path);
}

}  // namespace

void Resources::Open(std::shared_ptr<const ByteSource> container) {
  auto file = BundleFile::Open(std::move(container));
  std::vector<std::pair<std::string, Bytes>> scenes;
  for (const BundleFile::Entry& entry : file->GetEntries()) {
    if (entry.kind == asset_kind::kScene) scenes.emplace_back(entry.name, file->Read(entry));
  }
  Close();
  for (const BundleFile::Entry& entry : file->GetEntries()) {
    packaged.entries.emplace(entry.name, &entry);
  }
  packaged.file = std::move(file);
  for (const auto& [path, text] : scenes) {
    Scenes::AddSource(path, std::string(text.begin(), text.end()), &LoadOne);
  }
}

void Resources::Close() {
  const Packaged closed = std::exchange(packaged, {});
  for (const auto& [path, asset] : closed.assets) DestroyImmediate(asset);
  for (const auto& [path, entry] : closed.entries) {
    if (entry->kind == asset_kind::kScene) Scenes::RemoveSource(path);
  }
}

Ref<Object> Resources::Load(std::string_view path) {
  const auto found = packaged.entries.find(path);
  if (found == packaged.entries.end()) return {};
  const BundleFile::Entry& entry = *found->second;
  Ref<Object>& asset = packaged.assets[entry.name];
  if (asset) return asset;
  try {
    asset = MakeAsset(entry.kind, {entry.name, packaged.file->Read(entry),
                                   "the packaged resource " + entry.name, &LoadOne});
  } catch (const std::exception& error) {
    Log::Error("can't load the packaged resource {0}: {1}", path, error.what());
  }
  return asset;
}

}  // namespace scenix
