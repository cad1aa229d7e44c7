// Which update file governs the run.
#include <algorithm>
#include <filesystem>

#include "assets/bundles/base_loader.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/bundles/track_events.h"
#include "assets/selection/old_res_version_manager.h"
#include "assets/selection/split_server_res_ver_mgr.h"
#include "assets/versions/update_info.h"
#include "core/config/config.h"
#include "engine/base/guard.h"
#include "engine/base/text.h"
#include "engine/device/preferences.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/time.h"
#include "engine/web/web_request.h"
#include "launch/fetch/documents.h"
#include "launch/fetch/file_list.h"
#include "launch/fetch/multi_fetch.h"
#include "launch/launcher/launch_mgr.h"
#include "launch/updater/assets_updator.h"
#include "launch/updater/gray_engine.h"
#include "net/http/vezi_diva.h"

namespace global {

using Druv::Base::Analytics;
using Druv::Base::BaseLoader;
using Druv::Base::BundleAddresses;
using Druv::Base::IsUpdateFile;
using Druv::Base::SplitServerResVerMgr;
using Launch::NumberOf;
using scenix::Format;
using scenix::Replace;
using scenix::Routine;
using scenix::Time;
using scenix::ToText;
using scenix::Value;
using U = AssetsUpdator;

namespace {

constexpr int32_t kRequestTimeout = 20;
constexpr float kDefaultSkipTimeout = 4;

// What a later start can't do without.
constexpr std::string_view kNeverFiltered[] = {
    "files_url",  "version",     "server_info_url",       "resource_url",
    "update_url", "update_urls", "split_server_info_url", "se_mark"};

Value OrFalse(const Value& value) {
  return value.IsNone() ? Value("false") : value;
}

}  // namespace

// Where to ask for the update file, and what to take when nobody answers.
struct U::UpdateSource {
  // The addresses of a newer file take the place of those that are known.
  void TakeAddresses(const Value& file) {
    if (!file["update_url"].IsNone()) url = GetUrlByPlatform(ToText(file["update_url"]), 0);
    if (!file["update_urls"].IsNone()) urls = Launch::TextsOf(file["update_urls"]);
  }
  void Choose(const Map& file, std::string json) {
    chosen = file;
    text = std::move(json);
  }

