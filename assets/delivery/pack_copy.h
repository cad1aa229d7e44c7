#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "engine/frame/routine.h"

// What the savers of both stores do alike. Main thread.
namespace com::assetdelivery {

enum class CopyResult { Success = 0, Skipped = 1, Failed = 2 };

// How the bundles of one pack fared.
struct CopyCounts {
  explicit CopyCounts(size_t bundles);

  void Add(CopyResult result);
  double GetRate() const;  // percent; skipped bundles are no successes
  double GetSeconds() const;
  void LogSummary(std::string_view tag) const;

  const int32_t _totalTaskCount;
  const double _startTime;
  int32_t _successCount = 0;
  int32_t _skippedCount = 0;
  int32_t _failedCount = 0;
};

// Calls `copyNext` so many times: in each frame at least once and at most `batchSize` times, and
// not again once `budgetMs` have passed. It ends a frame after the last.
scenix::Routine CopyInFrames(int32_t count, int32_t batchSize, float budgetMs,
                             std::function<void()> copyNext);

}  // namespace com::assetdelivery
