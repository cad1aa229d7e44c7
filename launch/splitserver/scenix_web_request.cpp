#include "launch/splitserver/scenix_web_request.h"

#include <functional>
#include <optional>

#include "engine/frame/dispatcher.h"
#include "engine/object/register.h"
#include "launch/splitserver/log_helper.h"
#include "launch/splitserver/sum_checker.h"
#include "launch/splitserver/transfer.h"

namespace Druv::Res {

using scenix::Routine;
using scenix::WebRequest;

namespace {

constexpr float kPausedSeconds = 0.1f;

Routine Rest(bool isPaused) {
  if (isPaused) {
    co_await scenix::Seconds(kPausedSeconds);
  } else {
    co_await scenix::NextFrame();
  }
}

// Writes the body of an answer into a transfer's file.
struct BodySink {
  bool Take(const uint8_t* data, size_t size) try {
    if (!transfer->IsOpen()) {
      const scenix::SharedRef<WebRequest> answered(request);
      transfer->Open(answered->GetStatus(), answered->GetHeader("Content-Range"));
    }
    return transfer->Write({data, size});
  } catch (const std::exception& error) {
    failure = error.what();
    return false;
  }

  scenix::SharedRef<Transfer> transfer;
  std::weak_ptr<WebRequest> request = {};  // which holds this sink
  std::optional<std::string> failure = {};
};

}  // namespace

DownloadRequest::Kind SplitServerScenixWebRequest::GetKind() const {
  static bool isCloseDns = false;
  return {"SplitServerScenixWebRequest", "scenixWebReq", IsEnableDns, IsCloseDnsOnFail, isCloseDns};
}

void SplitServerScenixWebRequest::Launch(const scenix::SharedRef<Transfer>&,
                                         const std::string& dnsUrl) {
  resolvedUrl_ = dnsUrl;
  routine_ = scenix::Dispatcher::StartRoutine(DownloadCoroutine());
}

Routine SplitServerScenixWebRequest::DownloadCoroutine() {
  const auto self = shared_from_this();
  const scenix::SharedRef<Transfer> transfer = transfer_;
  if (!transfer) co_return;
  const auto outcome = std::make_shared<Outcome>();
  co_await Fetch(transfer, resolvedUrl_, outcome);
  if (outcome->code == 0) {
    co_await Check(transfer, outcome);
  } else {
    SplitLog::LogWarning(0, "download error: {0}, {1}", *outcome->message,
                         transfer->task->downloadUrl.value_or(""));
    co_await scenix::NextFrame();  // never inside the call that starts it
  }
  Report(*transfer, *outcome);
  Finish(transfer, *outcome, "onResult Invoke error: {0}");
}

// The request ends with this routine.
Routine SplitServerScenixWebRequest::Fetch(scenix::SharedRef<Transfer> transfer, std::string dnsUrl,
                                           scenix::SharedRef<Outcome> outcome) {
  const std::string& path = transfer->task->savePath;
  scenix::SharedRef<WebRequest> request;
  const auto sink = std::make_shared<BodySink>(BodySink{transfer});
  SplitLog::LogWarning(3, "request start {0}, {1}", path, transfer->progress.load());
  try {
    scenix::WebRequestOptions options = transfer->Prepare(dnsUrl, UseRangeMinSize);
    options.timeoutSeconds = Timeout;
    options.sink = std::bind_front(&BodySink::Take, sink);
    sink->request = request = WebRequest::Send(std::move(options));
  } catch (const std::exception& error) {
    SplitLog::LogWarning(0, "ScenixWebRequest error Exception: {0}", error.what());
    *outcome = {RequestError, error.what()};
    co_return;
  }
  SplitLog::LogWarning(3, "request start, len: {0} , {1}", transfer->progress.load(), path);

  do {
    if (IsUpdateProgress && !transfer->isPaused) transfer->progress = transfer->GetLength();
    co_await Rest(transfer->isPaused);
  } while (!request->IsDone());
  if (IsUpdateProgress) transfer->progress = transfer->GetLength();
  // The head of an answer without a body, or with an error status, hasn't been taken yet.
  const scenix::WebResult result = request->GetResult();
  if (result == scenix::WebResult::Success || result == scenix::WebResult::ProtocolError) {
    sink->Take(nullptr, 0);
  }
  transfer->Close();
  if (request->GetError() && result != scenix::WebResult::DataError) {
    *outcome = {RequestError, request->GetError()};
  } else if (sink->failure) {
    *outcome = {RequestError, sink->failure};
  }
  SplitLog::LogWarning(3, "request end in {0:F2} seconds, {1}", transfer->GetSeconds(), path);
}

Routine SplitServerScenixWebRequest::Check(scenix::SharedRef<Transfer> transfer,
                                           scenix::SharedRef<Outcome> outcome) {
  const TaskFileInfo& task = *transfer->task;
  SplitLog::LogWarning(3, "FileSumCheckStart,{0}, checkSum: {1}", task.abName, task.checkSum);
  const auto verdict = std::make_shared<std::optional<bool>>();
  if (task.checkSum == 0)
    *verdict = true;
  else
    SplitServerSumChecker::CheckFileSumAsync(transfer->task, [verdict](bool is) { *verdict = is; });
  while (!*verdict) co_await scenix::NextFrame();
  const bool isGood = **verdict;
  SplitLog::LogWarning(3, "FileSumCheckFinish,{0}, {1}", isGood, task.savePath);
  *outcome = Conclude(*transfer, isGood);
  if (outcome->code == RenameFail) {
    SplitLog::LogWarning(0, "Check sum or rename error: {0}", *outcome->message);
  } else if (isGood && !task.finalSavePath.empty()) {
    SplitLog::LogWarning(3, "File.Move, {0}->{1}", task.savePath, task.finalSavePath);
  }
}

void SplitServerScenixWebRequest::Cancel() {
  if (!std::exchange(IsDownloading, false) || !transfer_) return;
  const auto self = shared_from_this();  // the routine may be its last holder
  transfer_->Cancel(false);
  std::exchange(routine_, {}).Stop();
}

namespace {

using ByEngine = SplitServerScenixWebRequest;

const auto kSplitServerScenixWebRequest = scenix::Register<ByEngine, DownloadRequest>()
                                              .Field<&ByEngine::IsEnableDns>()
                                              .Field<&ByEngine::IsCloseDnsOnFail>()
                                              .Field<&ByEngine::Timeout>()
                                              .Field<&ByEngine::IsDeleteOnCancel>()
                                              .Field<&ByEngine::UseRangeMinSize>()
                                              .Field<&ByEngine::IsUpdateProgress>()
                                              .Method<&ByEngine::Cancel>();

}  // namespace

const bool SplitServerScenixWebRequest::kSteps =
    scenix::Extend<SplitServerScenixWebRequest>()
        .Step<&SplitServerScenixWebRequest::DownloadCoroutine>();

}  // namespace Druv::Res
