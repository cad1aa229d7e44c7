#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/runtime/static_group.h"
#include "engine/base/event.h"
#include "engine/object/value.h"
#include "engine/scene/component.h"

namespace scenix {
class Font;
class Texture;
class WebRequest;
}  // namespace scenix

namespace Druv::Base {
class FileStream;
class hashCheck;
}  // namespace Druv::Base

namespace Launch {
class DownloadTries;
struct ResourceKeys;
}  // namespace Launch

namespace global {

class PatchUnpacker;

// The component of the scene "update". It settles which resources the game runs on, and hands their
// lists to the bundle manager; bundles themselves come later, when they are asked for. The run:
//
//   1. an update file: the server's, or after a few seconds a local one (loading_pass.cpp),
//      with the switches and clean-ups that the package and the SDK ask for (switches.cpp)
//   2. whether this is a build under review, and then its game servers (update_run.cpp)
//   3. the file lists (file_lists.cpp); by default those of the newest version that is complete
//   4. a newer application package, which ends the run with a prompt (package_update.cpp); one that
//      can't be had is told as an error, and the run goes on
//
// It talks to the screen through its static events only. The run is made once in a process, and
// again after each restart. Main thread, but for what says otherwise.
class AssetsUpdator : public scenix::Component {
 public:
  enum class Status : int32_t {
    None,
    LoadingLocalVersionInfo,
    RequestingRemoteVersionInfo,
    RequestingPatchInfo,
    DownloadingPatch,
    WaitingForExtraction,
    UpdateServerInfo
  };
  enum class ErrCode : int32_t {
    ELoadStreamAssetsVersion,
    ERequestRemoteAssetVersion,
    ERequestPatchList,
    EDownloadPatch,
    EReinstall,
    EUpdateServerInfo,
    EShowAppStoreUI
  };
  using Map = scenix::SharedRef<scenix::ValueMap>;
  using List = scenix::SharedRef<Druv::Base::hashCheck>;
  using Request = scenix::SharedRef<scenix::WebRequest>;
  using Routine = scenix::Routine;
  using UpdateProgress = scenix::Delegate<void(int32_t current, int32_t total)>;
  using DownloadResult = scenix::Delegate<void(int32_t code, int32_t partIndex)>;  // code 0: saved

  // Every static variable is in one of these two (assets_updator_state.cpp).
  static Druv::Base::StaticGroup perRun;  // the restart resets it
  static Druv::Base::StaticGroup perProcess;

  static constexpr int32_t TRUNK_SIZE = 2048;
  static constexpr int32_t DOWNLOAD_RETRY_TIMES = 3;
  static constexpr float DOWNLOAD_RETRY_INTERVAL = 3;  // seconds
  static constexpr int32_t MaxTry = 20;
  static int32_t _6M;  // the size of a part of an application package

  // --- Events. A listener that fails is logged, and the run goes on.
  static scenix::EventOf<UpdateProgress> OnProgress;  // of a patch
  static scenix::EventOf<UpdateProgress> OnDownload;  // of an application package
  static scenix::EventOf<void(ErrCode code, const std::string& message)> OnError;
  static scenix::Event<> OnCompleted;
  static scenix::Event<Status> OnStatusChanged;  // also when it is set to what it was
  static scenix::EventOf<void(const std::string& versionOrArchive)> StartDownloadApk;
  static scenix::EventOf<void(bool isUpdating)> IsUpdateDll;
  static scenix::Event<> onSetReviewFinish;
  static scenix::Event<> onSetReviewFinishHost;
  static scenix::EventOf<void(const std::string& extParams)> OnUpdateDriverNodeUrl;
  static scenix::Event<> OnInitDynamicUrl;  // raised by scripts only

  // --- State of the process. Others only read the maps.
  static Map UpdateConfig;     // the update file that was applied
  static Map ApkUpdateConfig;  // the shipped package and update files, as amended by the SDK
  static Map ExtParams;        // of the SDK
  static Map UrlConfig;
  static Map local_config;
  static bool first;  // the next Init starts the run
  static bool isRestartGame;
  static bool isSetReview;
  static bool s_IsReviewing;
  static bool s_last_IsReviewing;
  static bool enableLuaApk;  // the scripts update the application
  static bool isAgreePri;
  static bool isUseLocalUpdateJson;  // a local file may stand in for a late answer
  static bool usedLocalUpdateJson;
  static bool isSkipDownloadUpdateJson;  // a local file is taken without asking
  static bool isOpenReportEvent;
  static std::string PACKAGE_JSON;
  static bool isGarbleUpdateJson;  // it is stored encrypted, under another name
  static bool isGarblePackageJson;
  static std::string hashRemoteParseJson;  // the whole list, for a package with a collection
  static std::optional<std::string> ISOReqStr;

