#pragma once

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
// saved list says where each bundle of that version lies; it then stands for the remote list. Main
// thread.
class OldResVersionManager : public IStaticCleanup {
 public:
  enum class FILE_PATH_TYPE {
    INVALID = 0,
    STREAMING_ASSETS = 1,
    PERSISTENT = 2,
    NEW_CACHING = 3,
    REMOTE = 4
  };
  using List = std::shared_ptr<hashCheck>;
  using Callback = scenix::Delegate<void()>;

  // Tries to switch to an older version and calls back either way; see IS_OLD_RES_VERSION.
  static void UseOldResVersion(const std::string& tag, const Callback& callback);
  static scenix::Routine UseOldResVersionByCoroutine(std::string tag);
  static scenix::Routine InitLocalNewestHashRemoteVirtual(Callback callback);
  static void OnOldResVersionComplete();
  // Whether the pending update is so small that it should be made instead.
  static bool OldResVersionNeedUpdate(std::string& resVerUpdate, int32_t& resVerUpdateSize);
  static int32_t GetOldResVersion() { return currentOldResVersion; }
  static void CheckMaxHashRemoteVirtualVersion();
  static void SetRemoteFilesUrl(const std::string& filesUrl, bool isUseLocalUpdateJson);
  static int32_t GetResVerByRemoteFileUrl(const std::string& url);
  static scenix::Routine GetHashRemoteVirtualOfStreamingAssets();
  static FILE_PATH_TYPE GetFilePathType(const List& hc, const std::string& assetBundleName);
  static void SetWholepackage(bool value, int32_t localFilesVer);
  static void SetIsOpenOldResVersion(bool value);
  static void SetIsSaveHashRemoteVirtual(bool value);
  static void SetIsEnableSafetySaveHash(bool value);

  // The versions of the saved lists whose names begin so, the highest first.
  static std::vector<int32_t> FindSavedVersions(const std::string& prefix);

  static inline bool IS_OLD_RES_VERSION = false;
  static inline uint32_t OPEN_CONDITIONS__UPDATE_RES_SIZE = 5242880;
  static inline int32_t currentOldResVersion = 0;
  static inline std::string hashRemoteVirtualFileName = "hashRemoteVirtualFile{0}.txt";
  static inline std::string seMarkHashRemoteVirFileName = "hashRemoteVirtualFile_{0}_{1}.txt";
  static inline bool isWholepackage = false;
  static inline int32_t streamingLocalFilesVer = 0;
  static inline bool isOpenOldResVersion = false;
  static inline bool isSaveHashRemoteVirtual = false;
  static inline bool isEnableSafetySaveHash = false;
  static inline bool isUseStreamingAssets = false;
  static inline List hashStreamingAssets;
  static inline List hashRemoteVirtual;
  static inline Callback openedCallback;
  static inline std::string openTag;
  static inline int32_t remoteFilesUrlVer = 0;
  static inline bool isLocalUpdateJson = false;
  static inline int32_t diffListTotalSize = 0;
  static inline bool needForceUpdate = false;

  void CleanupStaticVariables() override;
  int GetCleanupPriority() override { return 200; }
  std::string GetCleanupTargetName() override { return "OldResVersionManager"; }

 private:
  static void ChooseVersion();
  static void ReadSavedList(const std::string& mark);
  static std::string PathOf(const std::string& name);
  static void Load(const List& list, const std::string& name,
                   const std::shared_ptr<LoadedAssetBundle>& record, bool isManifest, bool isEnc);
};

}  // namespace Druv::Base
