#pragma once

#include <functional>
#include <memory>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/asset/asset_maker.h"
#include "engine/asset/bundle_file.h"

namespace scenix {

// The assets of one container. Each is made when it is first asked for, and stays the same until it
// is destroyed. Main thread.
class AssetStore {
 public:
  using Resolver = std::function<Ref<Object>(std::string_view reference)>;

  AssetStore(SharedRef<const BundleFile> file, Resolver resolver);

  const SharedRef<const BundleFile>& GetFile() const noexcept { return file_; }

  // Reads an asset's content, on any thread. Throws Error when it is damaged.
  static StoredAsset Read(const BundleFile& file, size_t place);

  bool IsMade(size_t place) const noexcept { return assets_[place].operator bool(); }

  // Makes the asset unless it is there. Absent after one log line when the content is no asset.
  Ref<Object> Get(size_t place);

  // Lays a content ready that was read already; Get reads what it doesn't find.
  void Offer(size_t place, StoredAsset stored) {
    offered_.insert_or_assign(place, std::move(stored));
  }
  void DropOffers() { offered_.clear(); }

  void EndAll();

 private:
  SharedRef<const BundleFile> file_;
  Resolver resolver_;
  std::vector<Ref<Object>> assets_;  // by place in the file's index
  std::unordered_map<size_t, StoredAsset> offered_;
  std::vector<size_t> making_;
};

}  // namespace scenix
