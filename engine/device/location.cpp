/*
 * Plays the phone's location service from the device's profile and the real clock. Start only
 * notes when the service will be ready; the status is worked out anew at each question, so a
 * changed profile counts at once.
 */
#include "engine/device/location.h"

#include <optional>

#include "engine/device/device.h"
#include "engine/frame/time.h"

namespace scenix {

namespace {

std::optional<double> readyAt;  // real time; none while stopped
Vector2 lastPosition{0};

Value Setting(std::string_view name) {
  const Value* value = Device::Profile().location.Find(name);
  return value == nullptr ? Value() : *value;
}

}  // namespace

bool Location::IsEnabledByUser() {
  return !Device::Profile().location.Empty();
}

// The profile's place is exact and never moves.
void Location::Start(float, float) {
  // Started at second 10 with a delay of 2.5, it is Initialising until 12.5. A second Start
  // doesn't push that back.
  if (!readyAt) readyAt = Time::SinceStartup() + Setting("delay").ToDouble();
}

void Location::Stop() {
  // Must come before the reset, as the position is taken from the profile only while Running.
  GetLastPosition();  // it is kept
  readyAt.reset();
}

Location::Status Location::GetStatus() {
  if (!readyAt) return Status::Stopped;
  if (Time::SinceStartup() < *readyAt) return Status::Initialising;
  return IsEnabledByUser() && !Setting("fails").ToBool() ? Status::Running : Status::Failed;
}

Vector2 Location::GetLastPosition() {
  if (GetStatus() == Status::Running) {
    lastPosition = Vector2(Setting("latitude").ToDouble(), Setting("longitude").ToDouble());
  }
  return lastPosition;
}

}  // namespace scenix
