#pragma once

#include "engine/math/math.h"

namespace scenix {

// The phone's location service. Main thread. What it finds is `location` in the device's profile:
//
//   {"latitude": 48.2, "longitude": 16.4, "delay": 2.5}    after so many real seconds
//   {"fails": true}                                        the player refused, or there is no fix
//
// Without that entry the player has switched it off.
class Location {
 public:
  enum class Status { Stopped, Initialising, Running, Failed };

  static bool IsEnabledByUser();
  // Both in metres. Nothing changes for a service that has been started already.
  static void Start(float accuracy, float updateDistance);
  static void Stop();
  static Status GetStatus();
  // Latitude and longitude in degrees as last found; 0 and 0 before that.
  static Vector2 GetLastPosition();
};

}  // namespace scenix
