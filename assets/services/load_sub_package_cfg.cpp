/*
 * Lays the values of a downloaded parameter file over a copy of the game configuration.
 * LoadSubPackageCfg reads the configuration first and, if sub-packages are on, starts the routine
 * Load, which fetches the file, collects its entries in subPackageAssetInfo and then writes them
 * into game_config. Both maps are static and so shared by all components, while
 * isExistSplitParametersJson belongs to one component. The order matters: entries are renamed
 * while they are collected, and the replacement then matches them by key.
 */
#include "assets/services/load_sub_package_cfg.h"

#include <cstdint>
#include <exception>
#include <optional>

#include "assets/bundles/track_events.h"
#include "core/config/config_value.h"
#include "engine/asset/asset.h"
#include "engine/base/error.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/web/web_request.h"

namespace AssetLoadSubPackageCfg {

using Druv::Base::Analytics;
using Druv::Base::ConvertToBool;
using Druv::Base::ConvertToInt;
using Druv::Base::ConvertToText;
using scenix::Log;
using scenix::Value;

// Does its work once: a filled game_config is kept, with the replacements made in it. If the asset
// is missing, can't be parsed or is no object, game_config stays null and the next call tries
// again.
void SubPackageCfg::LoadCfg() {
  if (game_config) return;
  const auto asset = scenix::Resources::Load<scenix::TextAsset>("game_config");
  if (!asset) return;
  try {
    const Value document = scenix::ParseJson(asset->GetText());
    if (document.AsMap() != nullptr) {
      game_config = std::make_shared<scenix::ValueMap>(*document.AsMap());
    }
  } catch (const std::exception& error) {
    Log::Error(error.what());
  }
}

void SubPackageCfg::LoadSubPackageCfg(const Callback& callback) {
  LoadCfg();
  if (game_config) {
    const Value* const enabled = game_config->Find("ENABLE_SUB_PACKAGE");
    // A missing switch is an error of the build, not a "no", so it is thrown to the caller instead
    // of being logged.
    if (enabled == nullptr || enabled->IsNone()) {
      throw scenix::Error("game_config has no ENABLE_SUB_PACKAGE");
    }
    const std::string text = ConvertToText(*enabled);
    Log::Info("SubPackageCfg  ENABLE_SUB_PACKAGE :" + text);
    // The comparison is exact: the text "True" turns sub-packages on, while "true" or "1" leaves
    // them off.
    isExistSplitParametersJson = text == "True";
  } else {
    // Without a configuration the flag keeps the value it had, which is false unless it was set
    // from outside through the registered field.
    Log::Info("SubPackageCfg  ENABLE_SUB_PACKAGE not exist gameconfig");
  }
  if (isExistSplitParametersJson) {
    StartRoutine(Load(callback));
  } else {
    Log::Info("SubPackageCfg  isExistSplitParametersJson not exist :False");
  }
}

// The callback is taken by value because the routine outlives the call that started it; a
// reference could dangle after co_await.
scenix::Routine SubPackageCfg::Load(Callback callback) {
  if (!subPackageAssetInfo) {
    // Set before the wait, so that a second call made meanwhile sends no second request and goes
    // straight to its callback. It also stays set after a failed download, which is therefore not
    // repeated.
    subPackageAssetInfo = std::make_shared<scenix::ValueMap>();
    Analytics::TrackEvent("SubPackageAssetInfo_start", nullptr);
    const std::string url = scenix::Device::StreamingAssetsPath() + "/SplitParameters.json";
    const auto request = scenix::WebRequest::Send({.url = url});
    co_await request;
    if (request->GetResult() == scenix::WebResult::Success) {
      SubPackageAssetInfo(request->GetText());
      ReplaceGameconfig();
    } else {
      Log::Error("Load:{0},error:{1}", url, request->GetError().value_or(""));
    }
  }
  // Reached after a failure as well, so the caller is not left waiting; isFinishReplace tells
  // whether the values were taken over.
  if (callback) callback();
}

SubPackageCfg::Map SubPackageCfg::SubPackageAssetInfo(const std::string& json) {
  try {
    const Value document = scenix::ParseJson(json);
    if (document.AsMap() == nullptr) throw scenix::Error("SplitParameters.json is no JSON object");
    for (const auto& [key, value] : *document.AsMap()) SetSubPackageAssetInfo(key, value);
  } catch (const std::exception& error) {
    // Entries stored before the error stay in the map, and the caller gets that map all the same.
    Log::Error(error.what());
  }
  return subPackageAssetInfo;
}

// Some keys of the file get the names used in the configuration: "suffix" is stored as CHANNEL_TAG
// and "id" as CHANNEL_ID. The two nested tables are picked apart for single members, and their
// other members are not stored. A key without a case of its own is stored as it is.
void SubPackageCfg::SetSubPackageAssetInfo(const std::string& key, const Value& value) {
  if (!subPackageAssetInfo) subPackageAssetInfo = std::make_shared<scenix::ValueMap>();
  const Value opened = value.OpenTable();
  const scenix::ValueMap* const map = opened.AsMap();
  if (key == "suffix") {
    subPackageAssetInfo->Set("CHANNEL_TAG", ConvertToText(value));
  } else if (key == "id") {
    subPackageAssetInfo->Set("CHANNEL_ID", ConvertToInt(value));
  } else if (key == "platform-params") {
    if (map != nullptr) SetChannelType(*map);
  } else if (key == "kelvo_sdk_module") {
    if (map == nullptr) return;
    const Value* const help = map->Find("customer_aihelper");
    if (help != nullptr) subPackageAssetInfo->Set("ENABLE_AIHELP", ConvertToBool(*help));
    const Value* const adjust = map->Find("ad_adjust");
    if (adjust != nullptr) subPackageAssetInfo->Set("ENABLE_ADJUST", ConvertToBool(*adjust));
  } else {
    subPackageAssetInfo->Set(key, value);
  }
}

void SubPackageCfg::SetChannelType(const scenix::ValueMap& parameters) {
  constexpr char kName[] = "kelvo_channel_type";
  const Value* const type = parameters.Find(kName);
  std::optional<int32_t> number;
  try {
    // Going through text treats the number 3 and the text "3" alike. A missing, empty or
    // unconvertible value leaves number unset, and CHANNEL_TYPE is then not touched.
    if (type != nullptr && !type->IsNone()) number = ConvertToInt(Value(ConvertToText(*type)));
  } catch (const scenix::Error&) {  // the warning below tells
  }
  if (!number) {
    Log::Warning("paramDic not contain {0} or Error converting {0} to int", kName);
    return;
  }
  subPackageAssetInfo->Set("CHANNEL_TYPE", *number);
  Log::Info("AssetSubPackageCfg set Key: CHANNEL_TYPE, value: {0}", *number);
}

void SubPackageCfg::ReplaceGameconfig() {
  try {
    if (!game_config) throw scenix::Error("there is no game_config to take SplitParameters.json");
    for (const auto& [key, value] : *subPackageAssetInfo) {
      const Value* const old = game_config->Find(key);
      // Only keys that the configuration already has are replaced; a new one can be found in
      // subPackageAssetInfo alone.
      if (old == nullptr) continue;
      Log::Info("SubPackageCfg ReReplaceGameconfig{0}----{1}", ConvertToText(*old),
                ConvertToText(value));
      game_config->Set(key, value);
    }
    isFinishReplace = true;
  } catch (const std::exception& error) {
    Log::Error(error.what());
  }
  // Sent after a failure too; only isFinishReplace marks success.
  Analytics::TrackEvent("SubPackageAssetInfo_finished", nullptr);
}

std::string SubPackageCfg::GetReplaceGameconfig() {
  LoadCfg();
  return scenix::WriteJson(game_config ? Value(game_config) : Value());
}

bool SubPackageCfg::TryGetValue(std::string_view key, Map& map) const {
  // Cleared first, so a caller's earlier map can't be mistaken for a result when the answer is
  // false.
  map = nullptr;
  if (!subPackageAssetInfo) {
    Log::Error("SplitParameters.json 未加载");
    return false;
  }
  const Value* const found = subPackageAssetInfo->Find(key);
  if (found == nullptr) return false;
  map = scenix::FromValue<Map>(*found);
  return true;
}

// Creates the component on the first call and keeps it for later ones. The alias is needed because
// the member SubPackageCfg hides the class of the same name in here.
void LoadSubPackageCfg::LoadConfig(const scenix::Delegate<void()>& callback) {
  using Component = AssetLoadSubPackageCfg::SubPackageCfg;
  if (!SubPackageCfg) {
    SubPackageCfg = scenix::SceneObject::Create("LoadSubPackageCfgGo")->AddComponent<Component>();
  }
  SubPackageCfg->LoadSubPackageCfg(callback);
}

namespace {
const auto kConfig = scenix::Register<SubPackageCfg, scenix::Component>()
                         .Method<&SubPackageCfg::LoadSubPackageCfg>()
                         .Method<&SubPackageCfg::LoadCfg>()
                         .Method<&SubPackageCfg::SubPackageAssetInfo>()
                         .Method<&SubPackageCfg::SetSubPackageAssetInfo>()
                         .Method<&SubPackageCfg::ReplaceGameconfig>()
                         .Method<&SubPackageCfg::GetReplaceGameconfig>()
                         .Method<&SubPackageCfg::TryGetValue>()
                         .Field<&SubPackageCfg::subPackageAssetInfo>()
                         .Field<&SubPackageCfg::game_config>()
                         .Field<&SubPackageCfg::isFinishReplace>()
                         .Field<&SubPackageCfg::isExistSplitParametersJson>();
const auto kLoad = scenix::Register<LoadSubPackageCfg>()
                       .Method<&LoadSubPackageCfg::LoadConfig>()
                       .Field<&LoadSubPackageCfg::SubPackageCfg>();
}  // namespace

}  // namespace AssetLoadSubPackageCfg
