#include "launch/splitserver/config_store.h"

#include "assets/bundles/track_events.h"
#include "assets/versions/update_info.h"
#include "core/runtime/worker_tasks.h"
#include "engine/base/file.h"
#include "engine/base/guard.h"
#include "engine/base/text.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/time.h"
#include "engine/object/json.h"
#include "engine/object/value_cast.h"
#include "launch/splitserver/log_helper.h"
#include "launch/splitserver/path_mgr.h"
#include "launch/splitserver/version_event.h"

namespace Druv::Res {

using Base::Analytics;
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

void Store::SendEvent(const std::string& eventName, const Value& values) try {
  const std::string json = Analytics::ToJson(values);
  SplitLog::LogWarning(2, "TrackEvent:{0}, {1}", eventName, json);
  const auto report = [&](const std::exception& error) {
    SplitLog::LogWarning(0, "TrackEventError::{0}, {1}", eventName, error.what());
  };
  Analytics::trackEvent.RaiseReporting(report, eventName, json);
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

Store::Map Store::InfoEvent(const std::string& url, int32_t timeout, const Value& info,
                            const std::string& errorMsg, double startTime) {
  return std::make_shared<ValueMap>(WithVersionTail({{"url", url},
                                                     {"timeout", timeout},
                                                     {"result", info.AsMap() != nullptr},
                                                     {"error_msg", errorMsg}},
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

}  // namespace Druv::Res
