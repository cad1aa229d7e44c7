#include "launch/splitserver/config_request.h"

#include <filesystem>

#include "assets/bundles/track_events.h"
#include "assets/download/proven_server.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "launch/fetch/documents.h"
#include "launch/splitserver/http_web_request.h"
#include "launch/splitserver/list_request.h"
#include "launch/splitserver/log_helper.h"
#include "launch/splitserver/path_mgr.h"
#include "launch/splitserver/scenix_web_request.h"

namespace Druv::Res {

using Base::Analytics;
using Request = SplitServerConfigRequest;
using Launch::ReadText;
using scenix::Routine;
using scenix::Time;
using scenix::Value;
namespace fs = std::filesystem;

namespace {

// Lets a download that was disposed get out of the way.
constexpr float kStartDelay = 0.1f;

void TrackWithCommonValues(const std::string& eventName, const Request::Map& dic) {
  Analytics::TrackEvent(eventName, dic);
}

void DeleteFile(const std::string& path) {
  std::error_code ignored;  // whoever writes there next tells the reason
  fs::remove(path, ignored);
}

// "a/b.json" downloads into "a/b.tmp".
std::string TemporaryPathOf(const std::string& savePath) {
  return fs::path(savePath).replace_extension(".tmp");
}

// "a/b.txt" downloads into "a/b_tmp.txt".
std::string TemporaryListPathOf(const fs::path& path) {
  return path.parent_path() / (path.stem().string() + "_tmp" + path.extension().string());
}

}  // namespace

bool Request::IsNeedAcceptAllCert(const std::string& url) {
  return IsAcceptAllCert && url.starts_with("https://");
}

void Request::TrackEvent(const std::string& eventName, const Map& dic) {
  if (!dic || Analytics::trackEvent.Empty()) return;
  SendEvent("split_ser_res_event",
            scenix::ValueMap{{"event_name", eventName}, {"event_data", dic}});
}

void Request::SaveSplitServerInfoAsync(const Map& splitServerInfo, const std::string& content,
                                       const Saved& onResult) {
  Save(splitServerInfo, content, onResult, &TrackEvent);
}

Routine Request::DownloadFile(std::string url, std::string savePath,
                              scenix::Delegate<void(bool)> onResult) {
  if (const auto earlier = _requests.find(savePath); earlier != _requests.end()) {
    earlier->second.request->Dispose();
    SplitLog::LogWarning(2, "request dispose:{0}", savePath);
  }
  SplitLog::LogWarning(2, "start request1:{0}, {1}, {2}", url, savePath, IsScenixWebReq);
  co_await scenix::Seconds(kStartDelay);
  SplitLog::LogWarning(2, "start request2:{0}", url);
  const auto task = std::make_shared<TaskFileInfo>();
  task->downloadUrl = url;
  task->savePath = savePath;
  scenix::SharedRef<IDownloadRequest> request;
  if (IsScenixWebReq)
    request = std::make_shared<SplitServerScenixWebRequest>();
  else
    request = std::make_shared<SplitServerHttpWebRequest>();
  DisposeRequest(savePath);  // one that has begun during the pause
  _requests[savePath] = {request, onResult};
  request->Download(task, onResult);
}

void Request::DisposeRequest(const std::string& savePath) {
  if (const auto entry = _requests.extract(savePath)) entry.mapped().request->Dispose();
}

void Request::ClearRequests() {
  _requests.clear();
}

// `errorMsg` stays empty when the file is there.
Routine Request::GuardedDownload(std::string url, std::string path, double limit,
                                 scenix::SharedRef<std::string> errorMsg) {
  if (!Base::CheckProvenServer(url)) {
    *errorMsg = "the server isn't proven";
    co_return;
  }
  if (Time::SinceStartup() > limit) {  // a start would end another one's download of the file
    *errorMsg = "request timeout";
    co_return;
  }
  const auto result = std::make_shared<std::optional<bool>>();
  const Result onResult = [result](bool isDone) { *result = isDone; };
  const scenix::RoutineHandle starting =
      scenix::Dispatcher::StartRoutine(DownloadFile(url, path, onResult));
  // Nothing tells whether what an earlier try left is of the same version of the file.
  DeleteFile(path);
  while (!*result) {
    if (Time::SinceStartup() > limit) {
      *errorMsg = "request timeout";
      starting.Stop();
      const auto latest = _requests.find(path);
      if (latest != _requests.end() && latest->second.onResult == onResult) DisposeRequest(path);
      SplitLog::LogWarning(2, "dispose request:{0}, {1}", url, path);
      co_return;
    }
    co_await scenix::NextFrame();
  }
  std::error_code ignored;
  if (!**result)
    *errorMsg = "download result is false!";
  else if (!fs::exists(path, ignored))
    *errorMsg = "download file not found!";
}

void Request::RequestSplitServerInfo(const std::string& url, int32_t timeout,
                                     const Callback& onResult) {
  StartRequest(RequestSplitSerInfoCor(url, timeout, onResult), url, onResult);
}

Routine Request::RequestSplitSerInfoCor(std::string url, int32_t timeout, Callback onResult) {
  if (url.empty()) co_return Answer(onResult, {});
  const double start = Time::SinceStartup();
  Value info;
  const auto errorMsg = std::make_shared<std::string>();
  std::string savePath;
  try {
    savePath = SplitServerPathMgr::SplitServerDir() + "season_info.json";
    const std::string temporary = TemporaryPathOf(savePath);
    co_await GuardedDownload(url, temporary, start + timeout, errorMsg);
    if (errorMsg->empty()) {
      fs::rename(temporary, savePath);
      info = TakeInfo(url, ReadText(savePath), *errorMsg);
    }
  } catch (const std::exception& error) {
    DeleteFile(savePath);
    *errorMsg = error.what();
    SplitLog::LogWarning(0, "request [{0}] failed! error:{1}", url, *errorMsg);
  }
  Answer(onResult, info);
  TrackWithCommonValues("split_ser_info_req_result",
                        InfoEvent(url, timeout, info, *errorMsg, start));
}

void Request::RequestUpdateUrl(const std::string& url, int32_t timeout, const std::string& savePath,
                               const Callback& onResult) {
  StartRequest(RequestUpdateUrlCor(url, timeout, savePath, onResult), url, onResult);
}

// The stored file is what the next start depends on: only an update file takes its place.
Routine Request::RequestUpdateUrlCor(std::string url, int32_t timeout, std::string savePath,
                                     Callback onResult) {
  const double start = Time::SinceStartup();
  const std::string temporary = TemporaryPathOf(savePath);
  Map updateInfo;
  const auto errorMsg = std::make_shared<std::string>();
  co_await GuardedDownload(url, temporary, start + timeout, errorMsg);
  if (errorMsg->empty()) {
    try {
      const std::string text = ReadText(temporary);
      SplitLog::LogWarning(2, "request [{0}] json: {1}", url, text);
      const Map parsed = text.empty() ? nullptr : ParseUpdateFile(text);
      if (parsed) fs::rename(temporary, savePath);
      updateInfo = parsed;
    } catch (const std::exception& error) {
      *errorMsg = error.what();
      SplitLog::LogWarning(0, "JSON deserialization failed: {0}", *errorMsg);
    }
    if (!updateInfo) DeleteFile(temporary);
  }
  Answer(onResult, updateInfo);
  RequestUpdateReport(url, savePath, updateInfo, updateInfo != nullptr, *errorMsg, start);
}

void Request::RequestUpdateReport(const std::string& url, const std::string& savePath,
                                  const Map& updateInfo, bool isWriteSuccess,
                                  const std::string& errorMsg, double startTime) {
  TrackWithCommonValues(
      "split_ser_req_update_url_result",
      UpdateEvent(url, savePath, updateInfo, isWriteSuccess, errorMsg, startTime));
}

void Request::RequestRemoteFiles(const std::string& url, int32_t version, int32_t timeout,
                                 const Callback& callback) {
  StartRequest(RequestRemoteFilesCor(url, version, timeout, callback), url, callback);
}

Routine Request::RequestRemoteFilesCor(std::string url, int32_t version, int32_t timeout,
                                       Callback onResult) {
  const auto list =
      std::make_shared<ListRequest>(url, version, timeout, onResult, &TrackWithCommonValues);
  const double limit = list->GetStartTime() + timeout;
  const std::string archiveUrl = scenix::Replace(url, ".txt", ".bytes");
  const std::string textUrl = scenix::Replace(url, ".bytes", ".txt");
  co_await FetchArchive(list, archiveUrl, version, limit);
  if (!list->HasList()) co_await FetchText(list, textUrl, limit);
  list->Finish();
}

Routine Request::FetchArchive(scenix::SharedRef<ListRequest> list, std::string url, int32_t version,
                              double limit) {
  try {
    const std::string archive = SplitServerPathMgr::GetFilesBytesSavePath(version);
    const std::string temporary = TemporaryListPathOf(archive);
    const auto errorMsg = std::make_shared<std::string>();
    co_await GuardedDownload(url, temporary, limit, errorMsg);
    if (!errorMsg->empty()) co_return list->Fail(*errorMsg);
    SplitLog::LogWarning(2, "request [{0}] save: {1}", url, temporary);
    fs::rename(temporary, archive);
    if (list->Unpack(archive)) co_await list->ReadList(IsReadFilesAsync);
  } catch (const std::exception& error) {
    list->Fail(error);
  }
}

Routine Request::FetchText(scenix::SharedRef<ListRequest> list, std::string url, double limit) {
  list->TurnToText();
  try {
    const std::string temporary = TemporaryListPathOf(list->GetListPath());
    const auto errorMsg = std::make_shared<std::string>();
    co_await GuardedDownload(url, temporary, limit, errorMsg);
    if (!errorMsg->empty()) co_return list->Fail(*errorMsg);
    fs::rename(temporary, list->GetListPath());
    co_await list->ReadList(IsReadFilesAsync);
  } catch (const std::exception& error) {
    list->Fail(error);
  }
}

void Request::RequestFiles(const std::string& url, int32_t version, int32_t timeout,
                           const Callback& callback, int32_t tryUnpackAndDownloadTime) {
  std::make_shared<ListRequest>(url, version, timeout, callback, &TrackWithCommonValues)
      ->FetchUntilAnswered(tryUnpackAndDownloadTime);
}

namespace {

const auto kSplitServerConfigRequest = scenix::Register<Request>()
                                           .Field<&Request::IsAcceptAllCert>()
                                           .Field<&Request::IsWriteUpdateAsync>()
                                           .Field<&Request::IsReadFilesAsync>()
                                           .Field<&Request::IsDeserializeSplitSerConfig>()
                                           .Field<&Request::IsScenixWebReq>()
                                           .Method<&Request::IsNeedAcceptAllCert>()
                                           .Method<&Request::TrackEvent>()
                                           .Method<&Request::SaveSplitServerInfoAsync>()
                                           .Method<&Request::RequestSplitServerInfo>()
                                           .Method<&Request::RequestSplitSerInfoCor>()
                                           .Method<&Request::RequestUpdateUrl>()
                                           .Method<&Request::RequestUpdateUrlCor>()
                                           .Method<&Request::RequestRemoteFiles>()
                                           .Method<&Request::RequestRemoteFilesCor>()
                                           .Method<&Request::RequestFiles>()
                                           .Method<&Request::DownloadFile>()
                                           .Method<&Request::DisposeRequest>()
                                           .Method<&Request::ClearRequests>();

}  // namespace

const bool Request::kSteps = scenix::Extend<Request>().Step<&Request::RequestUpdateReport>();

}  // namespace Druv::Res
