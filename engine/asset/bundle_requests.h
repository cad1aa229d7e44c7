#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/asset/asset_bundle.h"
#include "engine/asset/asset_store.h"

namespace scenix {

// The two kinds of loading. Read does what needs no objects, on any thread; Finish then makes the
// objects on the main thread. A blocking load is both in one call.

class CreateRequest final : public BundleCreateRequest {
 public:
  CreateRequest(std::string_view path, uint32_t checksum, uint64_t offset)
      : name_(path), checksum_(checksum), offset_(offset) {}
  CreateRequest(Bytes content, uint32_t checksum);

  void Read() noexcept;
  void Finish();

  bool IsDone() const override { return done_; }
  Ref<AssetBundle> GetBundle() const override { return bundle_; }

 private:
  const std::string name_;  // for messages
  const uint32_t checksum_;
  const uint64_t offset_ = 0;
  SharedRef<const ByteSource> source_;
  SharedRef<const BundleFile> file_;
  std::vector<BundleFile::Scene> scenes_;
  std::string fault_;
  Ref<AssetBundle> bundle_;
  bool done_ = false;
};

class AssetRequest final : public BundleAssetRequest {
 public:
  // The assets of that name, or all without one.
  explicit AssetRequest(AssetBundle& bundle, std::optional<std::string_view> name = {},
                        const Class* type = nullptr);

  void Read() noexcept;
  void Finish();

  bool IsDone() const override { return done_; }
  Ref<Object> GetAsset() const override { return asset_; }
  const std::vector<Ref<Object>>& GetAllAssets() const override { return all_; }

 private:
  // An asset that is wanted, or that one before it refers to.
  struct Part {
    Ref<AssetBundle> bundle;
    SharedRef<const BundleFile> file;
    size_t place;
    bool isMade;
    std::optional<StoredAsset> stored = {};
  };
  void Add(AssetBundle& bundle, size_t place);
  void AddReferences();

  const Ref<AssetBundle> bundle_;
  const Class* const type_;
  const bool wantsAll_;
  std::vector<Part> parts_;
  size_t wanted_;  // the first parts
  std::string fault_;
  Ref<Object> asset_;
  std::vector<Ref<Object>> all_;
  bool done_ = false;
};

}  // namespace scenix
