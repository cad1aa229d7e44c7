/*
 * Compares a server's list with the lists that the bundle manager holds, makes download tasks for
 * bundles that those lack, and starts the saving of the list as a version. GetVersionTask and
 * GetVersionTaskCoroutine both feed a TaskBuilder name by name: Consider filters the name and
 * fills a task from the pool, Finish hands over the tasks and totals. The Async variants end in
 * the coroutine. CheckIsNeedDownloadBeforeRequest looks at a single task again just before its
 * request. Recycled tasks are emptied and handed out again, so a version's tasks may go back to
 * TaskPool only when nobody uses them any more.
 */
#include "launch/splitserver/hash_checker.h"

#include <algorithm>
#include <span>
#include <unordered_set>

#include "assets/bundles/bundle_paths.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/track_events.h"
#include "assets/selection/old_res_version_manager.h"
#include "assets/selection/saved_versions.h"
#include "assets/selection/split_server_res_ver_mgr.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "launch/splitserver/finish_file_recorder.h"
#include "launch/splitserver/log_helper.h"
#include "launch/splitserver/path_mgr.h"
#include "launch/splitserver/version_event.h"

namespace Druv::Res {

using Base::Analytics;
using Base::BundlePaths;
using Base::HashLists;
using Base::OldResVersionManager;
using Checker = SplitServerHashChecker;
using scenix::Value;

namespace {

bool HasEntries(const Checker::List& list) {
  return list && (list->Count() > 0 || list->GetList());
}

// Collects the tasks of one version.
class TaskBuilder {
 public:
  // The list must not be null, as it is used at once. CanStart has to run before the first
  // Consider, whose record check looks at the disk: a copy deleted here then counts as missing.
  TaskBuilder(const Checker::List& list, int32_t version, bool addLangRes)
      : list_(list), addLangRes_(addLangRes) {
    // Without sound ones the version couldn't start: damaged copies go, to be fetched anew.
    Base::SavedVersions::CanStart(*list, true);
    built_.taskList = std::make_shared<FileTasks>();
    built_.version = version;
    // Language bundles are left out only if the list has both tables. Without either, or with
    // addLangRes, excluded_ stays empty and holds back no name in Consider.
    if (addLangRes || !list->langkey2mark || !list->langmark2list) return;
    for (const auto& [mark, names] : *list->langmark2list) {
      excluded_.insert(names.begin(), names.end());
    }
  }

  void Consider(const std::string& name) {
    if (Checker::IsLocalFile(list_, name, true) || excluded_.contains(name)) return;
    std::string slot = SplitServerPathMgr::GetNewCachingDataPath(list_, name);
    if (slot.empty()) return;
    const FileTask task = Checker::GetTaskFromPool();
    task->abName = name;
    task->abSize = list_->GetSize(name);
    task->checkSum = list_->GetCheckSum(name);
    task->downloadUrl = SplitServerPathMgr::GetResDownloadUrl(list_, name);
    task->savePath = Checker::IsEnableSaveTemp ? SplitServerPathMgr::GetTempFilePath(slot) : slot;
    // GetTempFilePath has to read slot before it is moved away. Without temp files finalSavePath
    // stays empty, since RecycleTasks resets what it pools, and FileRename then has nothing to
    // move.
    if (Checker::IsEnableSaveTemp) task->finalSavePath = std::move(slot);
    // Comes after the size and the paths are set, as IsInRecord needs them. A recorded task still
    // goes into the list but not into the totals: of 100, 200 and 300 bytes with the 200 recorded,
    // taskList has three tasks, fileCount is 2 and totalSize 400.
    task->isExistInRecord = SplitServerFinishFileRecorder::IsInRecord(built_.version, task);
    if (!task->isExistInRecord) {
      built_.totalSize += task->abSize;
      ++built_.fileCount;
    }
    built_.taskList->push_back(task);
  }

  Checker::Version Finish(Checker::Version into, int32_t logLevel, int32_t checkNum) const {
    SplitLog::LogWarning(logLevel, "download fileCount: {0}, totalSize: {1}, version: {2}",
                         built_.fileCount, built_.totalSize, built_.version);
    // A caller's object is overwritten whole but stays the same object, so its other holders see
    // the result.
    if (!into) into = std::make_shared<VersionTask>();
    *into = built_;
    Analytics::TrackEvent("split_ser_get_version_task",
                          WithVersionTail({{"totalSize", built_.totalSize},
                                           {"fileCount", built_.fileCount},
                                           {"version", built_.version},
                                           {"CheckNum", checkNum},
                                           {"addLangRes", addLangRes_}},
                                          startTime_));
    return into;
  }

