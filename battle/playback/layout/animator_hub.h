#pragma once

#include <vector>

#include "engine/scene/component.h"

namespace scenix {
class Animator;
}

namespace Druv::Battle {

// The animators of an effect, which are frozen and released together.
class AnimatorHub : public scenix::Component {
 public:
  void SetSpeed(float speed);

  std::vector<scenix::Ref<scenix::Animator>> animators;  // entries may be empty
};

}  // namespace Druv::Battle
