#pragma once

#include <string>

#include "engine/scene/component.h"
#include "net/dns/dns_config.h"
#include "net/dns/dns_entity.h"

namespace Kelvo::Network::DNS {

// A self-test of the kit that reports through the log. It sets the kit up anew, so it belongs in a
// test scene only.
class KelvoDNSExample : public scenix::Component {
 public:
  std::string _testUrl;  // both: the echo service's, unless the scene names others
  std::string _testPostUrl;
  bool _autoRunOnStart = true;

  void Start() override;
  void RunAllTests();
  static void Log(const std::string& message);

 private:
  static const bool kSteps;

  scenix::Routine RunTests();
  scenix::Routine TestBasicResolve();
  scenix::Routine TestGetRequest();
  scenix::Routine TestPostRequest();
  scenix::Routine TestDNSOnFailureStrategy();
  scenix::Routine TestDNSFixedIntervalStrategy();
  scenix::Routine TestCacheHit();
  scenix::Routine TestSwitchStrategy();

  scenix::RoutineHandle run_;
};

}  // namespace Kelvo::Network::DNS
