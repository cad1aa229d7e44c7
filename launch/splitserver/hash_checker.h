#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/delegate.h"
#include "engine/frame/routine.h"
#include "launch/splitserver/file_task.h"

namespace Druv::Base {
class hashCheck;
}

namespace Druv::Res {

// Turns a server's file list into the downloads that it needs, and afterwards saves the list as a
// version that the next start can use. The scripts drive it:
//
//   SplitServerConfigMgr       the server's update file and its list
//   GetVersionTaskAsync        what is missing
//   an IDownloadRequest        each file; then SplitServerFinishFileRecorder::AddFile
//   SaveHashRemoteVirtualFile  the version is complete
//
// Main thread.
class SplitServerHashChecker {
 public:
  using List = scenix::SharedRef<Base::hashCheck>;
  using Version = scenix::SharedRef<VersionTask>;
  using Callback = scenix::Delegate<void(const scenix::Value& versionTask)>;
  using Action = scenix::Delegate<void()>;

  static inline bool IsEnableSaveTemp = true;  // downloads go beside their place until checked
  static inline bool IsEnableReport = false;   // an event for each download
  static inline int32_t CheckNum = 3000;       // entries between two pauses
  static inline int32_t CheckInterval = 0;     // seconds of a pause; below 1: a frame
  static inline int32_t MaxTaskPoolSize = 100;
  static inline std::string HashRemoteVirSaveTag = "split_server_res_download";

  // The first of the bundle manager's lists that has the server's version of a bundle; its last
  // one, the remote list, can be left out. Null when none has it.
  static List GetHashCheck(const List& hashRemote, const std::string& assetBundleName,
                           bool isExcludeHashRemote);
  static bool IsLocalFile(const List& hashRemote, const std::string& abName,
                          bool isExcludeHashRemote);
  static bool IsInRemote(const List& hashRemote, const std::string& abName);
  static bool CheckIsNeedDownloadBeforeRequest(const List& hashRemote, const FileTask& task,
                                               int32_t version);

  // Inside the call, in the reverse order of the list; null without a list. Fills `versionTask`, or
  // a new one. Without `addLangRes` the bundles of languages are left out.
  static Version GetVersionTask(const List& hashRemote, int32_t version, bool addLangRes,
                                Version versionTask);
  // The same over several frames, and in the order of the list.
  static scenix::Routine GetVersionTaskCoroutine(List hashRemote, int32_t version, bool addLangRes,
                                                 Version versionTask, Callback callback);
  static void GetVersionTaskAsync(const List& hashRemote, int32_t version, bool addLangRes,
                                  const Callback& callback, const Action& onError);
  static void GetVersionTaskAsyncWithObj(const List& hashRemote, int32_t version, bool addLangRes,
                                         const Version& versionTask, const Callback& callback,
                                         const Action& onError);
  static void GetVersionTaskDicAsync(const List& hashRemote, int32_t version, bool addLangRes,
                                     const Callback& callback, const Action& onError);

  // Saves every entry of the list, whatever the tasks, each with the place where its bundle lies
  // now. `onFinish` comes when the file is written, and never while the saving of versions is
  // switched off.
  static void SaveHashRemoteVirtualFile(const List& hashRemote, const std::string& remoteFileUrl,
                                        const std::string& savePath, const Version& versionTask,
                                        const Action& onFinish, const Action& onError);
  static void SaveHashRemoteVirtualFileWithDic(const List& hashRemote,
                                               const std::string& remoteFileUrl,
                                               const std::string& savePath,
                                               const scenix::Value& dic, const Action& onFinish,
                                               const Action& onError);
  static std::vector<int32_t> GetHashRemoteVirtualVerList(const std::string& seMark);

  // A task that was recycled belongs to its next user.
  static FileTask GetTaskFromPool();
  static void RecycleTasks(const FileTasks& taskList);  // until the pool is full
  static void ClearPool();

 private:
  static inline FileTasks TaskPool;
};

}  // namespace Druv::Res
