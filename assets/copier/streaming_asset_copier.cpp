/*
 * Copies the asset bundles of a hash list from the application package into the cache folder,
 * spread over frames and done by a worker. A start launches two routines: one makes the run, the
 * other watches its flags and starts retries after a pause. A run prepares its counters, submits
 * tasks in batches, waits until the worker is idle and only then renames the finished temporary
 * files to their targets. Both routines and the getters share the counters and flags of the single
 * instance, which Clear resets. A flag in the preferences, one for each resource version, keeps a
 * finished copy from being repeated.
 */
#include "assets/copier/streaming_asset_copier.h"

#include <exception>
#include <filesystem>

#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"
#include "assets/copier/copier_log.h"
#include "assets/download/bg_download_file_mgr.h"
#include "assets/selection/old_res_version_manager.h"
#include "core/config/ab_path_key.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/device/preferences.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace Druv::Caching {

using Base::BundlePaths;
using Base::HashLists;
using scenix::Routine;
using scenix::Seconds;
using Copier = StreamingAssetCopier;
namespace fs = std::filesystem;

namespace {

constexpr std::string_view kAlreadyRunning = "[StreamingAssetCopier] 拷贝正在进行中";
// The log text in CheckCopyComplete spells out these ten seconds, so the two have to change
// together.
constexpr float kRetryPause = 10;

float Now() {
  return static_cast<float>(scenix::Time::SinceStartup());
}

int64_t LengthOf(const std::string& file) {
  return static_cast<int64_t>(fs::file_size(file));
}

}  // namespace

scenix::Ref<Copier> Copier::Instance() {
  // The new component isn't assigned here: the return relies on Awake having set _instance by the
  // time AddComponent is done.
  if (!_instance) scenix::SceneObject::Create("StreamingAssetCopier")->AddComponent<Copier>();
  return _instance;
}

void Copier::Awake() {
  // A second copier removes its own object and leaves the first registered.
  if (_instance) return scenix::Destroy(GetSceneObject());
  _instance = this;
  GetSceneObject()->KeepAcrossScenes();
}

void Copier::OnDestroy() {
  // A duplicate that Awake turned away ends up here too and mustn't tear down the state of the
  // registered copier.
  if (_instance.Get() != this) return;
  // Clear comes first because it still uses the worker to drop the queued tasks.
  Clear();
  copyWorker = nullptr;
  _instance = nullptr;
}

void Copier::StartCopyStreamingasset() {
  scenix::Log::Info("StartCopyStreamingasset");
  // A run in progress is left alone, whereas StartCopyStreamingassetWithHashCheck stops it and
  // begins anew.
  if (isCopyingRunning) return CLogger::Log(kAlreadyRunning);
  specifyHashCheck = HashLists::hashStreamingAssets;
  Begin();
}

void Copier::StartCopyStreamingassetWithHashCheck(const List& hashCheck, int32_t version) {
  // Has to come before the assignments, since Clear sets specifyHashCheck to null.
  Clear();
  resourceVersion = version;
  specifyHashCheck = hashCheck;
  if (hashCheck != nullptr) {
    // The list stores this function, so the function holds a plain pointer to the list; an owning
    // one would make the list keep itself alive. A list that has since been replaced is resolved
    // against itself, so starting another one doesn't redirect its paths.
    hashCheck->pathFunc = [list = hashCheck.get()](const std::string& name) {
      const auto copier = Instance();
      const bool isCurrent = copier->specifyHashCheck.get() == list;
      return isCurrent ? copier->SpecifyVersionPathFunc(name) : copier->SourcePathIn(*list, name);
    };
  }
  Begin();
}

// The first run and its watcher start together. The watcher sleeps a second before it first looks
// at the flags.
void Copier::Begin() {
  StartRoutine(ExecuteCopyStreamingassetToNewCaching(false));
  StartRoutine(CheckCopyComplete());
}

void Copier::Clear() {
  // A stopped routine doesn't reach its own last lines, which is why isCopyingRunning has to be
  // reset by hand below; otherwise the next run would be turned away.
  StopAllRoutines();
  // Only queued tasks are dropped and the worker itself is kept. A task already under way may
  // still finish, so WaitForCopyComplete waits for an idle worker before it counts anything.
  if (copyWorker) copyWorker->DropQueued();
  submittedTasksList.clear();
  failedTaskNames.clear();
  specifyHashCheck = nullptr;
  totalCopyCount = completedCopyCount = 0;
  isCopyingComplete = isCopyingFailed = isCopyingRunning = false;
  copyStartTime = copyEndTime = copyDuration = 0;
}

