/*
 * Runs a state machine: named parameters feed the conditions of transitions, and the current state
 * plays its clip and tells its behaviours of entry, update and exit. In a frame, Advance enters a
 * waiting state, moves the time, poses, updates and then looks for a transition. Access to
 * parameters and states goes through Follow, which starts over when the controller has been
 * replaced. state_ is the state to play and entered_ the one whose behaviours were told of their
 * entry, so the two can differ between Play and Enter.
 */
#include "engine/animation/animator.h"

#include <algorithm>
#include <utility>

#include "engine/animation/animation_clip.h"
#include "engine/animation/applied_handler.h"
#include "engine/base/guard.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace scenix {

namespace {

// Never 0, because times are divided by it. A state without a clip, or with an empty one, counts
// as one second long.
float LengthOf(const AnimatorState& state) {
  const float length = state.clip ? state.clip->GetLength() : 0;
  return length > 0 ? length : 1;
}

// Walks from the behaviour's own class up through its bases and copies the stored fields.
// Everything else starts as the class creates it. Forget destroys the copies.
Ref<StateBehaviour> CopyOf(StateBehaviour& original) {
  Object* copy = original.GetClass()->CreateObject();
  for (const Class* type = original.GetClass(); type != nullptr; type = type->GetBase()) {
    for (const FieldInfo& field : type->GetFields()) {
      if (field.isStored) field.Set(copy, field.Get(static_cast<Object*>(&original)));
    }
  }
  return static_cast<StateBehaviour*>(copy);
}

}  // namespace

// std::hash promises equal results only within one run of the program, so these numbers are for
// comparing and not for saving.
int32_t Animator::StringToHash(std::string_view name) noexcept {
  return static_cast<int32_t>(std::hash<std::string_view>()(name));
}

const AnimatorController* Animator::Follow() {
  if (controller != followed_) {
    Forget();
    followed_ = controller;
  }
  const AnimatorController* current = controller.Get();
  if (current == nullptr) return nullptr;
  // Adds start values just for parameters that have none yet: all of them after Forget, or the new
  // ones when the controller has grown. Values already set stay.
  while (values_.size() < current->parameters.size()) {
    values_.push_back(current->parameters[values_.size()].value);
  }
  // Keeps the index valid when states have been removed. With no states it is 0 and still not
  // usable, so callers test for an empty list.
  if (state_ >= current->states.size()) state_ = 0;
  return current;
}

void Animator::Forget() {
  // The member is emptied before anything is destroyed, so code that runs during the destruction
  // finds no half-destroyed list.
  for (const auto& ofState : std::exchange(behaviours_, {})) {
    for (const Ref<StateBehaviour>& behaviour : ofState) DestroyImmediate(behaviour);
  }
  values_.clear();
  state_ = 0;
  time_ = 0;
  isEntering_ = true;
  entered_ = kNone;
}

void Animator::OnDisable() {
  Animated::OnDisable();
  Forget();
}

void Animator::OnEnd() {
  Animated::OnEnd();
  Forget();
}

// The pointer leads into values_, which Follow can extend or clear, so it must be used before the
// next call.
double* Animator::FindValue(std::string_view name) {
  const AnimatorController* current = Follow();
  for (size_t i = 0; current != nullptr && i < current->parameters.size(); ++i) {
    if (current->parameters[i].name == name) return &values_[i];
  }
  return nullptr;
}

void Animator::Set(std::string_view name, double value) {
  if (double* place = FindValue(name)) *place = value;
}

double Animator::Get(std::string_view name) {
  const double* place = FindValue(name);
  return place == nullptr ? 0 : *place;
}

void Animator::Play(std::string_view state, float normalizedTime) {
  Play(StringToHash(state), normalizedTime);
}

// Only chooses the state; its behaviours hear of it in Enter. A normalizedTime of 0.5 in a state
// of 2 seconds starts at 1. A hash that no state has changes nothing.
void Animator::Play(int32_t stateHash, float normalizedTime) {
  const AnimatorController* current = Follow();
  for (size_t i = 0; current != nullptr && i < current->states.size(); ++i) {
    if (StringToHash(current->states[i].name) != stateHash) continue;
    state_ = i;
    time_ = normalizedTime * LengthOf(current->states[i]);
    isEntering_ = true;
    return;
  }
}

AnimatorStateInfo Animator::GetCurrentState() {
  const AnimatorController* current = Follow();
  if (current == nullptr || current->states.empty()) return {};
  const AnimatorState& state = current->states[state_];
  const float length = LengthOf(state);
  return {StringToHash(state.name), length, static_cast<float>(time_ / length)};
}