  // --- State of a run.
  Map operationConfig = std::make_shared<scenix::ValueMap>();  // the first source of every switch
  Map assetsUpdateInfo = std::make_shared<scenix::ValueMap>();
  int64_t assetsVersion = 0;
  std::string ChannelStr = "0";
  std::string ISOUrl;  // empty: on the host COUNTRY_LOOKUP_URL of the game configuration
  double startTime = 0;
  float loopTimes = 0;
  bool shouldInstallApk = false;
  int32_t iReportFilesFinish = 0;
  List hashRemote;
  List hashStreamingAssets;
  List hashPersistent;
  std::string cachefullfileName;

  // --- Start-up and small services (assets_updator.cpp).
  void Awake() override;
  void OnDestroy() override;
  Routine CheckAgreePri();
  Routine ReqISOCode();
  void Init();
  Routine InitStart();
  static void ResetForRestart();

  static bool IsReady();
  static Status GetStatus();
  static void SetStatus(Status status);
  static void RaiseError(ErrCode code, const std::string& message);
  static void SetRestartGameMark(bool value);
  static void RegisterDriverNodeUpdateCb(
      const scenix::Delegate<void(const std::string& extParams)>& callback);
  static void RegisterInitDynamicUrlCb(const scenix::Delegate<void()>& callback);
  static void SetHookResKey();
  static void EnableHotrun();
  static bool isCn();
  static int32_t GetBytesLength(const scenix::Bytes& bytes);
  static int32_t GetUrlLength();
  static void SetUrlLength(int32_t length);
  static int32_t GetTimeout(int32_t i);
  static std::string UrlStr(const std::string& path);
  static Request WWWFromServer(const std::string& path);
  static Request UWRFromServerPure(const std::string& path, int32_t timeout);

  void FindAllFontInScene();
  static scenix::Ref<scenix::Font> GetSceneFont(const std::string& fontName);

  // --- Analytics and log (reporting.cpp).
  static void TrackEvent(const std::string& ev, const Map& dic, int32_t jsonModule,
                         bool isReportThinkingEvent);
  // Carries the events of the whole client to the SDK. Any thread.
  static void TrackEventHandler(const std::string& eventName, const std::string& properties);
  static void StartEvent(const std::string& action, const std::string& msg);
  static std::string VersionStamp();  // what such an event begins with: the local time
  static void Log(const std::string& message);
  static void LogWarning(const std::string& message);  // at the same level
  static void LogError(const std::string& message);
  static void LogFormat(const std::string& format, const scenix::ValueList& arguments);
  static void LogWarningFormat(const std::string& format, const scenix::ValueList& arguments);
  static void LogErrorFormat(const std::string& format, const scenix::ValueList& arguments);
  // Has the log files take the device's log of this process, in place of the engine's.
  static void InitLogCat(const scenix::Value& gameConfig);
  static void LogCallback(const std::string& info);  // any thread

  // --- The update file (loading_pass.cpp). A pass ends when UpdateConfig is set, or can't be.
  Routine Load();
  static void ParseUpdateJson(const std::string& json, const Map& jsonDic);
  static void SaveLaunchUpdateUrl(const Map& serverUpdateInfo);
  static int32_t GetFileVer(const std::string& files_url);  // -1 when it has none
  static std::string GetUrlByPlatform(const std::string& url, int64_t version);

  // --- Its files (update_files.cpp).
  // Takes a shipped file's members into assetsUpdateInfo. True when it can't be read at all.
  bool LoadStreamingByWWW(const Request& request, const std::string& assetPath, bool isGarble,
                          std::string& json);
  static bool LoadStreamingByAndroidAssetLoader(const std::string& assetPath,
                                                scenix::Bytes& content);
  static std::string GetStreamingPath(const std::string& assetPath);
  static void SaveLocalUpdateInfo(const std::string& json, const Map& updateDic);
  static Map ReadLocalUpdateInfo(const std::string& basePersistentPath);
  static std::optional<std::string> ReadLocalFile(const std::string& path);
  static std::string IsGarble(const std::string& fileName);
  static std::string Decryptor(const scenix::Bytes& bytes, const std::string& fileName);

