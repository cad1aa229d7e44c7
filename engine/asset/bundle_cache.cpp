/*
 * Keeps downloaded bundles in a folder of limited size, with the file times as the only record of
 * use. Find renews the time of a file, and Store makes room by removing the files with the oldest
 * times. One mutex covers the settings and the changes to the folder, so SetUp has to come first
 * and lookups before it find nothing.
 */
#include "engine/asset/bundle_cache.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "engine/base/file.h"
#include "engine/base/log.h"

namespace scenix {

namespace {

namespace fs = std::filesystem;

std::mutex mutex;  // guards what follows, and the folder's changes
fs::path root;
uint64_t limit = 0;

fs::path FolderOf(std::string_view name) {
  // "ui.shop" and "ui.hall" share the folder "ui". A name without a dot is taken whole, as substr
  // accepts npos as a length.
  return JoinInside(root, name.substr(0, name.find('.')));
}

fs::path FileOf(std::string_view name, std::string_view hash) {
  return JoinInside(FolderOf(name), hash) / "__data";
}

struct Kept {
  fs::file_time_type used;
  fs::path path;
  uint64_t size;
};

std::vector<Kept> ListFiles() {
  std::vector<Kept> files;
  std::error_code error;
  for (fs::recursive_directory_iterator entry(root, error), end; entry != end;
       entry.increment(error)) {
    if (entry->path().filename() != "__data") continue;
    files.push_back({entry->last_write_time(error), entry->path(), entry->file_size(error)});
  }
  return files;
}

// Removes files until `size` more bytes fit. False when they can't.
bool MakeRoom(uint64_t size, const std::set<std::string>& inUse) {
  if (size > limit) return false;
  std::vector<Kept> files = ListFiles();
  uint64_t total = 0;
  for (const Kept& file : files) total += file.size;
  if (total + size <= limit) return true;

  // With a limit of 100, files of 60 and 30 and a new one of 20, the total of 110 is too much. If
  // the 60 were used longest ago, they go, and 50 fit.
  std::set<fs::path> spared;
  for (const std::string& name : inUse) spared.insert(FolderOf(name));
  std::sort(files.begin(), files.end(),
            [](const Kept& a, const Kept& b) { return a.used < b.used; });
  for (const Kept& file : files) {
    if (total + size <= limit) break;
    // Two levels above "__data" is the folder of the name, so every hash of a bundle in use is
    // spared.
    if (spared.contains(file.path.parent_path().parent_path())) continue;
    std::error_code error;
    // Only a removal that worked counts as room gained.
    if (fs::remove_all(file.path.parent_path(), error) > 0 && !error) total -= file.size;
  }
  return total + size <= limit;
}

}  // namespace

void BundleCache::SetUp(const fs::path& folder, uint64_t size) {
  std::lock_guard lock(mutex);
  root = folder.lexically_normal();
  limit = size;
}

void BundleCache::Close() {
  SetUp({}, 0);
}

std::optional<fs::path> BundleCache::Find(std::string_view name, std::string_view hash) try {
  std::lock_guard lock(mutex);
  if (root.empty()) return std::nullopt;
  fs::path file = FileOf(name, hash);
  // Marks the file as used and tests for it in one step: it throws when there is no such file.
  fs::last_write_time(file, fs::file_time_type::clock::now());
  return file;
} catch (const std::exception&) {  // no such file, or no name for one
  return std::nullopt;
}

std::optional<fs::path> BundleCache::Store(std::string_view name, std::string_view hash,
                                           const Bytes& content,
                                           const std::set<std::string>& inUse) try {
  std::lock_guard lock(mutex);
  if (root.empty()) return std::nullopt;
  fs::path file = FileOf(name, hash);
  if (!MakeRoom(content.size(), inUse)) return std::nullopt;
  WriteFileAtomic(file, content);
  return file;
} catch (const std::exception& error) {
  Log::Error("can't keep the bundle {0}: {1}", name, error.what());
  return std::nullopt;
}

void BundleCache::Remove(std::string_view name, std::string_view hash) {
  // Find takes the mutex itself, which can't be locked twice by one thread, so it must run before
  // the lock.
  const auto file = Find(name, hash);
  std::lock_guard lock(mutex);
  std::error_code ignored;
  if (file) fs::remove_all(file->parent_path(), ignored);
}

}  // namespace scenix
