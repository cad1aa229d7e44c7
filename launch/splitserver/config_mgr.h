#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "launch/splitserver/server_info_file.h"

namespace scenix {
class WebRequest;
}

namespace Druv::Res {

// Fetches what scripts need to prepare a server's own resources: the info about all servers, a
// server's update file, and its file list. Each request calls back once, with none when it failed,
// and sends one analytics event. Time-outs are seconds for the whole request. Main thread.
//
// This one holds the engine's web requests itself; see also SplitServerConfigRequest.
class SplitServerConfigMgr : public ServerInfoFile<SplitServerConfigMgr> {
 public:
  static inline bool IsAcceptAllCert = true;  // whatever it says, certificates are checked
  static inline bool IsWriteUpdateAsync = false;
  static inline bool IsReadFilesAsync = true;
  static inline bool IsDeserializeSplitSerConfig = true;  // off: the info is handed over as text

  static bool IsNeedAcceptAllCert(const std::string& url);
  static void TrackEvent(const std::string& eventName, const Map& dic);
  static void SaveSplitServerInfoAsync(const Map& splitServerInfo, const std::string& content,
                                       const Saved& onResult);

  static void RequestSplitServerInfo(const std::string& url, int32_t timeout,
                                     const Callback& onResult);
  static scenix::Routine RequestSplitSerInfoCor(std::string url, int32_t timeout,
                                                Callback onResult);

  // Keeps the file at `savePath`. One that is there stays until the new one is whole.
  static void RequestUpdateUrl(const std::string& url, int32_t timeout, const std::string& savePath,
                               const Callback& onResult);
  static scenix::Routine RequestUpdateUrlCor(std::string url, int32_t timeout, std::string savePath,
                                             Callback onResult);

  // Both give a hashCheck. The first tries each form once; the second asks until it is answered.
  static void RequestRemoteFiles(const std::string& url, int32_t version, int32_t timeout,
                                 const Callback& callback);
  static scenix::Routine RequestRemoteFilesCor(std::string url, int32_t version, int32_t timeout,
                                               Callback onResult);
  static void RequestFiles(const std::string& url, int32_t version, int32_t timeout,
                           const Callback& callback, int32_t tryUnpackAndDownloadTime);

 private:
  static const bool kSteps;

  static void RequestUpdateReport(const std::string& url, const std::string& savePath,
                                  const Map& updateInfo, bool isWriteSuccess,
                                  const std::string& errorMsg, double startTime);
  struct UpdateFile;
  static void TakeUpdateFile(const scenix::WebRequest& request, UpdateFile& file);
  static scenix::Routine StoreUpdateFile(scenix::SharedRef<UpdateFile> file);
  static scenix::Routine WriteInBackground(scenix::SharedRef<UpdateFile> file);
};

}  // namespace Druv::Res
