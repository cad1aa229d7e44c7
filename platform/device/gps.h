#pragma once

#include "engine/math/math.h"
#include "engine/scene/component.h"

namespace global {

enum class GPS_STATE { NONE = 1, READY, LOCATING, SUC, FAIL, TIMEOUT, NOT_ENABLE_BY_USER };

// One reading of where the phone is: add the component, call StartGPS before its first frame, and
// ask until it is finished. The location service runs on until StopGPS.
class GPS : public scenix::Component {
 public:
  void StartGPS();
  void StopGPS();
  bool IsFinished() const;
  bool IsSuc() const;
  scenix::Vector2 GetLatLng() const;  // degrees

  void Start() override;

  GPS_STATE m_state = GPS_STATE::NONE;

 private:
  scenix::Routine Locate();

  scenix::Vector2 m_v2LatLng{0};
};

}  // namespace global
