/*
 * Keeps a count of reports for each bundle name and asks for a restart by event when a name
 * reaches the threshold. BadAssets holds the running counts, while filter_ holds the remote hash
 * under which a bundle was already blamed, so that the same version is left out of later counts.
 * SaveBadAssetFilter carries names from the first to the second.
 */
#include "assets/services/asset_cache_manager.h"

#include "assets/bundles/hash_lists.h"
#include "assets/bundles/track_events.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace Druv::Base {

// Gives an empty string when there is no remote list; RecordBadAsset takes that as an unknown
// version and still counts the report.
std::string AssetCacheManager::RemoteHash(const std::string& abName) {
  const auto remote = HashLists::GetHashRemote();
  return remote ? remote->GetHash(abName) : std::string();
}

void AssetCacheManager::RecordBadAsset(const std::string& abName, const std::string& url) {
  if (!ENABLE_CLEAR_CACHE_RESTART) return;
  if (!filter_) filter_ = ReadBadAssetFilter();
  const std::string hash = RemoteHash(abName);
  const std::string* const blamed = filter_->Find(abName);
  // The hash has to match as well as the name: a bundle blamed as "h1" is counted again once the
  // remote list gives "h2".
  if (blamed != nullptr && !hash.empty() && *blamed == hash) return;
  const int32_t* const before = BadAssets.Find(abName);
  const int32_t count = (before == nullptr ? 0 : *before) + 1;
  BadAssets.Set(abName, count);
  // With a threshold of 7, six reports of one name only raise its count and the seventh asks for
  // the restart. Further reports get here too, and ClearCacheAndRestart turns them away by its
  // flag.
  if (count >= RETRY_CLEAR_CACHE_RESTART_THRESHOLD) ClearCacheAndRestart(url);
}

void AssetCacheManager::ClearCacheAndRestart(const std::string& badUrl) {
  if (IsPopClearAndRestartWindow) return;
  const double now = scenix::Time::SinceStartup();
  if (LastPopTime > 0 && now - LastPopTime < POP_COOL_TIME) return;
  LastPopTime = now;
  IsPopClearAndRestartWindow = true;
  Analytics::TrackEvent("cache_clear_request", {{"type", 1}, {"mail_adress", badUrl}});
}

AssetCacheManager::Filter AssetCacheManager::ReadBadAssetFilter() {
  return {};
}

void AssetCacheManager::SaveBadAssetFilter() {
  // RecordBadAsset fills filter_ before it counts, so without a filter BadAssets has nothing to
  // carry over.
  if (!filter_) return;
  for (const auto& [name, count] : BadAssets) {
    if (count >= RETRY_CLEAR_CACHE_RESTART_THRESHOLD) filter_->Set(name, RemoteHash(name));
  }
  // Names below the threshold are dropped too and start again from zero.
  BadAssets.Clear();
}

bool AssetCacheManager::RemoveCache(const std::string&, const Answer&) {
  return false;
}

void AssetCacheManager::ShowModal(const Answer&, const std::string&, const std::string&, bool,
                                  const std::string&, const std::string&) {}

namespace {
using CacheMgr = AssetCacheManager;
const auto kAssetCacheManager = scenix::Register<CacheMgr>()
                                    .Method<&CacheMgr::RecordBadAsset>()
                                    .Method<&CacheMgr::ClearCacheAndRestart>()
                                    .Method<&CacheMgr::ReadBadAssetFilter>()
                                    .Method<&CacheMgr::SaveBadAssetFilter>()
                                    .Method<&CacheMgr::RemoveCache>()
                                    .Method<&CacheMgr::ShowModal>()
                                    .Field<&CacheMgr::ENABLE_RETRY_REMOVE_CACHE>()
                                    .Field<&CacheMgr::ENABLE_CLEAR_CACHE_RESTART>()
                                    .Field<&CacheMgr::RETRY_CLEAR_CACHE_RESTART_THRESHOLD>()
                                    .Field<&CacheMgr::POP_COOL_TIME>()
                                    .Field<&CacheMgr::TIP_TITLE>()
                                    .Field<&CacheMgr::TIP_CONTENT>()
                                    .Field<&CacheMgr::CONFIRM_TEXT>()
                                    .Field<&CacheMgr::CANCEL_TEXT>()
                                    .Constant<&CacheMgr::FilterPath>();
}  // namespace

}  // namespace Druv::Base
