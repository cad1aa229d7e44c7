/*
 * Drives a component through its life by comparing what it should be with what it is. Switching,
 * and the end of the component, lead to FollowActivity, which runs the callbacks that are due and
 * enters the component in or takes it out of the frame's lists. Each state is written before its
 * callback runs, because a callback may switch or end the component and so come back here.
 * Routines are tied to the object's activity, not to the component's own flag.
 */
#include "engine/scene/component.h"

#include <string>
#include <string_view>
#include <utility>

#include "engine/base/guard.h"
#include "engine/frame/routine_scheduler.h"
#include "engine/object/register.h"
#include "engine/scene/frame_callbacks.h"
#include "engine/scene/scene_object.h"

namespace scenix {

Ref<Transform> Component::GetTransform() const noexcept {
  const SceneObject* object = sceneObject_.Get();
  return object == nullptr ? Ref<Transform>() : object->GetTransform();
}

const std::string& Component::GetName() const noexcept {
  const SceneObject* object = sceneObject_.Get();
  return object == nullptr ? Object::GetName() : object->GetName();
}

void Component::SetName(std::string_view name) {
  sceneObject_->SetName(name);
}

// OnEnable or OnDisable runs inside this call when the change takes effect.
void Component::SetEnabled(bool enabled) {
  enabled_ = enabled;
  FollowActivity();
}

// Awake depends on the object alone, so a disabled component awakes too; only running also needs
// the flag. A nested call does its part in full, and the outer one then goes by the state it
// finds.
void Component::FollowActivity() {
  if (life_ == Life::Made && IsObjectActive()) {
    life_ = Life::Awaking;  // what Awake switches takes effect after it
    Guard([this] { Awake(); }, this);
    // If Awake ended the component, life_ is Destroyed by now and must stay so.
    if (life_ == Life::Awaking) life_ = Life::Awake;
  }
  const bool runs = life_ == Life::Awake && enabled_ && IsObjectActive();
  if (runs && !running_) {
    // Set before OnEnable: if that disables the component, the nested call sees it running, takes
    // it off the lists and runs OnDisable.
    running_ = true;
    FrameCallbacks::Enter(*this);
    Guard([this] { OnEnable(); }, this);
  } else if (!runs && running_) {
    running_ = false;
    FrameCallbacks::Leave(*this);
    Guard([this] { OnDisable(); }, this);
  }
  // A component that is only disabled keeps its routines.
  if (hasRoutines_ && !IsObjectActive()) StopAllRoutines();
}

bool Component::IsObjectActive() const noexcept {
  const SceneObject* object = sceneObject_.Get();
  return object != nullptr && object->IsActiveInHierarchy() && !IsEnding();
}

// Marking it destroyed first makes FollowActivity switch it off, so OnDisable comes before
// OnDestroy. A second call finds Destroyed and doesn't run OnDestroy again. Awaking counts as
// well, for a component that ends inside its own Awake.
void Component::TellDestroyed() {
  const Life life = std::exchange(life_, Life::Destroyed);
  FollowActivity();  // it may still run, when a callback of the same switch-off ends it
  if (life == Life::Awaking || life == Life::Awake) Guard([this] { OnDestroy(); }, this);
}

// The component leaves its object's list last, so its final callbacks still run with it in place.
// The object itself may be gone already.
void Component::OnEnd() {
  TellDestroyed();
  StopAllRoutines();
  if (SceneObject* object = sceneObject_.Get()) std::erase(object->components_, this);
}

RoutineHandle Component::StartRoutine(Routine routine) {
  if (!IsObjectActive()) {
    Log::Error("a routine of the inactive object {0} was not started", GetName());
    return {};
  }
  // Set before the start, since the first step runs inside it and may deactivate the object;
  // FollowActivity then has to know that there is something to stop.
  hasRoutines_ = true;
  return RoutineScheduler::Start(this, std::move(routine));
}

void Component::StopAllRoutines() {
  // The flag means that routines were started, not that one still runs. Clearing it first keeps a
  // nested call from stopping them twice.
  if (std::exchange(hasRoutines_, false)) RoutineScheduler::StopAll(*this);
}

const auto kComponent = Register<Component, Object>()
                            .Property<&Component::GetSceneObject>("sceneObject")
                            .Property<&Component::GetTransform>("transform")
                            .Property<&Component::IsEnabled, &Component::SetEnabled>("enabled")
                            .Property<&Component::IsActiveAndEnabled>("isActiveAndEnabled")
                            .Method<&Component::StartRoutine>()
                            .Method<&Component::StopRoutine>()
                            .Method<&Component::StopAllRoutines>()
                            .Step<&Component::Awake>()
                            .Step<&Component::OnEnable>()
                            .Step<&Component::Start>()
                            .Step<&Component::FixedUpdate>()
                            .Step<&Component::Update>()
                            .Step<&Component::LateUpdate>()
                            .Step<&Component::OnDisable>()
                            .Step<&Component::OnDestroy>()
                            .Step<&Component::OnApplicationPause>()
                            .Step<&Component::OnApplicationFocus>()
                            .Step<&Component::OnApplicationQuit>();

}  // namespace scenix
