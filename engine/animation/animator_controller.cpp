/*
 * Gathers the clips that a controller's states use, and registers the controller with the types it
 * is built from. The registration is the initialisation of constants at namespace scope: nothing
 * here calls it or reads the constants afterwards. A controller holds parameters, states and
 * transitions; states hold transitions of their own, and these hold conditions, so each level has
 * its own entry below.
 */
#include "engine/animation/animator_controller.h"

#include <algorithm>

#include "engine/animation/animation_clip.h"
#include "engine/animation/animator.h"
#include "engine/object/register.h"

namespace scenix {

// Searches the clips found so far for each state, which keeps the order of first use without a
// second container. States with the clips run, none, idle, run give run, idle.
std::vector<Ref<AnimationClip>> AnimatorController::GetClips() const {
  std::vector<Ref<AnimationClip>> clips;
  for (const AnimatorState& state : states) {
    if (state.clip && std::find(clips.begin(), clips.end(), state.clip) == clips.end()) {
      clips.push_back(state.clip);
    }
  }
  return clips;
}

namespace {

using Type = AnimatorParameter::Type;
using Test = AnimatorCondition::Test;

// Both lists are written by hand, so an enumerator added to the header has to be added here as
// well.
const bool kTypes = RegisterEnum<Type, Type::Trigger, Type::Bool, Type::Int, Type::Float>();
const bool kTests = RegisterEnum<Test, Test::If, Test::IfNot, Test::Equals, Test::NotEqual,
                                 Test::Greater, Test::Less>();
const auto kInfo = Register<AnimatorStateInfo>()
                       .Field<&AnimatorStateInfo::nameHash>()
                       .Field<&AnimatorStateInfo::length>()
                       .Field<&AnimatorStateInfo::normalizedTime>();
const auto kBehaviour = Register<StateBehaviour, Asset>()
                            .Step<&StateBehaviour::OnStateEnter>()
                            .Step<&StateBehaviour::OnStateUpdate>()
                            .Step<&StateBehaviour::OnStateExit>();
const auto kParameter = Register<AnimatorParameter>()
                            .Field<&AnimatorParameter::name>()
                            .Field<&AnimatorParameter::type>()
                            .Field<&AnimatorParameter::value>();
const auto kCondition = Register<AnimatorCondition>()
                            .Field<&AnimatorCondition::parameter>()
                            .Field<&AnimatorCondition::test>()
                            .Field<&AnimatorCondition::value>();
const auto kAnimatorTransition = Register<AnimatorTransition>()
                                     .Field<&AnimatorTransition::to>()
                                     .Field<&AnimatorTransition::conditions>()
                                     .Field<&AnimatorTransition::exitTime>();
const auto kAnimatorState = Register<AnimatorState>()
                                .Field<&AnimatorState::name>()
                                .Field<&AnimatorState::clip>()
                                .Field<&AnimatorState::transitions>()
                                .Field<&AnimatorState::behaviours>()
                                .Field<&AnimatorState::speed>();
// The clips are registered as a property, not a field: they are worked out from `states` at each
// call of GetClips, so they can't fall out of step with it.
const auto kController = Register<AnimatorController, DataAsset>()
                             .Field<&AnimatorController::parameters>()
                             .Field<&AnimatorController::states>()
                             .Field<&AnimatorController::transitions>()
                             .Property<&AnimatorController::GetClips>("animationClips");

}  // namespace

}  // namespace scenix
