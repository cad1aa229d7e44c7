#pragma once

#include <cstdint>
#include <string>

#include "engine/scene/component.h"

namespace global {

// Shows how a shipped game would use the kit. Like its reports, all that it does ends in the log;
// it changes the kit's shared settings and belongs in a test scene only.
class KelvoDNSProductionExamples : public scenix::Component {
 public:
  void Start() override;

  void InitializeProductionEnvironment();
  void ProductionExample1_HttpGet();
  void ProductionExample2_HttpsGet();
  void ProductionExample3_Post();
  void ProductionExample4_BatchDownload();
  void ProductionExample5_ManualDNS();
  void ProductionExample6_DNSPrewarm();
  void ProductionExample7_ClearCache();

  static void HandleRequestError(const std::string& url, int64_t responseCode,
                                 const std::string& errorMsg);
  static void ReportErrorToAnalytics(const std::string& eventType, const std::string& url,
                                     const std::string& errorDetails);
  static void ReportDownloadStats(int32_t successCount, int32_t failureCount, int32_t totalCount);
};

}  // namespace global
