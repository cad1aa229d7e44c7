#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "launch/splitserver/server_info_file.h"

namespace Druv::Res {

class IDownloadRequest;
class ListRequest;

// The newer twin of SplitServerConfigMgr, with the same operations and switches of its own. It
// fetches through a downloader, into a file beside the final one; it also keeps the servers' info
// and a plain list on the disk; and its events get what the bundle manager adds to all. Main
// thread.
class SplitServerConfigRequest : public ServerInfoFile<SplitServerConfigRequest> {
 public:
  static inline bool IsAcceptAllCert = true;
  static inline bool IsWriteUpdateAsync = false;  // without effect here
  static inline bool IsReadFilesAsync = true;
  static inline bool IsDeserializeSplitSerConfig = true;
  static inline bool IsScenixWebReq = false;  // which of the two downloaders

  static bool IsNeedAcceptAllCert(const std::string& url);
  // Sends it wrapped in the event "split_ser_res_event".
  static void TrackEvent(const std::string& eventName, const Map& dic);
  static void SaveSplitServerInfoAsync(const Map& splitServerInfo, const std::string& content,
                                       const Saved& onResult);

  static void RequestSplitServerInfo(const std::string& url, int32_t timeout,
                                     const Callback& onResult);
  static scenix::Routine RequestSplitSerInfoCor(std::string url, int32_t timeout,
                                                Callback onResult);
  static void RequestUpdateUrl(const std::string& url, int32_t timeout, const std::string& savePath,
                               const Callback& onResult);
  static scenix::Routine RequestUpdateUrlCor(std::string url, int32_t timeout, std::string savePath,
                                             Callback onResult);
  static void RequestRemoteFiles(const std::string& url, int32_t version, int32_t timeout,
                                 const Callback& callback);
  static scenix::Routine RequestRemoteFilesCor(std::string url, int32_t version, int32_t timeout,
                                               Callback onResult);
  static void RequestFiles(const std::string& url, int32_t version, int32_t timeout,
                           const Callback& callback, int32_t tryUnpackAndDownloadTime);

  // Takes the place of an earlier download into the same path, which then calls nobody.
  static scenix::Routine DownloadFile(std::string url, std::string savePath,
                                      scenix::Delegate<void(bool isSaved)> onResult);
  static void DisposeRequest(const std::string& savePath);
  static void ClearRequests();  // forgets them; those that are running go on

 private:
  static const bool kSteps;

  static void RequestUpdateReport(const std::string& url, const std::string& savePath,
                                  const Map& updateInfo, bool isWriteSuccess,
                                  const std::string& errorMsg, double startTime);
  static scenix::Routine GuardedDownload(std::string url, std::string path, double limit,
                                         scenix::SharedRef<std::string> errorMsg);
  static scenix::Routine FetchArchive(scenix::SharedRef<ListRequest> list, std::string url,
                                      int32_t version, double limit);
  static scenix::Routine FetchText(scenix::SharedRef<ListRequest> list, std::string url,
                                   double limit);

  using Result = scenix::Delegate<void(bool isSaved)>;
  struct Running {
    scenix::SharedRef<IDownloadRequest> request;
    Result onResult;  // tells whose it is
  };
  static inline std::map<std::string, Running> _requests;  // the latest, by save path
};

}  // namespace Druv::Res
