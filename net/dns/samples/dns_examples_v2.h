#pragma once

#include "engine/scene/component.h"

namespace global {

// Shows the use of KelvoScenixProxyApi step by step, through the log; a test scene binds the steps
// to buttons. They change the kit's shared settings.
class KelvoDNSExamplesV2 : public scenix::Component {
 public:
  void Start() override;

  void InitializeProduction();
  void InitializeCustom();
  void Example1_HttpGet();
  void Example2_HttpsGet();
  void Example3_PostForm();
  void Example4_DNSDisable();
  void Example5_DNSFixedInterval();
  void Example6_DNSOnFailure();
  void Example7_PrintMappings();
  void Example8_ClearCache();
  void Example9_BatchDownload();
  void Example10_ChangeLogLevel();
  void TestAllLogLevels();
};

}  // namespace global
