/*
 * Changes values over time through tweens, which one hidden component advances in its update. The
 * starters all come down to Run, which fills in a tween and puts it on the runner's list; the
 * setters then adjust it through the returned handle, in time for the first step, as Run itself
 * takes none. A tween that ends is only marked by running_. The runner clears and drops it after
 * its loop, so callbacks may start or kill tweens while the list is being walked.
 */
#include "engine/tween/tween.h"

#include <utility>
#include <vector>

#include "engine/base/guard.h"
#include "engine/frame/time.h"
#include "engine/math/rotation.h"
#include "engine/math/scalar.h"
#include "engine/object/register.h"
#include "engine/scene/scene_object.h"

namespace scenix {

class TweenRunner final : public Component {
 public:
  static TweenRunner& Get() {
    // Made at first use, and again should the old one have been destroyed. Its object outlives
    // scene changes, and the tweens with it.
    if (!instance) {
      const Ref<SceneObject> root = SceneObject::Create(Tween::kRootName);
      root->KeepAcrossScenes();
      instance = root->AddComponent<TweenRunner>();
    }
    return *instance;
  }

  void Update() override {
    // Those that a callback starts take their first step in the next frame.
    for (size_t i = 0, count = tweens.size(); i < count; ++i) {
      // A copy, since a callback that starts a tween may make the vector move its elements.
      const Tween::Handle tween = tweens[i];
      // A tween whose callback threw is ended, or it would throw again in each frame.
      if (!Guard([&] { tween->Advance(); }, tween->owner_.Get())) tween->Kill();
    }
    std::erase_if(tweens, [](const Tween::Handle& tween) {
      if (tween->running_) return false;
      *tween = Tween();  // a handle that is kept doesn't keep the callbacks
      return true;
    });
  }

  void OnDestroy() override {
    // Handles may outlive the runner; what they hold is reset, so that they let go of the
    // callbacks.
    for (const Tween::Handle& tween : tweens) *tween = Tween();
  }

