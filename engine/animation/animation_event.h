#pragma once

#include <cstdint>
#include <string>

#include "engine/object/ref.h"

namespace scenix {

class SceneObject;

// A call by name that a clip or a timeline makes when its time has come.
struct AnimationEvent {
  float time = 0;  // seconds
  std::string functionName;
  std::string stringParameter = {};
  float floatParameter = 0;
  int32_t intParameter = 0;

  // Calls the registered method of that name on each component of `receiver` that has one. The
  // method takes nothing, the event itself, or the parameter of its argument's type. Errors in it
  // are logged, and so is an event that nobody takes.
  void SendTo(const Ref<SceneObject>& receiver) const;
};

}  // namespace scenix
