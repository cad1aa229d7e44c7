#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/base/delegate.h"
#include "engine/base/ordered_map.h"

namespace Druv::Base {

// Counts the bundles that the scripts found broken. When one was reported too often, the scripts
// are asked once, by an event, to clear the download cache and start anew. Main thread.
class AssetCacheManager {
 public:
  using Answer = scenix::Delegate<void(bool isConfirmed)>;
  using Filter = scenix::OrderedMap<std::string, std::string>;  // bundle to hash

  static void RecordBadAsset(const std::string& abName, const std::string& url);
  static void ClearCacheAndRestart(const std::string& badUrl);

  // Bundles that were blamed before, with the version that was: it isn't counted again.
  static Filter ReadBadAssetFilter();
  static void SaveBadAssetFilter();

  // For the scripts to replace; these do nothing.
  static bool RemoveCache(const std::string& url, const Answer& callback);
  static void ShowModal(const Answer& action, const std::string& content, const std::string& title,
                        bool showCancel, const std::string& confirmText,
                        const std::string& cancelText);

  static inline bool ENABLE_RETRY_REMOVE_CACHE = true;  // read by scripts only
  static inline bool ENABLE_CLEAR_CACHE_RESTART = true;
  static inline int32_t RETRY_CLEAR_CACHE_RESTART_THRESHOLD = 7;
  static inline float POP_COOL_TIME = 1800;  // seconds
  static inline std::string TIP_TITLE = "游戏异常";
  static inline std::string TIP_CONTENT = "亲爱的旅行者,检测到本地资源损坏,请清除缓存并重启游戏";
  static inline std::string CONFIRM_TEXT = "确定";
  static inline std::string CANCEL_TEXT = "跳过";
  static constexpr std::string_view FilterPath = "badfilefilter.txt";

 private:
  static std::string RemoteHash(const std::string& abName);

  static inline std::optional<Filter> filter_;
  static inline scenix::OrderedMap<std::string, int32_t> BadAssets;
  static inline bool IsPopClearAndRestartWindow = false;
  static inline double LastPopTime = 0;
};

}  // namespace Druv::Base
