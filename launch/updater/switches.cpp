// The switches of the package and of the operators, and whom they steer.
#include "assets/selection/old_res_version_manager.h"
#include "assets/selection/split_server_res_ver_mgr.h"
#include "core/config/config.h"
#include "engine/base/log.h"
#include "engine/base/numbers.h"
#include "engine/base/text.h"
#include "engine/device/preferences.h"
#include "launch/updater/assets_updator.h"
#include "launch/updater/game_config.h"
#include "launch/updater/version_list.h"
#include "luahost/lua_environment.h"
#include "luahost/lua_manager.h"

namespace global {

using Old = Druv::Base::OldResVersionManager;
using Split = Druv::Base::SplitServerResVerMgr;
using scenix::Format;
using scenix::Preferences;
using scenix::ToText;
using scenix::Value;
using U = AssetsUpdator;

namespace {

// Both this switch and the package's must be on before SetSplitServerResSwitch drops the demand
// for a version above the shipped one.
constexpr char kCopiesByDomain[] = "p_copy_all_streamingasset_to_caching_v2";
constexpr char kCopiesByPackage[] = "package_enable_copy_all_streamingasset_to_caching";

// A missing map and a missing key both give null, so callers needn't tell them apart.
const Value* Find(const U::Map& map, const std::string& key) {
  return map ? map->Find(key) : nullptr;
}

}  // namespace

// Looks in operationConfig first and in assetsUpdateInfo only if the key is absent there, so the
// operators overrule the package. The result is in lower case, which lets callers compare with
// "true" even if the configuration says "True" or "TRUE"; an unknown key gives an empty text. Each
// call also sends an event, with the text as it was before the change of case.
std::string U::GetConfigByDomainOrLocal(const std::string& key) const {
  const char* source = "domain";
  const Value* value = Find(operationConfig, key);
  if (value == nullptr) {
    value = Find(assetsUpdateInfo, key);
    source = value == nullptr ? "none" : "inPackage";
  }
  const std::string text = value == nullptr ? "" : ToText(*value);
  Track("domain_or_package_switch", {{"key", key}, {key, text}, {"type", source}});
  return scenix::ToLower(text);
}

// Only operationConfig counts here: a value that stands in the package alone is ignored and val is
// returned. Text that is no number is logged and gives val too.
float U::GetTimeOutConfigByDomain(float val, const std::string& key) const {
  const Value* value = Find(operationConfig, key);
  if (value == nullptr) return val;
  const auto seconds = scenix::ParseFloat(ToText(*value));
  if (!seconds)
    LogError(Format("SkipTimeout to float error: [{0}]", ToText(*value) + " is no number"));
  return seconds.value_or(val);
}

// No value means off. In a debug build only "true" is on; otherwise whatever isn't "false" is on,
// the empty text included.
bool U::GetDefaultTrueByStr(const std::optional<std::string>& value) {
  if (!value) return false;
  const bool isDebug = GameConfig::Instance()->TryGetBool("ENABLE_KELVO_DEBUG_MODE", false);
  return isDebug ? *value == "true" : *value != "false";
}

std::vector<int32_t> U::GetListValueByStr(const std::string& value) {
  return VersionList(value).GetNumbers();
}

bool U::IsOn(const std::string& key) const {
  return GetConfigByDomainOrLocal(key) == "true";
}

// An absent key arrives as an empty text, not as nullopt, so it counts as on except in a debug
// build.
bool U::IsOnByDefault(const std::string& key) const {
  return GetDefaultTrueByStr(GetConfigByDomainOrLocal(key));
}

// A trigger that works once per number. With 2 configured and 1 stored it gives 2; after the
// caller has stored the 2 it gives nothing. Text that is no number counts as 0 and doesn't
// trigger. Storing is left to the caller, who does it after the work is done.
std::optional<int32_t> U::FindRise(const std::string& key, const char* preference) const {
  const int32_t number = scenix::ParseInt32(GetConfigByDomainOrLocal(key)).value_or(0);
  if (number > 0 && number > Preferences::GetInt(preference)) return number;
  return std::nullopt;
}

void U::SetCopyStreamingasset() {
  const bool copies = IsOn("p_copy_streamingasset_out");
  Log(Format("p_copy_streamingasset_out:{0}", copies));
  Druv::Base::Config::SetConfig("p_copy_streamingasset_out", ToText(copies));
}

// Split gets its settings in the last statement, so an exception on the way leaves them as they
// were and is sent as an event. Deletions made before that point aren't undone.
void U::SetSplitServerResSwitch() try {
  const bool hasOldVersions = IsOnByDefault("is_open_old_res_version");
  const bool isOpen = DecideSplitServerRes(hasOldVersions);
  const bool wantsAboveShipped = IsOn("is_must_above_stream_ver_v1");
  const bool findsBase = IsOn("is_find_base_without_mark_ver");
  const bool isShippedBelowRemote = IsOnByDefault("is_stream_ver_below_remote");
  if (hasOldVersions) DeleteListedOldRes();
  // Once the shipped bundles are copied, a version that counts on older ones can go on.
  const bool copiesByDomain = IsOn(kCopiesByDomain);
  const bool copiesByPackage = IsOn(kCopiesByPackage);
  const bool mustBeAboveShipped = wantsAboveShipped && !(copiesByDomain && copiesByPackage);
  Log(Format("isMustAboveStreamVer: {0}, isCopyStreamResInApk: {1}, isCopyStreamResInDomain: {2}",
             mustBeAboveShipped, copiesByPackage, copiesByDomain));
  Split::SetIsOpenSplitServerRes(isOpen, mustBeAboveShipped, findsBase, isShippedBelowRemote);
} catch (const std::exception& error) {
  Track("split_ser_res_error", {{"type", "SetSplitServerResSwitch"}, {"msg", error.what()}});
}

// Old versions and saved versions are both required. If one of them or the wish itself is missing,
// the answer is false and the cache clean-up further down isn't reached.
bool U::DecideSplitServerRes(bool hasOldVersions) {
  const bool savesVersions = IsOnByDefault("is_save_hash_remote_virtual");
  const bool isWanted = IsOnByDefault("is_open_split_ser_res");
  if (!hasOldVersions || !savesVersions) {
    Log(Format(
        "is_open_split_ser_res is false, isOpenOldResVersion: {0}, isSaveHashRemoteVirtual: {1}",
        hasOldVersions, savesVersions));
    return false;
  }
  if (!isWanted) return false;

  // A shipped version of 4 is closed by a list such as "3-5". The answer is held back until the
  // end, so the clean-up below also runs for a closed version.
  const bool isClosed = VersionList(GetConfigByDomainOrLocal("close_split_ser_app_ver_list"))
                            .Contains(Old::streamingLocalFilesVer);
  if (isClosed) {
    Log(Format("is_open_split_ser_res is false, streamingResVer: {0}",
               Old::streamingLocalFilesVer));
  }
  constexpr char kCleared[] = "clear_split_ser_cache_old_res_ver";
  if (const auto rise = FindRise("clear_split_ser_cache_ver", kCleared)) {
    // Only the entry of the last world goes: with worldid 7 the key ends in 7. The number is
    // stored after the deletion, so the next start doesn't clear again.
    Preferences::Delete(Split::ServerLocalUpdatePath + ToText(Preferences::GetInt("worldid")));
    Preferences::SetInt(kCleared, *rise);
  }
  return !isClosed;
}

void U::SetByteCodeLoaderSwitch() try {
  const bool isOn = IsOn("enable_bytecode_loader");
  Log(Format("isByteCodeLoader: {0}", isOn));
  Druv::Script::LuaManager::SetIsByteCodeLoaderAtStart(isOn);
} catch (const std::exception& error) {
  Track("bytecode_loader_error", {{"type", "SetSplitServerResSwitch"}, {"msg", error.what()}});
}

void U::CheckAndSetKelvoDNSResolveEnable() {
  constexpr char kSwitch[] = "sw_use_new_httpWithDNS";
  // A command preference other than 0 forces the switch on, past both the configuration and the
  // event.
  if (Preferences::GetInt("cmd_sw_use_new_httpWithDNS") != 0)
    return Preferences::SetInt(kSwitch, 1);
  const int32_t state = IsOn(kSwitch) ? 1 : 0;
  // Written when off as well, so that a 1 from an earlier start doesn't linger.
  Preferences::SetInt(kSwitch, state);
  Track("setup_dns_by_cs", {{"sw_state", state}});
}

// During a review old versions are on whatever their switch says, while the split is closed in the
// last step. The timeout is only reported here, not applied.
void U::SetOldResVersion() {
  Log("SetOldResVersion");
  const float skipTimeout = GetTimeOutConfigByDomain(4, "updateSkipTimeout");
  const bool hasOldVersions = IsOnByDefault("is_open_old_res_version") || s_IsReviewing;
  const bool savesVersions = IsOnByDefault("is_save_hash_remote_virtual");
  const bool savesSafely = IsOnByDefault("is_enable_safety_save_hash");
  Log(Format("SetOldResVersion s_IsReviewing ={0}isOpenOldResVersion={1}", s_IsReviewing,
             hasOldVersions));
  if (hasOldVersions) DeleteAllOldRes();
  Old::SetIsOpenOldResVersion(hasOldVersions);
  Old::SetIsSaveHashRemoteVirtual(savesVersions);
  Old::SetIsEnableSafetySaveHash(savesSafely);
  Track("old_res_version__toggle", {{"is_open_old_res_version", hasOldVersions},
                                    {"is_save_hash_remote_virtual", savesVersions},
                                    {"skipTimeout", skipTimeout}});
  Split::SetUpdateConfig(UpdateConfig, ApkUpdateConfig);
  if (s_IsReviewing) Split::CloseSplitServerResSwitchInReviewing();
}

// Can close the split but doesn't open it. A currentOldResVersion of 0 or less isn't looked up in
// the list. The report stands behind the try block, so it is sent even when the check has thrown.
void U::CheckIsCloseSplitSerRes() {
  try {
    const int32_t version = Old::currentOldResVersion;
    if (version > 0 &&
        VersionList(GetConfigByDomainOrLocal("close_split_ser_use_ver_list")).Contains(version)) {
      Split::IsOpenSplitServerRes = false;
      Log("is_open_split_ser_res is false, close from close_split_ser_use_ver_list");
    }
  } catch (const std::exception& error) {
    Track("split_ser_res_error", {{"type", "CheckIsCloseSplitSerRes"}, {"msg", error.what()}});
  }
  SplitServerResSwitchReport();
}

// The Split values are those in force at the time of the call, so it belongs after the decisions.
// The configured ones are looked up again, and each lookup sends its own event.
void U::SplitServerResSwitchReport() {
  scenix::ValueMap values{
      {"is_open_split_ser_res", Split::IsOpenSplitServerRes},
      {"is_must_above_stream_ver_v1", Split::IsMustAboveStreamVer},
      {"is_compare_package_ver", IsOn("is_compare_package_ver")},
      {"is_find_base_without_mark_ver", Split::IsFindBaseWithoutMarkVer},
      {"is_stream_ver_below_remote", Split::IsStreamVerBelowRemote},
      {"is_use_split_ser_config", Split::IsUseSplitServerConfig},
      {"is_open_split_ser_launch", Preferences::GetInt("is_open_split_ser_launch")}};
  for (const char* key : {"close_split_ser_app_ver_list", "close_split_ser_use_ver_list",
                          "delete_old_res_ver_list", "clear_split_ser_cache_ver"}) {
    values.Set(key, GetConfigByDomainOrLocal(key));
  }
  values.Set("copy_streaming_to_caching_v2", IsOn(kCopiesByDomain));
  values.Set("copy_streaming_to_caching_apk", IsOn(kCopiesByPackage));
  Track("split_ser_res_switch", std::move(values));
}

void U::SetGlobalLuaExceptionReport() {
  const std::string head = "[LAUNCH]AssetsUpdator.SetGlobalLuaExceptionReport() : ";
  // A reference to the shared flag, so the assignment below sets it directly. A missing key or
  // unreadable text turns it off, even if it was on before.
  bool& reports = Druv::Script::LuaEnvironment::EnableGlobalLuaExceptionReport;
  const Value* value = Find(UpdateConfig, "enable_global_lua_exception_report");
  reports = value != nullptr && scenix::ParseBool(ToText(*value)).value_or(false);
  if (value != nullptr) {
    scenix::Log::Warning(
        head + " enable_global_lua_exception_report={0} EnableGlobalLuaExceptionReport={1}", *value,
        reports);
  } else {
    // Tells an absent or empty configuration from one that merely lacks the key.
    const bool hasConfig = UpdateConfig && !UpdateConfig->Empty();
    scenix::Log::Warning(head + (hasConfig ? "No config key." : "No config."));
  }
}

}  // namespace global