  // --- Switches and clean-ups (switches.cpp, cache_cleanup.cpp). None of them stops the run.
  // In lower case: the SDK's value, else the package's, else the empty text.
  std::string GetConfigByDomainOrLocal(const std::string& key) const;
  float GetTimeOutConfigByDomain(float val, const std::string& key) const;
  // On unless it is "false"; in a debug build only when it is "true".
  static bool GetDefaultTrueByStr(const std::optional<std::string>& value);
  static std::vector<int32_t> GetListValueByStr(const std::string& value);
  void SetCopyStreamingasset();
  void SetSplitServerResSwitch();
  void SetByteCodeLoaderSwitch();
  void CheckAndSetKelvoDNSResolveEnable();
  void SetOldResVersion();
  void CheckIsCloseSplitSerRes();
  void SplitServerResSwitchReport();
  void SetGlobalLuaExceptionReport();
  void DeleteUpdateCache();
  void CheckToDeleteLocalUpdateJsons();
  void DeleteCopyStreamingassetCacheTag();
  void DeleteAllOldRes();

  // --- The run after the update file (update_run.cpp).
  Routine UpdateRes();
  int32_t GetRwVer() const;
  Routine UpdateServerInfo(std::string url);
  Routine WaitUpdateServerInfo(std::string url);
  void StartConnectTest(const std::string& url1, const std::string& url2);
  Routine OnUpdateCompleted();

  // --- File lists (file_lists.cpp, file_list_fetch.cpp).
  Routine PrepareHashCheck(std::string fileUrl);
  // Sets hashRemote in a later frame; it never gives up. `filesVer`: the preference that then tells
  // from which address the saved list is.
  void DownloadFiles2Txt(const std::string& currentPatchUrl, const std::string& filesVer);
  static List GetHashRemoteParseJson();
  void CombineHashCheck(const List& remote, const List& persistent, const List& stream);
  Routine CheckUpdateFileTxt();
  static void PrintDns(const std::string& url);

  // --- Patches, a second way to update, which the run doesn't take (patches.cpp).
  Routine HandlePatchsFromServer(std::string patchUrl, int64_t minVersion, int64_t maxVersion);
  // Archives are unpacked on a thread, where the callback is called too. They go into the
  // persistent bundle folder, unless the thread was started for another.
  void StartUnpackToPersistent(const std::string& root);
  void UnpackResToPersistentDataPath(const scenix::Bytes& data,
                                     const scenix::Delegate<void()>& callBack);

  // --- A newer application package (package_update.cpp, package_download.cpp).
  Routine UpdateApk(Map serverUpdateInfo, std::string basePersistentPath);
  Routine DownloadApk(std::string url, UpdateProgress downloadProgress);
  void ShowGoToInstall(bool show);
  static bool InstallApk(const std::string& apkPath);
  void CallInstall();
  void SetCachedFullFileName(const std::string& fullFileName);
  void SkipUpdateJumpAppStore();
  void ForceUpdateJumpAppStore();

  // One try of a whole package; it takes the place of those in the persistent bundle folder.
  static Routine DownloadApkTo(std::string url, UpdateProgress downloadProgress,
                               std::string saveName);
  static Routine DownloadApk_ByCoroutine(std::string url, UpdateProgress downloadProgress,
                                         DownloadResult completeCallback, std::string saveName);
  static void DownloadApk_Async(const scenix::Ref<scenix::Component>& component,
                                const std::string& url, const UpdateProgress& downloadProgress,
                                const DownloadResult& completeCallback,
                                const std::string& saveName);
  // One part, until its digest is right. Throws Error when a whole package would be given up, too.
  static Routine DownloadApk_md5(std::string url, UpdateProgress downloadProgress,
                                 std::string saveName, std::string suffix, std::string md5Value,
                                 int32_t partIndex, bool isTail);
  static Routine DownloadApk_Md5ByCoroutine(std::string url, UpdateProgress downloadProgress,
                                            DownloadResult completeCallback, std::string saveName,
                                            std::string suffix, std::string md5Value,
                                            int32_t partIndex, bool isTail);
  static void DownloadApk_Md5_Async(const scenix::Ref<scenix::Component>& component,
                                    const std::string& url, const UpdateProgress& downloadProgress,
                                    const DownloadResult& completeCallback,
                                    const std::string& saveName, const std::string& suffix,
                                    const std::string& md5Value, int32_t partIndex, bool isTail);
  static scenix::Bytes AppendFile(const scenix::SharedRef<Druv::Base::FileStream>& output,
                                  const std::string& path, scenix::Bytes buffer);

