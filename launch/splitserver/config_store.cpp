#include "launch/splitserver/config_store.h"

#include <filesystem>

#include "assets/bundles/asset_bundle_manager.h"
#include "assets/versions/update_info.h"
#include "core/runtime/worker_tasks.h"
#include "engine/base/file.h"
#include "engine/base/guard.h"
#include "engine/base/text.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "launch/fetch/documents.h"
#include "launch/splitserver/log_helper.h"
#include "launch/splitserver/path_mgr.h"
#include "launch/splitserver/version_event.h"

namespace Druv::Res {

using Base::AssetBundleManager;
using scenix::Value;
using scenix::ValueMap;
using Store = SplitServerConfigStore;

namespace {

struct Saving {
  std::string path;
  std::string text;
  double startTime = scenix::Time::SinceStartup();
  bool result = false;
  std::string errorMsg = {};

  void Write() try {
    scenix::WriteFileAtomic(path, text);
    SplitLog::CacheLog(2, "save {0} success, content:{1}", path, text);
    result = true;
  } catch (const std::exception& error) {
    errorMsg = error.what();
    SplitLog::CacheError("save splitServerInfo failed, error: " + errorMsg);
  }

  void Complete(const Store::Saved& onResult, Store::EventSender send) {
    SplitLog::PrintCacheMsg();
    try {
      if (onResult) onResult(result);
    } catch (const std::exception& error) {
      errorMsg = error.what();
      SplitLog::LogWarning(0, "Error in saveSplitServerInfoAsync callback: {0}", errorMsg);
    }
    send("split_ser_info_save_result",
         std::make_shared<ValueMap>(WithVersionTail(
             {{"result", result}, {"save_path", path}, {"error_msg", errorMsg}}, startTime)));
  }
};

}  // namespace

Store::Map Store::DesSplitServerInfo(const std::string& content, std::string& errorMsg) {
  const Value document = scenix::TryParseJson(content).value_or(Value());
  if (document.IsNone()) {
    errorMsg = "DeserializeObject fail";
    SplitLog::LogWarning(0, errorMsg);
    return nullptr;
  }
  try {
    errorMsg.clear();
    return scenix::FromValue<Map>(document);
  } catch (const scenix::Error& error) {
    errorMsg = error.what();
    SplitLog::LogWarning(0, "DeserializeObject error, Exception: {0}", errorMsg);
    return nullptr;
  }
}

void Store::UpdateSplitServerInfo(const Map& splitServerInfo, const std::string& key,
                                  const Value& value) {
  if (!splitServerInfo)
    SplitLog::LogWarning(0, "splitServerInfo can not null in UpdateSplitServerInfo");
  else if (key.empty())
    SplitLog::LogWarning(0, "key can not null in UpdateSplitServerInfo");
  else
    splitServerInfo->Set(key, value);
}

void Store::Save(const Map& splitServerInfo, const std::string& content, const Saved& onResult,
                 EventSender send) {
  if (!splitServerInfo) {
    SplitLog::LogWarning(0, "splitServerInfo can not null in SaveSplitServerInfoAsync");
    if (onResult) onResult(false);
    return;
  }
  const auto saving = std::make_shared<Saving>(
      Saving{SplitServerPathMgr::GetSplitServerSavePath(),
             content.empty() ? scenix::WriteJson(splitServerInfo) : content});
  Base::WorkerTasks::Run([saving](std::stop_token) { saving->Write(); },
                         [=] { saving->Complete(onResult, send); });
}

Store::Map Store::LoadLocalSplitServerInfo() {
  std::string path;
  try {
    path = SplitServerPathMgr::GetSplitServerSavePath();
    if (!std::filesystem::exists(path)) {
      SplitLog::LogWarning(0, "local [{0}] failed,is not exist", path);
      return nullptr;
    }
    const std::string text = Launch::ReadText(path);
    std::string errorMsg;
    const Map info = DesSplitServerInfo(text, errorMsg);
    if (info)
      SplitLog::LogWarning(2, "local [{0}] json: {1}", path, text);
    else
      SplitLog::LogWarning(0, "DeserializeObject fail");
    return info;
  } catch (const std::exception& error) {
    SplitLog::LogWarning(0, "local [{0}] failed! error:{1}", path, error.what());
    return nullptr;
  }
}

bool Store::IsDictionary(const Value& obj) {
  return obj.OpenTable().AsMap() != nullptr;
}

bool Store::IsObjectListType(const Value& obj) {
  return obj.OpenTable().AsList() != nullptr || IsStringArrType(obj);
}

bool Store::IsStringArrType(const Value& obj) {
  const auto* shared = obj.As<scenix::SharedObject>();
  return shared != nullptr && shared->type == &scenix::SharedClass<std::vector<std::string>>();
}

void Store::SendEvent(const std::string& eventName, const Value& values) try {
  const std::string json = AssetBundleManager::ToJson(values);
  SplitLog::LogWarning(2, "TrackEvent:{0}, {1}", eventName, json);
  const auto report = [&](const std::exception& error) {
    SplitLog::LogWarning(0, "TrackEventError::{0}, {1}", eventName, error.what());
  };
  AssetBundleManager::trackEvent.RaiseReporting(report, eventName, json);
} catch (const std::exception& error) {
  SplitLog::LogWarning(0, "TrackEventError::{0}, {1}", eventName, error.what());
}

void Store::StartRequest(scenix::Routine request, const std::string& url,
                         const Callback& onResult) try {
  scenix::Dispatcher::StartRoutine(std::move(request));
} catch (const std::exception& error) {
  Answer(onResult, {});
  SplitLog::LogWarning(0, "request [{0}] failed! Exception: {1}", url, error.what());
}

Store::Map Store::ParseUpdateFile(const std::string& text) {
  const Value document = scenix::ParseJson(text);
  if (!Base::IsUpdateFile(document)) throw scenix::Error("it has no files_url");
  return scenix::FromValue<Map>(document);
}

Value Store::TakeInfo(const std::string& url, const std::string& content, bool isDeserialized,
                      std::string& errorMsg) {
  SplitLog::LogWarning(2, "request [{0}] json: {1}", url, content);
  errorMsg.clear();
  return isDeserialized ? Value(DesSplitServerInfo(content, errorMsg)) : Value(content);
}

Store::Map Store::InfoEvent(const std::string& url, int32_t timeout, const Value& info,
                            const std::string& errorMsg, double startTime) {
  return std::make_shared<ValueMap>(WithVersionTail(
      {{"url", url}, {"timeout", timeout}, {"result", IsDictionary(info)}, {"error_msg", errorMsg}},
      startTime));
}

Store::Map Store::UpdateEvent(const std::string& url, const std::string& savePath,
                              const Map& updateInfo, bool isWriteSuccess,
                              const std::string& errorMsg, double startTime) {
  return std::make_shared<ValueMap>(WithVersionTail({{"url", url},
                                                     {"save_path", savePath},
                                                     {"result", updateInfo != nullptr},
                                                     {"is_write_success", isWriteSuccess},
                                                     {"error_msg", errorMsg}},
                                                    startTime));
}

void Answer(const Store::Callback& onResult, const Value& result) {
  if (onResult) scenix::Guard([&] { onResult(result); });
}

namespace {

const auto kStore = scenix::Register<Store>()
                        .Method<&Store::DesSplitServerInfo>()
                        .Method<&Store::UpdateSplitServerInfo>()
                        .Method<&Store::LoadLocalSplitServerInfo>()
                        .Method<&Store::IsDictionary>()
                        .Method<&Store::IsObjectListType>()
                        .Method<&Store::IsStringArrType>();

}  // namespace

}  // namespace Druv::Res
