#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/web/web_request.h"
#include "launch/launcher/launch_files.h"
#include "launch/launcher/launch_task.h"

namespace Launch {

// Brings the hot-update code to the launch version that the server names, loads it, and switches to
// the scene "update". There are three versions: the shipped one, the installed one and the
// server's. What fails with one of them falls back to the one before it in this order.
//
// The road: Init settles what is installed (installed_version.cpp) and asks the server
// (launch_update.cpp); what is missing or damaged is fetched (launch_downloads.cpp); LoadLaunchData
// hands the files to the engine's loader (launch_code.cpp).
// It checks whose code it takes (provenance.h). Main thread.
class LaunchUpdateBase {
 public:
  // Seconds for each try of a list or a file, in their order.
  static constexpr std::array<int32_t, 4> time_list = {5, 10, 15, 20};
  static inline bool useNewVision = false;  // what was loaded is the server's version

  int32_t persistentLaunchVersion = 0;
  int32_t streamingLaunchVersion = 0;
  int32_t remoteLaunchVersion = 0;
  std::string remoteResourceUrl;
  bool isLoadAssemblyAtStartup = true;
  int32_t maxDownloadCount = 5;
  uint64_t totalDownlaodSize = 0;
  uint64_t hadDownloadSize = 0;
  float retryDelayTime = 1;  // seconds

  virtual ~LaunchUpdateBase() = default;

  // --- Versions.
  Task<> Init();
  Task<> CheckVersion();
  Task<> CheckLaunchFiles();
  // Makes the version's list the current one and checks its files. With `needDownload` bad files
  // are fetched and good ones loaded; without it the shipped version is loaded in place of a bad
  // one. True when all are good.
  Task<bool> DoCheckCRC32(int32_t launchVersion, bool needDownload);
  Task<> WaitTimeAsync(float time);
  void DeleteFiles(const std::vector<std::string>& fileDatas);
  void LoadDataByStreamingVersion();

  // --- Downloads.
  void StartDownload(const FileDatas& needDownloads);
  void Update();
  bool IsDownloadComplete() const;
  void UpdateComplete();
  void ClearDownLoad();

  // --- Code. A file that doesn't load ends the start: what was loaded before it can't be taken
  // back. Later starts pass that version over.
  Task<> LoadLaunchData(int32_t launchVersion, bool hasCheckCRC32);
  // Both take the stored form and do their work on a worker.
  virtual Task<> LoadMetadataAsync(scenix::Bytes dataBytes, const std::string& dataName);
  virtual Task<> LoadAssemblyAsync(scenix::Bytes dataBytes, const std::string& dataName);
  Task<> LoadBytesAsync(std::string dataName);  // one more assembly of the current list

 private:
  struct DownLoadData {
    std::string fileName;
    FileData data;
    std::string requestPath;
    scenix::SharedRef<scenix::WebRequest> request;  // of the try that is running
    std::string relativePath;
    size_t retryCount = 0;
    float retryDelayTime = 0;
  };
  struct Downloads {
    std::vector<DownLoadData> retryDownloadDatas;
    std::vector<DownLoadData> waitDownloadDatas;
    std::vector<DownLoadData> downloadingDatas;
  };
  enum class CodeKind { Metadata, Assembly };

  void SettleInstalledVersion(const LaunchUpdateInfo& shipped);
  Task<> DropUnfitVersion();
  Task<> DropForeignList();
  Task<std::optional<LaunchUpdateInfo>> AskServer(std::string url);
  void FollowServer(const LaunchUpdateInfo& remote);
  Task<scenix::SharedRef<LaunchFiles>> FetchRemoteList();
  Task<scenix::SharedRef<LaunchFiles>> LoadList(int32_t launchVersion);
  FileDatas FindMissingFiles();
  Task<FileDatas> FindBadFiles(int32_t launchVersion, bool needDownload);
  void DropDamagedCopies();
  void ForgetInstalledVersion();
  static bool IsBroken(const scenix::SharedRef<LaunchFiles>& list);
  void RejectVersion(const scenix::SharedRef<LaunchFiles>& list);

  void TryStartNewRequest();
  void CheckDownloadState();
  // Both give the reason when the downloads can't go on, else an empty text.
  std::string TakeDownload(const DownLoadData& downLoad);
  std::string RetryDownload(DownLoadData downLoad);
  void GiveUpDownloads(const std::string& failure);

  Task<bool> LoadFiles(scenix::SharedRef<LaunchFiles> list);
  Task<bool> LoadFile(std::string name, CodeKind kind);

  std::optional<Downloads> downloads_;  // while there are any
  scenix::SharedRef<LaunchFiles> remoteLaunchFiles_;
  scenix::SharedRef<LaunchFiles> streamLaunchFiles_;
};

}  // namespace Launch
