// The preloader's life and its manifest. The bundles are in preloader_bundles.cpp.
#include "minigames/host/preloader.h"

#include <exception>
#include <utility>

#include "assets/bundles/track_events.h"
#include "assets/download/proven_server.h"
#include "engine/asset/asset_bundle.h"
#include "engine/base/guard.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/web/web_request.h"
#include "minigames/host/mini_game_manager.h"

namespace MiniGame::Preload {

using namespace scenix;
using Druv::Base::Analytics;

namespace {

// Fetches a mini-game's manifest as the component awakes, tells the host when it is there, and
// hands on the bundles at the end. Awake leads through LoadMainfest and FetchText to
// LoadMainfestFinish, which parses the text and calls loadManifestFinishCb. A failure on the way
// destroys the scene object, so OnDestroy clears up after it as after a finished play. Instance
// and the callback are static and pass from one play to the next, whose lives can overlap within a
// frame, so this object compares itself with Instance before it calls back or resets it.
constexpr std::string_view kPlatformFolder = "Android";

// Adds a slash only when the first part lacks one: a and b give a/b, and so do a/ and b. A slash
// at the start of the second part would be kept, so callers pass it without.
std::string JoinUrl(const std::string& first, std::string_view second) {
  return Format(first.ends_with('/') ? "{0}{1}" : "{0}/{1}", first, second);
}

}  // namespace

void MiniGameAssetBundleManager::Awake() {
  AB_CDN_URL = JoinUrl(CDN_URL, "AssetBundles/WebGL");
  // Set before the request, since LoadMainfestFinish calls the host back only when this is the
  // Instance.
  Instance = this;
  LoadMainfest();
}

// With the entry SorvelPreloadEnter and the hash 1 the file is
// SorvelPreloadEnter_minigame_manifest_1.json. Both parts are static and read anew at each call.
std::string MiniGameAssetBundleManager::GetManifestUrl() const {
  return JoinUrl(CDN_URL, Format("{0}_minigame_manifest_{1}.json", MiniGameManager::GetEntryName(),
                                 miniGameVersionHash));
}

void MiniGameAssetBundleManager::LoadMainfest() {
  const std::string url = GetManifestUrl();
  if (CDN_URL.empty()) return FailManifest("CDN_URL is not set", url);
  if (!Druv::Base::CheckProvenServer(url)) return FailManifest("CDN_URL is no https address", url);
  // On a reload, IsABExist answers no until the new manifest has arrived.
  if (assetBundleManifest) assetBundleManifest->dependencies.Clear();
  LoadWebText(url, Bind<&MiniGameAssetBundleManager::LoadMainfestFinish>(
                       Ref<MiniGameAssetBundleManager>(this)));
}

void MiniGameAssetBundleManager::LoadWebText(const std::string& url, TextCallback cb) {
  StartRoutine(FetchText(url, std::move(cb)));
}

// The parameters are taken by value because the routine goes on after its caller has returned,
// when references could dangle.
Routine MiniGameAssetBundleManager::FetchText(std::string url, TextCallback cb) {
  const auto request = WebRequest::Send({.url = url});
  co_await request;
  // On an error cb is not called and the object ends, whatever the text was for.
  if (const auto error = request->GetError())
    FailManifest(*error, url);
  else if (cb)
    cb(request->GetText());
}

void MiniGameAssetBundleManager::FailManifest(const std::string& error, const std::string& url) {
  Analytics::TrackEvent("load_minigame_manifest_error", ValueMap());
  Log::Error("load minigame_manifest error code:{0} url:{1}", error, url);
  // This takes the components beside it along, so a host on the same object ends too.
  Destroy(GetSceneObject());
}

void MiniGameAssetBundleManager::LoadMainfestFinish(const std::string& manifestJson) {
  if (manifestJson.empty()) {
    Log::Error("LoadMiniGameMainfest ab NULL error !");
    return Destroy(GetSceneObject());
  }
  try {
    // Assigned only once parsing has succeeded; a throw leaves the manifest as it was.
    assetBundleManifest = std::make_shared<MiniGameManifest>(manifestJson);
  } catch (const Error& error) {
    return FailManifest(error.what(), GetManifestUrl());
  }
  // The callback may be that of the next game's host by now, which has a preloader of its own.
  if (loadManifestFinishCb && FindLasting() == Ref<MiniGameAssetBundleManager>(this)) {
    // assetBundleManifest is set by now, so the host can load bundles from inside this call.
    loadManifestFinishCb();
  }
}

// Begin goes by versionhashs instead, so a bundle that is listed only there can be loaded though
// this is false.
bool MiniGameAssetBundleManager::IsABExist(const std::string& assetBundleName) const {
  return assetBundleManifest && assetBundleManifest->dependencies.Contains(assetBundleName);
}

// Needs the manifest and does not check for it; Begin has done so before a download starts.
std::string MiniGameAssetBundleManager::GetABPath(const std::string& assetBundleName) const {
  return JoinUrl(AB_CDN_URL, assetBundleManifest->GetABNameWitchHash(assetBundleName));
}

std::string MiniGameAssetBundleManager::GetAssetBundleRootPathExternal() {
  return Format(AssetBundleRootPathFormatString, Device::PersistentDataPath(), kPlatformFolder);
}

std::string MiniGameAssetBundleManager::GetAssetBundleRootPathInternal() {
  return Format(AssetBundleRootPathFormatString, Device::StreamingAssetsPath(), kPlatformFolder);
}

// A destroyed object is marked first and goes later, so it can still be found here. A marked
// parent counts too, because its children end with it.
Ref<MiniGameAssetBundleManager> MiniGameAssetBundleManager::FindLasting() {
  if (!Instance || Instance->IsMarkedDestroyed()) return nullptr;
  for (Ref<SceneObject> object = Instance->GetSceneObject(); object; object = object->GetParent()) {
    if (object->IsMarkedDestroyed()) return nullptr;
  }
  return Instance;
}

void MiniGameAssetBundleManager::OnDestroy() {
  // The next play may have awoken before this one ends, and its Instance must stay.
  if (Instance == Ref<MiniGameAssetBundleManager>(this)) Instance = nullptr;
  for (Records* records : {&m_readyABList, &m_loadingABList}) {
    for (const auto& [name, record] : std::exchange(*records, {})) {
      record->Dispose();
      // The callbacks are dropped, not called with null: their users get no answer any more.
      record->callFunList.clear();
    }
  }
  // A loaded bundle that was queued here is still in m_loadedABList, so the loop below deals with
  // it.
  m_unloadABList.Clear();
  // Dependencies arrive, and so are left, before what needs them.
  for (const auto& [name, record] : std::exchange(m_loadedABList, {})) {
    // Guarded one by one, so that a failure with one bundle does not strand the rest.
    Guard([&] { record->borrowed ? GiveBack(*record) : Leave(*record); }, this);
  }
}

// Empty both without a manifest and for an unknown name. Borrow takes nothing then, and DoLoad has
// the file checked by reading it through.
std::string MiniGameAssetBundleManager::GetHash(const std::string& name) const {
  const std::string* hash =
      assetBundleManifest ? assetBundleManifest->versionhashs.Find(name) : nullptr;
  return hash == nullptr ? "" : *hash;
}

namespace {

using Preloader = MiniGameAssetBundleManager;

const auto kRecord = Register<AssetBundleRecord>()
                         .Field<&AssetBundleRecord::assetBundleName>()
                         .Field<&AssetBundleRecord::refCount>()
                         .Field<&AssetBundleRecord::isWebAsset>()
                         .Field<&AssetBundleRecord::ab>()
                         .Field<&AssetBundleRecord::reDownloadCount>()
                         .Field<&AssetBundleRecord::dependLoadingCount>()
                         .Step<&AssetBundleRecord::Dispose>();

// LoadMainfestFinish is open to scripts too, so a manifest can be handed in without a download, as
// the road test does.
const auto kPreloader = Register<Preloader, Component>()
                            .Constant<&Preloader::MAX_LOADING_COUNT>()
                            .Constant<&Preloader::AssetBundleRootPathFormatString>()
                            .Field<&Preloader::Instance>()
                            .Field<&Preloader::loadManifestFinishCb>()
                            .Field<&Preloader::miniGameVersionHash>()
                            .Field<&Preloader::CDN_URL>()
                            .Field<&Preloader::AB_CDN_URL>()
                            .NotStored()
                            .Field<&Preloader::assetBundleManifest>()
                            .Method<&Preloader::LoadAsync>()
                            .Method<&Preloader::LoadAssetBundleAsync>()
                            .Method<&Preloader::Unload>()
                            .Method<&Preloader::UnloadAssetBundleAsync>()
                            .Method<&Preloader::IsABExist>()
                            .Method<&Preloader::GetABPath>()
                            .Method<&Preloader::GetAssetBundleRootPathExternal>()
                            .Method<&Preloader::GetAssetBundleRootPathInternal>()
                            .Method<&Preloader::LoadWebText>()
                            .Method<&Preloader::LoadMainfest>()
                            .Method<&Preloader::LoadMainfestFinish>();

}  // namespace

// A static member, because its initializer may name the private methods, which a constant of the
// namespace could not. It stands below kPreloader in the same file, so the class is registered
// before it is extended.
const bool Preloader::kSteps = Extend<Preloader>()
                                   .Step<&Preloader::DoDependsRef>()
                                   .Step<&Preloader::DoLoad>()
                                   .Step<&Preloader::DoLoadedCallFun>()
                                   .Step<&Preloader::ReDoLoad>()
                                   .Step<&Preloader::DoUnload>()
                                   .Step<&Preloader::UpdateLoad>()
                                   .Step<&Preloader::UpdateReady>()
                                   .Step<&Preloader::UpdateUnLoad>();

}  // namespace MiniGame::Preload
