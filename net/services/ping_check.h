#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "engine/scene/component.h"
#include "engine/web/ping.h"
#include "net/texts.h"

namespace Druv::Script {

// Pings one address once a second and keeps the statistics, in milliseconds. Each second counts the
// latest time, also when it isn't new, and 0 before the first answer; a failed ping counts nothing.
// Main thread.
class PingCheck : public scenix::Component {
 public:
  struct pingData {
    MaybeText ip;
    float maxPing = 0;
    float minPing = 0;
    float avgPing = 0;
    int32_t count = 0;
  };

  MaybeText IPAddress;
  float MaxPing = 0;
  float MinPing = 0;  // 0: none yet
  float AvgPing = 0;
  int32_t countNum = 0;
  float delayTime = 0;  // the latest time

  void Active(const std::string& _ip);
  scenix::Routine CheckPing();
  pingData GetPingData() const;
  void Dispose();  // stops, and forgets everything

 private:
  void TakeSample(float sample);

  std::optional<scenix::Ping> ping;
};

}  // namespace Druv::Script
