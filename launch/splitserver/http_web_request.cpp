/*
 * Downloads one file over HTTP on a worker and reports how it went. Launch hands WorkerTasks two
 * functions: the first runs Work, which fetches, checks the sum and concludes, and the second runs
 * Complete, which reports. They share the Transfer and an Outcome on the heap, and a cancelled
 * transfer outranks that outcome. Cancel marks the transfer, and the worker leaves when it next
 * looks at it.
 */
#include "launch/splitserver/http_web_request.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "core/runtime/worker_tasks.h"
#include "engine/object/register.h"
#include "engine/web/web_stream.h"
#include "launch/splitserver/log_helper.h"
#include "launch/splitserver/sum_checker.h"
#include "launch/splitserver/transfer.h"

namespace Druv::Res {

using std::chrono::milliseconds;

DownloadRequest::Kind SplitServerHttpWebRequest::GetKind() const {
  static bool isCloseDns = false;
  return {"SplitServerHttpWebRequest", "httpWebReq", IsEnableDns, IsCloseDnsOnFail, isCloseDns};
}

void SplitServerHttpWebRequest::Launch(const scenix::SharedRef<Transfer>& transfer,
                                       const std::string& dnsUrl) {
  const auto self = std::static_pointer_cast<SplitServerHttpWebRequest>(shared_from_this());
  // Copied here, so that a change to the static settings can't reach a transfer that is under way.
  // A BuffLen of 0 or -5 becomes 1; a negative one would turn into a huge size_t.
  const Job job{dnsUrl, milliseconds(Timeout), milliseconds(SleepTime), UseRangeMinSize,
                static_cast<size_t>(std::max(BuffLen, 1))};
  // Starts as RequestError, so Complete has a failure to report if Work never stores its result.
  const auto outcome = std::make_shared<Outcome>(Outcome{RequestError});
  Base::WorkerTasks::Run(
      [=](std::stop_token stop) {
        // A stop of the worker cancels the transfer, which also ends a pause in Fetch. The
        // callback is gone once Work returns, so a later stop leaves the transfer alone.
        const std::stop_callback atTheEnd(stop, [&] { transfer->Cancel(false); });
        *outcome = self->Work(*transfer, job);
      },
      [=] { self->Complete(transfer, *outcome); });
}

DownloadRequest::Outcome SplitServerHttpWebRequest::Work(Transfer& transfer, const Job& job) const {
  const TaskFileInfo& task = *transfer.task;
  SplitLog::CacheLog(3, "request start in {0:F2} seconds, {1}, {2}", transfer.GetSeconds(),
                     task.savePath, transfer.progress.load());
  try {
    Fetch(transfer, job);
  } catch (const std::exception& error) {
    // An exception skips the Close at the end of Fetch, so the file is closed here. A cancel may
    // surface this way too; its empty outcome doesn't matter, since Complete asks IsCancelled
    // first.
    transfer.Close();
    if (transfer.IsCancelled()) return {};
    SplitLog::CacheError(
        scenix::Format("Download error: {0},  {1}", error.what(), task.downloadUrl.value_or("")));
    return {RequestError, error.what()};
  }
  if (transfer.IsCancelled()) return {};

  SplitLog::CacheLog(3, "request end in {0:F2} seconds, {1}", transfer.GetSeconds(), task.savePath);
  const bool isGood =
      task.checkSum == 0 || SplitServerSumChecker::CheckFileSum(transfer.task, true);
  SplitLog::CacheLog(3, "FileSumCheckFinish,{0},{1}", isGood, task.savePath);
  const Outcome outcome = Conclude(transfer, isGood);
  if (outcome.code == RenameFail) {
    SplitLog::CacheError("Check sum or rename error: " + *outcome.message);
  } else if (isGood && !task.finalSavePath.empty()) {
    SplitLog::CacheLog(3, "File.Move,{0}->{1}", task.savePath, task.finalSavePath);
  }
  return outcome;
}

void SplitServerHttpWebRequest::Fetch(Transfer& transfer, const Job& job) {
  const std::string& path = transfer.task->savePath;
  scenix::WebStream answer(transfer.Prepare(job.dnsUrl, job.useRangeMinSize), job.timeout,
                           transfer.GetCancelToken());
  transfer.Open(answer.GetStatus(), answer.GetHeader("Content-Range"));
  scenix::Bytes buffer(job.bufferSize);
  while (const size_t size = answer.Read(buffer)) {
    // The block just read is held back during a pause. With a sleepTime of 100 a resume is noticed
    // after about 100 ms, and a cancel ends the wait as well.
    while (transfer.isPaused && !transfer.IsCancelled()) {
      std::this_thread::sleep_for(job.sleepTime);
    }
    SplitLog::CacheLog(3, "DownloadWrite,{0}, {1}, {2}", size, transfer.progress.load(), path);
    // Passes on just the bytes of this read, as the rest of the buffer may be from an earlier one.
    // Progress grows after the write: 204800 and a block of 102400 give 307200.
    if (!transfer.Write({buffer.data(), size})) break;
    transfer.progress += static_cast<int64_t>(size);
  }
  SplitLog::CacheLog(3, "DownloadWriteFinish, {0}, {1}", transfer.progress.load(), path);
  transfer.Close();
}

void SplitServerHttpWebRequest::Complete(const scenix::SharedRef<Transfer>& transfer,
                                         const Outcome& outcome) {
  if (transfer->IsCancelled()) {
    Report(*transfer, {CancelTask, "CancelTask"});
    SplitLog::LogWarning(0, "Download task cancel, {0}", transfer->task->savePath);
    // transfer_ may already be a newer one, which the end of an old transfer must not dispose of.
    if (transfer == transfer_) Dispose();
    return;
  }
  Report(*transfer, outcome);
  SplitLog::PrintCacheMsg();
  Finish(transfer, outcome, "Error in download callback: {0}, {1}");
}

void SplitServerHttpWebRequest::Cancel() {
  // The exchange makes a second call do nothing.
  if (!std::exchange(IsDownloading, false) || !transfer_) return;
  transfer_->Cancel(IsDeleteOnCancel);
  ErrorCode = CancelTask;
  ErrorMsg = "CancelTask";
}

namespace {

using ByHttp = SplitServerHttpWebRequest;

const auto kSplitServerHttpWebRequest = scenix::Register<ByHttp, DownloadRequest>()
                                            .Field<&ByHttp::IsEnableDns>()
                                            .Field<&ByHttp::IsCloseDnsOnFail>()
                                            .Field<&ByHttp::Timeout>()
                                            .Field<&ByHttp::SleepTime>()
                                            .Field<&ByHttp::IsDeleteOnCancel>()
                                            .Field<&ByHttp::UseRangeMinSize>()
                                            .Field<&ByHttp::BuffLen>()
                                            .Method<&ByHttp::Cancel>();

}  // namespace

}  // namespace Druv::Res
