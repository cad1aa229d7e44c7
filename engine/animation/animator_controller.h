#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/asset/asset.h"
#include "engine/scene/stored.h"

namespace scenix {

class AnimationClip;
class Animator;

struct AnimatorStateInfo {
  int32_t nameHash = 0;
  float length = 0;          // seconds
  float normalizedTime = 0;  // 1 at the end of the first pass; it counts on
};

// Game code that runs with a state. Each animator has a copy of its own, with the stored fields of
// the controller's. Errors in the callbacks are logged.
class StateBehaviour : public Asset {
 public:
  virtual void OnStateEnter(Ref<Animator>, const AnimatorStateInfo&) {}
  virtual void OnStateUpdate(Ref<Animator>, const AnimatorStateInfo&) {}  // in each frame
  virtual void OnStateExit(Ref<Animator>, const AnimatorStateInfo&) {}
};

struct AnimatorParameter {
  // A trigger is a flag that the transition which uses it clears.
  enum class Type { Trigger, Bool, Int, Float };

  std::string name;
  Type type = Type::Trigger;
  double value = 0;  // to begin with
};

struct AnimatorCondition {
  enum class Test { If, IfNot, Equals, NotEqual, Greater, Less };

  std::string parameter;
  Test test = Test::If;
  double value = 0;
};

// Taken when all its conditions hold and the state has reached `exitTime`.
struct AnimatorTransition {
  std::string to;
  std::vector<AnimatorCondition> conditions = {};
  float exitTime = 0;  // normalised
};

struct AnimatorState {
  std::string name;
  Ref<AnimationClip> clip = {};  // a state without one takes a second
  std::vector<AnimatorTransition> transitions = {};
  std::vector<Ref<StateBehaviour>> behaviours = {};
  float speed = 1;
};

// The states of an animator and the ways between them. Clips and behaviours may be written in place
// in its text.
class AnimatorController : public DataAsset, public PartOwner {
 public:
  std::vector<AnimatorParameter> parameters;
  std::vector<AnimatorState> states;            // an animator begins in the first
  std::vector<AnimatorTransition> transitions;  // from any other state; tried first

  // Each once, in the order of the states.
  std::vector<Ref<AnimationClip>> GetClips() const;

 protected:
  void OnEnd() override { EndParts(); }
};

}  // namespace scenix
