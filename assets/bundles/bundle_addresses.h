#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/ordered_map.h"
#include "engine/object/shared_ref.h"
#include "engine/object/value.h"

namespace Druv::Base {

// The hosts that serve the bundles, the addresses of bundles on them, and the update file that
// names the hosts. Scripts know all of it as members of the bundle manager. Main thread.
class BundleAddresses {
 public:
  using Names = std::vector<std::string>;

  // --- Hosts. They take turns: the next one is asked after each failure.
  static void InitResUrls(const std::optional<std::string>& res_url, const Names& args);
  static std::optional<std::string> GetDNS(const std::string& url);
  static void NEXT_DNS();
  static std::string GetHostUrl(const std::string& assetbundleName);  // whose turn it is; needs one
  static void RetryTimes(const std::string& assetbundleName);
  static int32_t GetTimeout(int32_t i);  // seconds, for the i-th attempt
  static std::optional<std::string> resource_url;
  static Names resource_urls;
  static int32_t DNS_IND;
  static scenix::SharedRef<scenix::ValueList> DNS_LIST;
  static int32_t URL_LENGTH;
  static std::vector<int32_t> time_list;
  static scenix::OrderedMap<std::string, int32_t> cacheRetryTimesDic;  // by stored name
  static bool s_IsEnableHttpsocket2Rewww;  // new tries go past the background downloader

  // --- Bundles: on the current host, and on the one whose turn it is; none for a bundle that no
  // list has.
  static std::optional<std::string> GetResUrl(const std::string& assetbundleName);
  static std::optional<std::string> GetResUrlOffset(const std::string& assetbundleName);
  static std::optional<std::string> GetWXResUrlOffset(const std::string& assetbundleName);
  static std::optional<std::string> GetWXResAudioPath(const std::string& assetbundleName);
  static std::string GetABNameWitchHash(const std::string& assetbundleName,
                                        const std::string& strHash);
  static bool ENABLE_RETRY_ADD_TIMESTAMP;
  static int32_t RETRY_ADD_TIMESTAMP_THRESHOLD;
  static bool ENABLE_TEXTURE_DXT;
  static std::string DXT_FOLDER;

  // --- The update file.
  static std::string GetRemoteUpdateJson();
  // The key text of encrypted update files. Its pass phrase ships in the game configuration.
  static std::string UpdateConfigEncryptKey();
  static bool IsEnableDATA_CDN();
  static std::string UPDATE_CONFIG;                    // its name
  static std::optional<std::string> serverUpdateJson;  // what the server's says
  static std::string DATA_CDN;
  static std::optional<std::string> file_url;  // of the server's file list
  static bool s_IsReviewing;                   // the addresses for reviews count
};

}  // namespace Druv::Base
