#include "assets/bundles/load_channel_cfg.h"

#include <exception>
#include <utility>

#include "assets/bundles/base_loader.h"
#include "assets/bundles/bundle_addresses.h"
#include "assets/versions/update_info.h"
#include "core/config/ab_path_key.h"
#include "core/config/res_key.h"
#include "engine/base/log.h"
#include "engine/object/json.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"
#include "engine/web/web_request.h"

namespace AssetLoadCfg {

using Druv::Base::BundleAddresses;
using scenix::Log;

void ChannelCfg::LoadChannelCfg(const Callback& callback) {
  if (loadState == State::Loaded) {
    try {
      if (callback) callback(this);
    } catch (const std::exception& error) {
      Log::Exception(error, this);
    }
    return;
  }
  loadedCallback.Add(callback);
  if (loadState == State::Loading) return;
  if (const auto* names = Druv::Common::ABPathKey::Instance()) {
    isGarbleUpdateJson = !names->Get("update.json").value_or("").empty();
  } else {
    Log::Info("ChannelCfg  not use GarbleAb");
  }
  StartRoutine(Load());
}

scenix::Routine ChannelCfg::Load() {
  loadState = State::Loading;
  assetsUpdateInfo = std::make_shared<scenix::ValueMap>();
  const std::string name = BundleAddresses::UPDATE_CONFIG;
  const std::string url = Druv::Base::BaseLoader::GetStreamingAssetsPath() + name;
  const auto request = scenix::WebRequest::Send({.url = url});
  Log::Info("AssetLoadCfg Load finished");
  co_await request;
  if (request->GetResult() != scenix::WebResult::Success) {
    loadState = State::Failed;
    Log::Error("Load:{0},error:{1}", url, request->GetError().value_or(""));
    co_return;
  }
  loadState = State::Loaded;
  try {
    std::string text = request->GetText();
    if (isGarbleUpdateJson) {
      text = Druv::Base::DecryptUpdateFile(request->GetBody(), name);
      Log::Info("AssetsUpdator.Load update.json decryptor done. length:{0}", text.size());
    }
    const scenix::Value document = scenix::ParseJson(text);
    if (document.AsMap() == nullptr) throw scenix::Error(url + " is no JSON object");
    *assetsUpdateInfo = *document.AsMap();
    loadedCallback(this);
    loadedCallback.Clear();
  } catch (const std::exception& error) {
    Log::Error(error.what());
  }
}

bool ChannelCfg::TryGetMap(std::string_view key, scenix::SharedRef<scenix::ValueMap>& map) const {
  map = nullptr;
  if (!assetsUpdateInfo) {
    Log::Error("ChannelCfg, update.json 未加载");
    return false;
  }
  const scenix::Value* const found = assetsUpdateInfo->Find(key);
  if (found == nullptr) return false;
  map = scenix::FromValue<scenix::SharedRef<scenix::ValueMap>>(*found);
  return true;
}

const scenix::Value* ChannelCfg::FindValue(const std::string& key) const {
  if (assetsUpdateInfo) return assetsUpdateInfo->Find(key);
  Log::Error("ChannelCfg, map 为空");
  return nullptr;
}

void ChannelCfg::LogWrongType(const std::string& key, const std::string& type,
                              const scenix::Value& value) try {
  scenix::ThrowWrongValue(type.c_str(), value);
} catch (const scenix::Error& error) {
  Log::Error("将 {0} 属性转换为 {1} 类型失败\n{2}", key, type, error.what());
}

void LoadChannelCfg::LoadConfig(const ChannelCfg::Callback& callback) {
  if (!channelCfg) {
    channelCfg = scenix::SceneObject::Create("LoadChannelGo")->AddComponent<ChannelCfg>();
  }
  channelCfg->LoadChannelCfg(callback);
}

int32_t LoadChannelCfg::TryGetResKeyInt(std::string_view key) {
  int64_t number = 0;
  if (!channelCfg || !channelCfg->TryGetValue(std::string(key), number)) {
    const auto parameters = Druv::Common::ResKey::Instance();
    number = parameters ? parameters->GetInt(key) : 0;
  }
  if (key == "worker" && number != 0) {
    Log::Error("the value of \"worker\" is {0}, not 0, and was set to 0: see \"worker\" in bconfig",
               number);
    return 0;
  }
  return static_cast<int32_t>(number);
}

namespace {
const auto kChannel = scenix::Register<ChannelCfg, scenix::Component>()
                          .Method<&ChannelCfg::LoadChannelCfg>()
                          .MethodNamed<&ChannelCfg::TryGetMap>("TryGetValue")
                          .Step<&ChannelCfg::TryGetValue<int64_t>>("TryGetValue")
                          .Field<&ChannelCfg::assetsUpdateInfo>()
                          .NotStored()
                          .Field<&ChannelCfg::isGarbleUpdateJson>();
const auto kLoad = scenix::Register<LoadChannelCfg>()
                       .Method<&LoadChannelCfg::LoadConfig>()
                       .Method<&LoadChannelCfg::TryGetResKeyInt>()
                       .Field<&LoadChannelCfg::channelCfg>();
}  // namespace

}  // namespace AssetLoadCfg
