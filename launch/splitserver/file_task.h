#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/object/value.h"

namespace Druv::Res {

// One file to fetch.
struct TaskFileInfo {
  std::string abName;  // as the server's list has it
  int32_t abSize = 0;
  int64_t checkSum = 0;  // CRC-32; 0: the downloaders don't check the file
  std::optional<std::string> downloadUrl;
  std::string savePath;       // where the download writes
  std::string finalSavePath;  // where a good file is moved; empty: it stays
  bool isExistInRecord = false;
};

using FileTask = scenix::SharedRef<TaskFileInfo>;
using FileTasks = std::vector<FileTask>;

// The files of one server's resource version that the device doesn't have by another list.
struct VersionTask {
  scenix::SharedRef<FileTasks> taskList;  // also those that are recorded as finished
  int64_t totalSize = 0;                  // these two of the others
  int32_t fileCount = 0;
  int32_t version = 0;

  // Scripts also hold one as a map of the four fields.
  scenix::Value ToMap() const;
  // From either form. What a map lacks, or has of another kind, is null or 0.
  static VersionTask Of(const scenix::Value& verTask);
};

}  // namespace Druv::Res
