/*
 * Works out from a pack's size after how many seconds it is late. Both limits use the same
 * Formula, a base plus a share per megabyte, held between a minimum and a maximum; Total and
 * NoProgress fill it from the config at each call, so a changed field counts at once. The rest
 * turns the same numbers into text for the log, and ValidateConfig checks the fields without
 * changing or refusing them.
 */
#include "assets/delivery/pad_timeouts.h"

#include <string_view>
#include <utility>

#include "engine/base/log.h"

namespace com::googlepad {

using scenix::Format;
using scenix::Log;
using Config = GooglePADTimeoutConfig;

namespace {

constexpr int64_t kMegabyte = 1 << 20;

float Megabytes(int64_t bytes) {
  return static_cast<float>(bytes) / kMegabyte;
}

// One of the two time-outs.
struct Formula {
  // Total and NoProgress fill these by position, so their order matters.
  float base, perMB, min, max;

  float Unclamped(float megabytes) const { return base + megabytes * perMB; }
  // Unlike std::clamp, this is defined for a min above max too: with 300 and 200, 250 gives 300
  // and 400 gives 200.
  float Clamped(float seconds) const { return seconds < min ? min : seconds > max ? max : seconds; }
  // With the defaults, 100 MB gives 600 + 500 = 1100 s in all and 240 + 150 = 390 s without
  // progress. The maximum is reached at 960 MB and at 240 MB.
  float Of(int64_t bytes) const { return bytes < 1 ? max : Clamped(Unclamped(Megabytes(bytes))); }

  std::string Summary() const {
    return Format(" Timeout Range: {0}s ~ {1}s ({2:F1}min ~ {3:F1}min)\n", min, max, min / 60,
                  max / 60) +
           Format("  Formula: Clamp({0} + MB×{1}, {2}, {3})", base, perMB, min, max);
  }
  // Doesn't go through Of, so a size of 0 shows the base, 600 s in all by default, and not the
  // maximum.
  std::string Steps(float megabytes) const {
    const float unclamped = Unclamped(megabytes);
    return Format("  Calculation: {0} + {1}×{2} = {3}s\n", base, megabytes, perMB, unclamped) +
           Format("  Clamped: Clamp({0:F1}, {1}, {2})\n", unclamped, min, max) +
           Format("  Result: {0}s ({1:F1}min)", Clamped(unclamped), Clamped(unclamped) / 60);
  }
  bool CheckRange(std::string_view name) const {
    if (min > max)
      Log::Error("[PAD Timeout Config Error] Min {0} timeout ({1}s) is greater than max ({2}s)",
                 name, min, max);
    return min <= max;
  }
  // A warning here doesn't make the config invalid. With base 100, minimum 120 and 1.5 s per MB,
  // packs below about 13.3 MB get the 120.
  void CheckBase(std::string_view name) const {
    if (base >= min) return;
    Log::Warning(
        "[PAD Timeout Config Warning] Base {0} timeout ({1}s) is less than minimum ({2}s), small "
        "files will use minimum value",
        name, base, min);
  }
};

Formula Total(const Config& config) {
  return {config.baseTotalSec, config.perMBTotalSec, config.minTotalSec, config.maxTotalSec};
}

Formula NoProgress(const Config& config) {
  return {config.baseNoProgSec, config.perMBNoProgSec, config.minNoProgSec, config.maxNoProgSec};
}

}  // namespace

float Config::CalculateTotalTimeout(int64_t sizeBytes) const {
  return Total(*this).Of(sizeBytes);
}

float Config::CalculateNoProgressTimeout(int64_t sizeBytes) const {
  return NoProgress(*this).Of(sizeBytes);
}

std::string Config::GetConfigSummary() const {
  return "[PAD Timeout Config - Global Balanced]\nTotal" + Total(*this).Summary() +
         "\nNo Progress" + NoProgress(*this).Summary();
}

std::string Config::GetCalculationExamples() const {
  std::string text = "[Timeout Calculation Examples]\n";
  for (const int megabytes : {50, 100, 300, 500, 1000}) {
    const float total = CalculateTotalTimeout(megabytes * kMegabyte);
    const float noProgress = CalculateNoProgressTimeout(megabytes * kMegabyte);
    text += Format("\n{0}MB Asset Pack:\n", megabytes);
    text += Format("  Total Timeout: {0}s ({1:F1}min)\n", total, total / 60);
    text += Format("  No Progress: {0}s ({1:F1}min)\n", noProgress, noProgress / 60);
  }
  return text;
}

std::string Config::GetDetailedCalculation(float exampleMB) const {
  return Format(
      "[Detailed Calculation for {0}MB Asset Pack]\n\nTotal Timeout:\n{1}\n\nNo Progress "
      "Timeout:\n{2}",
      exampleMB, Total(*this).Steps(exampleMB), NoProgress(*this).Steps(exampleMB));
}

std::string Config::EstimateDownloadTime(int64_t sizeBytes) const {
  constexpr std::pair<std::string_view, float> kKilobytesPerSecond[] = {
      {"Very Fast (5MB/s):   ", 5 * 1024}, {"Fast (2MB/s):        ", 2 * 1024},
      {"Normal (1MB/s):      ", 1024},     {"Slow (500KB/s):      ", 500},
      {"Very Slow (200KB/s): ", 200},      {"Extremely Slow (100KB/s): ", 100},
      {"Ultra Slow (50KB/s): ", 50}};
  const float megabytes = Megabytes(sizeBytes);
  std::string text = Format("[Estimated Download Time for {0:F1}MB]\n", megabytes);
  // Megabytes become kilobytes, then seconds, then minutes: 100 MB at 50 KB/s is 102400 / 50 / 60,
  // about 34.1 min.
  for (const auto& [name, speed] : kKilobytesPerSecond)
    text += Format("{0}{1:F1}min\n", name, megabytes * 1024 / speed / 60);
  return text + Format("\nCurrent Total Timeout: {0:F1}min", CalculateTotalTimeout(sizeBytes) / 60);
}

void Config::ValidateConfig() const {
  // Both checks run before their results are joined; calling them inside the && would drop the
  // second message when the first check fails.
  const bool isTotalValid = Total(*this).CheckRange("total");
  const bool isNoProgressValid = NoProgress(*this).CheckRange("no-progress");
  Total(*this).CheckBase("total");
  NoProgress(*this).CheckBase("no-progress");
  if (isTotalValid && isNoProgressValid)
    Log::Info("[PAD Timeout Config] Validation passed! ✓\n" + GetConfigSummary());
}

void Config::PrintExamples() const {
  Log::Info(GetCalculationExamples());
}

}  // namespace com::googlepad
