// How a run of the copier ended, and what is reported of that.

#include "assets/bundles/track_events.h"
#include "assets/copier/copier_log.h"
#include "assets/copier/streaming_asset_copier.h"
#include "engine/base/text.h"
#include "engine/device/preferences.h"
#include "engine/frame/time.h"

namespace Druv::Caching {

using Copier = StreamingAssetCopier;

// Each event sent from here starts out with the shipped-files version, and the caller's values are
// laid over it before the whole map is handed on.
void Copier::Track(const std::string& event, const scenix::ValueMap& values) const {
  scenix::ValueMap all{{"version", GetStreamingLocalFilesVer()}};
  for (const auto& [key, value] : values) all.Set(key, value);
  Base::Analytics::TrackEvent(event, std::move(all));
}

// Picks one of three endings, gravest first. A mismatch in the counts comes before the failures
// because tasks that are unaccounted for make the list of failed names incomplete: with 10 tasks
// and 9 processed the run is an anomaly, even if one of the nine failed.
void Copier::Evaluate(Run& run) {
  auto& worker = run.worker;
  // The worker fills in all four counts under one lock, so they belong to the same moment and can
  // be compared with each other.
  copyWorker->GetStatistics(worker.total, worker.completed, worker.failed, worker.skipped);
  completedCopyCount = worker.completed;
  if (worker.Processed() != worker.total || !run.unwritten.empty())
    EndInAnomaly(run);
  else if (worker.failed > 0 || !run.unsubmitted.empty())
    EndWithFailedTasks(run);
  else
    EndInSuccess(run);
}

// Sets the failure flag but leaves `failedTaskNames` as it was, and stores no completion mark.
void Copier::EndInAnomaly(const Run& run) {
  const auto& worker = run.worker;
  const auto unwritten = static_cast<int32_t>(run.unwritten.size());
  isCopyingFailed = true;
  CLogger::LogErrorFormat(
      "[StreamingAssetCopier] Worker任务处理异常: "
      "Worker总任务数{0}，但已处理{1}个（完成{2}，失败{3}，跳过{4}），写入失败{5}个",
      {worker.total, worker.Processed(), worker.completed, worker.failed, worker.skipped,
       unwritten});
  Track("streaming_assets_copy_failed", {{"total_count", run.Count()},
                                         {"submitted_count", totalCopyCount},
                                         {"worker_total", worker.total},
                                         {"worker_completed", worker.completed},
                                         {"worker_failed", worker.failed},
                                         {"worker_skipped", worker.skipped},
                                         {"worker_processed", worker.Processed()},
                                         {"write_failed_count", unwritten}});
}

void Copier::EndWithFailedTasks(const Run& run) {
  const auto& worker = run.worker;
  std::set<std::string> failed = copyWorker->GetFailedTaskNames();
  // Names that never reached the worker count as failed too. The set merges a name that is in
  // both.
  failed.insert(run.unsubmitted.begin(), run.unsubmitted.end());
  if (run.isRetry) {
    // A retry can only shorten the list: a name stays if it failed again, and a new one isn't
    // added. With a, b and c listed and b and d failing now, only b is left.
    std::erase_if(failedTaskNames, [&](const std::string& name) { return !failed.contains(name); });
    CLogger::Log(scenix::Format("[StreamingAssetCopier] 重试完成，仍有 {0} 个任务失败",
                                failedTaskNames.size()));
  } else {
    failedTaskNames = std::move(failed);
  }
  isCopyingFailed = true;

  // This counts names, while `worker.failed` counts tasks. On a first run with 2 failed tasks and
  // one unsubmitted bundle, all named differently, it is 3.
  const auto count = static_cast<int32_t>(failedTaskNames.size());
  const std::string names = scenix::Join({failedTaskNames.begin(), failedTaskNames.end()}, ", ");
  CLogger::LogErrorFormat("[StreamingAssetCopier] Worker报告有{0}个任务失败，失败任务列表: {1}",
                          {worker.failed, names});
  // `worker_total` can be taken from `Processed()` because `Evaluate` comes here only when that
  // equals the worker's total.
  Track("streaming_assets_copy_has_failed_tasks", {{"worker_failed", worker.failed},
                                                   {"worker_completed", worker.completed},
                                                   {"worker_total", worker.Processed()},
                                                   {"worker_skipped", worker.skipped},
                                                   {"failed_task_count", count},
                                                   {"is_retry", run.isRetry}});
  // The second event carries the logger's cached lines, so it is left out when caching is off.
  if (!CLogger::CacheEnabled) return;
  Track("streaming_assets_copy_failed_logs",
        {{"worker_failed_logs", CLogger::GetAllErrorLogsAsString(true)},
         {"failed_task_count", count},
         {"failed_task_names", names}});
}

void Copier::EndInSuccess(const Run& run) {
  const auto& worker = run.worker;
  if (run.isRetry) {
    failedTaskNames.clear();
    CLogger::Log("[StreamingAssetCopier] 重试成功，所有失败的任务都已成功完成");
  }
  isCopyingComplete = true;
  copyEndTime = static_cast<float>(scenix::Time::SinceStartup());
  copyDuration = copyEndTime - copyStartTime;
  // Of the three endings only this one stores the mark, so a failed run never records itself as
  // complete.
  scenix::Preferences::SetInt(CompleteKey(), 1);

  const auto completed = static_cast<float>(worker.completed);
  // A percentage: 30 completed of 40 submitted give 75. A run that submitted nothing still ends in
  // success but reports 0, which avoids dividing by zero.
  const float rate = totalCopyCount == 0 ? 0 : completed / static_cast<float>(totalCopyCount) * 100;
  // Seconds per file, so a larger `average_speed` means a slower run: 12 seconds for 48 files give
  // 0.25. It divides the duration of the whole run, not the time spent on single files, which
  // threads may copy side by side.
  const float secondsEach = worker.completed == 0 ? 0 : copyDuration / completed;
  Track("streaming_assets_copy_complete", {{"total_count", run.Count()},
                                           {"submitted_count", totalCopyCount},
                                           {"skipped_count", worker.skipped},
                                           {"completed_count", worker.completed},
                                           {"success_rate", rate},
                                           {"duration", copyDuration},
                                           {"average_speed", secondsEach},
                                           {"worker_total", worker.Processed()},
                                           {"worker_completed", worker.completed},
                                           {"worker_failed", worker.failed},
                                           {"worker_skipped", worker.skipped}});

  // The default for `values` lets the heading and the closing rule, which have no placeholders, go
  // the same way as the figures.
  const auto line = [](const std::string& text, const scenix::ValueList& values = {}) {
    CLogger::LogFormat("[StreamingAssetCopier] " + text, values);
  };
  line("========== 拷贝完成统计 ==========");
  line("包内资源版本: {0}", {GetStreamingLocalFilesVer()});
  line("检查资源数: {0}", {run.Count()});
  line("提交任务数: {0}", {totalCopyCount});
  line("跳过资源数: {0}", {worker.skipped});
  line("成功完成数: {0}", {worker.completed});
  line("成功率: {0:F1}%", {rate});
  line("总耗时: {0:F2}秒", {copyDuration});
  line("平均速度: {0:F3}秒/文件", {secondsEach});
  line("Worker统计 - 总任务:{0}, 完成:{1}, 失败:{2}, 跳过:{3}",
       {worker.Processed(), worker.completed, worker.failed, worker.skipped});
  line("=====================================");
}

}  // namespace Druv::Caching
