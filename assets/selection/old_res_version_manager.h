#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "assets/versions/hash_check.h"
#include "core/runtime/static_cleanup.h"
#include "engine/frame/routine.h"

namespace Druv::Base {

// Lets the game start with the resources of an older version when the new ones can't be had now. A
// saved list (saved_versions.h) says where each bundle of that version lies; it then stands for the
// remote list. Its switches and the server's version limit the choice: of the lists that are whole
// the newest is taken, and without one what ships. Main thread.
class OldResVersionManager : public IStaticCleanup {
 public:
  enum class FILE_PATH_TYPE {
    INVALID = 0,
    STREAMING_ASSETS = 1,
    PERSISTENT = 2,
    NEW_CACHING = 3,
    REMOTE = 4
  };
  using List = scenix::SharedRef<hashCheck>;
  using Callback = scenix::Delegate<void()>;

  // Tries to switch to an older version and calls back either way; see IS_OLD_RES_VERSION.
  static void UseOldResVersion(const std::string& tag, const Callback& callback);
  static scenix::Routine UseOldResVersionByCoroutine(std::string tag);
  static scenix::Routine InitLocalNewestHashRemoteVirtual(Callback callback);
  static void OnOldResVersionComplete();
  // Whether the pending update is so small that it should be made instead.
  static bool OldResVersionNeedUpdate(std::string& resVerUpdate, int32_t& resVerUpdateSize);
  static int32_t GetOldResVersion();
  static void CheckMaxHashRemoteVirtualVersion();
  static void SetRemoteFilesUrl(const std::string& filesUrl, bool isUseLocalUpdateJson);
  static int32_t GetResVerByRemoteFileUrl(const std::string& url);
  static scenix::Routine GetHashRemoteVirtualOfStreamingAssets();
  static FILE_PATH_TYPE GetFilePathType(const List& hc, const std::string& assetBundleName);
  static void SetWholepackage(bool value, int32_t localFilesVer);
  static void SetIsOpenOldResVersion(bool value);
  static void SetIsSaveHashRemoteVirtual(bool value);
  static void SetIsEnableSafetySaveHash(bool value);

  // --- Saving (old_res_version_saving.cpp): the remote list, with the place of each bundle's copy,
  // and the entries of a version that was downloaded ahead.
  using Entries = hashCheck::TextLists;
  struct SaveHashFileParam;
  using SaveCallback = scenix::Delegate<void(const scenix::SharedRef<SaveHashFileParam>& param)>;
  struct SaveHashFileParam {
    int32_t currentResVersion = 0;
    std::string tag;
    bool isBgDownNewResVersion = false;
    std::string remoteFileUrl;
    Entries newReslist;
    List CHashCheck;  // the list that was built
    std::string savePath;
    SaveCallback completeAction;
    Callback completeForLuaAction;

    struct Sources;  // what the main thread has taken for the saving thread
    scenix::SharedRef<Sources> sources;
  };

  // Saves in the background; the callbacks come on the main thread, and only after success. With a
  // `wholeList`, that of another version, its bundles and marks are saved and none of the running
  // one.
  static void CreateHashRemoteVirtualOfCurrentDownLoad(
      const std::string& tag, bool isBgDownNewResVersion, const std::string& resUrl,
      const Entries& newReslist, bool useNewReslist, const Callback& completeForLuaAction,
      const std::string& hashFileSavePath, const List& wholeList = nullptr);
  static void SaveHashFileTxtByThread(const std::string& hashFileSavePath,
                                      const Entries& newReslist, bool useNewReslist,
                                      int32_t currentResVersion, const std::string& tag,
                                      bool isBgDownNewResVersion, const std::string& remoteFileUrl,
                                      const SaveCallback& completeAction,
                                      const Callback& completeForLuaAction,
                                      const List& wholeList = nullptr);
  static void SaveHashFileTxtOnThread(const scenix::SharedRef<SaveHashFileParam>& param);
  static void SaveHashFileTxtComplete(const scenix::SharedRef<SaveHashFileParam>& param);
  static List CreateHashRemoteFileVirtual(const Entries& newReslist);
  static void SaveHashFileTxtBy(const std::string& savePath, const List& hashFile,
                                int32_t resVersion, const std::string& tag);
  // Checks what was written before it replaces the file. Throws Error; the file is then untouched.
  // Any thread.
  static void SaveHashJsonFileSafely(const std::string& path, const std::string& content);
  // Collect the entries for a later save with `useNewReslist`.
  static void BeginUseNewResList();
  static void AddNewResList(const Entries& newReslistAdd);
  static void EndUseNewResList();
  static Entries DeepCopyDictionary(const Entries& entries);
  static std::string DisplayDictionary(const Entries& entries);
  static List GetNowHashRemote();
  static FILE_PATH_TYPE GetPathTypeBy(const std::string& abName);
  static FILE_PATH_TYPE FindPlace(const List& list, const std::string& name);  // of any list's

  // Gives up the saved version that runs, until the server gives it anew. False when none does.
  static bool RejectVersion(const std::string& reason);

  static inline bool IS_OLD_RES_VERSION = false;
  static inline uint32_t OPEN_CONDITIONS__UPDATE_RES_SIZE = 5242880;
  static inline int32_t currentOldResVersion = 0;
  static inline std::string hashRemoteVirtualFileName = "hashRemoteVirtualFile{0}.txt";
  static inline std::string seMarkHashRemoteVirFileName = "hashRemoteVirtualFile_{0}_{1}.txt";
  static inline bool isWholepackage = false;
  static inline int32_t streamingLocalFilesVer = 0;
  static inline bool isOpenOldResVersion = false;
  static inline std::atomic<bool> isEnableSafetySaveHash = false;
  static inline bool isSaveHashRemoteVirtual = false;
  static inline bool isUseStreamingAssets = false;
  static inline List hashStreamingAssets;  // shipped, with the place of each bundle
  static inline List hashRemoteVirtual;    // the one that was chosen
  static inline Callback openedCallback;
  static inline std::string openTag;
  static inline int32_t remoteFilesUrlVer = 0;
  static inline bool isLocalUpdateJson = false;
  static inline int32_t diffListTotalSize = 0;
  static inline bool needForceUpdate = false;
  static inline Entries newReslistTmp;
  static HashCheckLoadFunc loadFunc;  // of every chosen list

  // For scripts only.
  static inline List hashPersistent_backup;
  static inline List hashCaching_backup;
  static inline List hashRemote_backup;
  static inline bool FixAddLuaScriptABName = true;
  static inline bool OptimalResPreload = true;
  static inline bool OptimalSaveHashFile = true;
  static inline bool OptimalNeedForceUpdate = true;

  void CleanupStaticVariables() override;
  int GetCleanupPriority() override;
  std::string GetCleanupTargetName() override;

 private:
  static void ChooseVersion();
  static int32_t FindNewest(int32_t limit);
  static bool TakeSavedList(const std::string& mark, bool below);
  static void WithdrawVersions();
  static std::string PathOf(const List& list, const std::string& name);
  static void Load(const List& list, const std::string& name,
                   const scenix::SharedRef<LoadedAssetBundle>& record, bool isManifest, bool isEnc);

  static inline std::string savedList;  // the file of the one that was chosen; empty: what ships
};

}  // namespace Druv::Base
