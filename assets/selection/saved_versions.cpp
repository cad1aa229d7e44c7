/*
 * Finds, checks and deletes the file lists that stand for saved versions in the download cache. A
 * caller gets candidate numbers from Find and hands a list's path to Take, which reads it,
 * corrects the places of its bundles for the present package and makes sure that the manifest and
 * scripts can be had. A file that fails is remembered in a static set, so that Find and Has pass
 * over it until the Choice ends, and most failures also delete it. Before a new list is saved,
 * FlushBundles brings the bundles it names to the disk.
 */
#include "assets/selection/saved_versions.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

#include <fcntl.h>
#include <unistd.h>

#include "assets/bundles/base_loader.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/selection/old_res_version_manager.h"
#include "assets/versions/list_seal.h"
#include "core/config/season_manager.h"
#include "core/crypto/crc32.h"
#include "engine/base/error.h"
#include "engine/base/file.h"
#include "engine/base/format.h"
#include "engine/base/log.h"
#include "engine/base/text.h"

namespace Druv::Base {

using scenix::Log;
namespace fs = std::filesystem;

namespace {

using Place = OldResVersionManager::FILE_PATH_TYPE;

constexpr std::string_view kNames = "hashRemoteVirtualFile";
constexpr std::string_view kDigits = "0123456789";

// Works with error codes, so a missing or unreadable folder gives an empty or shortened result
// instead of a throw. The paths are collected before anyone acts on them, so callers may delete
// files while going through them. The order is whatever the file system gives.
std::vector<fs::path> ListLists() {
  std::vector<fs::path> lists;
  std::error_code error;
  fs::directory_iterator file(BundlePaths::GetHttpDownloadingPath(), error);
  for (; !error && file != fs::directory_iterator(); file.increment(error)) {
    const fs::path& path = file->path();
    if (path.filename().string().starts_with(kNames) && path.extension() == ".txt") {
      lists.push_back(path);
    }
  }
  return lists;
}

// The version in a file's name: the digits right behind the prefix.
std::optional<int32_t> VersionOf(std::string_view name, std::string_view prefix) {
  if (!name.starts_with(prefix)) return std::nullopt;
  name.remove_prefix(prefix.size());
  // With the prefix "hashRemoteVirtualFile", the name "hashRemoteVirtualFile12.txt" leaves
  // "12.txt" and gives 12. "hashRemoteVirtualFile_s3_6.txt" leaves "_s3_6.txt", which has no
  // digits in front, so lists with a mark don't mix with those without.
  return scenix::ParseInt32(std::string(name.substr(0, name.find_first_not_of(kDigits))));
}

// Older clients have saved lists without a checksum. Their entries have six texts each, of which
// all from the size on are numbers.
bool IsWellFormed(const hashCheck& list) {
  const auto entries = list.GetList();
  return entries && std::ranges::all_of(*entries, [](const auto& item) {
           const hashCheck::Entry& entry = item.second;
           return entry.size() >= 6 &&
                  std::all_of(entry.begin() + 2, entry.begin() + 6, [](const std::string& text) {
                    return text.find_first_not_of(kDigits) == std::string::npos;
                  });
         });
}

// Where the list says that the bundle lies.
bool IsPlacedIn(const hashCheck& list, const std::string& name, Place place) {
  const auto entry = list.Get(name);
  return entry && entry->size() > 5 && (*entry)[5] == scenix::ToText(static_cast<int32_t>(place));
}

// Null for a list that isn't whole.
SavedVersions::List Read(std::string_view text) {
  const ListSeal seal = CheckSeal(text);
  // A broken seal rules the text out before it is parsed. An intact one vouches for the content,
  // so the form of the entries is only examined for a list without a seal.
  const SavedVersions::List list =
      seal == ListSeal::Broken ? nullptr : hashCheck::Parse(text, "", "");
  return list && (seal == ListSeal::Intact || IsWellFormed(*list)) ? list : nullptr;
}

// A newer application has come since the list was saved, if its package lacks what the list places
// there. That is placed where it lies now. False when some of it can't be had.
bool PlaceAnew(const SavedVersions::List& list, bool hasServer) {
  const SavedVersions::List shipped = HashLists::hashStreamingAssets;
  if (!shipped) return true;
  for (const std::string& name : list->GetListKeys()) {
    // An equal checksum means that the package still has this very bundle, so its place stays
    // right.
    if (shipped->GetCheckSum(name) == list->GetCheckSum(name)) continue;
    if (!IsPlacedIn(*list, name, Place::STREAMING_ASSETS)) continue;
    const Place place = OldResVersionManager::FindPlace(list, name);
    if (place == Place::REMOTE && !hasServer) {
      Log::Warning("the application's package has no {0} of that version any more", name);
      return false;
    }
    (*list->GetListKeyContent(name))[5] = scenix::ToText(static_cast<int32_t>(place));
  }
  return true;
}

// An Error while reading counts as a mismatch. The sums are compared as int64_t because an
// unsigned 32-bit sum can exceed the range of int32_t.
bool IsAsListed(const std::string& path, const hashCheck& list, const std::string& name) try {
  return list.GetCheckSum(name) == int64_t{Common::Crc32OfFile(path)};
} catch (const scenix::Error&) {
  return false;
}

// Deletes damaged copies. One of the cache that is too short is still being fetched.
bool HasSoundCopy(const hashCheck& wanted, const std::string& name) {
  const std::string sum = wanted.GetCheckSumStr(name);
  const auto isIn = [&](const SavedVersions::List& list) {
    return list && list->GetCheckSumStr(name) == sum;
  };
  const SavedVersions::List shipped = HashLists::hashStreamingAssets;
  // The package's own list decides if there is one. Without it, the place noted in the wanted list
  // has to be believed.
  bool hasOne = shipped ? isIn(shipped) : IsPlacedIn(wanted, name, Place::STREAMING_ASSETS);

  const std::string cached = BgDownloadFileMgr::GetDataPathOfHash(name, wanted.GetHash(name));
  const std::string saved =
      scenix::Replace(BaseLoader::GetBasePersistentUrl(), "file://", "") + name;
  std::error_code missing;
  const uintmax_t size = fs::file_size(cached, missing);
  // A file of full size is checked even if no list names it. A file of another size is only looked
  // at when the cache's list claims to have it.
  const bool isFetched = !missing && std::cmp_equal(size, wanted.GetSize(name));
  const struct {
    SavedVersions::List list;
    const std::string& path;
    bool isThere;
  } copies[] = {{HashLists::GetHashCaching(), cached, isFetched},
                {HashLists::hashPersistent, saved, false}};
  // The loop goes on after a sound copy, so that a damaged one in the other place is removed too.
  for (const auto& [list, path, isThere] : copies) {
    const bool isListed = isIn(list);
    if (!isThere && !isListed) continue;
    if (IsAsListed(path, wanted, name)) {
      hasOne = true;
      continue;
    }
    Log::Warning("the saved copy of {0} is damaged: {1}", name, path);
    // The entry goes together with the file, or the list would go on naming a bundle that is gone.
    if (isListed) list->Remove(name);
    fs::remove(path, missing);
  }
  return hasOne;
}

}  // namespace

std::vector<int32_t> SavedVersions::Find(std::string_view prefix) {
  std::vector<int32_t> versions;
  for (const fs::path& file : ListLists()) {
    const auto version = VersionOf(file.filename().string(), prefix);
    if (version && Has(file)) versions.push_back(*version);
  }
  std::ranges::sort(versions, std::greater<>());
  return versions;
}

// Refusals are kept by file name without the folder. An error while looking counts as absent.
bool SavedVersions::Has(const fs::path& file) {
  std::error_code ignored;
  return !refused.contains(file.filename()) && fs::exists(file, ignored);
}

SavedVersions::List SavedVersions::Take(const fs::path& file, bool hasServer) {
  const auto text = scenix::TryReadText(file);
  const List list = text ? Read(*text) : nullptr;
  const bool isWhole = list && PlaceAnew(list, hasServer);
  // PlaceAnew must come first: it rewrites the places in the list in memory, and CanStart reads
  // them to decide whether a bundle may come from the server.
  if (isWhole && CanStart(*list, hasServer)) return list;
  // This covers a file that stays on disk as well. Otherwise Find would offer the same version
  // again during the same choice.
  refused.insert(file.filename());
  if (!list) {
    Reject(file, "the list is damaged");
  } else if (isWhole) {
    Reject(file, "a start would lack its manifest or its scripts");
  } else {
    Log::Warning("the version of {0} is passed over without a server", file.string());
  }
  return nullptr;
}

bool SavedVersions::CanStart(const hashCheck& list, bool hasServer) {
  std::string scripts = SeasonManager::GetSeasonPath() + "luascript";
  if (list.Contains(scripts + ".zip")) scripts += ".zip";
  bool can = true;
  for (const std::string& name : {BaseLoader::GetPlatformFolderForAssetBundles(), scripts}) {
    // `can` stands last on purpose: both names are examined even if the first one fails, since
    // HasSoundCopy also clears away damaged copies.
    can = list.Contains(name) &&
          (HasSoundCopy(list, name) || (hasServer && IsPlacedIn(list, name, Place::REMOTE))) && can;
  }
  return can;
}

void SavedVersions::Reject(const fs::path& file, std::string_view reason) {
  Log::Warning("the version of {0} is given up: {1}", file.string(), reason);
  std::error_code error;
  // remove_all also takes away a folder with such a name, which ListLists doesn't tell from a
  // file. A failure is only logged, and the entry in `refused` still keeps the file out of the
  // present choice.
  fs::remove_all(file, error);
  if (error) Log::Error("can't delete {0}: {1}", file.string(), error.message());
}

int32_t SavedVersions::Delete(const std::function<bool(std::optional<int32_t>)>& isUnwanted) {
  int32_t count = 0;
  for (const fs::path& file : ListLists()) {
    const std::string name = file.stem();
    // The number is read from the end, so the mark needn't be known: "hashRemoteVirtualFile_s3_6"
    // gives 6, and so would a name without a mark that ends in 6.
    if (!isUnwanted(scenix::ParseInt32(name.substr(name.find_last_not_of(kDigits) + 1)))) continue;
    Log::Warning("Delete old hashRemoteVirtualFile:" + file.string());
    // This form of remove throws on failure. Lists deleted before that stay deleted, and the
    // caller gets no count.
    fs::remove(file);
    ++count;
  }
  return count;
}

void SavedVersions::FlushBundles() {
  const std::string root = BundlePaths::GetHttpDownloadingPath();
  const int folder = open(root.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (folder < 0) return;  // then there is no bundle either
  // syncfs writes out the whole file system that holds the folder, so nobody has to keep track of
  // the single bundles written.
  const bool isDone = syncfs(folder) == 0;
  // Kept before close, which may change errno.
  const int reason = errno;
  close(folder);
  if (!isDone) throw scenix::Error("can't flush " + root + ": " + std::strerror(reason));
}

}  // namespace Druv::Base
