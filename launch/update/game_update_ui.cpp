/*
 * Shows the progress of the update and passes its milestones on to the SDK. Awake reads the
 * channel settings and subscribes to the static events of AssetsUpdator; from then on those events
 * drive the texts, the bar and the dialogs. Start fits the background and shows the bar, which on
 * iOS may wait for the review state. Completion leads on to the next scene, and OnDestroy takes
 * the subscriptions back. The channel, the version and the reboot flag are shared by the handlers,
 * so the settings have to be read before anything is laid out.
 */
#include "launch/update/game_update_ui.h"

#include <algorithm>

#include "core/config/config_value.h"
#include "engine/base/guard.h"
#include "engine/device/device.h"
#include "engine/device/java_world.h"
#include "engine/frame/time.h"
#include "engine/object/enum_name.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "engine/ui/text/text.h"
#include "engine/ui/widgets/button.h"
#include "engine/ui/widgets/slider.h"
#include "launch/fetch/documents.h"
#include "launch/launcher/launch_mgr.h"
#include "launch/launcher/scene_mgr.h"
#include "launch/update/i18n.h"
#include "launch/updater/game_config.h"
#include "platform/sdk/kelvo_sdk.h"

namespace Druv::GameUp {

using global::AssetsUpdator;
using global::GameConfig;
using Kelvo::KelvoSDK;
using scenix::Bind;
using scenix::Format;
using scenix::Log;
using scenix::Time;
using scenix::Value;
using scenix::ValueMap;

namespace {

constexpr int32_t kChannelsWithPicture[] = {2118002, 2118003};
constexpr int32_t kPercent = 100;
constexpr char kErrorEventToken[] = "qotuwe";

std::string Text(const char* key) {
  return global::I18NManager::GetText(key);
}

// The step that failed, as the attribution service knows it; null for other errors.
const char* StepOf(GameUpdateUI::ErrCode code) {
  // The texts are the enumerators without their leading E. They are written out here, so renaming
  // an enumerator doesn't change what is reported.
  switch (code) {
    case GameUpdateUI::ErrCode::ELoadStreamAssetsVersion:
      return "LoadStreamAssetsVersion";
    case GameUpdateUI::ErrCode::ERequestRemoteAssetVersion:
      return "RequestRemoteAssetVersion";
    case GameUpdateUI::ErrCode::ERequestPatchList:
      return "RequestPatchList";
    case GameUpdateUI::ErrCode::EDownloadPatch:
      return "DownloadPatch";
    case GameUpdateUI::ErrCode::EUpdateServerInfo:
      return "UpdateServerInfo";
    default:
      return nullptr;
  }
}

// An empty total gives 0 instead of dividing by zero. The casts keep the fraction: 25 of 200 is
// 0.125, where whole numbers would give 0.
float Share(int32_t current, int32_t total) {
  return total == 0 ? 0 : static_cast<float>(current) / static_cast<float>(total);
}

}  // namespace

void GameUpdateUI::Awake() {
  Log::Warning("cost time,app start:{0}", Time::SinceStartup());
  // Comes before the layout, because InitProgressUI and IsIOS depend on the channel.
  channelID_ = GameConfigGetInt("CHANNEL_ID", 0);
  isDomestic_ = GameConfigGetBool("KelvoSDK_DOMESTIC", false);
  InitProgressUI(false);
  RegisterEvent();
  reinstallMsgBox->SetActive(false);
  tips->GetSceneObject()->SetActive(false);
  forceUpdateAppStore->SetActive(false);
  // Hides again what InitProgressUI may have shown above; that call serves for the sizes, and
  // Start repeats it to show the bar.
  progressBg->GetSceneObject()->SetActive(false);
  // Stays hidden until OnSetReviewFinishHost finds that no review is going on.
  if (IsIOS()) info->GetSceneObject()->SetActive(false);
  btnDownload->onClick->AddListener(Bind<&GameUpdateUI::downloadNewVersion>(scenix::Ref(this)));
  if (std::ranges::count(kChannelsWithPicture, channelID_) > 0) rawImage->SetEnabled(true);
}

// Shows the background that Awake hid, except on iOS while a review is possible; there
// OnSetReviewFinishHost decides.
void GameUpdateUI::Start() {
  ModifyTabletBg();
  InitProgressUI(false);
}

// The events are static and outlive the screen, so listeners left in them would still point to it
// after its end.
void GameUpdateUI::OnDestroy() {
  UnregisterEvent();
}

// The single list of events and their handlers. Adding and removing both walk it, so a pair
// entered here is also taken out again. The delegates are bound anew at each walk, so removal
// relies on equal method and object, not on the same delegate instance.
template <class Visit>
void GameUpdateUI::ForEachSubscription(const Visit& visit) {
  const scenix::Ref self(this);
  visit(AssetsUpdator::OnCompleted, Bind<&GameUpdateUI::OnUpdateComplete>(self));
  visit(AssetsUpdator::OnError, Bind<&GameUpdateUI::OnUpdateError>(self));
  visit(AssetsUpdator::OnProgress, Bind<&GameUpdateUI::OnUpdateProgress>(self));
  visit(AssetsUpdator::OnStatusChanged, Bind<&GameUpdateUI::OnUpdatorStatusChanged>(self));
  visit(AssetsUpdator::IsUpdateDll, Bind<&GameUpdateUI::SetNeedsReboot>(self));
  visit(AssetsUpdator::onSetReviewFinishHost, Bind<&GameUpdateUI::OnSetReviewFinishHost>(self));
  visit(AssetsUpdator::StartDownloadApk, Bind<&GameUpdateUI::SetNewestVersion>(self));
  visit(AssetsUpdator::OnDownload, Bind<&GameUpdateUI::OnDownloadApkProgress>(self));
}

void GameUpdateUI::RegisterEvent() {
  ForEachSubscription([](auto& event, const auto& listener) { event.Add(listener); });
}

void GameUpdateUI::UnregisterEvent() {
  ForEachSubscription([](auto& event, const auto& listener) { event.Remove(listener); });
}

// A missing key gives the default, but a value that raises an error gives -1, whatever the default
// is. Callers that test for nonzero therefore take a failure as a set value.
int32_t GameUpdateUI::GameConfigGetInt(const std::string& key, int32_t defaultValue) const try {
  const auto text = GameConfig::Instance()->TryGetString(key);
  return text ? Base::ConvertToInt(*text) : defaultValue;
} catch (const std::exception& error) {
  Log::Error("GameConfigGetInt error:{0} Key:{1}", error.what(), key);
  return -1;
}

// Unlike the integer version, an error here gives the default as well.
bool GameUpdateUI::GameConfigGetBool(const std::string& key, bool defaultValue) const try {
  return GameConfig::Instance()->TryGetBool(key, defaultValue);
} catch (const std::exception& error) {
  Log::Error("GameConfigGetBool error:{0} Key:{1}", error.what(), key);
  return defaultValue;
}

// The separator is added only together with the notice, so a text without one doesn't end in a
// stray line break.
std::string GameUpdateUI::RebootNotice(const char* before) const {
  return needRebootApp_ ? before + Text("will_reboot") : "";
}

void GameUpdateUI::OnUpdatorStatusChanged(Status status) {
  switch (status) {
    case Status::LoadingLocalVersionInfo:
      return info->SetText(Text("load_local_version"));
    case Status::RequestingRemoteVersionInfo:
      return info->SetText(Text("req_remote_ver"));
    case Status::RequestingPatchInfo:
      return info->SetText(Text("req_patch_info") + RebootNotice(""));
    case Status::WaitingForExtraction:
      return info->SetText(Text("wait_extraction") + RebootNotice(""));
    case Status::UpdateServerInfo:
      return info->SetText(Text("update_server_info"));
    case Status::None:
    // The text during the download is left to OnUpdateProgress, which writes it at each report.
    case Status::DownloadingPatch:
      return;
  }
}

void GameUpdateUI::OnUpdateProgress(int32_t current, int32_t total) {
  progressBar->SetValue(Share(current, total));
  const std::string version =
      total == kPercent ? newestVersion_ : newestVersion_ + DescribeSpeed(current, total);
  info->SetText(Format(Text("download_patch"), version, progressBar->GetValue() * kPercent) +
                RebootNotice("\n"));
  ReportProgress(current == total);
}

// Measures from the previous call and moves both marks, so it must be called once per report. With
// 524288 more bytes after half a second it gives 1024.0 KB/s, and a total of 8388608 is written as
// 8.00M.
std::string GameUpdateUI::DescribeSpeed(int32_t current, int32_t total) {
  const double now = Time::SinceStartup();
  const double seconds = now - std::exchange(lastTime_, now);
  // The count drops when a new download starts from a lower number; that reads as no progress
  // rather than a negative speed.
  const int32_t bytes = std::max(current - std::exchange(lastBytes_, current), 0);
  return Format("({0:F2}M {1:F1}KB/s)", total >> 20, seconds > 0 ? bytes / seconds / 1024 : 0.0);
}

// The first report sends the begin events, and a complete one sends the end events; a single
// report can do both, in that order. The flag is set before the SDK is looked up, so the begin
// events belong to the first report or aren't sent at all.
void GameUpdateUI::ReportProgress(bool isComplete) {
  const bool isFirst = !std::exchange(startUpdate_, true);
  const auto sdk = KelvoSDK::Find();
  if (!sdk) return;
  if (isFirst) {
    sdk->StartEvent("updateBegin", AssetsUpdator::VersionStamp());
    if (isDomestic_) sdk->TrackUpdateBegin();
    ReportUpdateEvent("update_begin");
  }
  if (isComplete) {
    sdk->StartEvent("updateEnd", AssetsUpdator::VersionStamp() + "update = 100%");
    ReportUpdateEvent("update_end");
    if (isDomestic_) sdk->TrackUpdateEnd();
  }
}

// Shares the bar and the label with the patch download, but gives no speed and reports nothing to
// the SDK.
void GameUpdateUI::OnDownloadApkProgress(int32_t current, int32_t total) {
  progressBar->SetValue(Share(current, total));
  info->SetText(Format(Text("download_apk"), newestVersion_, progressBar->GetValue() * kPercent));
}

// Two codes open a dialog and are logged as warnings. The rest replace the progress text, go to
// the attribution service and are logged as errors. The SDK, if there is one, hears of every code.
void GameUpdateUI::OnUpdateError(ErrCode code, const std::string& message) {
  const std::string name = scenix::EnumName(code);
  const std::string description = Format("OnUpdateError {0} - {1}", name, message);
  if (code == ErrCode::EShowAppStoreUI) {
    ShowStoreDialog();
    Log::Warning("The force version has expired : {0} - {1}", name, message);
  } else if (code == ErrCode::EReinstall) {
    reinstallMsgBox->SetActive(true);
    Log::Warning("The version has expired : {0} - {1}", name, message);
  } else {
    info->SetText(Format(Text("update_error"), name));
    AdjustLoginFailed(code, info->GetText());
    Log::Error(description);
  }
  const auto sdk = KelvoSDK::Find();
  if (!sdk) return;
  sdk->StartEvent("updateError", "error=" + name);
  ReportUpdateEvent("update_error");
  if (isDomestic_) sdk->TrackUpdateError(description);
}

// The skip button depends on the installed version ranking above the one in the update file: with
// 1.2.0 there, 1.3.0 gets the button. Without that entry the button keeps the state it has in the
// scene.
void GameUpdateUI::ShowStoreDialog() {
  forceUpdateAppStore->SetActive(true);
  const Value tooOld = Value(AssetsUpdator::UpdateConfig)["skip_install_version"];
  const auto skip = forceUpdateAppStore->GetTransform()->Find("btns/skip");
  if (tooOld.IsNone() || !skip) return;
  skip->GetSceneObject()->SetActive(Launch::IsHigherVersion(
      scenix::Device::Profile().applicationVersion, scenix::ToText(tooOld)));
}

// A failing Java call is only logged, so OnUpdateError can go on to its SDK reports. For
// EDownloadPatch the parameters hold the message under "DownloadPatch"; a code without a step
// sends an empty object.
void GameUpdateUI::AdjustLoginFailed(ErrCode code, const std::string& msg) try {
  constexpr double kNoRevenue = -1;
  ValueMap partnerParameters;
  if (const char* step = StepOf(code)) partnerParameters.Set(step, msg);
  scenix::JavaWorld::Get()
      .FindClass("com.kelvo.support.AdjustProxy")
      ->Call("trackEvent", std::string(kErrorEventToken), kNoRevenue,
             scenix::WriteJson(partnerParameters));
} catch (const scenix::JavaError& error) {
  Log::Warning("the attribution service got no event: {0}", error.what());
}

// An identifier the SDK can't give is sent as an empty string, so the event has the same keys each
// time.
void GameUpdateUI::ReportUpdateEvent(const std::string& eventName) {
  const auto sdk = KelvoSDK::Find();
  if (!sdk) return;
  sdk->TrackEvent(eventName,
                  scenix::WriteJson(ValueMap{{"pid", channelID_},
                                             {"uuid", sdk->GetUUID().value_or("")},
                                             {"imei_idfa", sdk->GetImeiMD5().value_or("")},
                                             {"radid", sdk->GetRadid().value_or("")},
                                             {"rsid", sdk->GetRsid().value_or("")}}));
}

// Settles on iOS what Awake and InitProgressUI left hidden: both bar and text appear when no
// review is going on. On other platforms Start has already shown the bar, and the text was never
// hidden.
void GameUpdateUI::OnSetReviewFinishHost() {
  if (!IsIOS()) return;
  progressBg->GetSceneObject()->SetActive(!AssetsUpdator::s_IsReviewing);
  if (!AssetsUpdator::s_IsReviewing) info->GetSceneObject()->SetActive(true);
}

// Switches to the tips background before leaving for the next scene.
void GameUpdateUI::OnUpdateComplete() {
  InitProgressUI(true);
  if (AssetsUpdator::s_IsReviewing) {
    tips->GetSceneObject()->SetActive(false);
  } else {
    // On iOS with the review state still unset, the tips stay hidden as Awake left them, though
    // their text is set all the same.
    if (AssetsUpdator::isSetReview || !IsIOS()) tips->GetSceneObject()->SetActive(true);
    tips->SetText(Text("load_configuration"));
  }
  // With a launcher, its scene manager does the loading and the routine is detached, so this
  // handler returns without waiting. Without one, the scene is loaded directly by name.
  if (const auto launcher = Launch::LaunchMgr::Ins)
    Launch::Detach(launcher->SceneMgr->LoadScene(Launch::SceneType::Start1, false));
  else
    scenix::Scenes::LoadAsync("start1");
}

// Without an update file the store address from the game's settings is the fallback, and the error
// is logged whether or not a store page was opened.
void GameUpdateUI::downloadNewVersion() {
  if (!AssetsUpdator::UpdateConfig) {
    if (const auto store = GameConfig::Instance()->TryGetString("STORE_URL")) {
      scenix::Device::OpenUrl(*store);
    }
    return Log::Error("解析update.json失败");
  }
  // A missing or zero VERSION_TYPE picks the second key. A failed read gives -1 and so picks the
  // first. The spelling has to match the keys in the update file.
  const char* key =
      GameConfigGetInt("VERSION_TYPE", 0) != 0 ? "downdload_url" : "downdload_url_china";
  if (const Value* url = AssetsUpdator::UpdateConfig->Find(key))
    scenix::Device::OpenUrl(scenix::ToText(*url));
  else
    Log::Error("the update file has no {0}", key);
}

namespace {

// The registration is a side effect of initialising this constant; nothing else here reads it.
// Internal helpers such as DescribeSpeed and ShowStoreDialog are not in the list.
const auto kScreen = scenix::Register<GameUpdateUI, scenix::Component>()
                         .Field<&GameUpdateUI::progressBar>()
                         .Field<&GameUpdateUI::progressBg>()
                         .Field<&GameUpdateUI::info>()
                         .Field<&GameUpdateUI::reinstallMsgBox>()
                         .Field<&GameUpdateUI::btnDownload>()
                         .Field<&GameUpdateUI::tips>()
                         .Field<&GameUpdateUI::content>()
                         .Field<&GameUpdateUI::dynamicPic>()
                         .Field<&GameUpdateUI::rawImage>()
                         .Field<&GameUpdateUI::forceUpdateAppStore>()
                         .Field<&GameUpdateUI::TipsProgressBg>()
                         .Field<&GameUpdateUI::startUpCanvas>()
                         .Method<&GameUpdateUI::RegisterEvent>()
                         .Method<&GameUpdateUI::UnregisterEvent>()
                         .Method<&GameUpdateUI::InitProgressUI>()
                         .Method<&GameUpdateUI::ModifyTabletBg>()
                         .Method<&GameUpdateUI::IsIOS>()
                         .Method<&GameUpdateUI::IsAdaptiveTablet>()
                         .Method<&GameUpdateUI::IsIOSTablet>()
                         .Method<&GameUpdateUI::IsAndroidTablet>()
                         .Method<&GameUpdateUI::OnUpdatorStatusChanged>()
                         .Method<&GameUpdateUI::OnUpdateProgress>()
                         .Method<&GameUpdateUI::OnDownloadApkProgress>()
                         .Method<&GameUpdateUI::OnUpdateError>()
                         .Method<&GameUpdateUI::OnSetReviewFinishHost>()
                         .Method<&GameUpdateUI::OnUpdateComplete>()
                         .Method<&GameUpdateUI::downloadNewVersion>()
                         .Method<&GameUpdateUI::ReportUpdateEvent>()
                         .Method<&GameUpdateUI::AdjustLoginFailed>()
                         .Method<&GameUpdateUI::GameConfigGetInt>()
                         .Method<&GameUpdateUI::GameConfigGetBool>();

}  // namespace

}  // namespace Druv::GameUp
