#pragma once

#include <string>

#include "engine/base/event.h"
#include "engine/scene/component.h"

namespace Druv::Common {

// Passes on what the events of an animation clip say: the clip calls SenAnimEvent by name.
class AnimEvent : public scenix::Component {
 public:
  scenix::EventOf<void(const std::string& message)> animEvent;

  void SenAnimEvent(const std::string& msg);
};

}  // namespace Druv::Common