// Leaves the loop only when a run has set isCopyingComplete. Each failure leads to a pause and one
// retry, which is awaited here, so retries don't overlap.
Routine Copier::CheckCopyComplete() {
  co_await Seconds(1);
  while (!isCopyingComplete) {
    if (!isCopyingFailed) {
      co_await Seconds(1);
      continue;
    }
    CLogger::Log("[StreamingAssetCopier] 检测到拷贝失败，10秒后重试...");
    co_await Seconds(kRetryPause);
    // Reset before the retry, so that only a new failure triggers another one. When CountRetry
    // refuses, the flag stays false and the loop goes on polling without further retries.
    isCopyingFailed = false;
    CLogger::Log(scenix::Format("[StreamingAssetCopier] 开始重试拷贝，将重试 {0} 个失败的任务...",
                                failedTaskNames.size()));
    co_await ExecuteCopyStreamingassetToNewCaching(true);
  }
  CLogger::Log("[StreamingAssetCopier] 拷贝已成功完成，监控协程退出");
}

Routine Copier::ExecuteCopyStreamingassetToNewCaching(bool retryFailedOnly) {
  // The count comes before the check for a running copy, so a retry that is turned away there has
  // still used up one attempt.
  if (!CountRetry(retryFailedOnly)) co_return;
  if (isCopyingRunning) co_return CLogger::Log(kAlreadyRunning);
  isCopyingRunning = true;
  // When Prepare returns false it has already set the flag that the watcher needs, complete or
  // failed, and there is nothing to wait for.
  if (Prepare(retryFailedOnly)) co_await WaitForCopyComplete(retryFailedOnly);
  isCopyingRunning = false;
}

bool Copier::CountRetry(bool retryFailedOnly) {
  // A fresh run starts at 0 and each retry adds one. With a limit of 3, retries 1, 2 and 3 go
  // ahead and the fourth is refused.
  currentRetryCount = retryFailedOnly ? currentRetryCount + 1 : 0;
  if (currentRetryCount > MAX_RETRY_COUNT) {
    CLogger::LogErrorFormat("[StreamingAssetCopier] 重试次数已达上限({0})，停止重试",
                            {MAX_RETRY_COUNT});
    Track("streaming_assets_copy_retry_exceeded", {{"max_retry_count", MAX_RETRY_COUNT}});
    return false;
  }
  if (retryFailedOnly)
    CLogger::LogFormat("[StreamingAssetCopier] 开始第 {0} 次重试", {currentRetryCount});
  return true;
}

// False when there is nothing to do.
bool Copier::Prepare(bool retryFailedOnly) {
  CLogger::LogFormat("[StreamingAssetCopier] 开始拷贝 , CopyFlag:{0}", {GetCopyCompleteFlag()});
  // Asked before the list is looked at, so a version that was finished earlier needs no list.
  // Setting isCopyingComplete lets the watcher end.
  if (GetCopyCompleteFlag() == 1) {
    Track("streaming_assets_copy_already_completed", {{"is_history_copying_complete", "true"}});
    CLogger::LogFormat("[StreamingAssetCopier] 历史拷贝已完成！version: {0}",
                       {GetStreamingLocalFilesVer()});
    isCopyingComplete = true;
    return false;
  }
  if (specifyHashCheck == nullptr) {
    Track("Streaming_assets_copy_hashStreamingAssets_null");
    CLogger::LogWarning("[StreamingAssetCopier] hashStreamingAssets 为空");
    // The watcher treats a missing list like any other failed run and tries again after the pause.
    isCopyingFailed = true;
    return false;
  }
  isCopyingComplete = isCopyingFailed = false;
  totalCopyCount = completedCopyCount = 0;
  // RenameAll goes through this list, so it must hold the tasks of the current run only.
  submittedTasksList.clear();
  // A retry keeps the names, because WaitForCopyComplete takes its work from them.
  if (!retryFailedOnly) failedTaskNames.clear();
  copyStartTime = Now();
  copyEndTime = copyDuration = 0;
  CLogger::Log("[StreamingAssetCopier] 初始化完成，将在提交时动态判断和拷贝资源");
  return true;
}

