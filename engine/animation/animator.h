#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/animation/animated.h"
#include "engine/animation/animator_controller.h"
#include "engine/base/event.h"

namespace scenix {

// The skeleton that a model's clips are made for.
class Avatar : public DataAsset {};

// Goes through the states of a controller and plays their clips on its object, in scaled time. It
// takes at most one transition in a frame, at once: poses are not blended. Disabled, it forgets its
// state and parameters.
class Animator : public Animated {
 public:
  Animator() noexcept : Animated(Stage::Animators) {}

  Ref<AnimatorController> controller;
  Ref<Avatar> avatar;
  float speed = 1;

  Event<> moved;     // in each frame, after the pose
  Event<int> posed;  // then, with the layer: the time to correct the pose

  // Names that the controller lacks are ignored, and read as 0 and false.
  void SetTrigger(std::string_view name) { Set(name, 1); }
  void ResetTrigger(std::string_view name) { Set(name, 0); }
  void SetBool(std::string_view name, bool value) { Set(name, value); }
  void SetInteger(std::string_view name, int32_t value) { Set(name, value); }
  void SetFloat(std::string_view name, float value) { Set(name, value); }
  bool GetBool(std::string_view name) { return Get(name) != 0; }  // also of a waiting trigger
  int32_t GetInteger(std::string_view name) { return static_cast<int32_t>(Get(name)); }
  float GetFloat(std::string_view name) { return static_cast<float>(Get(name)); }

  static int32_t StringToHash(std::string_view name) noexcept;

  // Goes to a state, which is entered in the animator's next turn. An unknown one is ignored.
  void Play(std::string_view state, float normalizedTime = 0);
  void Play(int32_t stateHash, float normalizedTime = 0);
  AnimatorStateInfo GetCurrentState();

  // For a timeline that poses the object in this frame: the states go on without showing.
  void LeavePose() noexcept { isPosedByOther_ = true; }

  void OnDisable() override;

 protected:
  void OnEnd() override;

 private:
  static constexpr size_t kNone = SIZE_MAX;

  // The controller, with this animator's own values made for it. Null without one.
  const AnimatorController* Follow();
  void Forget();
  double* FindValue(std::string_view name);
  void Set(std::string_view name, double value);
  double Get(std::string_view name);

  void Advance() override;
  bool TakeTransition(const std::vector<AnimatorTransition>& transitions, bool allowsSelf);
  bool Holds(const AnimatorCondition& condition);
  void Enter();
  template <auto Callback>
  void Tell(size_t state, AnimatorStateInfo info);

  Ref<AnimatorController> followed_;
  std::vector<double> values_;                                // by parameter
  std::vector<std::vector<Ref<StateBehaviour>>> behaviours_;  // by state, once it was entered
  size_t state_ = 0;
  double time_ = 0;         // seconds in the state
  bool isEntering_ = true;  // the state's behaviours haven't been told yet
  size_t entered_ = kNone;  // the state whose behaviours were told last
  AnimatorStateInfo enteredInfo_;
  bool isPosedByOther_ = false;
};

}  // namespace scenix
