#pragma once

#include "engine/scene/component.h"

namespace global {

// Shows one of its object's children, the variants of a loading screen, by the area that the player
// is in: child 0 for area 0 and when no answer comes in time, else child 1.
class LoadPrevewer : public scenix::Component {
 public:
  void Start() override;

 private:
  scenix::Routine Choose();
};

}  // namespace global
