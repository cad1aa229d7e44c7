/*
 * Serves assets by path from one open container at a time. Open hands its scenes to Scenes and
 * indexes the other entries by path; LoadOne looks a path up there and has the store fetch that
 * place. Scenes and the store get LoadOne too.
 */
#include <exception>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include <malloc.h>

#include "engine/asset/asset.h"
#include "engine/asset/asset_store.h"
#include "engine/scene/scenes.h"

namespace scenix {

namespace {

std::optional<AssetStore> store;
// The keys are views of the entries' names, so they are cleared before the store goes.
std::unordered_map<std::string_view, size_t> places;  // by path

Ref<Object> LoadOne(std::string_view path) {
  const auto found = places.find(path);
  return found == places.end() ? Ref<Object>() : store->Get(found->second);
}

}  // namespace

Ref<Object> Resources::Load(std::string_view path) {
  return LoadOne(path);
}

void Resources::Open(SharedRef<const ByteSource> container) {
  // Opening and reading come before Close, so a damaged container throws while the previous one is
  // still usable.
  auto file = BundleFile::Open(std::move(container));
  auto scenes = file->ReadScenes();

  Close();
  for (auto& [path, text] : scenes) Scenes::AddSource(path, std::move(text), &LoadOne);
  const auto& entries = file->GetEntries();
  for (size_t place = 0; place < entries.size(); ++place) {
    if (entries[place].kind != asset_kind::kScene) places.emplace(entries[place].name, place);
  }
  store.emplace(std::move(file), &LoadOne);
}

void Resources::Close() {
  if (!store) return;
  for (const BundleFile::Entry& entry : store->GetFile()->GetEntries()) {
    if (entry.kind == asset_kind::kScene) Scenes::RemoveSource(entry.name);
  }
  store->EndAll();
  places.clear();
  store.reset();
}

void Resources::ReleaseUnused() {
  ::malloc_trim(0);
}

}  // namespace scenix