// One whole run: choose the names, wait for the worker, submit, wait again, rename, evaluate. A
// retry with no failed names on record goes through the full list instead.
Routine Copier::WaitForCopyComplete(bool retryFailedOnly) {
  const auto run = std::make_shared<Run>(Run{.isRetry = retryFailedOnly});
  if (retryFailedOnly && !failedTaskNames.empty()) {
    run->names.assign(failedTaskNames.begin(), failedTaskNames.end());
    CLogger::LogFormat("[StreamingAssetCopier] 开始重试模式，只重试 {0} 个失败的任务",
                       {run->Count()});
  } else {
    run->names = specifyHashCheck->GetListKeys();
    CLogger::Log("[StreamingAssetCopier] 开始分帧提交任务，动态判断资源是否需要复制");
  }

  if (!copyWorker) InitializeCopyWorker();
  const auto isIdle = [this] { return copyWorker->IsIdle(); };
  co_await scenix::Until(isIdle);  // what is left of a cleared run mustn't count for this one
  // Only after the wait, or a task left from the run before would still add to the fresh
  // statistics.
  copyWorker->ResetStatistics();
  if (retryFailedOnly) {
    CLogger::Log(
        scenix::Format("[StreamingAssetCopier] 已重置Worker统计信息，准备重试 {0} 个失败的任务",
                       failedTaskNames.size()));
  }

  Track("streaming_assets_copy_start", {{"is_retry", scenix::ToText(retryFailedOnly)},
                                        {"streaming_assets_total_count", run->Count()}});
  // With a full queue SubmitBatch takes no name, and the loop tries again from the same position
  // in the next frame.
  while (run->next < run->names.size()) {
    SubmitBatch(*run);
    co_await scenix::NextFrame();
  }
  // The skipped count covers every name that gave no task: files already there, temporary files
  // that were moved into place and names whose submission threw.
  Track("streaming_assets_copy_commit_task_complete",
        {{"streaming_assets_total_count", run->Count()},
         {"streaming_assets_submitted_count", totalCopyCount},
         {"streaming_assets_skipped_count", run->skipped}});
  CLogger::LogFormat("[StreamingAssetCopier] 遍历完成，共检查{0}个资源，提交{1}个任务",
                     {run->Count(), totalCopyCount});

  // An empty queue isn't enough: a task that ended after the renaming would stay a temporary file.
  co_await scenix::Until(isIdle);
  co_await RenameAll(run);
  co_await Seconds(1);
  Evaluate(*run);
}

// Runs once, before the first submission; later runs use the same worker. A missing ABPathKey only
// leads to a warning, and the worker is made all the same.
void Copier::InitializeCopyWorker() {
  if (Common::ABPathKey::Instance() != nullptr)
    CLogger::Log("[StreamingAssetCopier] 已预加载 ABPathKey.Instance");
  else
    CLogger::LogWarning(
        "[StreamingAssetCopier] ABPathKey.Instance 预加载失败，可能影响资源路径解析");
  copyWorker = std::make_unique<StreamingAssetCopyWorker>(BundlePaths::m_workparam, THREAD_COUNT);
  CLogger::LogFormat("[StreamingAssetCopier] 初始化独立拷贝Worker，BitX={0}",
                     {BundlePaths::m_workparam});
}

void Copier::SubmitBatch(Run& run) {
  // A frame ends its batch at the task limit, at the end of the names or at a full queue,
  // whichever comes first.
  for (int32_t batch = 0; batch < TASKS_PER_FRAME && run.next < run.names.size() &&
                          copyWorker->GetQueueCount() < MAX_CONCURRENT_TASKS;) {
    const std::string& name = run.names[run.next++];
    Submission submission = Submission::Skipped;
    try {
      submission = Submit(name);
    } catch (const std::exception& error) {
      CLogger::LogErrorFormat("[StreamingAssetCopier] 提交任务失败: {0}, 错误: {1}",
                              {name, error.what()});
      // After an exception the submission still reads Skipped, so the name counts as skipped and
      // is also noted here as not submitted.
      run.unsubmitted.insert(name);
    }
    if (submission != Submission::Submitted) ++run.skipped;
    // Skipped names don't use up the batch: two new files with three present ones between them
    // take five names but raise it by 2. A rescued file does count, since it cost a rename.
    if (submission != Submission::Skipped) ++batch;
  }
}

