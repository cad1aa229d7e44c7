/*
 * Takes one position from the phone's location service and reports how that went through m_state.
 * StartGPS only marks the component as ready; the engine's Start then launches the Locate routine,
 * which asks for the service, waits for it and ends in one of the finished states.
 */
#include "platform/device/gps.h"

#include "engine/device/location.h"
#include "engine/object/register.h"

namespace global {

using scenix::Location;
using enum GPS_STATE;

namespace {
constexpr float kAccuracy = 100;  // metres
constexpr float kUpdateDistance = 100;
constexpr int kTries = 5;  // of a second each
}  // namespace

void GPS::StartGPS() {
  m_state = READY;
}

// A reading under way ends too: it would take the stopped service for one that has found something.
void GPS::StopGPS() {
  StopAllRoutines();
  m_state = NONE;
  Location::Stop();
}

bool GPS::IsFinished() const {
  return m_state == SUC || m_state == FAIL || m_state == TIMEOUT || m_state == NOT_ENABLE_BY_USER;
}

bool GPS::IsSuc() const {
  return m_state == SUC;
}

scenix::Vector2 GPS::GetLatLng() const {
  return m_v2LatLng;
}

void GPS::Start() {
  // Without StartGPS before this point the state is still NONE and no reading begins.
  if (m_state != READY) return;
  m_state = LOCATING;
  StartRoutine(Locate());
}

scenix::Routine GPS::Locate() {
  if (!Location::IsEnabledByUser()) {
    m_state = NOT_ENABLE_BY_USER;
    co_return;
  }
  Location::Start(kAccuracy, kUpdateDistance);
  int tries = kTries;
  // The status is looked at before each wait, so a service that is ready early ends the loop
  // early.
  for (; Location::GetStatus() == Location::Status::Initialising && tries > 0; --tries) {
    co_await scenix::Seconds(1);
  }

  // Using up all five waits is a time-out, whatever the status is after the last one.
  if (tries == 0) {
    m_state = TIMEOUT;
  } else if (Location::GetStatus() == Location::Status::Failed) {
    m_state = FAIL;
  } else {
    m_v2LatLng = Location::GetLastPosition();
    m_state = SUC;
  }
}

namespace {

const bool kState = scenix::RegisterEnum<GPS_STATE, NONE, READY, LOCATING, SUC, FAIL, TIMEOUT,
                                         NOT_ENABLE_BY_USER>();

const auto kGps = scenix::Register<GPS, scenix::Component>()
                      .Field<&GPS::m_state>()
                      .Method<&GPS::StartGPS>()
                      .Method<&GPS::StopGPS>()
                      .Method<&GPS::IsFinished>()
                      .Method<&GPS::IsSuc>()
                      .Method<&GPS::GetLatLng>();

}  // namespace

}  // namespace global
