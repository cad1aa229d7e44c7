#pragma once

#include <string>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/frame/routine.h"
#include "launch/splitserver/file_task.h"

namespace Druv::Res {

// Whether a file on the disk is the one that its task expects: by its size, then by its CRC-32. A
// shorter file stays, as a download can go on with it; a longer or wrong one is deleted. One that
// is no longer at its save path is looked for at its final one.
class SplitServerSumChecker {
 public:
  using Result = scenix::Delegate<void(bool isGood)>;
  // The save paths of the files that failed; none when the check itself did.
  using Failures = scenix::Delegate<void(const scenix::Value& failedFiles)>;

  // Any thread, which `isMultiThread` tells the log. Never throws.
  static bool CheckFileSum(const FileTask& task, bool isMultiThread);

  // On a thread of their own. Called, and calling back, on the main thread.
  static void CheckFileSumAsync(const FileTask& task, const Result& callback);
  static scenix::Routine CheckFileSumCoroutine(FileTask task, Result callback);
  static void CheckVerTaskSumAsync(const scenix::Value& verTask, const Failures& callback);
  static scenix::Routine CheckVerTaskSumCoroutine(scenix::Value verTask, Failures callback);

 private:
  static const bool kSteps;

  static scenix::ValueList ThreadCheckVerTaskSum(const FileTasks& tasks, int32_t version);
};

}  // namespace Druv::Res