// Decides for one name whether a copy is needed. A source or target that can't be resolved means a
// skip, not an error.
Copier::Submission Copier::Submit(const std::string& name) {
  const std::string source = SpecifyVersionPathFunc(name);
  const std::string target = GetCacheTargetPath(specifyHashCheck->GetHash(name), name);
  if (source.empty() || target.empty()) return Submission::Skipped;

  // A temporary file may be left from an earlier run. With the listed size it is complete and just
  // gets renamed; with another size it is deleted. If the rename fails, the clean-up in
  // MoveTempFileToTargetFile clears the way and a new copy is requested below.
  if (const std::string temp = target + StreamingAssetCopyWorker::TEMP_FILE_SUFFIX;
      fs::exists(temp)) {
    if (LengthOf(temp) != specifyHashCheck->GetSize(name)) {
      CLogger::Log("文件长度不一致,删除临时文件");
      fs::remove(temp);
    } else if (MoveIntoPlace(name, target)) {
      return Submission::Rescued;
    }
  }
  // The existence of the target is enough here; its size isn't compared.
  if (fs::exists(target)) return Submission::Skipped;

  const auto task = std::make_shared<StreamingAssetCopyTask>(name, source, target);
  copyWorker->RequestCopy(task);
  // The task is kept so that RenameAll can later read its isDone and error.
  submittedTasksList.push_back(task);
  ++totalCopyCount;
  return Submission::Submitted;
}

Routine Copier::RenameAll(scenix::SharedRef<Run> run) {
  for (size_t i = 0; i < submittedTasksList.size();) {
    const StreamingAssetCopyTask& task = *submittedTasksList[i++];
    // Tasks that didn't finish or that carry an error are passed over; only a failed move adds a
    // name to the unwritten ones.
    if (task.isDone && !task.error && !MoveIntoPlace(task.assetBundleName, task.targetPath)) {
      run->unwritten.insert(task.assetBundleName);
    }
    // The index has already moved on, so it equals the number of tasks handled. With five tasks
    // and a batch size of 2 the pauses come after 2, 4 and 5.
    if (i % RENAME_BATCH_SIZE == 0 || i == submittedTasksList.size()) co_await scenix::NextFrame();
  }
}

bool Copier::MoveIntoPlace(const std::string& name, const std::string& target) {
  const std::string temp = target + StreamingAssetCopyWorker::TEMP_FILE_SUFFIX;
  if (MoveTempFileToTargetFile(name, temp, target)) return true;
  CLogger::LogErrorFormat("[StreamingAssetCopier] 移动临时文件到目标文件失败: {0}, {1}, {2}",
                          {name, temp, target});
  return false;
}

// Returns true only if the target ends up with the listed size. Apart from a missing temporary
// file, each failure leads to the removal of both files, so that a later attempt copies from the
// start.
bool Copier::MoveTempFileToTargetFile(const std::string& assetBundleName,
                                      const std::string& tempFilePath,
                                      const std::string& targetFilePath) {
  const std::string& target = targetFilePath;
  try {
    // With nothing to move, whatever lies at the target stays untouched.
    if (!fs::exists(tempFilePath)) return false;
    const int32_t size = specifyHashCheck->GetSize(assetBundleName);
    if (fs::exists(target)) {
      // The target is already complete, so the temporary file is merely a spare.
      if (LengthOf(target) == size) {
        fs::remove(tempFilePath);
        return true;
      }
      CLogger::LogErrorFormat(
          "[StreamingAssetCopier] 目标文件存在，但目标文件长度不一致 : {0}, {1}, {2}, {3}",
          {assetBundleName, target, size, LengthOf(target)});
    }
    // The rename replaces a target of the wrong size. The size is then measured again, because a
    // cut-off temporary file would be renamed just as readily.
    fs::rename(tempFilePath, target);
    if (LengthOf(target) == size) return true;
    CLogger::LogErrorFormat("[StreamingAssetCopier] 目标文件长度不一致: {0}, {1}, {2}, {3}",
                            {assetBundleName, target, size, LengthOf(target)});
  } catch (const std::exception& error) {
    CLogger::LogErrorFormat("[StreamingAssetCopier] 移动临时文件到目标文件失败: {0}, 错误: {1}",
                            {tempFilePath, error.what()});
  }
  try {
    // Removing a file that doesn't exist is no error for the library, so this also works after a
    // rename has already taken the temporary file away.
    fs::remove(tempFilePath);
    fs::remove(target);
  } catch (const std::exception& error) {
    CLogger::LogErrorFormat("[StreamingAssetCopier] 清理不完整的目标文件失败: {0}, 错误: {1}",
                            {target, error.what()});
  }
  return false;
}

std::string Copier::GetCacheTargetPath(const std::string& md5, const std::string& abName) {
  return Base::BgDownloadFileMgr::GetDataPathOfHash(abName, md5);
}

std::string Copier::SpecifyVersionPathFunc(const std::string& assetBundleName) {
  return SourcePathIn(*specifyHashCheck, assetBundleName);
}

