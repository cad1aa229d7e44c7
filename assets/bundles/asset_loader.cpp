/*
 * Starts up the bundle system and then passes asset requests on to AssetBundleManager. Awake
 * publishes the instance and Start launches StartUp, which repeats the initialization until the
 * manifest is there or the running version is given up; only then does isReady turn true. Requests
 * for assets go straight to the manager's static methods, while levels run as a routine on the
 * instance and so need a component that is awake. The two web loads run on the Dispatcher and need
 * neither the instance nor the manifest.
 */
#include "assets/bundles/asset_loader.h"

#include <cstdint>
#include <exception>
#include <optional>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/download/web_request_track.h"
#include "assets/versions/running_version.h"
#include "core/logging/log_debug.h"
#include "engine/base/log.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/time.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "engine/web/web_request.h"

namespace Druv::Base {

using scenix::Log;
using scenix::Routine;
using scenix::Time;

void AssetLoader::Awake() {
  // The flag is static and outlives a component, so a new one must not inherit the readiness of
  // the last.
  isReady = false;
  ms_Instance = this;
  // Applied once. Nothing in this class reads the field again, so a later change of it has no
  // effect by itself.
  scenix::Background::SetPriority(m_BackgroundLoadingPriority);
  // Paired with the call in OnDestroy, so that a component that is gone is no longer a cleanup
  // target.
  StaticVariableCleanupManager::RegisterCleanupTarget(this);
}

void AssetLoader::Start() {
  StartRoutine(StartUp());
}

// Each round is one Initialize. A round that fails moves on to the next address and pauses for a
// second before the next one.
Routine AssetLoader::StartUp() {
  const double start = Time::Now();
  int32_t loops = 0;
  while (!isReady) {
    try {
      co_await Initialize();
    } catch (const std::exception& error) {
      Log::Exception(error, this);  // and try again
    }
    ++loops;
    // The manifest alone decides, not how Initialize ended: a round that returned normally without
    // a manifest counts as failed, just like one that threw.
    isReady = static_cast<bool>(AssetBundleManager::m_AssetBundleManifest);
    if (isReady) break;
    // A phone that slept has used up the time, and no version can help that.
    const bool isLate = AssetBundleManager::isManifestLate;
    // When the manifest is merely late, GiveUp isn't even called. When it returns true the routine
    // ends for good: isReady stays false and the event below is never raised.
    if (!isLate && RunningVersion::GiveUp("it has no manifest")) co_return;
    BundleAddresses::NEXT_DNS();
    // The pause stands after the try block because C++ allows no co_await inside a catch handler.
    co_await scenix::Seconds(1);
  }
  // loop_times includes the round that succeeded, so a start without trouble reports 1 and one
  // failed round before it makes 2.
  const scenix::ValueMap values{
      {"since_start_time", Time::Now()}, {"consume", Time::Now() - start}, {"loop_times", loops}};
  trackEvent("abm_initialize_end", scenix::WriteJson(values));
  Log::Warning("cost time,manifest加载完成{0}", Time::SinceStartup());
}

void AssetLoader::OnDestroy() {
  ms_Instance = nullptr;
  isReady = false;
  StaticVariableCleanupManager::UnregisterCleanupTarget(this);
}

// Goes further than OnDestroy, which leaves the subscribers of trackEvent in place.
void AssetLoader::CleanupStaticVariables() {
  ms_Instance = nullptr;
  isReady = false;
  trackEvent.Clear();
}

// False as long as there is no instance, so it can be asked at any time.
bool AssetLoader::PrintAB() {
  return ms_Instance && ms_Instance->bPrintAB;
}

void AssetLoader::LoadAssetAsync(const std::string& assetBundleName, const std::string& assetName,
                                 const Callback& callback) {
  AssetBundleManager::LoadAssetAsync(assetBundleName, assetName, nullptr, callback, false,
                                     LoadConfig::SINGLE);
}

void AssetLoader::LoadAssetAsyncByType(const std::string& assetBundleName,
                                       const std::string& assetName, const scenix::Class* type,
                                       const Callback& callback) {
  AssetBundleManager::LoadAssetAsync(assetBundleName, assetName, type, callback, false,
                                     LoadConfig::SINGLE_TYPE);
}

void AssetLoader::LoadAssetBundleLoadAllAssetsAsync(const std::string& assetBundleName,
                                                    const Callback& callback) {
  AssetBundleManager::LoadAssetBundleLoadAllAssetsAsync(assetBundleName, callback);
}

void AssetLoader::LoadLevelAsync(const std::string& assetBundleName, const std::string& levelName,
                                 bool isAdditive, const scenix::Delegate<void()>& callback) {
  ms_Instance->StartRoutine(
      ms_Instance->LoadLevelProxy(assetBundleName, levelName, isAdditive, callback));
}

// The parameters are taken by value because the routine outlives the call that started it;
// references to the caller's strings could dangle after the first co_await.
Routine AssetLoader::LoadLevelProxy(std::string assetBundleName, std::string levelName,
                                    bool isAdditive, scenix::Delegate<void()> callback) {
  // Only a level that was given back ends quietly here. Any other exception leaves the routine,
  // and the callback isn't called then either.
  try {
    co_await LoadLevel(assetBundleName, levelName, isAdditive);
  } catch (const LevelGivenBack&) {
    co_return;  // nobody waits any more
  }
  if (callback) callback();
}

void AssetLoader::UnloadAssetBundle(const std::string& assetBundleName,
                                    bool unloadAllLoadedObjects) {
  AssetBundleManager::UnloadAssetBundle(assetBundleName, unloadAllLoadedObjects);
}

void AssetLoader::LoadAssetBundleWebRes(const std::string& url, const BundleCallback& cb) {
  scenix::Dispatcher::StartRoutine(LoadAssetBundleWebRequest(url, cb));
}

void AssetLoader::LoadAssetBundleWebByte(const std::string& url, const BytesCallback& cb) {
  scenix::Dispatcher::StartRoutine(LoadByteWebRequest(url, cb));
}

// Makes up to four tries, with a second between them, and calls cb once at whichever end it
// reaches.
Routine AssetLoader::LoadAssetBundleWebRequest(std::string url, BundleCallback cb) {
  if (url.empty()) {
    LogDebug::LogError("LoadAssetBundleWebRequest url is null !!!!!!!");
    cb(nullptr);
    co_return;
  }
  for (int32_t attempt = 0;; ++attempt) {
    bool isWXAssetBundle = false;
    // Start and Finish enclose each single try, so a load that needs three tries is tracked as
    // three requests.
    WebRequestTrack::Start(url);
    auto request = AssetBundleManager::GetAssetBundleRequest(url, isWXAssetBundle, 0);
    co_await request;
    const auto& exchange = request->GetWebRequest();
    WebRequestTrack::Finish(url, exchange->GetDownloadedBytes(), exchange->GetError());
    // Only an error of the exchange leads to a new try. An answer that arrives well but is no
    // bundle gives null at once, since fetching it again would most likely bring the same.
    if (!exchange->GetError()) {
      cb(AssetBundleManager::GetAssetBundle(request));
      co_return;
    }
    // attempt counts from 0: failures at 0, 1 and 2 are tried again, and the one at 3 is final.
    if (attempt > 2) {
      LogDebug::LogError("LoadAssetBundleWebRequest fail !!!");
      cb(nullptr);
      co_return;
    }
    // Lets go of the failed request before the pause instead of holding it through it. Since
    // exchange was obtained from it, don't read exchange below this line.
    request = nullptr;
    co_await scenix::Seconds(1);
  }
}

// Unlike the bundle load, this makes a single try and leaves repeating to the caller.
Routine AssetLoader::LoadByteWebRequest(std::string url, BytesCallback cb) {
  WebRequestTrack::Start(url);
  const auto request = scenix::WebRequest::Send({.url = url});
  co_await request;
  WebRequestTrack::Finish(url, request->GetDownloadedBytes(), std::nullopt);
  std::optional<scenix::Bytes> bytes;
  // Stays without a value unless the request succeeded, so the callback can tell a failure from a
  // successful answer with an empty body.
  if (request->GetResult() == scenix::WebResult::Success) bytes = request->GetBody();
  cb(bytes);
}

bool AssetLoader::IsReady() {
  return isReady;
}

int AssetLoader::GetCleanupPriority() {
  return 200;
}

std::string AssetLoader::GetCleanupTargetName() {
  return "AssetLoader";
}

namespace {
// Runs during static initialization. Scripts see IsReady and PrintAB as properties, though both
// are functions in C++. A new member that scripts need has to be added to this list; StartUp can't
// be, as it is private.
const auto kAssetLoader = scenix::Register<AssetLoader, BaseLoader>()
                              .Field<&AssetLoader::trackEvent>()
                              .Field<&AssetLoader::ms_Instance>()
                              .Field<&AssetLoader::m_BackgroundLoadingPriority>()
                              .Property<&AssetLoader::IsReady>()
                              .Property<&AssetLoader::PrintAB>()
                              .Method<&AssetLoader::LoadAssetAsync>()
                              .Method<&AssetLoader::LoadAssetAsyncByType>()
                              .Method<&AssetLoader::LoadAssetBundleLoadAllAssetsAsync>()
                              .Method<&AssetLoader::LoadLevelAsync>()
                              .Method<&AssetLoader::LoadLevelProxy>()
                              .Method<&AssetLoader::UnloadAssetBundle>()
                              .Method<&AssetLoader::LoadAssetBundleWebRes>()
                              .Method<&AssetLoader::LoadAssetBundleWebByte>()
                              .Method<&AssetLoader::LoadAssetBundleWebRequest>()
                              .Method<&AssetLoader::LoadByteWebRequest>()
                              .Method<&AssetLoader::CleanupStaticVariables>()
                              .Method<&AssetLoader::GetCleanupPriority>()
                              .Method<&AssetLoader::GetCleanupTargetName>();
}  // namespace

}  // namespace Druv::Base