  // --- The scene's background (loading_background.cpp): the season's picture of the last game
  // server, else the launcher's, else the shipped one.
  Routine LoadLoadingBg(std::string prefFile, std::string imgPath);
  Routine LoadPersistentBg(std::string seMark, std::string prefFile, std::string imgPath);
  Routine loadStreamingAssetsBg(std::string prefFile, std::string imgPath);
  bool HybridLoadBg();

 private:
  struct UpdateSource;
  struct ExtParamsWait;
  struct PatchRun;
  class ListFetch;
  // Where the remote list came from, as iReportFilesFinish and the analytics service number it.
  enum ListSource : int32_t { kNone, kServer, kSaved, kOldByLocalFile, kOld, kShipped };
  static constexpr char kSavedListName[] = "localfiles.txt";
  static constexpr char kBackgroundPath[] = "StartupCanvas/Bg/Model/UILoginBg/imgLoginBg";

  static std::string PersistentFolder();  // of bundles; ends in "/"
  static void Track(const std::string& ev, scenix::ValueMap values = {});
  static void TrackIfOpen(const std::string& ev, scenix::ValueMap values = {});
  void ReadStoredNames();
  void ReportStart();

  Routine WaitForExtParams();
  void TakeExtParams(const std::string& answer, ExtParamsWait& wait);
  void TakeExtConfig(const scenix::Value& entry, ExtParamsWait& wait);
  void PublishPackageConfig();
  void ChooseSplitServerFile(UpdateSource& source);
  void ChooseSavedFile(UpdateSource& source);
  void ApplySkipping(const UpdateSource& source);
  Routine AskServer(UpdateSource source, float skipTimeout);
  bool TakeServerAnswer(const std::string& url, const scenix::Bytes& content);
  void SaveFiltered(const std::string& json, const Map& answer);
  static void TrackConfigFinish(const std::string& url, const scenix::ValueMap& more = {});
  static std::string ServerFileUrl(const std::string& url);
  static std::string ServerFileText(const scenix::Bytes& content);

  bool IsOn(const std::string& key) const;
  bool IsOnByDefault(const std::string& key) const;
  // The switch's number when it is above the one that the preference has stored.
  std::optional<int32_t> FindRise(const std::string& key, const char* preference) const;
  bool DecideSplitServerRes(bool hasOldVersions);
  void DeleteListedOldRes();

  bool DecideReview() const;
  Routine FetchServerInfo(std::string url, scenix::SharedRef<Map> serverInfo);

  Routine ReadShippedList();
  Routine WaitForRemoteList(std::string fileUrl, float skipFilesTimeout);
  void ReadPersistentList();
  void PublishLocalLists();
  Routine RunOnLocalVersion();
  Routine WeighRemoteList();
  Routine TryOldVersion(std::string reason);
  static void KeepWholeList(const Launch::ResourceKeys& keys, const std::string& text,
                            const char* logged);

  Routine FindPatches(std::string patchUrl, int64_t minVersion, int64_t maxVersion,
                      scenix::SharedRef<PatchRun> run);
  Routine ApplyPatch(int64_t version, std::string text, scenix::SharedRef<PatchRun> run);
  void RecordPatch(const Druv::Base::hashCheck& files);
  Routine DownloadPatch(std::string url, int32_t totalSize, scenix::SharedRef<PatchRun> run);

  Routine DownloadParts(std::string url, std::string folder, Map md5);
  void OfferPackage(const std::string& path);
  static void DeletePackages(const std::string& folder);
  static void SavePackage(const std::string& path, const scenix::Bytes& content);
  // `tries`: those that the request is one of, to be given up when they bring nothing.
  static Routine WatchProgress(Request request, UpdateProgress downloadProgress,
                               scenix::SharedRef<Launch::DownloadTries> tries = nullptr);

  static bool ms_IsReady;
  static Status currStatus;
  static std::map<std::string, scenix::Ref<scenix::Font>> fontWithinSceneDict;

  int32_t downloadTryTimes_ = 0;
  scenix::SharedRef<PatchUnpacker> unpacker_;
  scenix::Ref<scenix::SceneObject> confirmUI_;
  scenix::Ref<scenix::Texture> background_;  // its own
};

}  // namespace global
