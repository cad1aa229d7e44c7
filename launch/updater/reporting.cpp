// What the updater tells the analytics service and the log.
#include <unistd.h>

#include "assets/bundles/track_events.h"
#include "core/logging/log_debug.h"
#include "core/logging/log_help_base.h"
#include "engine/device/device.h"
#include "engine/device/preferences.h"
#include "engine/frame/time.h"
#include "launch/updater/assets_updator.h"
#include "launch/updater/game_config.h"
#include "platform/sdk/kelvo_sdk.h"
#include "platform/services/logcat_manager.h"

namespace global {

using Druv::Base::JsonModule;
using Druv::Base::LogDebug;
using Kelvo::KelvoSDK;
using scenix::Format;
using scenix::ValueMap;
using U = AssetsUpdator;

// Track and ReportStart both pass through this gate with the flag set; a caller that clears it
// sends nothing.
void U::TrackEvent(const std::string& ev, const Map& dic, int32_t jsonModule,
                   bool isReportThinkingEvent) {
  if (isReportThinkingEvent) Druv::Base::Analytics::TrackEvent(ev, dic, jsonModule);
}

void U::Track(const std::string& ev, ValueMap values) {
  TrackEvent(ev, std::make_shared<ValueMap>(std::move(values)),
             static_cast<int32_t>(JsonModule::Indented), true);
}

void U::TrackIfOpen(const std::string& ev, ValueMap values) {
  if (isOpenReportEvent) Track(ev, std::move(values));
}

void U::TrackEventHandler(const std::string& eventName, const std::string& properties) {
  // Find gives null where there is no SDK; the event is then dropped without an error.
  if (const auto sdk = KelvoSDK::Find()) sdk->TrackEvent(eventName, properties);
}

void U::StartEvent(const std::string& action, const std::string& msg) {
  if (const auto sdk = KelvoSDK::Find()) sdk->StartEvent(action, msg);
}

std::string U::VersionStamp() {
  // The stamp is the local time of the call, not a version number.
  return "ver=" + scenix::Time::LocalTimeText(LogDebug::kTimePicture);
}

// Without the SDK none of the start reports goes out, not even the analytics event, which doesn't
// pass through it.
void U::ReportStart() {
  const auto sdk = KelvoSDK::Find();
  if (!sdk) return;
  scenix::Log::Warning("Kelvo.KelvoSDK.Instance");
  const int32_t memory = scenix::Device::Profile().memoryMegabytes;
  // A device with no stored role reports -1 as last_role_id.
  const ValueMap values{
      {"system_memory_size", memory},
      {"last_role_id", scenix::Preferences::GetFloat("last_role_id", -1)},
      {"last_svn_version", scenix::ToValue(GameConfig::Instance()->TryGetString("BRANCH_VERSION"))},
      {"is_resatrt_game", isRestartGame}};
  TrackEvent("asset_updator_start", std::make_shared<ValueMap>(values),
             static_cast<int32_t>(JsonModule::Compact), true);
  StartEvent("updateBegin", VersionStamp());
  sdk->ChannelSDKReport("sdk_page_game_start", "");
  sdk->SetSuperProperties(scenix::WriteJson(ValueMap{{"system_memory_size", memory}}));
  LogError(Format(" InitStart = {0}", "加载动态url域名配置"));
}

void U::Log(const std::string& message) {
  LogHelpBase::LogMessage(message);
}

void U::LogWarning(const std::string& message) {
  LogHelpBase::LogMessage(message);
}

void U::LogError(const std::string& message) {
  LogHelpBase::LogError(message);
}

void U::LogFormat(const std::string& format, const scenix::ValueList& arguments) {
  Log(scenix::FormatValues(format, arguments));
}

void U::LogWarningFormat(const std::string& format, const scenix::ValueList& arguments) {
  LogWarning(scenix::FormatValues(format, arguments));
}

void U::LogErrorFormat(const std::string& format, const scenix::ValueList& arguments) {
  LogError(scenix::FormatValues(format, arguments));
}

// Switches the log files from the engine's messages to the lines of the device's log. LogDebug
// stops listening to the engine first; from then on each received line reaches it through
// LogCallback. Nothing changes while the reader isn't enabled.
void U::InitLogCat(const scenix::Value&) {
  auto& reader = *com::vuro::logcat::LogcatManager::Instance();
  if (!reader.isEnable()) return;
  LogError("isEnable:True");
  LogDebug::Unsubscribe();
  // Removed before it is added, so that a second call leaves a single registration and a line
  // isn't written twice.
  reader.logMessageReceivedThreaded.Remove(&LogCallback);
  reader.logMessageReceivedThreaded.Add(&LogCallback);
  reader.Start();
  const std::string process = scenix::ToText(getpid());
  Log("ProcessID" + process);
  // Lines are picked by this text: those that don't contain the process id stay out of the log
  // files.
  reader.AddPattern(process);
}

void U::LogCallback(const std::string& info) {
  // The reader delivers bare text. There is no stack to pass on, and a line is filed at the
  // ordinary level whatever level it had on the device.
  LogDebug::Instance()->HandleLog(info, "", scenix::LogLevel::Log);
}

}  // namespace global
