/*
 * Spreads a number of calls over frames, limited by count and by time, and tallies how they went.
 * A CopyCounts is made just before the copying, since its clock starts in the constructor, is fed
 * through Add and is logged at the end.
 */
#include "assets/delivery/pack_copy.h"

#include <algorithm>

#include "core/logging/log_help_base.h"
#include "engine/frame/time.h"

namespace com::assetdelivery {

using global::LogHelpBase;
using scenix::Format;
using scenix::Time;

CopyCounts::CopyCounts(size_t bundles)
    : _totalTaskCount(static_cast<int32_t>(bundles)), _startTime(Time::SinceStartup()) {}

void CopyCounts::Add(CopyResult result) {
  if (result == CopyResult::Success)
    ++_successCount;
  else if (result == CopyResult::Skipped)
    ++_skippedCount;
  else
    ++_failedCount;
}

double CopyCounts::GetRate() const {
  // The test avoids a division by zero. Of 10 bundles, 7 copied, 2 skipped and 1 failed give 70.
  return _totalTaskCount < 1 ? 0 : 100.0 * _successCount / _totalTaskCount;
}

double CopyCounts::GetSeconds() const {
  return Time::SinceStartup() - _startTime;
}

void CopyCounts::LogSummary(std::string_view tag) const {
  LogHelpBase::LogMessage(Format("{0} Total: {1} | Success: {2} | Skipped: {3} | Failed: {4}", tag,
                                 _totalTaskCount, _successCount, _skippedCount, _failedCount));
  LogHelpBase::LogMessage(
      Format("{0} Success Rate: {1:F2}% | Time: {2:F2}s", tag, GetRate(), GetSeconds()));
}

scenix::Routine CopyInFrames(int32_t count, int32_t batchSize, float budgetMs,
                             std::function<void()> copyNext) {
  while (count > 0) {
    const double deadline = Time::SinceStartup() + budgetMs / 1000;
    // A batch size of 0 or less becomes 1, so the loop still advances. Seven calls in batches of 3
    // take 3, 3 and 1, if time allows.
    int32_t left = std::clamp(batchSize, 1, count);
    do {
      copyNext();
      --count;
    } while (--left > 0 && Time::SinceStartup() < deadline);
    co_await scenix::NextFrame();
  }
}

}  // namespace com::assetdelivery
