#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/asset/asset.h"

namespace scenix {

// The asset that lists all bundles, their dependencies and variants. What it says of a bundle that
// it doesn't know is empty.
class BundleManifest final : public Asset {
 public:
  struct Bundle {
    std::string name;
    std::string hash;  // 32 hexadecimal digits
    bool isVariant = false;
    std::vector<uint32_t> dependencies;  // places in the list of bundles
  };

  BundleManifest() = default;
  // Throws Error when a dependency is no bundle of the list.
  explicit BundleManifest(std::vector<Bundle> bundles);

  std::vector<std::string> GetAllBundles() const;
  std::vector<std::string> GetAllBundlesWithVariant() const;
  std::vector<std::string> GetDirectDependencies(std::string_view bundle) const;
  // Also those of the dependencies, the nearest first, without the bundle itself.
  std::vector<std::string> GetAllDependencies(std::string_view bundle) const;
  std::string GetBundleHash(std::string_view bundle) const;

  // The form in which a bundle holds it.
  static Bytes Pack(const std::vector<Bundle>& bundles);
  static std::vector<Bundle> Unpack(const Bytes& bytes);

 private:
  const Bundle* Find(std::string_view name) const;

  std::vector<Bundle> bundles_;
  std::unordered_map<std::string_view, uint32_t> places_;
};

}  // namespace scenix
