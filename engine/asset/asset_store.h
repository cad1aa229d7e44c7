#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/asset/asset_maker.h"
#include "engine/asset/bundle_file.h"

namespace scenix {

// The assets of one container. Each is made when it is first asked for, and stays the same until it
// is destroyed. Main thread.
class AssetStore {
 public:
  using Resolver = std::function<Ref<Object>(std::string_view reference)>;

  AssetStore(std::shared_ptr<const BundleFile> file, Resolver resolver);

  const std::shared_ptr<const BundleFile>& GetFile() const noexcept { return file_; }

  // Reads an asset's content, on any thread. Throws Error when it is damaged.
  static StoredAsset Read(const BundleFile& file, size_t place);

  bool IsMade(size_t place) const noexcept { return assets_[place].operator bool(); }
  // Absent after one log line when the content is no asset. Reads it unless `stored` is given.
  Ref<Object> Get(size_t place, std::optional<StoredAsset> stored = {});
  void EndAll();

 private:
  std::shared_ptr<const BundleFile> file_;
  Resolver resolver_;
  std::vector<Ref<Object>> assets_;  // by place in the file's index
  std::vector<size_t> making_;
};

}  // namespace scenix
