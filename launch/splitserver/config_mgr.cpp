#include "launch/splitserver/config_mgr.h"

#include <filesystem>

#include "assets/download/proven_server.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/web/web_request.h"
#include "launch/splitserver/background_result.h"
#include "launch/splitserver/list_request.h"
#include "launch/splitserver/log_helper.h"
#include "launch/splitserver/path_mgr.h"

namespace Druv::Res {

using Launch::kListArchiveName;
using Launch::kListTextName;
using Mgr = SplitServerConfigMgr;
using scenix::Routine;
using scenix::Time;
using scenix::Value;
using scenix::WebRequest;
namespace fs = std::filesystem;

namespace {

constexpr char kRequestFailed[] = "request [{0}] failed! request error:{1}";
constexpr float kCancelSeconds = 0.1f;

scenix::SharedRef<WebRequest> Get(const std::string& url, int32_t timeout) {
  // One without an address fails like any other that can't be sent.
  return WebRequest::Send({.url = Base::OnlyProven(url), .timeoutSeconds = timeout});
}

Routine FetchArchive(scenix::SharedRef<ListRequest> list, std::string url, int32_t version,
                     int32_t timeout) {
  const auto request = Get(url, timeout);
  co_await request;
  if (list->IsOverdue()) {
    list->Fail("request bytes timeout");
    SplitLog::LogWarning(0, "request files2.bytes failed! error:{0}", "request bytes timeout");
    co_return;
  }
  if (const auto error = request->GetError()) {
    list->Fail(*error);
    SplitLog::LogWarning(0, kRequestFailed, url, *error);
    co_return;
  }
  try {
    const std::string archive = SplitServerPathMgr::GetFilesBytesSavePath(version);
    scenix::WriteFileAtomic(archive, request->GetBody());
    SplitLog::LogWarning(2, "request [{0}] save: {1}", url, archive);
    if (list->Unpack(archive)) co_await list->ReadList(Mgr::IsReadFilesAsync);
  } catch (const std::exception& error) {
    list->Fail(error);
  }
}

Routine FetchText(scenix::SharedRef<ListRequest> list, std::string url, int32_t timeout) {
  list->TurnToText();
  const auto request = Get(url, timeout);
  co_await request;
  if (const auto error = request->GetError()) {
    list->Fail(*error);
    SplitLog::LogWarning(0, kRequestFailed, url, *error);
    co_return;
  }
  SplitLog::LogWarning(2, "request [{0}] save: {1}", url, list->GetListPath());
  list->Parse(request->GetText());
}

}  // namespace

bool Mgr::IsNeedAcceptAllCert(const std::string& url) {
  return IsAcceptAllCert && url.starts_with("https://");
}

void Mgr::TrackEvent(const std::string& eventName, const Map& dic) {
  if (dic) SendEvent(eventName, dic);
}

void Mgr::SaveSplitServerInfoAsync(const Map& splitServerInfo, const std::string& content,
                                   const Saved& onResult) {
  Save(splitServerInfo, content, onResult, &TrackEvent);
}

void Mgr::RequestSplitServerInfo(const std::string& url, int32_t timeout,
                                 const Callback& onResult) {
  StartRequest(RequestSplitSerInfoCor(url, timeout, onResult), url, onResult);
}

Routine Mgr::RequestSplitSerInfoCor(std::string url, int32_t timeout, Callback onResult) {
  if (url.empty()) co_return Answer(onResult, {});
  const double start = Time::SinceStartup();
  const auto request = Get(url, timeout);
  co_await request;
  Value info;
  std::string errorMsg = request->GetError().value_or("");
  if (request->GetError())
    SplitLog::LogWarning(0, kRequestFailed, url, errorMsg);
  else
    info = TakeInfo(url, request->GetText(), errorMsg);
  Answer(onResult, info);
  TrackEvent("split_ser_info_req_result", InfoEvent(url, timeout, info, errorMsg, start));
}

struct Mgr::UpdateFile {
  bool IsOverdue() const { return Time::SinceStartup() - start > timeout; }

