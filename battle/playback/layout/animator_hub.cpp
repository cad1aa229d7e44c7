/*
 * Writes one speed to each animator in the list, passing over empty entries, so that a group
 * authored with gaps can still be slowed or stopped as one.
 */
#include "battle/playback/layout/animator_hub.h"

#include "engine/animation/animator.h"
#include "engine/object/register.h"

namespace Druv::Battle {

using namespace scenix;

void AnimatorHub::SetSpeed(float speed) {
  for (const auto& animator : animators) {
    if (animator) animator->speed = speed;
  }
}

namespace {
const auto kAnimatorHub = Register<AnimatorHub, Component>()
                              .Method<&AnimatorHub::SetSpeed>()
                              .Field<&AnimatorHub::animators>();
}  // namespace

}  // namespace Druv::Battle
