#include "launch/splitserver/sum_checker.h"

#include <filesystem>

#include "assets/bundles/bundle_paths.h"
#include "core/crypto/crc32.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "launch/splitserver/background_result.h"
#include "launch/splitserver/log_helper.h"

namespace Druv::Res {

using scenix::Format;
using scenix::NextFrame;
using scenix::Routine;
using scenix::Value;
namespace fs = std::filesystem;

namespace {

class FileCheck {
 public:
  FileCheck(const TaskFileInfo& task, bool isMultiThread)
      : task_(task),
        isMultiThread_(isMultiThread),
        name_(Base::BundlePaths::GetEncryAssetBundleName(task.abName)),
        path_(task.savePath) {}

  bool Run() {
    if (!Find()) return false;
    const Verdict verdict = Compare();
    if (verdict == Verdict::Wrong) Delete();
    return verdict == Verdict::Good;
  }

 private:
  enum class Verdict { Good, Wrong, Unfinished };

  bool Find() try {
    Note(4, "CheckDownloadFileSum File.Exists start, {0}, {1}, {2}", name_, task_.checkSum, path_);
    if (!fs::exists(path_)) {
      path_ = task_.finalSavePath;
      if (path_.empty() || !fs::exists(path_)) return false;
    }
    Note(4, "CheckDownloadFileSum File.Exists end, {0}, {1}, {2}", name_, task_.checkSum, path_);
    return true;
  } catch (const std::exception& error) {
    Fail(Format("CheckDownloadFileSum File.Exists, {0}, {1}, {2}, {3}", name_, path_,
                task_.checkSum, error.what()));
    return false;
  }

  Verdict Compare() const try {
    const auto length = static_cast<int64_t>(fs::file_size(path_));
    Note(3, "CheckDownloadFileSum check len, abSize:{0}, len:{1}, {2}", task_.abSize, length,
         path_);
    if (length != task_.abSize) return length < task_.abSize ? Verdict::Unfinished : Verdict::Wrong;
    const int64_t sum = Common::Crc32OfFile(path_);
    Note(3, "CheckDownloadFileSum checkSum, abSum:{0}, checkerSum:{1}, {2}", task_.checkSum, sum,
         path_);
    return sum == task_.checkSum ? Verdict::Good : Verdict::Wrong;
  } catch (const std::exception& error) {
    Fail(Format("CheckDownloadFileSum FileStream, {0}, {1}, {2}", name_, path_, error.what()));
    return Verdict::Unfinished;
  }

  void Delete() const try { fs::remove(path_); } catch (const std::exception& error) {
    Fail(Format("CheckDownloadFileSum File.Delete, {0}, {1}, {2}", name_, path_, error.what()));
  }

  template <class... A>
  void Note(int32_t level, std::string_view format, const A&... parameters) const {
    if (isMultiThread_)
      SplitLog::CacheLog(level, format, parameters...);
    else
      SplitLog::LogWarning(level, format, parameters...);
  }

  void Fail(const std::string& message) const {
    if (isMultiThread_)
      SplitLog::CacheError(message);
    else
      SplitLog::LogWarning(0, message);
  }

  const TaskFileInfo& task_;
  const bool isMultiThread_;
  const std::string name_;
  std::string path_;
};

// Workers get copies: scripts may change or recycle a task meanwhile.
FileTask CopyOf(const FileTask& task) {
  return task ? std::make_shared<TaskFileInfo>(*task) : std::make_shared<TaskFileInfo>();
}

}  // namespace

bool SplitServerSumChecker::CheckFileSum(const FileTask& task, bool isMultiThread) {
  if (!task || task->abName.empty() || task->savePath.empty()) return false;
  return FileCheck(*task, isMultiThread).Run();
}

void SplitServerSumChecker::CheckFileSumAsync(const FileTask& task, const Result& callback) try {
  scenix::Dispatcher::StartRoutine(CheckFileSumCoroutine(task, callback));
} catch (const std::exception& error) {
  SplitLog::LogWarning(0, "CheckFileSumCoroutine error Exception: {0}", error.what());
  if (callback) callback(false);
}

Routine SplitServerSumChecker::CheckFileSumCoroutine(FileTask task, Result callback) {
  co_await NextFrame();
  bool isGood = false;
  try {
    BackgroundResult<bool> check([file = CopyOf(task)] { return CheckFileSum(file, true); });
    while (!check.IsReady()) co_await NextFrame();
    isGood = check.Take();
  } catch (const std::exception& error) {
    SplitLog::CacheError(Format("RunInBackground fail : {0}", error.what()));
  }
  SplitLog::PrintCacheMsg();
  if (callback) callback(isGood);
}

void SplitServerSumChecker::CheckVerTaskSumAsync(const Value& verTask,
                                                 const Failures& callback) try {
  SplitLog::LogWarning(1, "CheckVerTaskSumAsync");
  scenix::Dispatcher::StartRoutine(CheckVerTaskSumCoroutine(verTask, callback));
} catch (const std::exception& error) {
  if (callback) callback({});
  SplitLog::LogWarning(0, "CheckVerTaskSumAsync error Exception: {0}", error.what());
}

Routine SplitServerSumChecker::CheckVerTaskSumCoroutine(Value verTask, Failures callback) {
  co_await NextFrame();
  const VersionTask given = VersionTask::Of(verTask);
  Value failedFiles;
  if (given.taskList) {
    FileTasks copies;
    for (const FileTask& task : *given.taskList) copies.push_back(CopyOf(task));
    try {
      BackgroundResult<scenix::ValueList> check(
          [tasks = std::move(copies), version = given.version] {
            return ThreadCheckVerTaskSum(tasks, version);
          });
      while (!check.IsReady()) co_await NextFrame();
      failedFiles = check.Take();
    } catch (const std::exception& error) {
      SplitLog::CacheError(Format("ThreadCheckVerTaskSum fail, {0}", error.what()));
    }
  } else {
    SplitLog::CacheError(verTask.IsNone() ? "ThreadCheckVerTaskSum: verTask is null"
                                          : "ThreadCheckVerTaskSum: taskList is null");
  }
  SplitLog::PrintCacheMsg();
  if (callback) callback(failedFiles);
}

scenix::ValueList SplitServerSumChecker::ThreadCheckVerTaskSum(const FileTasks& tasks,
                                                               int32_t version) {
  const double start = scenix::Time::SinceStartup();
  scenix::ValueList failedFiles;
  for (const FileTask& task : tasks) {
    if (!CheckFileSum(task, true)) failedFiles.emplace_back(task->savePath);
  }
  SplitLog::CacheLog(3, "ThreadCheckVerTaskSum {0} successCount:{1} failCount:{2} duration:{3}",
                     version, tasks.size() - failedFiles.size(), failedFiles.size(),
                     (scenix::Time::SinceStartup() - start) * 1000);
  return failedFiles;
}

namespace {

using C = SplitServerSumChecker;

const auto kSplitServerSumChecker = scenix::Register<C>()
                                        .Method<&C::CheckFileSum>()
                                        .Method<&C::CheckFileSumAsync>()
                                        .Method<&C::CheckFileSumCoroutine>()
                                        .Method<&C::CheckVerTaskSumAsync>()
                                        .Method<&C::CheckVerTaskSumCoroutine>();

}  // namespace

const bool SplitServerSumChecker::kSteps =
    scenix::Extend<SplitServerSumChecker>().Step<&SplitServerSumChecker::ThreadCheckVerTaskSum>();

}  // namespace Druv::Res