void Animator::Advance() {
  // The flag holds for one frame and is cleared even if nothing else happens. It holds back the
  // clip's values and events, while time and transitions go on.
  const bool poses = !std::exchange(isPosedByOther_, false);
  const AnimatorController* current = Follow();
  if (current == nullptr || current->states.empty()) return;
  if (isEntering_) Enter();
  // A behaviour or an event can do anything to the animator.
  const auto goesOn = [&] { return IsActiveAndEnabled() && Follow() == current && !isEntering_; };
  // If OnStateEnter called Play, the state it chose is entered in the next frame.
  if (!goesOn()) return;

  const AnimatorState& state = current->states[state_];
  const double from = time_;
  time_ += Time::Delta() * speed * state.speed;
  // Stored because Play overwrites state_ and time_, while OnStateExit must still report how far
  // the old state had come.
  enteredInfo_ = GetCurrentState();
  if (poses && state.clip) state.clip->Play(GetSceneObject(), from, time_);
  if (goesOn()) Tell<&StateBehaviour::OnStateUpdate>(state_, enteredInfo_);
  if (!goesOn()) return;

  // The controller's transitions go first and can't restart the state that is playing; those of
  // the state itself can.
  if (TakeTransition(current->transitions, false) ||
      TakeTransition(current->states[state_].transitions, true)) {
    Enter();
  }
  RaiseGuarded(moved);
  RaiseGuarded(posed, 0);
}

bool Animator::TakeTransition(const std::vector<AnimatorTransition>& transitions, bool allowsSelf) {
  const auto holds = [this](const AnimatorCondition& condition) { return Holds(condition); };
  for (const AnimatorTransition& transition : transitions) {
    // The time is in lengths of the state and counts on past 1. An exit time of 1 with a clip of
    // 0.5 seconds means half a second at normal speed.
    if (enteredInfo_.normalizedTime < transition.exitTime) continue;
    if (!allowsSelf && transition.to == controller->states[state_].name) continue;
    if (!std::ranges::all_of(transition.conditions, holds)) continue;
    // Triggers are used up only here, once all conditions hold. One that still waits for another
    // condition stays set for later frames.
    for (const AnimatorParameter& parameter : controller->parameters) {
      const bool isUsed = std::ranges::count(transition.conditions, parameter.name,
                                             &AnimatorCondition::parameter) != 0;
      if (isUsed && parameter.type == AnimatorParameter::Type::Trigger)
        ResetTrigger(parameter.name);
    }
    Play(transition.to);
    // Play leaves the flag unset when no state has that name. Such a transition enters nothing,
    // yet ends the search in this list.
    return isEntering_;
  }
  return false;
}

bool Animator::Holds(const AnimatorCondition& condition) {
  // An unknown parameter reads as 0, so IfNot holds for it and If doesn't.
  const double value = Get(condition.parameter);
  switch (condition.test) {
    using enum AnimatorCondition::Test;
    case If:
      return value != 0;
    case IfNot:
      return value == 0;
    case Equals:
      return value == condition.value;
    case NotEqual:
      return value != condition.value;
    case Greater:
      return value > condition.value;
    case Less:
      return value < condition.value;
  }
  return false;
}

void Animator::Enter() {
  if (entered_ != kNone) {
    // entered_ is cleared before the behaviours are called, so an exit is told once even if they
    // cause another change.
    Tell<&StateBehaviour::OnStateExit>(std::exchange(entered_, kNone), enteredInfo_);
  }
  // OnStateExit may have disabled the animator, replaced its controller or called Play, so all is
  // looked up again. The state entered is the one chosen last.
  const AnimatorController* current = Follow();
  if (current == nullptr || current->states.empty() || !IsActiveAndEnabled()) return;
  isEntering_ = false;
  entered_ = state_;
  enteredInfo_ = GetCurrentState();
  if (behaviours_.size() <= state_) behaviours_.resize(state_ + 1);
  // Copies are made on the first entry and kept until Forget, so a behaviour's fields last from
  // one entry to the next.
  if (behaviours_[state_].empty()) {
    for (const Ref<StateBehaviour>& behaviour : current->states[state_].behaviours) {
      if (behaviour) behaviours_[state_].push_back(CopyOf(*behaviour));
    }
  }
  Tell<&StateBehaviour::OnStateEnter>(state_, enteredInfo_);
}

// Both sizes are tested in each round because a callback can lead to Forget, which empties the
// lists. The info is passed by value because enteredInfo_ can change meanwhile.
template <auto Callback>
void Animator::Tell(size_t state, AnimatorStateInfo info) {
  for (size_t i = 0; state < behaviours_.size() && i < behaviours_[state].size(); ++i) {
    if (StateBehaviour* behaviour = behaviours_[state][i].Get()) {
      Guard([&] { (behaviour->*Callback)(this, info); }, this);
    }
  }
}

namespace {
const auto kAvatar = Register<Avatar, DataAsset>();
const auto kAnimator = Register<Animator, Component>()
                           .Field<&Animator::controller>()
                           .Field<&Animator::avatar>()
                           .Field<&Animator::speed>()
                           .Method<&Animator::SetTrigger>()
                           .Method<&Animator::ResetTrigger>()
                           .Method<&Animator::SetBool>()
                           .Method<&Animator::SetInteger>()
                           .Method<&Animator::SetFloat>()
                           .Method<&Animator::GetBool>()
                           .Method<&Animator::GetInteger>()
                           .Method<&Animator::GetFloat>()
                           .Method<&Animator::StringToHash>()
                           .Method<Overload<void(std::string_view, float)>(&Animator::Play)>(0.f)
                           .Method<Overload<void(int32_t, float)>(&Animator::Play)>(0.f)
                           .Method<&Animator::GetCurrentState>();
const auto kAppliedHandler = Extend<AnimationAppliedHandler>()
                                 .Step<&AnimationAppliedHandler::OnDidApplyAnimationProperties>();
}  // namespace

}  // namespace scenix