  static inline Ref<TweenRunner> instance;
  std::vector<Tween::Handle> tweens;
};

namespace {

// Blends what `Get` reads now into `to`, through `Set`.
template <auto Get, auto Set>
Tween::Handle Blend(Ref<Transform> target, const Vector3& to, float seconds) {
  // The start is read here, as the tween is made, and not at its first step. At 1 `to` is set as
  // it is, free of rounding.
  return Tween::Run(target, seconds, [=, from = ((*target).*Get)()](float t) {
    ((*target).*Set)(t == 1 ? to : LerpUnclamped(from, to, t));
  });
}

Tween::Handle MoveAlong(int axis, Ref<Transform> target, float to, float seconds) {
  return Tween::Run(target, seconds, [=, from = target->GetLocalPosition()[axis]](float t) {
    // Read anew in each step and changed on one axis only, so that tweens along x and y can run on
    // the same target together.
    Vector3 position = target->GetLocalPosition();
    position[axis] = t == 1 ? to : LerpUnclamped(from, to, t);
    target->SetLocalPosition(position);
  });
}

const bool kEases = RegisterEnum<Ease, Ease::Linear, Ease::InQuad, Ease::OutQuad, Ease::InOutQuad,
                                 Ease::OutQuart, Ease::OutBack>();
const auto kRunner = Register<TweenRunner, Component>();
const auto kTween = Register<Tween>()
                        .Method<&Tween::Run>()
                        .Method<&Tween::CallAfter>()
                        .Method<&Tween::Move>()
                        .Method<&Tween::LocalMove>()
                        .Method<&Tween::LocalMoveX>()
                        .Method<&Tween::LocalMoveY>()
                        .Method<&Tween::Scale>()
                        .Method<&Tween::LookAt>()
                        .Method<&Tween::KillAll>()
                        .Method<&Tween::SetEase>()
                        .Method<&Tween::UseRealTime>()
                        .Method<&Tween::OnStep>()
                        .Method<&Tween::OnComplete>()
                        .Method<&Tween::Kill>()
                        .Method<&Tween::IsRunning>();

}  // namespace

float Eased(Ease ease, float t) noexcept {
  // All curves go from 0 at 0 to 1 at 1, but OutBack passes 1 on its way: at 0.5 it gives about
  // 1.088. That is why the blends use LerpUnclamped.
  constexpr float kOvershoot = 1.70158f;  // a tenth beyond the end
  const float rest = 1 - t;
  switch (ease) {
    case Ease::Linear:
      break;
    case Ease::InQuad:
      return t * t;
    case Ease::OutQuad:
      return 1 - rest * rest;
    case Ease::InOutQuad:
      // Two halves that meet at 0.5: 0.25 gives 0.125, and 0.75 gives 0.875.
      return t < 0.5f ? 2 * t * t : 1 - 2 * rest * rest;
    case Ease::OutQuart:
      return 1 - rest * rest * rest * rest;
    case Ease::OutBack:
      return 1 - rest * rest * ((kOvershoot + 1) * rest - kOvershoot);
  }
  return t;
}

Tween::Handle Tween::Run(Ref<Object> owner, float seconds, Delegate<void(float)> step) {
  auto tween = std::make_shared<Tween>();
  tween->owner_ = owner;
  tween->seconds_ = seconds;
  tween->step_ = std::move(step);
  tween->running_ = true;
  TweenRunner::Get().tweens.push_back(tween);
  return tween;
}

Tween::Handle Tween::CallAfter(Ref<Object> owner, float seconds, Delegate<void()> call) {
  // With an empty step nothing happens until the time is up. If the owner ends first, the call is
  // never made.
  return Run(owner, seconds, {})->OnComplete(std::move(call));
}

Tween::Handle Tween::Move(Ref<Transform> target, const Vector3& to, float seconds) {
  return Blend<&Transform::GetPosition, &Transform::SetPosition>(target, to, seconds);
}

Tween::Handle Tween::LocalMove(Ref<Transform> target, const Vector3& to, float seconds) {
  return Blend<&Transform::GetLocalPosition, &Transform::SetLocalPosition>(target, to, seconds);
}

Tween::Handle Tween::LocalMoveX(Ref<Transform> target, float to, float seconds) {
  return MoveAlong(0, target, to, seconds);
}

Tween::Handle Tween::LocalMoveY(Ref<Transform> target, float to, float seconds) {
  return MoveAlong(1, target, to, seconds);
}

Tween::Handle Tween::Scale(Ref<Transform> target, const Vector3& to, float seconds) {
  return Blend<&Transform::GetLocalScale, &Transform::SetLocalScale>(target, to, seconds);
}

Tween::Handle Tween::LookAt(Ref<Transform> target, const Vector3& point, float seconds) {
  // Both rotations are fixed at the start, so the target turns to where the point lay from its
  // position then, even if it moves meanwhile.
  const Quaternion from = target->GetRotation();
  const Quaternion to = LookRotation(point - target->GetPosition());
  return Run(target, seconds, [=](float t) { target->SetRotation(Slerp(from, to, t)); });
}

void Tween::KillAll(Ref<Object> owner) {
  // Looks at the instance directly, as Get would create a runner just to find it empty.
  if (!owner || !TweenRunner::instance) return;
  for (const Handle& tween : TweenRunner::instance->tweens) {
    const auto* component = dynamic_cast<const Component*>(tween->owner_.Get());
    // A scene object also stands for its components: killing by the object ends the tweens that
    // they own, but killing by a component leaves those of the object.
    if (tween->owner_ == owner || (component != nullptr && component->GetSceneObject() == owner)) {
      tween->Kill();
    }
  }
}

Tween::Handle Tween::SetEase(Ease ease) {
  // Counts from the next step on. Changed midway, it makes the value jump to the new curve, as
  // elapsed_ stays.
  ease_ = ease;
  return shared_from_this();
}

Tween::Handle Tween::UseRealTime() {
  realTime_ = true;
  return shared_from_this();
}

Tween::Handle Tween::OnStep(Delegate<void()> call) {
  stepped_ = std::move(call);
  return shared_from_this();
}

Tween::Handle Tween::OnComplete(Delegate<void()> call) {
  completed_ = std::move(call);
  return shared_from_this();
}

void Tween::Advance() {
  // An id other than 0 with an empty reference means that the owner has ended. A tween that was
  // given no owner has the id 0 and runs on.
  if (owner_.GetInstanceId() != 0 && !owner_) Kill();
  if (step_.HasEnded() || stepped_.HasEnded() || completed_.HasEnded()) Kill();
  if (!running_) return;
  elapsed_ += realTime_ ? Time::UnscaledDelta() : Time::Delta();
  // Written this way round, it also ends a tween whose length is not a number. With a length of 0
  // it arrives in the first step, before anything is divided by it.
  const bool arrived = !(elapsed_ < seconds_);
  // For 0.5 seconds in frames of 0.2, the steps get 0.4 and 0.8 through the ease, then exactly 1.
  if (step_) step_(arrived ? 1 : Eased(ease_, elapsed_ / seconds_));
  if (running_ && stepped_) stepped_();
  // The step or stepped_ may have killed the tween, and then it doesn't complete. The flag is
  // cleared before the call, so the tween already counts as ended inside it.
  if (arrived && std::exchange(running_, false) && completed_) completed_();
}

}  // namespace scenix
