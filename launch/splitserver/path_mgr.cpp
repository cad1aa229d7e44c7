/*
 * Works out where the files of the per-server resources go and from which URL a bundle is loaded.
 * The paths grow from one another: the download folder gives SplitServerDir, that gives
 * FilesCacheDir, and file names are put behind these. Asking for either folder may create it on
 * disk, so even a plain getter can throw. Both folders are remembered in static strings without a
 * lock.
 */
#include "launch/splitserver/path_mgr.h"

#include <filesystem>

#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/bundle_paths.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/versions/hash_check.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "launch/splitserver/hash_checker.h"
#include "launch/splitserver/log_helper.h"

namespace Druv::Res {

using Base::BundleAddresses;
using Base::BundlePaths;
using scenix::Format;
namespace fs = std::filesystem;

namespace {

// `remembered` holds as long as its parent is the same.
const std::string& Remember(std::string& remembered, const std::string& parent,
                            const std::string& name) {
  // Example: parent a/ and name split_server/ give a/split_server/, and later calls with a/ return
  // it without touching the disk. A parent of b/ makes a new folder. A changed name isn't noticed
  // while the parent stays.
  if (!remembered.starts_with(parent)) {
    // Made before it is remembered: if this throws, the next call tries again.
    fs::create_directories(parent + name);
    remembered = parent + name;
  }
  return remembered;
}

}  // namespace

std::string SplitServerPathMgr::SplitServerDir() {
  static std::string folder;
  return Remember(folder, BundlePaths::GetHttpDownloadingPath(), SplitServerInfoFolder);
}

std::string SplitServerPathMgr::FilesCacheDir() {
  static std::string folder;
  return Remember(folder, SplitServerDir(), FilesCacheFolder);
}

std::string SplitServerPathMgr::GetSplitServerSavePath() {
  return SplitServerDir() + SplitServerInfoName;
}

std::string SplitServerPathMgr::GetFilesTxtSavePath(int32_t version) {
  return FilesCacheDir() + Format("files2_{0}.txt", version);
}

std::string SplitServerPathMgr::GetFilesBytesSavePath(int32_t version) {
  return FilesCacheDir() + Format("files2_{0}.bytes", version);
}

// The name has no version, so the next archive takes the same place. Read the file or move it
// before unpacking another.
std::string SplitServerPathMgr::GetDecompressFilesTxtPath() {
  return FilesCacheDir() + "files2.txt";
}

// The name is a format: finishFileRecorder{0}.txt with version 12 gives finishFileRecorder12.txt.
std::string SplitServerPathMgr::GetDownloadRecorderPath(const std::string& downloadRecorderName,
                                                        int32_t version) {
  return SplitServerDir() + Format(downloadRecorderName, version);
}

std::string SplitServerPathMgr::GetNewCachingDataPath(const List& hashRemote,
                                                      const std::string& abName) {
  // Asked before the name is joined to the cache folder, since a part such as .. could lead out of
  // it. An empty reason means that the name stays inside.
  if (const std::string_view why = scenix::WhyOutside(abName); !why.empty()) {
    SplitLog::LogWarning(0, "bundle {0} has no place in the cache: {1}", abName, why);
    return {};
  }
  // Here hashRemote must not be null. The folder comes from the bundle's hash, not from its
  // version.
  return BundlePaths::GetHttpDownloadingPath() + abName + "/" +
         Base::BgDownloadFileMgr::GetHashFolder(hashRemote->GetHash(abName)) + "/__data";
}

std::string SplitServerPathMgr::GetTempFilePath(const std::string& filePath) {
  return filePath + TempFileSuffix;
}

std::string SplitServerPathMgr::GetFinalSavePath(const FileTask& task) {
  const TaskFileInfo& file = *task;
  // The final path counts when temporary saving is on and the task has one; otherwise the file is
  // at savePath.
  const bool isMoved = SplitServerHashChecker::IsEnableSaveTemp && !file.finalSavePath.empty();
  return isMoved ? file.finalSavePath : file.savePath;
}

std::optional<std::string> SplitServerPathMgr::GetResDownloadUrl(const List& hashRemote,
                                                                 const std::string& abName) {
  if (!hashRemote || !hashRemote->Contains(abName)) return std::nullopt;
  // A list of hosts goes before the single resource_url, which is used when that list is empty.
  const std::string host = BundleAddresses::resource_urls.empty()
                               ? BundleAddresses::resource_url.value_or("")
                               : BundleAddresses::GetHostUrl(abName);
  if (host.empty()) {
    SplitLog::LogWarning(0, "AssetBundleManager.resource_url IsNullOrEmpty");
    return std::nullopt;
  }
  // Nothing is put between host and name, so the host must end in a slash: res/$file_ver/ with
  // version 7 and bundle ui/main gives res/7/ui/main.
  return scenix::Replace(host, "$file_ver", hashRemote->GetVer(abName)) + abName;
}

// The caller gets no sign of a failure and may first meet it when opening the file. A bare file
// name has no parent folder, so nothing is made for it.
void SplitServerPathMgr::CreateDirectory(const std::string& filePath) try {
  const fs::path folder = fs::path(filePath).parent_path();
  if (folder.empty())
    SplitLog::LogWarning(0, "filePath error, path: {0}", filePath);
  else
    fs::create_directories(folder);
} catch (const std::exception& error) {
  SplitLog::LogWarning(0, "CreateDirectory error Exception:{0}", error.what());
}

namespace {

using P = SplitServerPathMgr;

std::string HashEmpty() {
  return Base::BgDownloadFileMgr::GetHashFolder("");
}

const auto kPaths = scenix::Register<P>()
                        .Property<&HashEmpty>("HashEmpty")
                        .Field<&P::TempFileSuffix>()
                        .Field<&P::SplitServerInfoFolder>()
                        .Field<&P::SplitServerInfoName>()
                        .Field<&P::FilesCacheFolder>()
                        .Property<&P::SplitServerDir>()
                        .Property<&P::FilesCacheDir>()
                        .Method<&P::GetSplitServerSavePath>()
                        .Method<&P::GetFilesTxtSavePath>()
                        .Method<&P::GetFilesBytesSavePath>()
                        .Method<&P::GetDecompressFilesTxtPath>()
                        .Method<&P::GetDownloadRecorderPath>()
                        .Method<&P::GetNewCachingDataPath>()
                        .Method<&P::GetTempFilePath>()
                        .Method<&P::GetFinalSavePath>()
                        .Method<&P::GetResDownloadUrl>()
                        .Method<&P::CreateDirectory>();

}  // namespace

}  // namespace Druv::Res