std::string Copier::SourcePathIn(const Base::hashCheck& list, const std::string& name) {
  // The bundles of the package's own list lie where the manager loads them, whatever their version.
  const bool isOwn = &list == HashLists::hashStreamingAssets.get();
  const std::string version = isOwn ? "current" : list.GetVer(name);
  // Version "12" and name "a" give the base path plus "VC/12/a"; "current" gives the base path
  // plus "a".
  std::string path = BundlePaths::GetBaseInternalPath() +
                     (version == "current" ? name : "VC/" + version + '/' + name);
  // The flag is set before the lookup and apart from its result, so a pack that isn't found isn't
  // searched for again with each bundle.
  if (!isFindedSplitApkPath) {
    isFindedSplitApkPath = true;
    assetbundlesSplitApkPath =
        AndroidAutoSplitTools::GetSplitApkPath(StreamingAssetCopyWorker::kBundlePack);
  }
  // Swaps the leading streaming folder for the split package: with "/s" as that folder and
  // "/d/p.apk" as the split, "/s/x/a" becomes "/d/p.apk/x/a". This holds only as long as the base
  // path begins with the streaming folder.
  if (assetbundlesSplitApkPath)
    path.replace(0, scenix::Device::StreamingAssetsPath().size(), *assetbundlesSplitApkPath);
  return BundlePaths::GetEncryPath(path, false, name);
}

// The package's own list has a version of its own; for another list it is the one passed to
// StartCopyStreamingassetWithHashCheck.
int32_t Copier::GetStreamingLocalFilesVer() const {
  const bool isShipped = specifyHashCheck == HashLists::hashStreamingAssets;
  return isShipped ? Base::OldResVersionManager::streamingLocalFilesVer : resourceVersion;
}

// The version is part of the key: version 7 ends it with "complete7". A new version therefore
// finds no flag from the old one and is copied again.
std::string Copier::CompleteKey() const {
  return "p_copy_all_streamingasset_to_caching_complete" +
         scenix::ToText(GetStreamingLocalFilesVer());
}

int32_t Copier::GetCopyCompleteFlag() const {
  return scenix::Preferences::GetInt(CompleteKey());
}

// The share of the tasks submitted so far, not of the whole list: 3 of 4 give 0.75, and the total
// grows while batches are still being submitted. With no tasks it is 1, which also avoids a
// division by zero.
float Copier::GetCopyProgress() const {
  return totalCopyCount == 0
             ? 1
             : static_cast<float>(completedCopyCount) / static_cast<float>(totalCopyCount);
}

bool Copier::GetCopyStatistics(int32_t& total, int32_t& completed) const {
  total = totalCopyCount;
  completed = completedCopyCount;
  return isCopyingComplete;
}

// Fixed once the copy is complete; until then it grows with the clock from the start of the latest
// run. Before a first run it is 0.
float Copier::GetCopyDuration() const {
  if (isCopyingComplete) return copyDuration;
  return copyStartTime > 0 ? Now() - copyStartTime : 0;
}

void Copier::GetCopyTimeInfo(float& startTime, float& endTime, float& duration) const {
  startTime = copyStartTime;
  endTime = copyEndTime;
  duration = GetCopyDuration();
}

namespace {
const auto kCopier = scenix::Register<Copier, scenix::Component>()
                         .Property<&Copier::Instance>()
                         .Field<&Copier::isCopyingRunning>("IsCopyingRunning")
                         .NotStored()
                         .Property<&Copier::GetCopyCompleteFlag>("CopyCompleteFlag")
                         .Property<&Copier::GetStreamingLocalFilesVer>("StreamingLocalFilesVer")
                         .Method<&Copier::StartCopyStreamingasset>()
                         .Method<&Copier::StartCopyStreamingassetWithHashCheck>()
                         .Method<&Copier::Clear>()
                         .Method<&Copier::GetCopyProgress>()
                         .Method<&Copier::GetCopyStatistics>()
                         .Method<&Copier::GetCopyDuration>()
                         .Method<&Copier::GetCopyTimeInfo>()
                         .Method<&Copier::GetCacheTargetPath>()
                         .Method<&Copier::SpecifyVersionPathFunc>()
                         .Method<&Copier::MoveTempFileToTargetFile>();
}  // namespace

// As the initialiser of a static member this may name private members of the class, which the
// constant in the unnamed namespace above can't.
const bool Copier::kSteps = scenix::Extend<Copier>()
                                .Step<&Copier::CheckCopyComplete>()
                                .Step<&Copier::ExecuteCopyStreamingassetToNewCaching>()
                                .Step<&Copier::WaitForCopyComplete>()
                                .Step<&Copier::InitializeCopyWorker>();

}  // namespace Druv::Caching
