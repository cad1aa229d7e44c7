#include "assets/bundles/loaded_asset_bundle.h"

#include <filesystem>
#include <utility>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/bundles/retry_rounds.h"
#include "assets/download/bg_download_mgr.h"
#include "engine/base/log.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

using scenix::Value;

namespace global {

const Value& LoadConfig::LEVEL_OBJ() {
  static const Value object = "level";
  return object;
}

scenix::SharedRef<scenix::BundleAssetRequest> LoadConfig::Load(
    const scenix::Ref<scenix::AssetBundle>& bundle, const std::string& assetName) const {
  switch (loadType) {
    case ALL:
      return bundle->LoadAllAssetsAsync();
    case SINGLE:
      return bundle->LoadAssetAsync(assetName);
    case SINGLE_TYPE:
      return bundle->LoadAssetAsync(assetName, objectType);
    default:
      return nullptr;
  }
}

Value LoadConfig::LoadImmediate(const scenix::Ref<scenix::AssetBundle>& bundle,
                                const std::string& assetName) const {
  return bundle->LoadAsset(assetName);
}

void LoadConfig::Call(const Value& o) const {
  if (callback) callback(o);
}

bool LoadConfig::IsServedBy(const Value& asset) const {
  if (loadType == ALL) return asset.AsList() != nullptr;
  const auto* object = asset.As<scenix::Ref<scenix::Object>>();
  if (object == nullptr || !*object) return false;
  return objectType == nullptr || (*object)->GetClass()->IsA(*objectType);
}

Value LoadConfig::GetAsset(const scenix::SharedRef<scenix::BundleAssetRequest>& request) const {
  if (loadType == LEVEL) return LEVEL_OBJ();
  if (!request || !request->IsDone()) return {};
  if (loadType == ALL) return scenix::ToValue(request->GetAllAssets());
  return request->GetAsset() ? Value(request->GetAsset()) : Value();
}

}  // namespace global

