// From the component's creation to the end of its run.
#include "launch/updater/assets_updator.h"

#include <utility>

#include "assets/bundles/asset_loader.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/load_channel_cfg.h"
#include "assets/bundles/track_events.h"
#include "assets/selection/split_server_res_ver_mgr.h"
#include "core/config/ab_path_key.h"
#include "core/config/config.h"
#include "core/logging/log_debug.h"
#include "engine/base/guard.h"
#include "engine/base/text.h"
#include "engine/device/device.h"
#include "engine/device/system_language.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/ui/text/font.h"
#include "engine/ui/text/text.h"
#include "launch/fetch/picture.h"
#include "launch/hotupdate/hotrun_manager.h"
#include "launch/updater/game_config.h"
#include "launch/updater/patch_unpacker.h"
#include "net/transport/ip.h"
#include "platform/sdk/kelvo_sdk.h"
#include "platform/utility/utility.h"

namespace global {

using Druv::Base::Analytics;
using Druv::Base::AssetLoader;
using Druv::Base::BundleAddresses;
using scenix::Format;
using scenix::Routine;
using scenix::Time;
using U = AssetsUpdator;

namespace {

constexpr int32_t kWaitingLogLines = 3000;
constexpr int32_t kFrameRate = 300;
constexpr int32_t kCountryTimeout = 3;
constexpr float kSecondsBetweenPasses = 2;

// A restart makes a new updater, while these events may keep their listeners.
template <class Event, class Listener>
void AddOnce(Event& event, Listener listener) {
  event.Remove(listener);
  event.Add(listener);
}

void IgnoreBegin(const std::string&) {}
void IgnoreEnd() {}

}  // namespace

void U::Awake() {
  AddOnce(Analytics::trackEvent, &TrackEventHandler);
  AddOnce(AssetLoader::trackEvent, &TrackEventHandler);
  operationConfig = std::make_shared<scenix::ValueMap>();
  Track("assetsUpdator_Awake");
  ReadStoredNames();
  if (GameConfig::Instance()->TryGetBool("ENABLE_GOOGLE", false)) {
    AssetLoadCfg::LoadChannelCfg::LoadConfig(nullptr);
  }
  StartRoutine(CheckAgreePri());
  StartRoutine(ReqISOCode());
}

void U::OnDestroy() {
  if (unpacker_) std::exchange(unpacker_, nullptr)->Stop();
  scenix::Destroy(background_);
  // One that a restart has cut off may have gone on after that had reset everything.
  if (!std::exchange(ms_IsReady, false)) perRun.Reset();
}

// Always by the plain names: after a restart the variables hold the stored ones.
void U::ReadStoredNames() {
  BundleAddresses::UPDATE_CONFIG = "update.json";
  PACKAGE_JSON = "package.json";
  isGarbleUpdateJson = isGarblePackageJson = false;
  const auto* paths = Druv::Common::ABPathKey::Instance();
  if (paths == nullptr) return Log("AssetsUpdator  not use GarbleAb");

  TrackIfOpen("assetsUpdator_ABPathKeyIns_start");
  const std::string update = paths->Get("update.json").value_or("");
  Log("AssetsUpdator update.json to " + update);
  isGarbleUpdateJson = !update.empty();
  if (isGarbleUpdateJson) BundleAddresses::UPDATE_CONFIG = update;
  Log(isGarbleUpdateJson ? "AssetsUpdator update.json GarbleAb key " + update
                         : "AssetsUpdator GarbleAb not find update.json");
  const std::string package = paths->Get(PACKAGE_JSON).value_or("");
  isGarblePackageJson = !package.empty();
  if (isGarblePackageJson) PACKAGE_JSON = package;
  Log(isGarblePackageJson ? "AssetsUpdator PACKAGE_JSON chang GarbleAb key" + package
                          : "AssetsUpdator GarbleAb not find package.json");
  TrackIfOpen("assetsUpdator_ABPathKeyIns_end");
}

Routine U::CheckAgreePri() {
  TrackIfOpen("assetsUpdator_CheckAgreePri_start", {{"step", "1"}});
  TrackIfOpen("assetsUpdator_CheckAgreePri_start", {{"step", Kelvo::KelvoSDK::Find() ? "3" : "2"}});
  Init();
  co_return;
}

Routine U::ReqISOCode() {
  TrackIfOpen("assetsUpdator_ReqISOCode_start");
  const auto host = GameConfig::Instance()->TryGetString("COUNTRY_LOOKUP_URL");
  if (ISOUrl.empty() && host) ISOUrl = *host + "/ip/api/ips/selfcountry";
  bool isAnswered = false;
  if (!ISOUrl.empty()) {
    const double start = Time::SinceStartup();
    const Request request = UWRFromServerPure(ISOUrl, kCountryTimeout);
    Log(Format("ReqISOCode time:{0}", start));
    co_await request;
    isAnswered = !request->GetError();
    if (isAnswered) {
      ISOReqStr = request->GetText();
      Log(Format("ReqISOCode :{0}, time:{1}", *ISOReqStr, Time::SinceStartup() - start));
    } else {
      LogError("ReqISOCode Error :" + *request->GetError());
    }
  }
  TrackIfOpen("assetsUpdator_ReqISOCode_end", {{"step", isAnswered ? "1" : "2"}});
}

void U::Init() {
  TrackIfOpen("assetsUpdator_init_start");
  Druv::Base::LogDebug::Instance()->SetEnableLog(true, kWaitingLogLines);
  TrackIfOpen("start_load_StreamingAssets_Bg");
  FindAllFontInScene();
  StartRoutine(LoadLoadingBg(Launch::kShippedPictureName, kBackgroundPath));

  const auto config = GameConfig::Instance();
  ChannelStr = config->TryGetString("CHANNEL_ID").value_or("");
  Log("ChannelStr" + ChannelStr);
  enableLuaApk = config->TryGetBool("ENABLE_LUA_APK", false);
  Log(Format("enbale lua apk:{0}", enableLuaApk));
  bool& retriesByEngine = BundleAddresses::s_IsEnableHttpsocket2Rewww;
  retriesByEngine = config->TryGetBool("ENABLE_HTTPSOCKET_2_REWWW", false);
  Log(Format("enbale httpsocket2ReWWW:{0}", retriesByEngine));

  ms_IsReady = false;
  scenix::FrameLoop::SetTargetRate(kFrameRate);
  Log(scenix::Device::Profile().applicationVersion);
  if (!first) return;

  TrackIfOpen("Scenix_Profiler_Attach_Begin");
  first = false;
  AddOnce(Druv::Script::Utility::OnBeginSample, &IgnoreBegin);
  AddOnce(Druv::Script::Utility::OnEndSample, &IgnoreEnd);
  TrackIfOpen("Scenix_Profiler_Attach_End");
  StartRoutine(InitStart());
}

Routine U::InitStart() {
  Log("AssetsUpdator Start");
  startTime = Time::SinceStartup();
  loopTimes = 0;
  LogError(Format(" InitStart = {0}", "开始了"));
  scenix::Guard([this] { ReportStart(); }, this);
  // What it has read is of the game before: the restart has emptied it, and scripts may have stored
  // a newer file.
  if (isRestartGame) Druv::Base::SplitServerResVerMgr::Dispose();
  StartRoutine(CheckUpdateFileTxt());
  while (!UpdateConfig) {
    try {
      co_await Load();
    } catch (const std::exception& error) {
      scenix::Log::Exception(error, this);  // and try again
    }
    ++loopTimes;
    if (UpdateConfig) break;
    co_await scenix::Seconds(kSecondsBetweenPasses);
    BundleAddresses::NEXT_DNS();
  }
  co_await UpdateRes();
  Log("Starting update");
  StopAllRoutines();
}

void U::FindAllFontInScene() {
  const auto holder = scenix::SceneObject::Find("FontsRegistered");
  if (!holder) return scenix::Log::Warning("[LAUNCH]Can not find FontsRegistered");
  const auto texts = holder->GetComponentsInChildren<scenix::UIText>(scenix::Include::Inactive);
  if (texts.empty()) return scenix::Log::Warning("[LAUNCH]FontsRegistered has {0} texts", 0);
  for (const auto& text : texts) {
    const auto font = text->GetFont();
    if (!font) {
      Log("[LAUNCH]Font is null " + text->GetName());
      continue;
    }
    const auto [entry, isNew] = fontWithinSceneDict.try_emplace(font->GetName(), font);
    Log(isNew ? "[LAUNCH]Add font " + entry->first
              : Format("[LAUNCH]Refresh font {0}-{1}", entry->first, entry->second == font));
    entry->second = font;
  }
}

scenix::Ref<scenix::Font> U::GetSceneFont(const std::string& fontName) {
  const auto found = fontWithinSceneDict.find(fontName);
  return fontName.empty() || found == fontWithinSceneDict.end() ? nullptr : found->second;
}

bool U::IsReady() {
  return ms_IsReady;
}

U::Status U::GetStatus() {
  return currStatus;
}

void U::SetStatus(Status status) {
  currStatus = status;
  scenix::RaiseGuarded(OnStatusChanged, status);
}

void U::RaiseError(ErrCode code, const std::string& message) {
  scenix::RaiseGuarded(OnError, code, message);
}

void U::SetRestartGameMark(bool value) {
  isRestartGame = value;
}

void U::RegisterDriverNodeUpdateCb(const scenix::Delegate<void(const std::string&)>& callback) {
  OnUpdateDriverNodeUrl.Add(callback);
}

void U::RegisterInitDynamicUrlCb(const scenix::Delegate<void()>& callback) {
  OnInitDynamicUrl.Add(callback);
}

void U::SetHookResKey() {
  const std::string& key = Druv::Base::Config::HookResKey;
  if (!key.empty() && ApkUpdateConfig) ApkUpdateConfig->Set("res_key", key);
}

void U::EnableHotrun() {
  HotrunManager::Instance();
  HotrunAOTGenericReference::allTypes();
}

bool U::isCn() {
  using enum scenix::SystemLanguage;
  const scenix::SystemLanguage language = scenix::GetSystemLanguage();
  return language == Chinese || language == ChineseSimplified || language == ChineseTraditional;
}

int32_t U::GetBytesLength(const scenix::Bytes& bytes) {
  return static_cast<int32_t>(bytes.size());
}

int32_t U::GetUrlLength() {
  return BundleAddresses::URL_LENGTH;
}

void U::SetUrlLength(int32_t length) {
  BundleAddresses::URL_LENGTH = length;
}

int32_t U::GetTimeout(int32_t i) {
  return BundleAddresses::GetTimeout(i);
}

std::string U::UrlStr(const std::string& path) {
  return Druv::Base::IP::Url2IPv6(path);
}

U::Request U::WWWFromServer(const std::string& path) {
  return UWRFromServerPure(path, 0);
}

U::Request U::UWRFromServerPure(const std::string& path, int32_t timeout) {
  return scenix::WebRequest::Send({.url = UrlStr(path), .timeoutSeconds = timeout});
}

std::string U::PersistentFolder() {
  return scenix::Replace(Druv::Base::BaseLoader::GetBasePersistentUrl(), "file://", "");
}

}  // namespace global
