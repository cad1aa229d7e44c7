#include "net/services/ping_check.h"

#include <algorithm>

#include "engine/object/register.h"

namespace Druv::Script {

void PingCheck::Active(const std::string& _ip) {
  IPAddress = _ip;
  StartRoutine(CheckPing());
}

scenix::Routine PingCheck::CheckPing() {
  for (;;) {
    if (const auto time = ping ? ping->GetTime() : std::nullopt) {
      delayTime = static_cast<float>(*time);
    }
    ping.emplace(IPAddress.value_or(""));
    if (delayTime >= 0) TakeSample(delayTime);
    co_await scenix::Seconds(1);
  }
}

void PingCheck::TakeSample(float sample) {
  MaxPing = std::max(MaxPing, sample);
  if (MinPing == 0 || sample < MinPing) MinPing = sample;
  const auto count = static_cast<float>(++countNum);
  AvgPing = sample / count + (count - 1) * AvgPing / count;
}

PingCheck::pingData PingCheck::GetPingData() const {
  return {IPAddress, MaxPing, MinPing, AvgPing, countNum};
}

void PingCheck::Dispose() {
  StopAllRoutines();
  ping.reset();
  IPAddress.reset();
  MaxPing = MinPing = AvgPing = delayTime = 0;
  countNum = 0;
}

namespace {
using Data = PingCheck::pingData;
const auto kData = scenix::Register<Data>()
                       .Field<&Data::ip>()
                       .Field<&Data::maxPing>()
                       .Field<&Data::minPing>()
                       .Field<&Data::avgPing>()
                       .Field<&Data::count>();
const auto kCheck = scenix::Register<PingCheck, scenix::Component>()
                        .Field<&PingCheck::IPAddress>()
                        .Field<&PingCheck::MaxPing>()
                        .Field<&PingCheck::MinPing>()
                        .Field<&PingCheck::AvgPing>()
                        .Field<&PingCheck::countNum>()
                        .Field<&PingCheck::delayTime>()
                        .Method<&PingCheck::Active>()
                        .Method<&PingCheck::CheckPing>()
                        .Method<&PingCheck::GetPingData>()
                        .Method<&PingCheck::Dispose>();
}  // namespace

}  // namespace Druv::Script
