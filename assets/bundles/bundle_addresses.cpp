/*
 * Builds the addresses that bundles are fetched from and decides which host serves which attempt.
 * InitResUrls combines one resource path with the hosts of several addresses into resource_urls,
 * and the getters then fill in a bundle's version or hash from the remote list. Two things move
 * the choice of host: DNS_IND, shared by all bundles, and the retry count of a single bundle in
 * cacheRetryTimesDic. Full bundle addresses pass IfProven before they are returned. All state is
 * static, so InitResUrls has to run before a host is asked for.
 */
#include "assets/bundles/bundle_addresses.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "assets/bundles/bundle_state.h"
#include "assets/bundles/hash_lists.h"
#include "assets/bundles/track_events.h"
#include "assets/download/proven_server.h"
#include "assets/download/web_request_track.h"
#include "assets/versions/update_info.h"
#include "core/config/game_config.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/object/value_cast.h"

namespace Druv::Base {

using scenix::Log;

namespace {

// What the version folder of a bundle fills in.
std::string InVersion(const std::string& base, const HashLists::List& remote,
                      const std::string& name) {
  return scenix::Replace(base, "$file_ver", remote ? remote->GetVer(name) : "current");
}

// An address that fails the check becomes an absent one, so callers treat it just like a bundle
// that no list has.
std::optional<std::string> IfProven(std::string url) {
  return CheckProvenServer(url) ? std::optional(std::move(url)) : std::nullopt;
}

}  // namespace

// The members register themselves with one of two groups, and what Add returns becomes the initial
// value. The first three belong to perStart, the rest to perProcess. A new member needs the group
// that matches how long its value should last.
std::optional<std::string> BundleAddresses::serverUpdateJson =
    BundleState::perStart.Add(serverUpdateJson);
bool BundleAddresses::s_IsReviewing = BundleState::perStart.Add(s_IsReviewing, false);
bool BundleAddresses::s_IsEnableHttpsocket2Rewww =
    BundleState::perStart.Add(s_IsEnableHttpsocket2Rewww, true);
std::string BundleAddresses::UPDATE_CONFIG =
    BundleState::perProcess.Add(UPDATE_CONFIG, "update.json");
std::string BundleAddresses::DATA_CDN = BundleState::perProcess.Add(DATA_CDN);
std::optional<std::string> BundleAddresses::file_url = BundleState::perProcess.Add(file_url);
std::optional<std::string> BundleAddresses::resource_url =
    BundleState::perProcess.Add(resource_url);
BundleAddresses::Names BundleAddresses::resource_urls = BundleState::perProcess.Add(resource_urls);
int32_t BundleAddresses::DNS_IND = BundleState::perProcess.Add(DNS_IND, 0);
scenix::SharedRef<scenix::ValueList> BundleAddresses::DNS_LIST =
    BundleState::perProcess.Add(DNS_LIST);
int32_t BundleAddresses::URL_LENGTH = BundleState::perProcess.Add(URL_LENGTH, 2);
std::vector<int32_t> BundleAddresses::time_list =
    BundleState::perProcess.Add(time_list, {5, 10, 15, 20});
scenix::OrderedMap<std::string, int32_t> BundleAddresses::cacheRetryTimesDic =
    BundleState::perProcess.Add(cacheRetryTimesDic);
bool BundleAddresses::ENABLE_RETRY_ADD_TIMESTAMP =
    BundleState::perProcess.Add(ENABLE_RETRY_ADD_TIMESTAMP, true);
int32_t BundleAddresses::RETRY_ADD_TIMESTAMP_THRESHOLD =
    BundleState::perProcess.Add(RETRY_ADD_TIMESTAMP_THRESHOLD, 5);
bool BundleAddresses::ENABLE_TEXTURE_DXT = BundleState::perProcess.Add(ENABLE_TEXTURE_DXT, false);
std::string BundleAddresses::DXT_FOLDER = BundleState::perProcess.Add(DXT_FOLDER);

std::optional<std::string> BundleAddresses::GetDNS(const std::string& url) {
  const size_t end = url.find('/', 8);  // behind "https://"
  if (end == std::string::npos) return std::nullopt;
  return url.substr(0, end);
}

void BundleAddresses::InitResUrls(const std::optional<std::string>& res_url, const Names& args) {
  resource_url = res_url;
  // There is one entry from here on, if only an empty text, which gives the remainder below and
  // the one in GetHostUrl a divisor.
  resource_urls = {res_url.value_or("")};
  if (args.size() <= 1) return;

  // Counts all args, even those that turn out to have no host, so it can exceed the size of
  // resource_urls.
  URL_LENGTH = static_cast<int32_t>(args.size());
  if (!res_url) return;
  const std::string path = res_url->substr(GetDNS(*res_url).value_or("").size());
  Names urls;
  for (const std::string& url : args) {
    if (const auto host = GetDNS(url)) urls.push_back(*host + path);
  }
  if (!urls.empty()) resource_urls = std::move(urls);
  // DNS_IND may stem from a longer list. An index of 4 with three hosts picks entry 1.
  resource_url = resource_urls[static_cast<size_t>(DNS_IND) % resource_urls.size()];
  Log::Info("resource_urls:" + Analytics::ToJson(scenix::ToValue(resource_urls)));
}

// Does nothing until DNS_LIST is set. The index wraps at the size of DNS_LIST, not of
// resource_urls: with three entries it goes from 2 to 0.
void BundleAddresses::NEXT_DNS() {
  if (!DNS_LIST) return;
  ++DNS_IND;
  if (!DNS_LIST->empty()) DNS_IND %= static_cast<int32_t>(DNS_LIST->size());
  // The two lists may differ in length, and the remainder of a negative index stays negative in
  // C++: -5 becomes -4, then -1 with three entries. In such cases the former address stays.
  if (DNS_IND >= 0 && DNS_IND < static_cast<int32_t>(resource_urls.size())) {
    resource_url = resource_urls[static_cast<size_t>(DNS_IND)];
  }
  Log::Info("NEXT_DNS:{0},resource_url:{1}", DNS_IND, resource_url.value_or(""));
}

// Uses the host that all bundles share, whatever this bundle's retries. A missing list turns no
// bundle away; a list that lacks the name does.
std::optional<std::string> BundleAddresses::GetResUrl(const std::string& assetbundleName) {
  const HashLists::List remote = HashLists::GetHashRemote();
  if (remote && !remote->Contains(assetbundleName)) return std::nullopt;
  return IfProven(InVersion(resource_url.value_or(""), remote, assetbundleName) + assetbundleName);
}

// Adds the bundle's own retries to the shared index, so one failing bundle moves on without taking
// the others along. With DNS_IND 1, two retries and three hosts, the turn is 3 and the first host
// serves.
std::string BundleAddresses::GetHostUrl(const std::string& assetbundleName) {
  const int32_t* const retries = cacheRetryTimesDic.Find(assetbundleName);
  const int32_t turn = DNS_IND + (retries == nullptr ? 0 : *retries);
  return resource_urls[static_cast<size_t>(turn) % resource_urls.size()];
}

std::optional<std::string> BundleAddresses::GetResUrlOffset(const std::string& assetbundleName) {
  const HashLists::List remote = HashLists::GetHashRemote();
  if (remote && !remote->Contains(assetbundleName)) return std::nullopt;
  // GetHostUrl divides by the number of hosts, so an empty list has to be caught before it.
  if (resource_urls.empty()) return GetResUrl(assetbundleName);
  return IfProven(InVersion(GetHostUrl(assetbundleName), remote, assetbundleName) +
                  assetbundleName);
}

// Puts the hash before the last dot: "a.bundle" with "hash" gives "a_hash.bundle". The underscore
// is there even when the hash is empty, so "b" gives "b_".
std::string BundleAddresses::GetABNameWitchHash(const std::string& assetbundleName,
                                                const std::string& strHash) {
  const size_t dot = assetbundleName.rfind('.');
  if (dot == std::string::npos) return assetbundleName + "_" + strHash;
  return assetbundleName.substr(0, dot) + "_" + strHash + assetbundleName.substr(dot);
}

std::optional<std::string> BundleAddresses::GetWXResUrlOffset(const std::string& assetbundleName) {
  const HashLists::List remote = HashLists::GetHashRemote();
  if (remote && !remote->Contains(assetbundleName)) return std::nullopt;
  if (resource_urls.empty()) return GetResUrl(assetbundleName);
  std::string folder = "StreamingAssets";
  if (ENABLE_TEXTURE_DXT) folder = DXT_FOLDER.empty() ? "StreamingAssets_dxtab" : DXT_FOLDER;
  const std::string hash = remote ? remote->GetHash(assetbundleName) : "";
  std::string url =
      scenix::Replace(GetHostUrl(assetbundleName) + GetABNameWitchHash(assetbundleName, hash),
                      "/resource/$file_ver/", "/" + folder + "/AssetBundles/WebGL/");
  const int32_t* const retries = cacheRetryTimesDic.Find(assetbundleName);
  // From the threshold on, by default five noted retries, a changing query makes the address new
  // to caches that go by the full address.
  if (ENABLE_RETRY_ADD_TIMESTAMP && retries != nullptr &&
      *retries >= RETRY_ADD_TIMESTAMP_THRESHOLD) {
    url += "?timestamp=" + scenix::ToText(WebRequestTrack::GetTimestamp());
  }
  return IfProven(std::move(url));
}

// Gives a path without a host, which is why no server check takes place.
std::optional<std::string> BundleAddresses::GetWXResAudioPath(const std::string& assetbundleName) {
  const HashLists::List remote = HashLists::GetHashRemote();
  if (remote && !remote->Contains(assetbundleName)) {
    Log::Error("GetWXResAudioPath can not find hasRemote assetbundle: " + assetbundleName);
    return std::nullopt;
  }
  const std::string hash = remote ? remote->GetHash(assetbundleName) : "";
  return "/AssetBundles/WebGL/" + GetABNameWitchHash(assetbundleName, hash);
}

// Attempts count from zero and go round: with four time-outs, attempt 4 gets the first one again.
// An empty list throws, as the remainder would divide by zero.
int32_t BundleAddresses::GetTimeout(int32_t i) {
  if (time_list.empty()) throw scenix::Error("time_list has no time-outs");
  const int32_t timeout = time_list[static_cast<size_t>(i) % time_list.size()];
  Log::Warning("GetTimeout:{0} time_list.Length:{1} timeout:{2}", i, time_list.size(), timeout);
  return timeout;
}

// A name that is new here starts from zero, so its first retry already moves it to the next host.
void BundleAddresses::RetryTimes(const std::string& assetbundleName) {
  ++cacheRetryTimesDic[assetbundleName];
}

bool BundleAddresses::IsEnableDATA_CDN() {
  return !DATA_CDN.empty();
}

// A full address in the configuration wins over everything else. Otherwise a file name is joined
// to DATA_CDN, or to the persistent data folder when that is empty. Empty settings count as
// missing ones.
std::string BundleAddresses::GetRemoteUpdateJson() {
  const std::string configured = GameConfig::TryGetString("UPDATE_JSON").value_or("");
  if (!configured.empty()) return configured;
  const std::string name = GameConfig::TryGetString("UPDATE_JSON_NAME").value_or("");
  const std::filesystem::path base =
      DATA_CDN.empty() ? scenix::Device::PersistentDataPath() : DATA_CDN;
  return base / (name.empty() ? UPDATE_CONFIG : name);
}

std::string BundleAddresses::UpdateConfigEncryptKey() {
  return UpdateFileKey();
}

}  // namespace Druv::Base
