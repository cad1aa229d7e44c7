#include "launch/splitserver/download_request.h"

#include <filesystem>

#include "assets/bundles/track_events.h"
#include "assets/download/proven_server.h"
#include "engine/base/file.h"
#include "engine/object/register.h"
#include "launch/splitserver/hash_checker.h"
#include "launch/splitserver/log_helper.h"
#include "launch/splitserver/transfer.h"
#include "net/requests/http_utils_with_dns.h"

namespace Druv::Res {

namespace fs = std::filesystem;

namespace {

constexpr float kResolveSeconds = 0.4f;
constexpr char kCallbackFailed[] = "Error in download callback: {0}, {1}";

}  // namespace

int64_t DownloadRequest::DownloadedLen() const {
  return transfer_ ? transfer_->progress.load() : 0;
}

bool DownloadRequest::IsPaused() const {
  return transfer_ && transfer_->isPaused;
}

void DownloadRequest::Download(const FileTask& task, const Result& onResult) {
  Dispose();
  onResult_ = onResult;
  transfer_ = std::make_shared<Transfer>(task ? *task : TaskFileInfo());
  const TaskFileInfo& file = *transfer_->task;
  const std::string url = file.downloadUrl.value_or("");
  SavePath = file.savePath;
  SplitLog::LogWarning(3, "Start Download: {0}, {1}, {2}", file.abName, file.savePath, url);
  const fs::path folder = fs::path(file.savePath).parent_path();
  if (folder.empty()) {
    SplitLog::LogWarning(0, "savePath error, {0}, {1}", file.abName, file.savePath);
    return Finish(transfer_, {RequestError, "savePath error"}, kCallbackFailed);
  }
  try {
    Base::RequireProvenServer(url);
    if (!file.abName.empty()) scenix::MakeRoomForFile(file.savePath);
    fs::create_directories(folder);
    if (const Kind kind = GetKind(); !kind.isEnableDns || kind.isCloseDns) return Start();
    const auto resolved = [self = shared_from_this(), transfer = transfer_](
                              bool success, const std::string& newUrl, const MaybeText& error) {
      if (self->transfer_ == transfer) self->OnDnsCallBack(success, newUrl, error.value_or(""));
    };
    Script::HttpUtilsWithDNS::Instance()->ResolveAndReplaceIP(url, resolved, true, kResolveSeconds);
  } catch (const std::exception& error) {
    Fail(error);
  }
}

void DownloadRequest::OnDnsCallBack(bool success, const std::string& newUrl,
                                    const std::string& error) {
  dnsUrl_ = success ? newUrl : "";
  if (!success) {
    if (const Kind kind = GetKind(); kind.isCloseDnsOnFail) kind.isCloseDns = true;
    SplitLog::LogWarning(2, "OnDnsCallBack error:{0}", error);
  }
  Start();
}

void DownloadRequest::Start() {
  if (!transfer_ || IsDownloading) return;
  if (transfer_->IsCancelled()) transfer_ = std::make_shared<Transfer>(*transfer_->task);
  IsDone = false;
  IsDownloading = true;
  ErrorMsg.reset();
  ErrorCode = 0;
  transfer_->Start();
  try {
    Launch(transfer_, GetKind().isEnableDns ? dnsUrl_ : "");
  } catch (const std::exception& error) {
    Fail(error);
  }
}

void DownloadRequest::Fail(const std::exception& error) {
  if (!transfer_) return;
  SplitLog::LogWarning(0, "Download error in {0}, {1}, {2}", GetKind().className, error.what(),
                       transfer_->task->downloadUrl.value_or(""));
  Finish(transfer_, {RequestError, error.what()}, kCallbackFailed);
}

DownloadRequest::Outcome DownloadRequest::Conclude(Transfer& transfer, bool isGood) const try {
  return transfer.Conclude(isGood) ? Outcome() : Outcome{CheckSumFail, "Check sum error"};
} catch (const std::exception& error) {
  return {RenameFail, error.what()};
}

void DownloadRequest::Report(const Transfer& transfer, const Outcome& outcome) const {
  if (!SplitServerHashChecker::IsEnableReport) return;
  Base::Analytics::TrackEvent("split_ser_download_file_result",
                              {{"result", outcome.code == 0},
                               {"url", scenix::ToValue(transfer.task->downloadUrl)},
                               {"save_path", transfer.task->savePath},
                               {"type", GetKind().eventType},
                               {"error_code", outcome.code},
                               {"error_msg", scenix::ToValue(outcome.message)}});
}

void DownloadRequest::Finish(const scenix::SharedRef<Transfer>& transfer, const Outcome& outcome,
                             const char* whenItFails) {
  const auto self = shared_from_this();
  const scenix::SharedRef<Transfer> finished = transfer;  // the callback may begin the next one
  IsDownloading = false;
  IsDone = outcome.code == 0;
  ErrorCode = outcome.code;
  ErrorMsg = outcome.message;
  SplitLog::LogWarning(3, "Download task end in {0:F2} seconds, {1}, {2}, {3}",
                       finished->GetSeconds(), IsDone, ErrorMsg.value_or(""),
                       finished->task->savePath);
  try {
    if (const Result onResult = std::exchange(onResult_, nullptr)) onResult(IsDone);
  } catch (const std::exception& error) {
    SplitLog::LogWarning(0, whenItFails, error.what(), finished->task->savePath);
  }
  if (transfer_ == finished) Dispose();
}

void DownloadRequest::Dispose() {
  Cancel();
  transfer_ = nullptr;
  onResult_ = nullptr;
  dnsUrl_.clear();
  IsDone = false;
  ErrorMsg.reset();
  ErrorCode = 0;
  SavePath.reset();
}

void DownloadRequest::Pause() {
  if (transfer_) transfer_->isPaused = true;
}

void DownloadRequest::Resume() {
  if (transfer_) transfer_->isPaused = false;
}

namespace {

using I = IDownloadRequest;
using R = DownloadRequest;

const auto kContract = scenix::Register<I>()
                           .Method<&I::Download>()
                           .Method<&I::Dispose>()
                           .Method<&I::Pause>()
                           .Method<&I::Resume>()
                           .Method<&I::Cancel>();
const auto kDownloadRequest = scenix::Register<R, I>()
                                  .Field<&R::CheckSumFail>()
                                  .Field<&R::RenameFail>()
                                  .Field<&R::RequestError>()
                                  .Field<&R::CancelTask>()
                                  .Field<&R::IsDone>()
                                  .Field<&R::IsDownloading>()
                                  .Field<&R::ErrorMsg>()
                                  .Field<&R::ErrorCode>()
                                  .Field<&R::SavePath>()
                                  .Property<&R::DownloadedLen>()
                                  .Property<&R::IsPaused>()
                                  .Method<&R::Download>()
                                  .Method<&R::Dispose>()
                                  .Method<&R::Pause>()
                                  .Method<&R::Resume>()
                                  .Method<&R::OnDnsCallBack>()
                                  .Method<&R::Start>();

}  // namespace

}  // namespace Druv::Res
