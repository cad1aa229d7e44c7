#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "assets/download/bundle_catalog.h"
#include "assets/download/file_stream.h"
#include "assets/download/task.h"
#include "core/runtime/safe_dictionary.h"
#include "core/runtime/static_cleanup.h"
#include "engine/base/event.h"

namespace Druv::Base {

// Fetches bundles, and any address, into their final place while the game runs. A file that is
// partly there is resumed; a finished one is checked against its list's size and CRC-32 before
// anybody hears of it. Every download ends with one event. It never tries again by itself.
//
// Requests, cancelling and the events belong to the main thread; what the transfers report comes
// from their threads.
class BgDownloadMgr : public DownloadHandler,
                      public IStaticCleanup,
                      public std::enable_shared_from_this<BgDownloadMgr> {
 public:
  // One download. The thread that carries it writes Length and Offset; the rest stays as it is.
  struct DownloadData {
    uint32_t Taskid = 0;
    int64_t Crc = 0;  // CRC-32 of the whole file; 0: unchecked
    std::string Url;
    std::string FullPath;
    std::string InfoPath;             // for scripts
    std::atomic<int64_t> Length = 0;  // of the whole file as the server tells it; 0 until it does
    int64_t recLength = -1;           // of the whole file as its list tells it; below 1: unchecked
    std::atomic<int64_t> Offset = 0;  // the file's length before, and what was written since
    std::string AbName;               // what the events call it
    scenix::SharedRef<FileStream> DataFs;
    scenix::SharedRef<Task> mTask;  // for Start
    bool isFailureLogged = true;
    bool IsSaveCachingHash = true;  // enter it into the caching list once it is checked

    void Start();  // puts a prepared download into the queue
    int64_t GetLength() const;
    int64_t GetOffset() const;
  };

  static scenix::SharedRef<BgDownloadMgr> Instance();
  void Start();

  // Prepares the download of a bundle of the remote list. Null when there is nothing to fetch.
  scenix::SharedRef<DownloadData> RequestObj(const std::string& assetbundleName, bool forceRemote);
  // The same and starts it, unless it is on its way already.
  void Request(const std::string& assetbundleName);
  // Downloads a bundle of the given list to `savePath`, which is also what the events call it.
  void RequestWithSavePath(const std::string& savePath, const std::string& abName,
                           const std::string& downloadUrl,
                           const scenix::SharedRef<BundleList>& hashRemote, bool isSaveCachingHash);
  // Prepares the download of an address, which is also its name. Nothing checks the content,
  // but what is stored of a file that has changed since is fetched anew.
  scenix::SharedRef<DownloadData> RequestUrl(const std::string& url, const std::string& fullPath);

  uint32_t GetTask(const std::string& abName) const;    // 0: none
  scenix::SharedRef<Task> FindTask(uint32_t id) const;  // null when it is over
  void CancleTask(const std::string& abName);
  void Dispose();
  void ClearHttpSocketRepeatPool();

  using ProgressHandler = scenix::Delegate<void(int curNum, int totalNum)>;
  using ErrorHandler = scenix::Delegate<void(const std::string& abname, const std::string& url,
                                             int errcode, const std::string& errorDes)>;
  using NameHandler = scenix::Delegate<void(const std::string& abname)>;
  void RegisterLoadingProgressChangedHandler(const ProgressHandler& handler);
  void UnRegisterLoadingProgressChangedHandler(const ProgressHandler& handler);
  void RegisterDownloadErrorHandler(const ErrorHandler& handler);
  void UnRegisterDownloadErrorHandler(const ErrorHandler& handler);
  void RegisterDownloadFinishHandler(const NameHandler& handler);
  void UnRegisterDownloadFinishHandler(const NameHandler& handler);
  void RegisterDownloadCancleHandler(const NameHandler& handler);
  void UnRegisterDownloadCancleHandler(const NameHandler& handler);

  void OnDataStream(const scenix::SharedRef<Task>& task, const scenix::Bytes& data,
                    int length) override;
  void OnFinished(const scenix::SharedRef<Task>& task) override;
  void OnError(const scenix::SharedRef<Task>& task, int errorcode,
               const std::string& errordesc) override;

  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

  // Fetches bundles over plain HTTP although their address says https.
  static bool useHttp;
  int totalNum = 0;  // for scripts

 private:
  using Data = scenix::SharedRef<DownloadData>;
  enum class Ending { Keep, DeleteFile };

  Data Prepare(const std::string& name, const std::string& label, const std::string& url,
               const std::string& path, const scenix::SharedRef<FileStream>& stream, int64_t crc);
  static void BeginFile(const Task& task, DownloadData& data);
  static std::string FindFault(const Task& task, DownloadData& data);
  bool End(const DownloadData& data, Ending ending);
  void Withdraw();

  static scenix::SharedRef<BgDownloadMgr> instance;
  static scenix::EventOf<ProgressHandler> OnDownloadProgressChanged;
  static scenix::EventOf<ErrorHandler> OnDownloadTaskError;
  static scenix::EventOf<NameHandler> OnDownloadTaskFinish;
  static scenix::EventOf<NameHandler> OnDownloadTaskCancle;

  ::Common::SafeDictionary<uint32_t, Data> taskList{100};
  ::Common::SafeDictionary<std::string, bool> downloadList;
  ::Common::SafeDictionary<std::string, uint32_t> taskIDList;
};

}  // namespace Druv::Base