  std::string url;
  std::vector<std::string> urls;
  Map chosen;        // a file of the device; without one, the package's
  std::string text;  // of that file
};

Routine U::Load() {
  Log("Updator:StartCheckLoad");
  assetsUpdateInfo = std::make_shared<scenix::ValueMap>();
  UpdateSource source;
  std::string packageText;
  const std::string packagePath = BaseLoader::GetStreamingAssetsPath() + PACKAGE_JSON;
  const Request packageFile = scenix::WebRequest::Send({.url = packagePath});
  co_await packageFile;
  LoadStreamingByWWW(packageFile, packagePath, isGarblePackageJson, packageText);

  const std::string updatePath =
      BaseLoader::GetStreamingAssetsPath() + BundleAddresses::UPDATE_CONFIG;
  const Request updateFile = scenix::WebRequest::Send({.url = updatePath});
  SetStatus(Status::LoadingLocalVersionInfo);
  co_await updateFile;
  if (LoadStreamingByWWW(updateFile, updatePath, isGarbleUpdateJson, source.text)) co_return;

  co_await WaitForExtParams();
  PublishPackageConfig();
  source.TakeAddresses(assetsUpdateInfo);
  assetsVersion = NumberOf(Value(assetsUpdateInfo)["version"]);

  DeleteUpdateCache();
  CheckToDeleteLocalUpdateJsons();
  DeleteCopyStreamingassetCacheTag();
  SetSplitServerResSwitch();
  SetByteCodeLoaderSwitch();
  CheckAndSetKelvoDNSResolveEnable();

  ChooseSplitServerFile(source);
  if (!source.chosen) ChooseSavedFile(source);
  Log("local update.json:" + scenix::WriteJson(assetsUpdateInfo));
  Log("Updator:basePersistentPath_update_json");
  SaveLaunchUpdateUrl(assetsUpdateInfo);
  scenix::Guard([] { std::filesystem::create_directories(PersistentFolder()); });

  isSkipDownloadUpdateJson = IsOn("skip_download_update_json");
  const float skipTimeout = GetTimeOutConfigByDomain(kDefaultSkipTimeout, "updateSkipTimeout");
  Track("update_config_start");
  if (isSkipDownloadUpdateJson && source.chosen) co_return ApplySkipping(source);
  co_await AskServer(source, skipTimeout);
  SetGlobalLuaExceptionReport();
}

void U::PublishPackageConfig() {
  ApkUpdateConfig = assetsUpdateInfo;
  Druv::Base::Config::AddConfigs(assetsUpdateInfo);
  SetCopyStreamingasset();
  const Value package(assetsUpdateInfo);
  const int32_t filesVersion = GetFileVer(ToText(package["files_url"]));
  local_config->Set("GetStreamingAssetsPath_filesVer", filesVersion);
  local_config->Set("wholepackage", OrFalse(package["wholepackage"]));
  Druv::Base::OldResVersionManager::SetWholepackage(ToText(package["wholepackage"]) == "true",
                                                    filesVersion);
  GrayEngine::Instance()->LoadConfigFromJson(GetConfigByDomainOrLocal("gray_test_json"));
  Log("Updator:streaming_update_json");
}

void U::ChooseSplitServerFile(UpdateSource& source) try {
  const Map file = SplitServerResVerMgr::LocalUpdateInfo();
  if (!file) return;
  if (!IsUpdateFile(file)) throw scenix::Error("it has no files_url");
  const Value* const versionValue = file->Find("version");
  const int64_t version = versionValue == nullptr ? 0 : NumberOf(*versionValue, -1);
  if (version < 0) throw scenix::Error("its version is no number");
  const bool comparesVersions = IsOn("is_compare_package_ver");
  Log(Format("sw_split_server_res_log, localVersion:{0}, {1}, isComparePackageVer：{2}", version,
             assetsVersion, comparesVersions));
  source.Choose(file, SplitServerResVerMgr::LocalUpdateJson.value());
  if (comparesVersions && assetsVersion >= version) return;
  source.TakeAddresses(file);
  assetsVersion = version;
} catch (const std::exception& error) {
  Analytics::TrackEvent("split_ser_res_error",
                        {{"content", scenix::ToValue(SplitServerResVerMgr::LocalUpdateJson)},
                         {"error_msg", error.what()}});
  SplitServerResVerMgr::Dispose();
  LogError(Format("split_ser_res error: {0}", error.what()));
}

void U::ChooseSavedFile(UpdateSource& source) {
  const Map file = ReadLocalUpdateInfo(PersistentFolder());
  if (!IsUpdateFile(file)) return;
  const int64_t version = NumberOf(Value(file)["version"]);
  Log(Format("new AssetsUpdater : localVersion:{0}", version));
  source.Choose(file, scenix::WriteJson(file));
  if (version <= assetsVersion) return;
  source.TakeAddresses(file);
  assetsVersion = version;
}

void U::ApplySkipping(const UpdateSource& source) {
  ParseUpdateJson(source.text, source.chosen);
  Track("update_config_skip", {{"assetsVersion", assetsVersion}});
  Log(Format("update_config_skip:{0}", isSkipDownloadUpdateJson));
  TrackConfigFinish("skip download update json");
}

Routine U::AskServer(UpdateSource source, float skipTimeout) {
  std::vector<std::string> urls = source.urls;
  if (!source.url.empty()) urls.push_back(source.url);
  for (std::string& url : urls) url = ServerFileUrl(url);
  const auto take = [self = scenix::Keep(this)](const Launch::FetchedFile& file) {
    return self->TakeServerAnswer(file.url, file.content);
  };
  const auto fetch = Launch::FetchFromAny("update.json", urls, kRequestTimeout, take);
  const double start = Time::SinceStartup();
  isUseLocalUpdateJson = IsOnByDefault("use_local_update_json_new");
  Log(Format("isUseLocalUpdateJson:{0}", isUseLocalUpdateJson));

  while (!UpdateConfig) {
    if (isUseLocalUpdateJson && Time::SinceStartup() - start > skipTimeout) {
      Log("download_updateJson_timeout");
      Launch::StopAsking(*fetch);
      usedLocalUpdateJson = true;
      ParseUpdateJson(source.text, source.chosen ? source.chosen : assetsUpdateInfo);
      TrackConfigFinish("use local update.json", {{"json", source.text}});
      co_return;
    }
    co_await scenix::NextFrame();
  }
}

// An answer that comes after a local file was applied still takes its place. False when another one
// is wanted.
bool U::TakeServerAnswer(const std::string& url, const scenix::Bytes& content) {
  const std::string json = ServerFileText(content);
  Log("json" + json);
  const Map answer = Launch::ParseMap(json);
  if (!IsUpdateFile(answer)) {
    LogError(Format("update.json Read failed! error: [{0}]", url + " gave no update file"));
    return UpdateConfig != nullptr;
  }
  if (isSkipDownloadUpdateJson) SaveFiltered(json, answer);
  scenix::Dispatcher::Post([json, answer] { ParseUpdateJson(json, answer); });
  scenix::Dispatcher::Post([url] { TrackConfigFinish(url); });
  return true;
}

void U::SaveFiltered(const std::string& json, const Map& answer) {
  const std::string filter = GetConfigByDomainOrLocal("filter_key_update_json");
  Log("strfilter: " + filter);
  if (filter.empty()) return SaveLocalUpdateInfo(json, answer);
  const std::vector<std::string> unwanted = scenix::Split(filter, ',');
  const auto kept = std::make_shared<scenix::ValueMap>();
  for (const auto& [key, value] : *answer) {
    const std::string name = scenix::ToLower(key);
    if (std::ranges::count(unwanted, name) == 0 || std::ranges::count(kNeverFiltered, name) > 0) {
      kept->Set(key, value);
    }
  }
  const std::string filtered = scenix::WriteJson(kept);
  Log("strfilter1111111111: " + filtered);
  SaveLocalUpdateInfo(filtered, kept);
}

void U::TrackConfigFinish(const std::string& url, const scenix::ValueMap& more) {
  scenix::ValueMap values{{"url", url},
                          {"res_key", Value(ApkUpdateConfig)["res_key"]},
                          {"last_role_id", scenix::Preferences::GetFloat("last_role_id", -1)}};
  for (const auto& [key, value] : more) values.Set(key, value);
  Track("update_config_finish", std::move(values));
}

void U::ParseUpdateJson(const std::string& json, const Map& jsonDic) {
  if (!jsonDic) return;
  for (const char* key : {"files_url", "review_files_url"}) {
    Value* const url = jsonDic->Find(key);
    if (url == nullptr) continue;
    *url = Replace(ToText(*url), "files.txt", Launch::kListArchiveName);
    Log(Format("{0}:{1}", key, *url));
  }
  UpdateConfig = jsonDic;
  BundleAddresses::serverUpdateJson = json;
  const Value file(jsonDic);
  const std::string filesUrl = ToText(file["files_url"]);
  local_config->Set("remote_filesVer", GetFileVer(filesUrl));
  local_config->Set("use_inner_files", OrFalse(file["use_inner_files"]));
  Log("files_ver" + filesUrl);
  SaveLaunchUpdateUrl(jsonDic);
}

void U::SaveLaunchUpdateUrl(const Map& serverUpdateInfo) {
  const Value url = Value(serverUpdateInfo)["launch_update_url"];
  if (Launch::LaunchMgr::Ins && !url.IsNone()) {
    scenix::Preferences::SetText("launch_update_url", ToText(url));
  }
}

int32_t U::GetFileVer(const std::string& files_url) {
  constexpr std::string_view kBefore = "/resource/";
  const size_t before = files_url.find(kBefore);
  const size_t end = files_url.find("/files");
  int32_t version = -1;
  if (before != std::string::npos && end != std::string::npos && end > before + kBefore.size()) {
    const size_t begin = before + kBefore.size();
    version = scenix::ParseInt32(files_url.substr(begin, end - begin)).value_or(-1);
  }
  Log(Format("GetFileVer {0} {1}", files_url, version));
  return version;
}

std::string U::GetUrlByPlatform(const std::string& url, int64_t version) {
  return Replace(Replace(url, "$platform", BaseLoader::GetPlatformFolderForAssetBundles()),
                 "$version", ToText(version));
}

}  // namespace global
