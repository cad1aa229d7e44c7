#include "net/services/ping_check.h"

#include <algorithm>

#include "engine/object/register.h"

namespace Druv::Script {

void PingCheck::Active(const std::string& _ip) {
  data_.ip = _ip;
  StartRoutine(CheckPing());
}

scenix::Routine PingCheck::CheckPing() {
  for (;;) {
    if (const auto time = ping ? ping->GetTime() : std::nullopt) {
      delayTime = static_cast<float>(*time);
    }
    ping.emplace(data_.ip.value_or(""));
    if (delayTime >= 0) TakeSample(delayTime);
    co_await scenix::Seconds(1);
  }
}

void PingCheck::TakeSample(float sample) {
  data_.maxPing = std::max(data_.maxPing, sample);
  if (data_.minPing == 0 || sample < data_.minPing) data_.minPing = sample;
  const auto count = static_cast<float>(++data_.count);
  data_.avgPing = sample / count + (count - 1) * data_.avgPing / count;
}

PingCheck::pingData PingCheck::GetPingData() const {
  return data_;
}

void PingCheck::Dispose() {
  StopAllRoutines();
  ping.reset();
  delayTime = 0;
  data_ = {};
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
                        .Method<&PingCheck::Active>()
                        .Method<&PingCheck::CheckPing>()
                        .Method<&PingCheck::GetPingData>()
                        .Method<&PingCheck::Dispose>();
}  // namespace

}  // namespace Druv::Script
