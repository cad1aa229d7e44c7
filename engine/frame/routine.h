#pragma once

#include <coroutine>
#include <functional>
#include <memory>
#include <optional>

#include "engine/object/ref.h"

namespace scenix {

class Component;

// Something that a routine can wait for: a web request, a scene load, an asset request. Asked once
// a frame on the main thread.
class AsyncOperation {
 public:
  virtual ~AsyncOperation() = default;
  virtual bool IsDone() const = 0;
};

// A function that runs over many frames. It is a coroutine returning Routine:
//
//   Routine Screen::Close() {
//     co_await Seconds(0.5f);              // of scaled game time
//     co_await NextFrame();
//     co_await EndOfFrame();               // after drawing
//     co_await Until([&] { return loaded_; });   // tested at once, then once a frame
//     co_await request;                    // shared_ptr to an AsyncOperation
//     co_await FadeOut();                  // another routine, to its end
//   }
//
// Component::StartRoutine runs it; its first step runs inside that call. It ends silently with its
// host, and whatever it holds is released then: pass arguments by value, never a reference to the
// host's caller. An error that leaves it ends it together with the routines that wait for it, and
// is logged once.
//
// Some callers step a routine by hand instead: Step() runs to the next wait and tells whether there
// is more, whatever it waits for; nested routines are stepped with it.
class Routine {
 public:
  struct promise_type;

  Routine() noexcept = default;
  Routine(Routine&& other) noexcept : frame_(std::exchange(other.frame_, nullptr)) {}
  Routine& operator=(Routine&& other) noexcept {
    std::swap(frame_, other.frame_);
    return *this;
  }
  ~Routine();

  explicit operator bool() const noexcept { return frame_ != nullptr; }
  bool Step();

 private:
  friend class RoutineScheduler;
  explicit Routine(std::coroutine_handle<promise_type> frame) noexcept : frame_(frame) {}

  std::coroutine_handle<promise_type> frame_;
};

// A running routine, as its starter sees it. Stays set after the routine's end. Scripts can hold
// one.
class RoutineHandle {
 public:
  bool IsRunning() const noexcept;
  void Stop() const;  // safe from inside the routine itself, and after its end
  explicit operator bool() const noexcept { return state_ != nullptr; }

 private:
  friend class RoutineScheduler;
  std::shared_ptr<struct RoutineState> state_;
};

}  // namespace scenix
