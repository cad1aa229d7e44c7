// The lists that are kept on disk, and the files that they are about.

#include <cerrno>
#include <cstdint>
#include <cstring>
#include <exception>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <utility>

#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/download/fs_mgr.h"
#include "core/crypto/crc32.h"
#include "engine/base/file.h"
#include "engine/base/log.h"
#include "engine/base/text.h"

namespace Druv::Base {

using scenix::Log;
namespace fs = std::filesystem;

namespace {

// One writer at a time for each file.
scenix::SharedRef<std::mutex> LockOf(const std::string& path) {
  static std::mutex lock;
  static std::map<std::string, std::weak_ptr<std::mutex>> locks;
  std::lock_guard guard(lock);
  std::erase_if(locks, [](const auto& entry) { return entry.second.expired(); });
  auto held = locks[path].lock();
  if (!held) locks[path] = held = std::make_shared<std::mutex>();
  return held;
}

// How a cached file differs from what the remote list says; empty: not at all.
std::string FindFault(const std::string& path, const hashCheck& remote, const std::string& name) {
  try {
    const auto size = static_cast<int64_t>(fs::file_size(path));
    if (size != remote.GetSize(name)) {
      return scenix::Format("CheckHash:{0} check len error- {1} | {2}", name, size,
                            remote.GetSize(name));
    }
    const int64_t crc = Common::Crc32OfFile(path);
    if (crc == remote.GetCheckSum(name)) return {};
    return scenix::Format("CheckHash:{0} check crc error- {1} | {2}", name,
                          remote.GetCheckSum(name), crc);
  } catch (const std::exception& error) {
    return scenix::Format("CheckHash FS: {0}", error.what());
  }
}

}  // namespace

void HashLists::CheckDir(const std::string& path) {
  fs::create_directories(fs::path(path).parent_path());
}

// The whole file is replaced in one step, so the backup matters only to clients of old that read
// it.
void HashLists::SaveFile(const std::string& path, const scenix::Bytes& bytes, const std::string&) {
  Log::Info("SaveFile:" + path);
  const auto lock = LockOf(path);
  std::lock_guard guard(*lock);
  scenix::WriteFileAtomic(path, bytes);
  std::error_code ignored;
  fs::remove(path + "backup", ignored);
}

std::optional<std::string> HashLists::ReadLocalFile(const std::string& path) {
  std::error_code ignored;
  if (!fs::exists(path, ignored)) return std::nullopt;
  if (auto text = scenix::TryReadText(path)) return text;
  Log::Error("can't read {0}: {1}", path, std::strerror(errno));
  if (path.ends_with("backup")) return std::nullopt;
  return ReadLocalFile(path + "backup");
}

// A saved list, from its backup when the file itself is damaged; null when there is none.
HashLists::List HashLists::ReadSavedList(const std::string& path) {
  std::error_code ignored;
  if (!fs::exists(path, ignored)) return nullptr;  // deleted on purpose
  for (const std::string& file : {path, path + "backup"}) {
    const auto text = ReadLocalFile(file);
    if (!text || text->empty()) continue;
    if (const List list = hashCheck::Parse(*text, "", "")) {
      list->SetDirty(false);  // whatever it says itself
      return list;
    }
  }
  return nullptr;
}

void HashLists::UpdateFileTxt() {
  if (!hashLocal) return;
  Log::Info("UpdateFileTxt");
  hashLocal->SetDirty(false);  // first: what changes meanwhile is saved next time
  const std::string json = hashLocal->ToIndentedJson();
  try {
    SaveFile(BundlePaths::GetBaseDownloadingPath() + "files.txt",
             scenix::Bytes(json.begin(), json.end()), "");
  } catch (...) {
    hashLocal->SetDirty(true);
    throw;
  }
}

void HashLists::UpdateCachingFileTxt() {
  const List caching = GetHashCaching();
  if (!caching) return;
  const uint32_t turn = ++cachingListSaves;
  caching->SetDirty(false);
  try {
    const std::string json = caching->ToJson();
    if (GetHashCaching() != caching) return;  // emptied meanwhile, for the next start
    const std::string path = BundlePaths::GetHttpDownloadingPath() + "ncfiles.txt";
    scenix::MakeRoomForFile(path);
    SaveFile(path, scenix::Bytes(json.begin(), json.end()), "");
    if (cachingListSaves != turn)
      caching->SetDirty(true);  // two threads saved, maybe the older text last
  } catch (const std::exception& error) {
    caching->SetDirty(true);
    Log::Error("can't save the list of cached bundles: {0}", error.what());
  }
}

void HashLists::SaveLocalHash(const std::string& assetbundleName) {
  const List remote = GetHashRemote();
  const std::string stored = BundlePaths::GetEncryAssetBundleName(assetbundleName);
  if (remote && hashPersistent) hashPersistent->Update(stored, remote->Get(stored));
}

void HashLists::SaveCachingHash(const std::string& assetbundleName) {
  const List remote = GetHashRemote();
  const List caching = GetHashCaching();
  const std::string stored = BundlePaths::GetEncryAssetBundleName(assetbundleName);
  if (remote && caching) caching->Update(stored, remote->Get(stored));
}

bool HashLists::CheckLocalHash(const std::string& abName) {
  const List remote = GetHashRemote();
  const List caching = GetHashCaching();
  if (!remote || !caching) return false;
  const std::string path = BgDownloadFileMgr::GetNewCachingDataPath(abName);
  const auto registry = FSMgr::Instance();
  std::error_code ignored;
  const bool isThere = !path.empty() && fs::exists(path, ignored);
  if (!caching->Contains(abName)) {
    // The check of the cache may be yet to come to it. A part is left for its download.
    return isThere && FindFault(path, *remote, abName).empty() &&
           caching->Update(abName, remote->Get(abName));
  }
  if (!isThere) {
    caching->Remove(abName);
    return false;
  }
  try {
    const auto stream = registry->Get(path);
    if (!stream) {  // somebody writes it, or it can't be opened
      registry->DeleteIfFree(path, [] { return true; });
      return false;
    }
    const std::string fault = FindFault(path, *remote, abName);
    if (fault.empty()) {
      registry->Return(path, stream);
      return caching->Update(abName, remote->Get(abName));
    }
    Log::Error(fault);
    registry->ReturnAndDelete(path, stream);
  } catch (const std::exception& error) {
    Log::Error("CheckHash bDiff:{0}", error.what());
  }
  caching->Remove(abName);
  return false;
}

std::string HashLists::GetFileSum(const std::string& fullPath) {
  std::error_code ignored;
  if (!fs::exists(fullPath, ignored)) return {};
  try {
    return scenix::ToText(Common::Crc32OfFile(fullPath));
  } catch (const std::exception& error) {
    Log::Warning(error.what());
    return {};
  }
}

}  // namespace Druv::Base
