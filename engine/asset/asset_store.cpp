/*
 * Makes the assets of one bundle on demand and hands out the same object from then on. Get takes a
 * content that was offered, or reads it on the spot, and passes it to MakeAsset with the callbacks
 * that let it find other assets.
 */
#include "engine/asset/asset_store.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "engine/base/log.h"

namespace scenix {

AssetStore::AssetStore(SharedRef<const BundleFile> file, Resolver resolver)
    : file_(std::move(file)), resolver_(std::move(resolver)), assets_(file_->GetEntries().size()) {}

StoredAsset AssetStore::Read(const BundleFile& file, size_t place) {
  const BundleFile::Entry& entry = file.GetEntries()[place];
  return PrepareAsset(entry.kind, entry.name, file.Read(entry));
}

Ref<Object> AssetStore::Get(size_t place) {
  if (assets_[place]) return assets_[place];
  const BundleFile::Entry& entry = file_->GetEntries()[place];
  const auto isMaking = std::find(making_.begin(), making_.end(), place) != making_.end();
  making_.push_back(place);
  try {
    // Thrown only after the place was pushed, so that the pop below matches on this path too.
    if (isMaking) throw Error("it refers to itself");
    const auto offer = offered_.extract(place);
    StoredAsset stored = offer ? std::move(offer.mapped()) : Read(*file_, place);
    stored.source = Format("{0} of the bundle {1}", entry.name, file_->GetName());
    stored.assets = resolver_;
    // Fills the slot early: a nested Get for the same place then returns the object instead of
    // reporting a ring.
    stored.made = [this, place](const Ref<Object>& object) { assets_[place] = object; };
    // Holds the file weakly, so an asset that keeps this function doesn't keep its bundle's file
    // alive.
    stored.readAgain = [source = std::weak_ptr(file_), place] {
      const auto file = source.lock();
      if (!file) throw Error("its bundle was unloaded");
      return Read(*file, place);
    };
    assets_[place] = MakeAsset(entry.kind, std::move(stored));
  } catch (const std::exception& error) {
    Log::Error("can't load {0} of the bundle {1}: {2}", entry.name, file_->GetName(), error.what());
  }
  making_.pop_back();
  return assets_[place];
}

void AssetStore::EndAll() {
  for (const Ref<Object>& asset : assets_) DestroyImmediate(asset);
}

}  // namespace scenix
