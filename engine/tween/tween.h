#pragma once

#include <memory>
#include <string_view>

#include "engine/base/delegate.h"
#include "engine/math/math.h"
#include "engine/scene/transform.h"

namespace scenix {

enum class Ease { Linear, InQuad, OutQuad, InOutQuad, OutQuart, OutBack };

// How far a move has come after the share `t` of its time. OutBack passes 1 before it arrives.
float Eased(Ease ease, float t) noexcept;

// A value that goes from 0 to 1 over some seconds, a step in each frame's update. It runs by
// itself, whether or not its caller keeps it:
//
//   Tween.Scale(icon, {1, 1, 1}, 0.2):SetEase(Ease.OutBack):OnComplete(done)       -- in Lua
//
// It ends without a word when it is killed or its owner or the game of a callback is gone, and with
// a log line when one of its callbacks fails. Main thread.
class Tween : public std::enable_shared_from_this<Tween> {
 public:
  using Handle = SharedRef<Tween>;
  // The kept object that runs them all.
  static constexpr std::string_view kRootName = "Tweens";

  // `step` gets the eased value, the last time exactly 1. Without an owner it runs to its end.
  static Handle Run(Ref<Object> owner, float seconds, Delegate<void(float)> step);
  static Handle CallAfter(Ref<Object> owner, float seconds, Delegate<void()> call);

  // From where the target is now. They throw NullReference for an absent one.
  static Handle Move(Ref<Transform> target, const Vector3& to, float seconds);
  static Handle LocalMove(Ref<Transform> target, const Vector3& to, float seconds);
  static Handle LocalMoveX(Ref<Transform> target, float to, float seconds);
  static Handle LocalMoveY(Ref<Transform> target, float to, float seconds);
  static Handle Scale(Ref<Transform> target, const Vector3& to, float seconds);
  static Handle LookAt(Ref<Transform> target, const Vector3& point, float seconds);

  // Those of the owner and, for a scene object, of its components.
  static void KillAll(Ref<Object> owner);

  Handle SetEase(Ease ease);  // OutQuad unless set
  Handle UseRealTime();       // whatever the time scale
  Handle OnStep(Delegate<void()> call);
  Handle OnComplete(Delegate<void()> call);

  void Kill() noexcept { running_ = false; }
  bool IsRunning() const noexcept { return running_; }

 private:
  friend class TweenRunner;

  void Advance();

  Ref<Object> owner_;
  float seconds_ = 0;
  float elapsed_ = 0;
  Ease ease_ = Ease::OutQuad;
  bool realTime_ = false;
  bool running_ = false;
  Delegate<void(float)> step_;
  Delegate<void()> stepped_;
  Delegate<void()> completed_;
};

}  // namespace scenix
