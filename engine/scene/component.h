#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

#include "engine/frame/routine.h"
#include "engine/object/ref.h"

namespace scenix {

class SceneObject;
class Transform;

// The frame's callbacks that a component class can have; see Component.
enum FrameCallback : uint32_t {
  kHasUpdate = 1,
  kHasLateUpdate = 2,
  kHasFixedUpdate = 4,
};

// What gives a scene object its behaviour. A class of components overrides the callbacks it needs
// and is registered with Register<T, Component>(); the engine then calls it:
//
//   Awake        once, when the component first is on an active object; inside AddComponent and
//                Instantiate. Its stored fields are set by then.
//   OnEnable     each time it becomes enabled on an active object, the first time after Awake.
//   Start        once, before its first frame. To run a routine from the start on, start it here.
//   FixedUpdate  each physics step;  Update, LateUpdate  each frame; all only while enabled.
//   OnDisable    each time it stops being enabled on an active object, also at its end.
//   OnDestroy    once, at its end, if Awake ran.
//
// An error leaving a callback is logged and ends that callback only. Within one kind of callback a
// lower rank comes first, then the component made earlier. A callback may end, switch and make any
// object, its own included.
class Component : public Object {
 public:
  Ref<SceneObject> GetSceneObject() const noexcept { return sceneObject_; }
  Ref<Transform> GetTransform() const noexcept;

  const std::string& GetName() const noexcept override;
  void SetName(std::string_view name) override;

  bool IsEnabled() const noexcept { return enabled_; }
  void SetEnabled(bool enabled);
  // Enabled, and its object active with all of its parents.
  bool IsActiveAndEnabled() const noexcept { return running_; }

  // Runs `routine` until it ends, is stopped, or this component ends or its object is deactivated.
  // Its first step runs inside the call. On an inactive object it is refused with a log line.
  RoutineHandle StartRoutine(Routine routine);
  void StopRoutine(const RoutineHandle& routine) { routine.Stop(); }
  void StopAllRoutines();

  virtual void Awake() {}
  virtual void OnEnable() {}
  virtual void Start() {}
  virtual void FixedUpdate() {}
  virtual void Update() {}
  virtual void LateUpdate() {}
  virtual void OnDisable() {}
  virtual void OnDestroy() {}
  virtual void OnApplicationPause([[maybe_unused]] bool paused) {}
  virtual void OnApplicationFocus([[maybe_unused]] bool focused) {}
  virtual void OnApplicationQuit() {}

  // The per-frame callbacks that T overrides, read off its member pointers. One that can't be
  // named, being private or one of several functions, counts as overridden.
  template <class T>
  static constexpr uint32_t CallbacksOf() noexcept {
    using Own = void (Component::*)();
    uint32_t callbacks = kHasUpdate | kHasLateUpdate | kHasFixedUpdate;
    if (requires { requires std::is_same_v<decltype(&T::Update), Own>; }) {
      callbacks &= ~kHasUpdate;
    }
    if (requires { requires std::is_same_v<decltype(&T::LateUpdate), Own>; }) {
      callbacks &= ~kHasLateUpdate;
    }
    if (requires { requires std::is_same_v<decltype(&T::FixedUpdate), Own>; }) {
      callbacks &= ~kHasFixedUpdate;
    }
    return callbacks;
  }

 protected:
  void OnEnd() override;

 private:
  friend class FrameCallbacks;
  friend class SceneObject;

  enum class Life : uint8_t { Made, Awaking, Awake, Destroyed };

  // Brings the component in line with its own flag and its object's: the callbacks that are due run
  // here. They may call it again.
  void FollowActivity();
  bool IsObjectActive() const noexcept;
  void TellDestroyed();

  Life life_ = Life::Made;
  bool enabled_ = true;
  bool running_ = false;
  bool started_ = false;
  bool hasRoutines_ = false;
  Ref<SceneObject> sceneObject_;
};

}  // namespace scenix
