#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "engine/base/bytes.h"

namespace scenix {

// Bundles that were downloaded by name and hash (engine/web/bundle_download.h), kept in a folder:
//
//   FOLDER/<the name up to its first ".">/<hash>/__data
//
// Any thread.
class BundleCache {
 public:
  // Keeps up to `limit` bytes in `folder`, with what it holds already. Nothing is kept before.
  static void SetUp(const std::filesystem::path& folder, uint64_t limit);
  static void Close();

  // The file of a bundle, which counts as used by this; none when it isn't kept.
  static std::optional<std::filesystem::path> Find(std::string_view name, std::string_view hash);

  // Keeps a bundle. To make room, the files that were used longest ago go, but none of the bundles
  // `inUse`. None when there is no cache or not enough room, or when writing fails, which is
  // logged.
  static std::optional<std::filesystem::path> Store(std::string_view name, std::string_view hash,
                                                    const Bytes& content,
                                                    const std::set<std::string>& inUse);

  static void Remove(std::string_view name, std::string_view hash);
};

}  // namespace scenix
