#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "launch/splitserver/file_task.h"

namespace Druv::Base {
class hashCheck;
}

namespace Druv::Res {

// Where the per-server resources lie, all inside the download cache:
//
//   split_server/split_server_info.json        what the scripts know of the servers
//   split_server/finishFileRecorder12.txt      the files of version 12 that are complete
//   split_server/files_cache/files2_12.txt     its list, and beside it the list's archive
//   ui/main/<hash>/__data                      a bundle, where the bundle manager looks for it
//
// Main thread.
class SplitServerPathMgr {
 public:
  using List = scenix::SharedRef<Base::hashCheck>;

  static inline std::string TempFileSuffix = ".tmp";
  static inline std::string SplitServerInfoFolder = "split_server/";
  static inline std::string SplitServerInfoName = "split_server_info.json";
  static inline std::string FilesCacheFolder = "files_cache/";

  // Both end in "/". They are fixed, and made, at their first use; that throws when it fails.
  static std::string SplitServerDir();
  static std::string FilesCacheDir();

  static std::string GetSplitServerSavePath();
  static std::string GetFilesTxtSavePath(int32_t version);
  static std::string GetFilesBytesSavePath(int32_t version);
  static std::string GetDecompressFilesTxtPath();
  static std::string GetDownloadRecorderPath(const std::string& downloadRecorderName,
                                             int32_t version);
  // Empty, with a warning, for a name that leads out of the cache.
  static std::string GetNewCachingDataPath(const List& hashRemote, const std::string& abName);
  static std::string GetTempFilePath(const std::string& filePath);
  static std::string GetFinalSavePath(const FileTask& task);
  // On the host whose turn it is. None for a bundle that the list lacks, or without any host.
  static std::optional<std::string> GetResDownloadUrl(const List& hashRemote,
                                                      const std::string& abName);
  static void CreateDirectory(const std::string& filePath);  // the file's; a failure is logged
};

}  // namespace Druv::Res