 private:
  const Checker::List list_;
  const bool addLangRes_;
  const double startTime_ = scenix::Time::SinceStartup();
  std::unordered_set<std::string> excluded_;
  VersionTask built_;
};

// The tasks aren't all that differs from the running version: a changed bundle that the package or
// the cache has already is no task.
void SaveAsVersion(const Checker::List& list, const std::string& remoteFileUrl,
                   const std::string& savePath, bool isAll, bool loggedFlag,
                   const Checker::Action& onFinish, const Checker::Action& onError) {
  bool isFail = false;
  try {
    if (!HasEntries(list)) throw scenix::Error("there is no list to save");
    Analytics::TrackEvent("split_ser_save_hash_remote_vir_start",
                          {{"tag", Checker::HashRemoteVirSaveTag},
                           {"savePath", savePath},
                           {"remoteFileUrl", remoteFileUrl},
                           {"isAll", isAll}});
    SplitLog::LogWarning(1, "SaveHashRemoteVir, remoteFileUrl:{0}, {1}, {2}", remoteFileUrl,
                         savePath, loggedFlag);
    // isAll and loggedFlag don't reach this call: they go to the event and the log only, and the
    // list is passed on whole.
    OldResVersionManager::CreateHashRemoteVirtualOfCurrentDownLoad(
        Checker::HashRemoteVirSaveTag, true, remoteFileUrl, {}, false, onFinish, savePath, list);
  } catch (const std::exception& error) {
    isFail = true;
    SplitLog::LogWarning(0, "SaveHashRemoteVirtualFile error Exception: {0}", error.what());
    if (onError) onError();
  }
  Analytics::TrackEvent(
      "split_ser_save_hash_remote_vir_finish",
      {{"savePath", savePath},
       {"remoteFileUrl", remoteFileUrl},
       {"isFail", isFail},
       {"isSaveHashRemoteVirtual", OldResVersionManager::isSaveHashRemoteVirtual}});
}

}  // namespace

Checker::List Checker::GetHashCheck(const List& hashRemote, const std::string& assetBundleName,
                                    bool isExcludeHashRemote) {
  // In this mode hashStreamingAssets answers for every name, even with a null hashRemote. If it is
  // set, IsLocalFile is then true for every non-empty name, and Consider makes no task.
  if (HashLists::s_IsLocalReviewing) return HashLists::hashStreamingAssets;
  if (!hashRemote) return nullptr;
  const std::string stored = BundlePaths::GetEncryAssetBundleName(assetBundleName);
  const int64_t checkSum = hashRemote->GetCheckSum(stored);
  // A checksum of 0 can't identify a version: another list that also gives 0 for the name would
  // pass as a match in the loop below.
  if (checkSum == 0) return nullptr;
  std::span<const List> lists = HashLists::mCacheList;
  // Of the lists A, B and R this leaves A and B. The check for an empty list keeps size() - 1 from
  // wrapping around to a huge count.
  if (isExcludeHashRemote && !lists.empty()) lists = lists.first(lists.size() - 1);
  for (const List& list : lists) {
    if (list && list->GetCheckSum(stored) == checkSum) return list;
  }
  return nullptr;
}

bool Checker::IsLocalFile(const List& hashRemote, const std::string& abName,
                          bool isExcludeHashRemote) try {
  if (abName.empty()) {
    SplitLog::LogWarning(0, "IsLocalFile abName is Null");
    return false;
  }
  if (hashRemote && hashRemote == HashLists::hashStreamingAssets) return true;
  const List provider = GetHashCheck(hashRemote, abName, isExcludeHashRemote);
  // With the last list included, the match can be hashRemote itself, which doesn't make the file
  // local.
  return provider && provider != hashRemote;
} catch (const std::exception& error) {
  SplitLog::LogWarning(0, "IsLocalFile Exception:{0}", error.what());
  // A failed check counts as not local, so the callers here go on with the file instead of
  // skipping it.
  return false;
}

bool Checker::IsInRemote(const List& hashRemote, const std::string& abName) {
  return hashRemote && hashRemote->Contains(BundlePaths::GetEncryPath(abName, false, abName));
}

// Tasks can be older than the record: a file that AddFile has noted since they were built, for
// this version or another, is turned down here. False stands for refusals and failures alike; only
// the log tells them apart, by level 3 or 0.
bool Checker::CheckIsNeedDownloadBeforeRequest(const List& hashRemote, const FileTask& task,
                                               int32_t version) try {
  if (!hashRemote || !task) {
    SplitLog::LogWarning(0, "CheckIsNeedDownloadBeforeRequest hashRemote or task is Null");
    return false;
  }
  if (task->abName.empty() || task->downloadUrl.value_or("").empty()) {
    SplitLog::LogWarning(0, "CheckIsNeedDownloadBeforeRequest abName is Null");
    return false;
  }
  const auto refuse = [&](std::string_view reason) {
    SplitLog::LogWarning(3, "{0}, abName: {1}, crc: {2}", reason, task->abName, task->checkSum);
    return false;
  };
  if (IsLocalFile(hashRemote, task->abName, true)) return refuse("is local file");
  if (SplitServerFinishFileRecorder::IsInRecord(version, task)) return refuse("is in record ");
  if (!IsInRemote(hashRemote, task->abName)) return refuse("is not exist file in remote");
  return true;
} catch (const std::exception& error) {
  SplitLog::LogWarning(0, "CheckIsNeedDownloadBeforeRequest Exception: {0}", error.what());
  return false;
}

Checker::Version Checker::GetVersionTask(const List& hashRemote, int32_t version, bool addLangRes,
                                         Version versionTask) {
  SplitLog::LogWarning(1, "GetVersionTask start, version: {0}", version);
  if (!HasEntries(hashRemote)) return nullptr;
  TaskBuilder builder(hashRemote, version, addLangRes);
  const std::vector<std::string> names = hashRemote->GetListKeys();
  for (auto name = names.rbegin(); name != names.rend(); ++name) builder.Consider(*name);
  return builder.Finish(std::move(versionTask), 0, static_cast<int32_t>(names.size()));
}

// The parameters are copies because the routine goes on after the caller's arguments may be gone.
// hashRemote must not be null; GetVersionTaskAsyncWithObj checks that before it starts the
// routine.
scenix::Routine Checker::GetVersionTaskCoroutine(List hashRemote, int32_t version, bool addLangRes,
                                                 Version versionTask, Callback callback) {
  SplitLog::LogWarning(1, "GetVersionTaskAsync start, version: {0}", version);
  const std::vector<std::string> names = hashRemote->GetListKeys();
  TaskBuilder builder(hashRemote, version, addLangRes);
  int32_t sincePause = 0;
  for (const std::string& name : names) {
    builder.Consider(name);
    // Names that Consider skips count too. With CheckNum 3000, a list of 7000 pauses after 3000
    // and 6000, and the last 1000 lead to the callback without another pause. A CheckNum of 1 or
    // less pauses after each entry.
    if (++sincePause < CheckNum) continue;
    sincePause = 0;
    if (CheckInterval >= 1) {
      co_await scenix::Seconds(static_cast<float>(CheckInterval));
    } else {
      co_await scenix::NextFrame();
    }
  }
  callback(scenix::ToValue(builder.Finish(versionTask, 1, CheckNum)));
}

void Checker::GetVersionTaskAsync(const List& hashRemote, int32_t version, bool addLangRes,
                                  const Callback& callback, const Action& onError) {
  GetVersionTaskAsyncWithObj(hashRemote, version, addLangRes, nullptr, callback, onError);
}

void Checker::GetVersionTaskAsyncWithObj(const List& hashRemote, int32_t version, bool addLangRes,
                                         const Version& versionTask, const Callback& callback,
                                         const Action& onError) {
  // The return sits inside the try, so the last line is reached only for a list without entries or
  // a start that threw. onError is called outside the try: what it throws goes to the caller.
  try {
    if (HasEntries(hashRemote)) {
      scenix::Dispatcher::StartRoutine(
          GetVersionTaskCoroutine(hashRemote, version, addLangRes, versionTask, callback));
      return;
    }
  } catch (const std::exception& error) {
    SplitLog::LogWarning(0, "GetVersionTaskCoroutine error, {0}", error.what());
  }
  if (onError) onError();
}

void Checker::GetVersionTaskDicAsync(const List& hashRemote, int32_t version, bool addLangRes,
                                     const Callback& callback, const Action& onError) {
  // The callback is captured by copy, as the routine may call this after the function has
  // returned.
  const Callback asMap = [callback](const Value& task) { callback(VersionTask::Of(task).ToMap()); };
  GetVersionTaskAsync(hashRemote, version, addLangRes, asMap, onError);
}

void Checker::SaveHashRemoteVirtualFile(const List& hashRemote, const std::string& remoteFileUrl,
                                        const std::string& savePath, const Version& versionTask,
                                        const Action& onFinish, const Action& onError) {
  const bool isAll = !versionTask || !versionTask->taskList;
  SaveAsVersion(hashRemote, remoteFileUrl, savePath, isAll, versionTask != nullptr, onFinish,
                onError);
}

void Checker::SaveHashRemoteVirtualFileWithDic(const List& hashRemote,
                                               const std::string& remoteFileUrl,
                                               const std::string& savePath, const Value& dic,
                                               const Action& onFinish, const Action& onError) {
  // Of takes either form, so dic may be a map or hold a VersionTask; one without a usable taskList
  // counts as isAll.
  const bool isAll = !VersionTask::Of(dic).taskList;
  SaveAsVersion(hashRemote, remoteFileUrl, savePath, isAll, isAll, onFinish, onError);
}

std::vector<int32_t> Checker::GetHashRemoteVirtualVerList(const std::string& seMark) {
  return Base::SplitServerResVerMgr::GetHashRemoteVirtualVerList(seMark);
}

// Moves out the task that was pooled last, so the pool keeps no reference to what it hands out. A
// new task has the same defaults as a reset one.
FileTask Checker::GetTaskFromPool() {
  if (TaskPool.empty()) return std::make_shared<TaskFileInfo>();
  FileTask task = std::move(TaskPool.back());
  TaskPool.pop_back();
  return task;
}

// Tasks are emptied in place, so whoever still holds one sees its fields go. With 98 pooled and
// MaxTaskPoolSize 100, a list of five others gives two to the pool, and the other three stay as
// they are. The search for duplicates compares pointers, not contents.
void Checker::RecycleTasks(const FileTasks& taskList) {
  for (const FileTask& task : taskList) {
    if (std::ssize(TaskPool) >= MaxTaskPoolSize) return;
    // One that is pooled twice would become two files of a version at once.
    if (!task || std::ranges::find(TaskPool, task) != TaskPool.end()) continue;
    *task = {};
    TaskPool.push_back(task);
  }
}

void Checker::ClearPool() {
  // Drops only the pool's own references; tasks held elsewhere live on.
  TaskPool.clear();
}

namespace {

const auto kSplitServerHashChecker = scenix::Register<Checker>()
                                         .Field<&Checker::IsEnableSaveTemp>()
                                         .Field<&Checker::IsEnableReport>()
                                         .Field<&Checker::CheckNum>()
                                         .Field<&Checker::CheckInterval>()
                                         .Field<&Checker::MaxTaskPoolSize>()
                                         .Field<&Checker::HashRemoteVirSaveTag>()
                                         .Method<&Checker::GetHashCheck>()
                                         .Method<&Checker::IsLocalFile>()
                                         .Method<&Checker::IsInRemote>()
                                         .Method<&Checker::CheckIsNeedDownloadBeforeRequest>()
                                         .Method<&Checker::GetVersionTask>(Value())
                                         .Method<&Checker::GetVersionTaskCoroutine>()
                                         .Method<&Checker::GetVersionTaskAsync>()
                                         .Method<&Checker::GetVersionTaskAsyncWithObj>()
                                         .Method<&Checker::GetVersionTaskDicAsync>()
                                         .Method<&Checker::SaveHashRemoteVirtualFile>()
                                         .Method<&Checker::SaveHashRemoteVirtualFileWithDic>()
                                         .Method<&Checker::GetHashRemoteVirtualVerList>()
                                         .Method<&Checker::GetTaskFromPool>()
                                         .Method<&Checker::RecycleTasks>()
                                         .Method<&Checker::ClearPool>();

}  // namespace

}  // namespace Druv::Res
