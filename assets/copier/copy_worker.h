#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "assets/bundles/shipped_bundles.h"
#include "assets/copier/install_time_packs.h"
#include "core/runtime/worker_thread.h"
#include "engine/asset/package_reader.h"
#include "engine/base/bytes.h"
#include "engine/base/error.h"
#include "engine/object/shared_ref.h"

namespace Druv::Caching {

// One bundle to copy. Once it is handed to the worker, nothing but `isDone` is touched until that
// is set.
struct StreamingAssetCopyTask {
  std::string assetBundleName;
  std::string sourcePath;
  std::string targetPath;
  std::optional<std::string> error = {};
  std::atomic<bool> isDone = false;

  bool IsDone() const;
  std::optional<std::string> GetError() const;  // none until it is done
  void Dispose();                               // forgets all but the name
};

class SourceFileNotFoundException : public scenix::Error {
 public:
  using Error::Error;
};

// Threads that read shipped bundles, undo what shipping did to them, and write each beside its
// target, with TEMP_FILE_SUFFIX. Made, asked for packs and closed on the main thread, once the
// bundle manager knows the build's parameters; the rest on any.
class StreamingAssetCopyWorker : public InstallTimePacks {
 public:
  using Task = scenix::SharedRef<StreamingAssetCopyTask>;
  static constexpr char TEMP_FILE_SUFFIX[] = ".temp";
  static constexpr char kBundlePack[] = "assetbundles";

  // `bitX`: the bytes at its multiples were inverted; 0: none. 1 to 8 threads.
  StreamingAssetCopyWorker(int32_t bitX, int32_t threadCount);
  ~StreamingAssetCopyWorker() override;  // ends the threads as Close does

  void RequestCopy(const Task& task);
  int32_t GetQueueCount() const;  // of tasks that no thread has taken yet
  bool IsIdle() const;            // none waits and none is being copied
  void DropQueued();              // those never become done

  void GetStatistics(int32_t& total, int32_t& completed, int32_t& failed, int32_t& skipped) const;
  std::set<std::string> GetFailedTaskNames() const;
  int32_t GetProcessedCount() const;
  void ResetStatistics();

  void Close();  // drops what is queued, and waits for what is being copied

 private:
  void SetUpPlatform();
  void EndThreads() noexcept;
  void CopyWorkerThread(const std::string& name);
  Task TakeTask();
  void Process(const Task& task);
  void CopyAsset(const Task& task) const;
  std::string StoredPath(const std::string& source) const;
  scenix::Bytes ReadSource(const std::string& name, const std::string& source) const;
  size_t FillerOf(const std::string& name) const;

  static const bool kSteps;
  const Base::ShippedBundles shipped_;
  const std::string m_StreamingAssetsPath;
  const std::string m_StreamingABPath;
  std::string assetBundleInstallTimePackPath;
  std::optional<scenix::SplitPackage> installTimePack_;

  mutable std::mutex queueLock_;  // guards these two
  std::deque<Task> m_QueueToCopy;
  int32_t beingCopied_ = 0;
  std::condition_variable_any queueChanged_;

  mutable std::mutex m_StatsLock;  // guards the next four
  int32_t m_TotalTasks = 0;
  int32_t m_CompletedTasks = 0;
  int32_t m_FailedTasks = 0;
  std::set<std::string> m_FailedTaskNames;

  std::vector<Base::WorkerThread> m_WorkerThreads;  // last: they use all of it
};

}  // namespace Druv::Caching
