#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "assets/versions/hash_check.h"
#include "core/runtime/static_group.h"
#include "engine/base/bytes.h"
#include "engine/base/shared_slot.h"
#include "engine/object/shared_ref.h"

namespace Druv::Base {

// The file lists of the version that runs: the server's (the remote one), which says what each
// bundle must be, and one for each place that may have it. Scripts know all of it as members of the
// bundle manager. Main thread, but for what says otherwise.
class HashLists {
 public:
  using List = scenix::SharedRef<hashCheck>;
  using Names = std::vector<std::string>;

  // --- The lists. The remote and the caching one may be read and set on any thread.
  static List GetHashRemote();
  // A plain list never replaces one of an older version.
  static void SetHashRemote(const List& list);
  static bool IsOlderVersion(const List& list);
  static List GetHashCaching();
  static void SetHashCaching(const List& list);
  static void ForgetLists();  // the next start reads them again

  static List hashPersistent;
  static List hashLocal;
  static List hashStreamingAssets;
  static List hashStreamingAssetsFiles2;
  static std::vector<List> mCacheList;  // in the order in which a bundle is looked for
  static bool isLocal;                  // no remote list is used
  static bool s_IsLocalReviewing;       // the package's own list is used alone
  static std::string res_key;           // choose what is taken from a server's list
  static std::string ch_res_key;

  // --- Which list serves a bundle.
  static List GetHashCheck(const std::string& name);  // null: nothing can serve the bundle
  static bool IsLocalFile(const std::string& name);
  static bool IsRemote(const std::string& name);
  static bool IsInRemote(const std::string& name);
  static bool IsInCaching(const std::string& name);
  static bool IsNewCaching(const std::string& name);
  // Bundles that are yet to be downloaded.
  static std::optional<Names> GetDiffList(bool addLangRes);

  // --- On disk (saved_lists.cpp). Any thread.
  static List ReadSavedList(const std::string& path);  // or its backup; null: neither
  static void UpdateFileTxt();
  static void UpdateCachingFileTxt();
  static void SaveLocalHash(const std::string& assetbundleName);
  static void SaveCachingHash(const std::string& assetbundleName);
  // Whether the cached bundle is whole, and in the caching list from now on. A damaged one is
  // deleted.
  static bool CheckLocalHash(const std::string& abName);
  static void SaveFile(const std::string& path, const scenix::Bytes& bytes,
                       const std::string& assetbundleName);
  static std::optional<std::string> ReadLocalFile(const std::string& path);
  static void CheckDir(const std::string& path);
  static std::string GetFileSum(const std::string& fullPath);

 private:
  static StaticGroup lists;
  static scenix::SharedSlot<hashCheck> _hashRemote;
  static scenix::SharedSlot<hashCheck> _hashCaching;
  static std::atomic<uint32_t> cachingListSaves;
  static std::unordered_map<std::string, bool> checkCachPathExistDic;
};

}  // namespace Druv::Base
