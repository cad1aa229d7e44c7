// Zip archives: unpacking, at once or in the background, and building.

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstring>
#include <exception>
#include <filesystem>
#include <fstream>

#include "assets/bundles/hash_lists.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/download/fs_mgr.h"
#include "core/runtime/worker_tasks.h"
#include "engine/base/file.h"
#include "engine/base/guard.h"
#include "engine/base/text.h"
#include "engine/object/register.h"
#include "platform/utility/utility.h"

namespace Druv::Script {

using Base::FileAccess;
using Base::FileShare;
using Base::hashCheck;
using Base::HashLists;
using Base::WorkerTasks;
using scenix::Error;
using scenix::Log;
namespace fs = std::filesystem;

namespace {

constexpr size_t kCheckSumField = 3;  // of a file list's entry

// Logs a failure of `step` with its message for "{0}". False then.
template <class F>
bool Attempt(std::string_view failure, const F& step) {
  try {
    step();
    return true;
  } catch (const std::exception& error) {
    Log::Error(failure, error.what());
    return false;
  }
}

std::string AsText(bool success) {
  return success ? "true" : "false";
}

bool UnpackEntry(ZipInputStream& archive, const fs::path& target) {
  fs::create_directories(target.parent_path());
  if (!std::ofstream(target))
    throw Error(scenix::Format("can't make {0}: {1}", target.string(), std::strerror(errno)));
  return Attempt("DecompressFile read Exception:{0}", [&] { archive.ExtractTo(target); });
}

bool UnpackOnWorker(const std::string& archive, const std::string& folder,
                    const std::string& password) {
  bool success = false;
  Attempt("DecompressFile Error:{0}", [&] {
    if (!Utility::FileIsExist(archive) || folder.empty()) return;
    SetZipCodePage(kUtf8CodePage);
    success = Utility::DecompressFile(std::make_shared<ZipInputStream>(archive, password), archive,
                                      folder);
  });
  return success;
}

// The unpacked file of a bundle; none, after a warning, when it isn't that of this version.
std::optional<fs::path> FindCurrent(const std::string& name, const hashCheck::Entry& entry,
                                    const hashCheck& remote, const fs::path& folder) {
  // The names come with the archive. Only those of the remote list may become paths.
  if (!remote.Contains(name) || !scenix::WhyOutside(name).empty()) {
    Log::Warning("==DecompressFileAsync not in the remote list: " + name);
    return std::nullopt;
  }
  if (entry.size() <= kCheckSumField) throw Error("the entry of " + name + " has no check sum");
  const std::string& brought = entry[kCheckSumField];
  const fs::path source = folder / name;
  if (const std::string wanted = remote.GetCheckSumStr(name); brought != wanted)
    Log::Warning("==DecompressFileAsync CRC不一致:{0}, {1} <=> {2}", name, brought, wanted);
  else if (!fs::is_regular_file(source))
    Log::Warning("==DecompressFileAsync 文件不存在:" + source.string());
  else
    return source;
  return std::nullopt;
}

// Taking hold of a cache file makes it. An empty or cut one must not stay: those who fill the cache
// out of the package and the store's packs pass over every file that is there.
void CacheBundle(const std::string& name, const fs::path& source) {
  const scenix::Bytes content = scenix::ReadFile(source);
  const std::string target = Base::BgDownloadFileMgr::GetNewCachingDataPath(name);
  const auto registry = Base::FSMgr::Instance();
  const auto held = registry->Get(target);
  if (held == nullptr) return Log::Warning("==DecompressFileAsync used by other module: " + target);
  try {
    scenix::WriteFileAtomic(target, content);
  } catch (const std::exception&) {
    registry->ReturnAndDelete(target, held);
    throw;
  }
  registry->Return(target, held);
  HashLists::SaveCachingHash(name);
}

void UpdateNewCachingFiles(const fs::path& folder) {
  const fs::path listFile = folder / "files.txt";
  const std::optional<std::string> text = scenix::TryReadText(listFile);
  if (!text) {
    return Log::Error("==DecompressFileAsync await UpdateNewCachingFiles files.txt not exist: " +
                      listFile.string());
  }
  const auto list = hashCheck::Parse(*text, "", "");
  if (list == nullptr) throw Error(listFile.string() + " is no file list");
  for (const std::string& name : list->GetListKeys()) {
    const auto remote = HashLists::GetHashRemote();
    if (remote == nullptr) return;
    if (const auto source = FindCurrent(name, list->Get(name).value(), *remote, folder))
      CacheBundle(name, *source);
  }
}

// With forward slashes, and neither a drive nor a slash before it.
std::string EntryName(std::string name) {
  std::ranges::replace(name, '\\', '/');
  if (name.size() >= 2 && name[1] == ':' && std::isalpha(static_cast<uint8_t>(name[0])))
    name.erase(0, 2);
  return name.erase(0, name.find_first_not_of('/'));
}

}  // namespace

bool Utility::DecompressFile(const scenix::SharedRef<ZipInputStream>& zipInputStream,
                             const std::string&, const std::string& saveDirectoryPath) {
  try {
    ZipInputStream& archive = *zipInputStream;
    while (const std::optional<std::string> name = archive.GetNextEntry()) {
      if (name->empty() || name->ends_with('/')) {
        Log::Warning("decompressPath fileName is empty:" + *name);
      } else if (scenix::WhyOutside(*name).empty()) {
        if (!UnpackEntry(archive, fs::path(saveDirectoryPath) / *name)) return false;
      }
    }
    return true;
  } catch (const std::exception& error) {
    Log::Error("DecompressFile Exception:{0}", error.what());
    return false;
  }
}

void Utility::DecompressFileAsync(const std::string& zipedFilePath,
                                  const std::string& saveDirectoryPath, const Unpacked& callback,
                                  const std::string& password) {
  const auto success = std::make_shared<bool>(false);
  WorkerTasks::Run(
      [=](std::stop_token) {
        *success = UnpackOnWorker(zipedFilePath, saveDirectoryPath, password);
      },
      [=] {
        if (callback) callback(AsText(*success));
      });
}

void Utility::DecompressFileAsync2(const std::string& zipedFilePath,
                                   const std::string& saveDirectoryPath, const Unpacked& callback,
                                   const std::string& password) {
  WorkerTasks::Run([=](std::stop_token stop) {
    const bool success = UnpackOnWorker(zipedFilePath, saveDirectoryPath, password);
    if (callback && !stop.stop_requested()) callback(AsText(success));
  });
  Log::Warning("====DecompressFileAsync 开始回调");
}

void Utility::DecompressFileAndUpdateNewCachingAsync(const std::string& zipedFilePath,
                                                     const std::string& saveDirectoryPath,
                                                     const UnpackedFrom& callback,
                                                     const std::string& url, bool updateNewCaching,
                                                     bool deleteZipFile, bool deleteSaveDirPath,
                                                     const std::string& password) {
  const auto success = std::make_shared<bool>(false);
  const auto unpack = [=](std::stop_token) {
    *success = UnpackOnWorker(zipedFilePath, saveDirectoryPath, password);
    if (!*success || !updateNewCaching) return;
    Attempt("update NewCaching Error:{0}", [&] { UpdateNewCachingFiles(saveDirectoryPath); });
  };
  const auto cleanUp = [=](std::stop_token) {
    if (deleteZipFile) Attempt("deleteZipFile Error:{0}", [&] { fs::remove(zipedFilePath); });
    if (deleteSaveDirPath)
      Attempt("deleteSaveDirPath Error:{0}", [&] { fs::remove_all(saveDirectoryPath); });
  };
  WorkerTasks::Run(unpack, [=] {
    if (callback) scenix::Guard([&] { callback(AsText(*success), url); });
    if (*success) WorkerTasks::Run(cleanUp);
  });
}

void Utility::CreateZip(const std::string& outPathName, const std::string& password,
                        const std::string& rootDirPath, const Texts& fileList, int32_t zipLevel,
                        FileAccess access, FileShare share) {
  const auto archive = std::make_shared<ZipOutputStream>(outPathName, zipLevel, password);
  for (const std::string& file : fileList)
    CompressFile(rootDirPath, archive, {}, file, access, share);
  archive->Close();
}

void Utility::CreateZip(const std::string& outPathName, const std::string& password,
                        const std::string& folderName, int32_t zipLevel, FileAccess access,
                        FileShare share) {
  const auto archive = std::make_shared<ZipOutputStream>(outPathName, zipLevel, password);
  const size_t offset = scenix::Utf16Length(folderName) + (folderName.ends_with('/') ? 0 : 1);
  CompressFolder(folderName, archive, static_cast<int32_t>(offset), access, share);
  archive->Close();
}

void Utility::CompressFile(const std::string& rootDirPath,
                           const scenix::SharedRef<ZipOutputStream>& zipStream,
                           const scenix::Bytes&, const std::string& filePath, FileAccess,
                           FileShare) {
  const std::string source = fs::path(rootDirPath) / filePath;
  if (!FileIsExist(source)) return;
  zipStream->AddFile(source, EntryName(filePath), ZipOutputStream::Name::Utf8);
}

void Utility::CompressFolder(const std::string& path,
                             const scenix::SharedRef<ZipOutputStream>& zipStream,
                             int32_t folderOffset, FileAccess, FileShare) {
  for (const std::string& file : GetFiles(path)) {
    const std::string name = scenix::Utf16Substring(file, static_cast<size_t>(folderOffset));
    zipStream->AddFile(file, EntryName(name), ZipOutputStream::Name::InCodePage);
  }
  for (const fs::directory_entry& entry : fs::directory_iterator(path)) {
    if (!entry.is_directory() || entry.is_symlink()) continue;  // a link may lead in a circle
    CompressFolder(entry.path(), zipStream, folderOffset, FileAccess::Read, FileShare::ReadWrite);
  }
}

void Utility::SetZipwellDefaultCodePage(int32_t codePage) {
  SetZipCodePage(codePage);
}

namespace {
using scenix::Overload;
using Path = const std::string&;
const auto kArchives = scenix::Extend<Utility>()
                           .Method<&Utility::DecompressFileAsync>("")
                           .Method<&Utility::DecompressFileAsync2>("")
                           .Method<&Utility::DecompressFileAndUpdateNewCachingAsync>("")
                           .Method<Overload<void(Path, Path, Path, const Utility::Texts&, int32_t,
                                                 FileAccess, FileShare)>(&Utility::CreateZip)>()
                           .Method<Overload<void(Path, Path, Path, int32_t, FileAccess, FileShare)>(
                               &Utility::CreateZip)>()
                           .Method<&Utility::DecompressFile>()
                           .Method<&Utility::CompressFile>()
                           .Method<&Utility::CompressFolder>()
                           .Method<&Utility::SetZipwellDefaultCodePage>();
}  // namespace

}  // namespace Druv::Script
