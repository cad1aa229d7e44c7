#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/ordered_map.h"

// The launcher's three JSON files. Their members are the fields below; see Utils::ToObj.
namespace Launch {

// "launch_update.json", shipped and on the server: the current launch version.
struct LaunchUpdateInfo {
  int32_t launch_version = 0;
  std::string launch_resource_url;  // of the versions' folders, without a trailing "/"
  bool isload_assembly_atstartup = true;
};

struct FileData {
  int32_t version = 0;  // in whose folder the file lies
  int64_t crc32 = 0;
  int64_t zipCrc32 = 0;
  uint64_t size = 0;
  std::string sha256;  // of the stored file (provenance.h)

  int64_t GetStoredCrc() const noexcept { return zipCrc32 > 0 ? zipCrc32 : crc32; }
};

using FileDatas = scenix::OrderedMap<std::string, FileData>;

// "files.json" in the folder of a launch version.
struct LaunchFiles {
  std::vector<std::string> metas;  // these two in the order of loading
  std::vector<std::string> datas;
  int32_t filesVersion = 0;
  FileDatas fileDatas;

  // Throws Error for what is no such list, and for one with a name that leads out of its folder.
  static LaunchFiles Parse(std::string_view json);
};

// "save_files.json": what is installed on the device.
struct SaveFiles {
  int32_t persistentLaunchVersion = 0;  // 0: nothing yet
  bool isload_assembly_atstartup = true;
  std::vector<std::string> saveFiles;  // below the persistent root, in the order of writing
};

}  // namespace Launch