namespace Druv::Base {

bool BroughtNothing(const scenix::BundleCreateRequest& creation) {
  return creation.IsDone() && !creation.GetBundle();
}

LoadedAssetBundle::LoadedAssetBundle(CachedAssetBundle identity, bool isLoadingAssetBundleManifest)
    : m_cachedAssetBundle(std::move(identity)),
      m_IsLoadingAssetBundleManifest(isLoadingAssetBundleManifest) {}

LoadedAssetBundle::LoadedAssetBundle(CachedAssetBundle identity, bool isManifest,
                                     scenix::SharedRef<EncryptResourceLoader> read)
    : LoadedAssetBundle(std::move(identity), isManifest) {
  m_WWW = std::move(read);
}

LoadedAssetBundle::LoadedAssetBundle(CachedAssetBundle identity, bool isManifest,
                                     scenix::SharedRef<scenix::WebRequest> fetch)
    : LoadedAssetBundle(std::move(identity), isManifest) {
  m_cWWW = std::move(fetch);
  retryTime = 5;
}

LoadedAssetBundle::LoadedAssetBundle(CachedAssetBundle identity, bool isManifest, uint32_t bgId)
    : LoadedAssetBundle(std::move(identity), isManifest) {
  m_bgId = bgId;
  retryTime = 5;
}

LoadedAssetBundle::LoadedAssetBundle(CachedAssetBundle identity, bool isManifest,
                                     scenix::SharedRef<scenix::BundleCreateRequest> creation)
    : LoadedAssetBundle(std::move(identity), isManifest) {
  m_AssetBundleRequest = std::move(creation);
}

const std::string& LoadedAssetBundle::AssetName() {
  if (m_AssetName.empty() && m_AssetBundle && !m_AssetBundle->GetAssetNames().empty()) {
    m_AssetName = m_AssetBundle->GetAssetNames().front();
  }
  return m_AssetName;
}

LoadedAssetBundle::Wait LoadedAssetBundle::GetWait() const {
  if (m_AssetBundle) return Wait::Nothing;
  if (std::holds_alternative<GivenUp>(setback_)) return Wait::NewRequest;
  if (std::holds_alternative<Pause>(setback_)) return Wait::Pause;
  if (m_AssetBundleRequest)
    return BroughtNothing(*m_AssetBundleRequest) ? Wait::Nothing : Wait::Creation;
  if (m_cWWW) return Wait::Fetch;  // also that of a protected bundle, whose m_WWW comes next
  if (m_WWW && (!m_WWW->IsDone() || m_WWW->HasBytes())) return Wait::Worker;
  if (IsDownloading()) return Wait::Download;
  return m_webWWW ? Wait::ScriptRequest : Wait::Nothing;
}

bool LoadedAssetBundle::IsDownloading() const {
  return m_bgId != 0 && BgDownloadMgr::Instance()->GetTask(GetName()) != 0;
}

bool LoadedAssetBundle::IsOnItsWay() const {
  const Wait wait = GetWait();
  return wait != Wait::Nothing && wait != Wait::NewRequest;
}

bool LoadedAssetBundle::IsOnThePhone() const {
  const Wait wait = GetWait();
  return IsMem() || (failures == 0 && (wait == Wait::Worker || wait == Wait::Creation));
}

void LoadedAssetBundle::WaitForNextTry(Pause pause) {
  setback_ = std::move(pause);
}

std::optional<LoadedAssetBundle::Pause> LoadedAssetBundle::TakePauseIfOver(
    const RetryRounds& rounds) {
  const Pause* pause = std::get_if<Pause>(&setback_);
  if (pause == nullptr || scenix::Time::SinceStartup() < pause->until) return std::nullopt;
  if (pause->round && !rounds.HasBegun(*pause->round)) return std::nullopt;
  return std::get<Pause>(std::exchange(setback_, {}));
}

void LoadedAssetBundle::WaitForNewRequest() {
  ClearLoadState();
  refusals = 0;
  setback_ = GivenUp();
}

bool LoadedAssetBundle::IsMem() const {
  return static_cast<bool>(m_AssetBundle);
}

bool LoadedAssetBundle::IsResValid() const {
  return m_AssetBundle || m_AssetBundleRequest;
}

bool LoadedAssetBundle::IsDispose() const {
  return m_ReferencedCount == 0;
}

bool LoadedAssetBundle::HasContent() const {
  return !IsIdle() && GetWait() != Wait::Creation;
}

bool LoadedAssetBundle::IsIdle() const {
  return !m_AssetBundle && !IsOnItsWay() && !m_LoadAssetRequest;
}

bool LoadedAssetBundle::MissOperate() const {
  return m_ReferencedCount >= 1 && IsIdle() && GetWait() != Wait::NewRequest;
}

// An asset can be destroyed behind the back of the request that loaded it.
bool LoadedAssetBundle::HasLivingAssets() const {
  if (!m_LoadAssetRequest->IsDone()) return true;
  if (assetLoadType_ != LoadConfig::ALL) return static_cast<bool>(m_LoadAssetRequest->GetAsset());
  for (const auto& asset : m_LoadAssetRequest->GetAllAssets()) {
    if (!asset) return false;
  }
  return true;
}

bool LoadedAssetBundle::LoadAsset(const LoadConfig& config) {
  if (AssetName().empty()) return false;
  const bool isSame = config.loadType == assetLoadType_ && config.objectType == assetType_;
  const bool isStale = m_LoadAssetRequest && m_LoadAssetRequest->IsDone() &&
                       (!isSame || (assetWasThere_ && !HasLivingAssets()));
  if (m_AssetBundle && (!m_LoadAssetRequest || isStale)) {
    m_LoadAssetRequest = config.Load(m_AssetBundle, AssetName());
    assetLoadType_ = config.loadType;
    assetType_ = config.objectType;
    assetWasThere_ = false;
  }
  const bool isOver = m_LoadAssetRequest && m_LoadAssetRequest->IsDone();
  if (isOver) assetWasThere_ = assetWasThere_ || HasLivingAssets();
  return isOver;
}

void LoadedAssetBundle::ClearLoadState() {
  if (m_WWW) m_WWW->Dispose();
  m_WWW = nullptr;
  m_cWWW = nullptr;
  m_webWWW = nullptr;
  isSendRequest = false;
  if (!IsDownloading()) m_bgId = 0;
  if (m_bgId == 0) download = nullptr;
  setback_ = {};
  if (m_AssetBundleRequest && m_AssetBundleRequest->IsDone()) m_AssetBundleRequest = nullptr;
}

void LoadedAssetBundle::Dispose() {
  if (m_AssetBundle) {
    m_AssetBundle->Unload(true);
    m_AssetBundle = nullptr;
    m_AssetBundleRequest = nullptr;
    AssetBundleManager::abBundleDic.erase(GetName());
  } else if (m_AssetBundleRequest && !m_AssetBundleRequest->IsDone()) {
    // The manager still knows the request, and the next load of the bundle takes it over.
    scenix::Log::Error("Dispose find m_AssetBundleRequest un finish: " + GetName());
  }
  m_bgId = 0;
  ClearLoadState();
  m_ReferencedCount = 0;
  isWXAssetBundle = false;
  m_LoadAssetRequest = nullptr;
  allAssets = {};
  asset = {};
  refusals = 0;
}

float AssetBundleLoadOperation::progress() const {
  return 0;
}

float AssetBundleLoadLevelSimulationOperation::progress() const {
  return 1;
}
bool AssetBundleLoadLevelSimulationOperation::Update() {
  return false;
}
bool AssetBundleLoadLevelSimulationOperation::IsDone() const {
  return true;
}

AssetBundleLoadLevelOperation::AssetBundleLoadLevelOperation(std::string bundleName,
                                                             std::string levelName, bool isAdditive)
    : m_AssetBundleName(std::move(bundleName)),
      m_LevelName(std::move(levelName)),
      m_IsAdditive(isAdditive) {}

float AssetBundleLoadLevelOperation::progress() const {
  return m_Request ? m_Request->GetProgress() : 0;
}

bool AssetBundleLoadLevelOperation::Update() {
  if (m_Request || failed_ || isGivenBack_) return false;
  std::string error;
  const auto record = AssetBundleManager::GetLoadedAssetBundle(m_AssetBundleName, error, true);
  if (!error.empty()) m_DownloadingError = error;
  if (!record) return m_DownloadingError.empty();
  if (m_LevelName.empty() && !record->m_AssetBundle->GetScenePaths().empty()) {
    m_LevelName = std::filesystem::path(record->m_AssetBundle->GetScenePaths().front()).stem();
  }
  m_Request = scenix::Scenes::LoadAsync(
      m_LevelName, m_IsAdditive ? scenix::SceneMode::Additive : scenix::SceneMode::Single);
  failed_ = m_Request == nullptr;
  return false;
}

bool AssetBundleLoadLevelOperation::IsDone() const {
  if (m_Request) return m_Request->IsDone();
  if (!m_DownloadingError.empty()) scenix::Log::Error(m_DownloadingError);
  return failed_ || isGivenBack_ || !m_DownloadingError.empty();
}

namespace {

const auto kConfig = scenix::Register<LoadConfig>()
                         .Constant<&LoadConfig::ALL>()
                         .Constant<&LoadConfig::SINGLE>()
                         .Constant<&LoadConfig::LEVEL>()
                         .Constant<&LoadConfig::SINGLE_TYPE>()
                         .Property<&LoadConfig::LEVEL_OBJ>()
                         .Field<&LoadConfig::callback>()
                         .Field<&LoadConfig::loadType>()
                         .Field<&LoadConfig::objectType>()
                         .Method<&LoadConfig::Load>()
                         .Method<&LoadConfig::LoadImmediate>()
                         .Method<&LoadConfig::Call>()
                         .Method<&LoadConfig::GetAsset>();
const auto kCallBackConfig = scenix::Register<CallBackConfig>()
                                 .Field<&CallBackConfig::callback>()
                                 .Field<&CallBackConfig::obj>();

const auto kBundleCreation = scenix::Register<scenix::BundleCreateRequest, scenix::AsyncOperation>()
                                 .Property<&scenix::BundleCreateRequest::GetBundle>("assetBundle");
const auto kAssetRequest = scenix::Register<scenix::BundleAssetRequest, scenix::AsyncOperation>()
                               .Property<&scenix::BundleAssetRequest::GetAsset>("asset")
                               .Property<&scenix::BundleAssetRequest::GetAllAssets>("allAssets");

using Cached = LoadedAssetBundle::CachedAssetBundle;
const auto kRecord =
    scenix::Register<LoadedAssetBundle>()
        .Constructor<Cached, bool>()
        .Constructor<Cached, bool, scenix::SharedRef<EncryptResourceLoader>>()
        .Constructor<Cached, bool, scenix::SharedRef<scenix::WebRequest>>()
        .Constructor<Cached, bool, uint32_t>()
        .Constructor<Cached, bool, scenix::SharedRef<scenix::BundleCreateRequest>>()
        .Property<&LoadedAssetBundle::GetName>("name")
        .Property<&LoadedAssetBundle::AssetName>()
        .Field<&LoadedAssetBundle::m_bgId>()
        .Field<&LoadedAssetBundle::m_WWW>()
        .Field<&LoadedAssetBundle::m_cWWW>()
        .Field<&LoadedAssetBundle::m_webWWW>()
        .Field<&LoadedAssetBundle::isSendRequest>()
        .Field<&LoadedAssetBundle::m_cachedAssetBundle>()
        .Field<&LoadedAssetBundle::retryTime>()
        .Field<&LoadedAssetBundle::m_IsLoadingAssetBundleManifest>()
        .Field<&LoadedAssetBundle::m_AssetBundleRequest>()
        .Field<&LoadedAssetBundle::m_LoadAssetRequest>()
        .Field<&LoadedAssetBundle::m_ReferencedCount>()
        .Field<&LoadedAssetBundle::m_AssetBundle>()
        .Field<&LoadedAssetBundle::isWXAssetBundle>()
        .Field<&LoadedAssetBundle::allAssets>()
        .Field<&LoadedAssetBundle::asset>()
        .Method<&LoadedAssetBundle::MissOperate>()
        .Method<&LoadedAssetBundle::IsIdle>()
        .Method<&LoadedAssetBundle::LoadAsset>()
        .Method<&LoadedAssetBundle::IsMem>()
        .Method<&LoadedAssetBundle::IsResValid>()
        .Method<&LoadedAssetBundle::IsDispose>()
        .Method<&LoadedAssetBundle::ClearLoadState>()
        .Method<&LoadedAssetBundle::Dispose>();

// Only here is it known what a list's load function takes.
const auto kLoadFunction = scenix::Extend<hashCheck>().Field<&hashCheck::loadFunc>();

const auto kOperation = scenix::Register<AssetBundleLoadOperation, scenix::AsyncOperation>()
                            .Property<&AssetBundleLoadOperation::progress>()
                            .Method<&AssetBundleLoadOperation::Update>()
                            .Method<&AssetBundleLoadOperation::IsDone>();
const auto kSimulatedLevel =
    scenix::Register<AssetBundleLoadLevelSimulationOperation, AssetBundleLoadOperation>();
const auto kLevel = scenix::Register<AssetBundleLoadLevelOperation, AssetBundleLoadOperation>()
                        .Constructor<std::string, std::string, bool>();

}  // namespace

}  // namespace Druv::Base
