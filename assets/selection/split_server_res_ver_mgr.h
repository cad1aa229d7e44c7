#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "assets/versions/server_resources.h"
#include "engine/object/value.h"

namespace Druv::Base {

// Servers can stay on resources of their own: which of the saved versions the current one can use.
// -1 is the answer when there is none. Main thread.
class SplitServerResVerMgr : public ServerResources {
 public:
  using Map = scenix::SharedRef<scenix::ValueMap>;

  // The server's own update file; null when there is none. Read once.
  static Map LocalUpdateInfo();
  static void LoadLocalUpdateJson();
  static void SetUpdateConfig(const Map& updateConfig, const Map& apkUpdateConfig);
  static void SetIsOpenSplitServerRes(bool isOpenSplitServerRes, bool isMustAboveStreamVer,
                                      bool isFindBaseWithoutMarkVer, bool isStreamVerBelowRemote);
  static void CloseSplitServerResSwitchInReviewing();
  static bool IsSplitServerUpdateJson(const Map& updateDic);
  static bool IsCanUseBelowStreamVer();

  // Whether the shipped bundles that a saved list counts on are there. A list that can't be used
  // any more is deleted.
  static bool CheckDepStreamVerIsOK(int32_t version, const std::string& seMark);
  static std::string GetHashRemoteVirtualFilePath(int32_t version, const std::string& seMark);
  static std::vector<int32_t> GetHashRemoteVirtualVerList(const std::string& seMark);
  static int32_t GetServerCanUseResVer(int32_t serverId, const std::string& seMark,
                                       int32_t localUpdateVer, int32_t serverMinVer,
                                       int32_t serverMaxVer, std::string& strHashVirVerList,
                                       std::string& useSeMark);
  static int32_t GetCurServerCanUseResVer(std::string& useSeMark);
  static void Dispose();

  static inline Map UpdateConfig;
  static inline Map ApkUpdateConfig;
  static inline bool IsOpenSplitServerRes = false;
  static inline bool IsMustAboveStreamVer = false;
  static inline bool IsFindBaseWithoutMarkVer = false;
  static inline bool IsStreamVerBelowRemote = false;
  static inline bool IsUseSplitServerConfig = false;
  static inline std::string BaseSeMark = "s0";
  static inline std::string ServerMinResVer = "split_ser_min_res_ver_";
  static inline std::string ServerMaxResVer = "split_ser_max_res_ver_";
  static inline std::string ServerLocalUpdatePath = "split_ser_local_update_path_";
  static inline std::string LocalUpdatePath;

 private:
  static int32_t FindUsable(const std::vector<int32_t>& versions, const std::string& mark,
                            int32_t minimum, int32_t limit);
  static bool IsSpecial(const std::string& mark) { return !mark.empty() && mark != BaseSeMark; }

  static inline Map _localUpdateInfo;
  static inline bool _isLoaded = false;
  static inline bool _isOpenSplitSerLaunch = false;
};

}  // namespace Druv::Base
