#pragma once

#include <cstdint>
#include <string>

namespace com::googlepad {

struct PackTimeouts {
  float totalSec;
  float noProgressSec;
};

// After how many seconds a pack is reported as late, by its size: in all, and without progress.
struct GooglePADTimeoutConfig {
  static GooglePADTimeoutConfig Default() { return {}; }

  // A pack of unknown size, below 1, gets the most.
  float CalculateTotalTimeout(int64_t sizeBytes) const;
  float CalculateNoProgressTimeout(int64_t sizeBytes) const;

  // For developers who tune it. The last two write to the log.
  std::string GetConfigSummary() const;
  std::string GetCalculationExamples() const;
  std::string GetDetailedCalculation(float exampleMB) const;
  std::string EstimateDownloadTime(int64_t sizeBytes) const;
  void ValidateConfig() const;
  void PrintExamples() const;

  float baseTotalSec = 600;
  float perMBTotalSec = 5;
  float minTotalSec = 300;
  float maxTotalSec = 5400;
  float baseNoProgSec = 240;
  float perMBNoProgSec = 1.5f;
  float minNoProgSec = 120;
  float maxNoProgSec = 600;
};

}  // namespace com::googlepad