  std::string url;
  std::string savePath;
  int32_t timeout;
  double start = Time::SinceStartup();
  std::string content = {};  // empty when there is nothing to store
  Map updateInfo = {};
  bool isWriteSuccess = false;
  bool isHandedOver = false;
  std::string errorMsg = {};
};

void Mgr::RequestUpdateUrl(const std::string& url, int32_t timeout, const std::string& savePath,
                           const Callback& onResult) {
  StartRequest(RequestUpdateUrlCor(url, timeout, savePath, onResult), url, onResult);
}

Routine Mgr::RequestUpdateUrlCor(std::string url, int32_t timeout, std::string savePath,
                                 Callback onResult) {
  const auto file = std::make_shared<UpdateFile>(UpdateFile{url, savePath, timeout});
  const auto request = Get(url, timeout);
  co_await request;
  TakeUpdateFile(*request, *file);
  if (!file->content.empty()) co_await StoreUpdateFile(file);
  Answer(onResult, file->isWriteSuccess || file->isHandedOver ? file->updateInfo : nullptr);
  RequestUpdateReport(url, savePath, file->updateInfo, file->isWriteSuccess, file->errorMsg,
                      file->start);
}

void Mgr::RequestUpdateReport(const std::string& url, const std::string& savePath,
                              const Map& updateInfo, bool isWriteSuccess,
                              const std::string& errorMsg, double startTime) {
  TrackEvent("split_ser_req_update_url_result",
             UpdateEvent(url, savePath, updateInfo, isWriteSuccess, errorMsg, startTime));
}

void Mgr::TakeUpdateFile(const WebRequest& request, UpdateFile& file) {
  if (file.IsOverdue() || request.GetError()) {
    file.errorMsg = file.IsOverdue() ? "request timeout" : *request.GetError();
    SplitLog::LogWarning(0, "Request [{0}] failed! Error: {1}", file.url, file.errorMsg);
    return;
  }
  std::string content = request.GetText();
  if (content.empty()) {
    file.errorMsg = "update.json content is null";
    SplitLog::LogWarning(0, "Content is null in [{0}]", file.url);
    return;
  }
  try {
    file.updateInfo = ParseUpdateFile(content);
  } catch (const scenix::Error& error) {
    file.errorMsg = error.what();
    SplitLog::LogWarning(0, "JSON deserialization failed: {0}", file.errorMsg);
    return;
  }
  SplitLog::LogWarning(2, "request [{0}] json: {1}, savePath:{2}", file.url, content,
                       file.savePath);
  file.content = std::move(content);
}

Routine Mgr::StoreUpdateFile(scenix::SharedRef<UpdateFile> file) {
  if (!fs::path(file->savePath).has_parent_path()) {
    if (!file->savePath.empty())
      SplitLog::LogWarning(0, "savePath error, path: {0}", file->savePath);
    file->errorMsg = file->savePath.empty() ? "savePath is null" : "dir of savePath is null";
    file->isHandedOver = true;
    co_return;
  }
  const char* failure = "SaveUpdateJson fail: {0}";
  try {
    if (IsWriteUpdateAsync) {
      co_await WriteInBackground(file);
      if (file->isWriteSuccess || file->IsOverdue()) co_return;
      co_await scenix::NextFrame();
      failure = "SaveUpdateJson error: {0}";
    }
    scenix::WriteFileAtomic(file->savePath, file->content);
    file->isWriteSuccess = true;
  } catch (const std::exception& error) {
    file->errorMsg = error.what();
    SplitLog::LogWarning(0, failure, file->errorMsg);
  }
}

// The worker writes beside the file, so that one which comes too late changes nothing.
Routine Mgr::WriteInBackground(scenix::SharedRef<UpdateFile> file) {
  const std::string beside = file->savePath + ".new";
  BackgroundResult<void> writing(
      [beside, content = file->content] { scenix::WriteFileAtomic(beside, content); });
  while (!writing.IsReady() && !file->IsOverdue()) co_await scenix::NextFrame();
  try {
    if (!writing.IsReady()) {
      co_await scenix::Seconds(kCancelSeconds);
      throw scenix::Error("req timeout");
    }
    writing.Take();
    fs::rename(beside, file->savePath);
    file->isWriteSuccess = true;
    SplitLog::LogWarning(2, "SaveUpdateJson finish, path: {0}", file->savePath);
  } catch (const std::exception& error) {
    file->errorMsg = error.what();
    SplitLog::LogWarning(0, "SaveUpdateJson async error: {0}", file->errorMsg);
    std::error_code ignored;
    fs::remove(beside, ignored);
  }
}

void Mgr::RequestRemoteFiles(const std::string& url, int32_t version, int32_t timeout,
                             const Callback& callback) {
  StartRequest(RequestRemoteFilesCor(url, version, timeout, callback), url, callback);
}

Routine Mgr::RequestRemoteFilesCor(std::string url, int32_t version, int32_t timeout,
                                   Callback onResult) {
  const auto list = std::make_shared<ListRequest>(url, version, timeout, onResult, &TrackEvent);
  const std::string archiveUrl = scenix::Replace(url, kListTextName, kListArchiveName);
  const std::string textUrl = scenix::Replace(url, kListArchiveName, kListTextName);
  try {
    co_await FetchArchive(list, archiveUrl, version, timeout);
    if (!list->HasList()) co_await FetchText(list, textUrl, timeout);
  } catch (const std::exception& error) {
    list->Fail(error);
  }
  list->Finish();
}

void Mgr::RequestFiles(const std::string& url, int32_t version, int32_t timeout,
                       const Callback& callback, int32_t tryUnpackAndDownloadTime) {
  std::make_shared<ListRequest>(url, version, timeout, callback, &TrackEvent)
      ->FetchUntilAnswered(tryUnpackAndDownloadTime);
}

namespace {

const auto kMgr = scenix::Register<Mgr>()
                      .Field<&Mgr::IsAcceptAllCert>()
                      .Field<&Mgr::IsWriteUpdateAsync>()
                      .Field<&Mgr::IsReadFilesAsync>()
                      .Field<&Mgr::IsDeserializeSplitSerConfig>()
                      .Method<&Mgr::IsNeedAcceptAllCert>()
                      .Method<&Mgr::TrackEvent>()
                      .Method<&Mgr::SaveSplitServerInfoAsync>()
                      .Method<&Mgr::RequestSplitServerInfo>()
                      .Method<&Mgr::RequestSplitSerInfoCor>()
                      .Method<&Mgr::RequestUpdateUrl>()
                      .Method<&Mgr::RequestUpdateUrlCor>()
                      .Method<&Mgr::RequestRemoteFiles>()
                      .Method<&Mgr::RequestRemoteFilesCor>()
                      .Method<&Mgr::RequestFiles>();

}  // namespace

const bool Mgr::kSteps = scenix::Extend<Mgr>().Step<&Mgr::RequestUpdateReport>();

}  // namespace Druv::Res
