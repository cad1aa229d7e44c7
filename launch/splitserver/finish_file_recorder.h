#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "launch/splitserver/file_task.h"

namespace Druv::Res {

class SplitServerRecordWriter;

// Remembers which files of a server's version are downloaded and checked, so that the next look at
// the version needn't open them. Each version has a file of their paths below the cache's root, one
// a line. A path holds its bundle's hash, so what is known to be finished for one version is for
// all. Failures are logged. Main thread.
class SplitServerFinishFileRecorder {
 public:
  using Paths = std::unordered_set<std::string>;

  static inline std::string FinishFileRecorderName = "finishFileRecorder{0}.txt";
  // From the first AddFile until StopWriter, which the bundle manager's end calls.
  static inline scenix::SharedRef<SplitServerRecordWriter> ServerRecordWriter;
  static inline std::map<int32_t, Paths> VerFinishFilesDic;
  static inline Paths FinishFilesHashSet;

  static void AddFile(int32_t version, const FileTask& task);
  static void AddFiles(int32_t version, const FileTasks& taskList);
  static bool IsInRecord(int32_t version, const FileTask& task);
  static std::optional<std::vector<std::string>> ReadAllLines(int32_t version);  // none: no file
  // From the save path to the final one. True also when there is nothing to move.
  static bool FileRename(const FileTask& task);

  static void StopWriter();
  // Both forget; the files stay.
  static void ClearVersion(int32_t version);
  static void Clear();

 private:
  static Paths& PathsOf(int32_t version);
};

}  // namespace Druv::Res
