#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/asset/bundle_file.h"
#include "pack/sources.h"

namespace scenix::pack {

// Finds out which bundles a bundle needs, by reading its templates, data assets and scenes as the
// client will.
class Dependencies {
 public:
  explicit Dependencies(const std::vector<SourceBundle>& bundles);

  // Their places in the list of bundles, in rising order. Notes in each content what it refers to.
  // Throws Error for a text that the client couldn't read, and for a reference to what isn't there.
  std::vector<uint32_t> Find(const SourceBundle& bundle,
                             std::vector<BundleContent>& contents) const;

 private:
  uint32_t FindBundle(std::string_view reference, const SourceBundle& bundle,
                      const BundleContent& from) const;
  std::vector<std::string> ListNames(const SourceBundle& bundle) const;

  const std::vector<SourceBundle>& bundles_;
  std::unordered_map<std::string_view, uint32_t> places_;
};

}  // namespace scenix::pack
