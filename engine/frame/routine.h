#pragma once

#include <coroutine>
#include <exception>
#include <memory>
#include <string_view>
#include <type_traits>
#include <utility>

#include "engine/object/ref.h"

namespace scenix {

// Something that a routine can wait for: a web request, a scene load, an asset request. Asked once
// a frame on the main thread.
class AsyncOperation {
 public:
  virtual ~AsyncOperation() = default;
  virtual bool IsDone() const = 0;
};

// A routine is a coroutine returning Routine:
//
//   Routine Screen::Close() {
//     co_await Seconds(0.5f);              // of scaled game time
//     co_await NextFrame();
//     co_await EndOfFrame();               // after drawing
//     co_await Until([&] { return loaded_; });   // tested at once, then once a frame
//     co_await request;                    // shared_ptr to an AsyncOperation, see below
//     co_await FadeOut();                  // another routine, to its end
//   }
//
// Component::StartRoutine runs it; its first step runs inside that call, and so does that of a
// routine it waits for. It ends silently with its host, and whatever it holds is released then.
// Pass arguments by value, never a reference to the caller's own; a lambda with captures can't be
// one, as they end with the call. The component whose method it is may end before it: its fields
// stay readable, calls through its Refs throw.
//
// An error that leaves a routine is raised in the one that waits for it; one that leaves the
// outermost is logged.
//
// The wait for an operation ends in a later frame, also when the operation is done already: nobody
// is answered inside the call that asks, however quick another thread is. A loop over many that may
// be done tests IsDone first, as each wait would take a frame.
//
// g++ 12 ends some temporaries of a co_await expression twice: a lambda that owns what it captures,
// a struct filled by braces, the result of "?:". Name such a thing in the line before.
//
// Some callers step a routine by hand instead: Step() runs to the next wait and tells whether there
// is more, whatever it waits for; nested routines are stepped with it, and errors reach the caller.

// A function that runs over many frames. Methods return one that hasn't begun yet, and
// Component::StartRoutine runs it. Scripts can't write one; they wait by timers.
class [[nodiscard]] Routine {
 public:
  struct promise_type;
  class Nested;

  Routine() noexcept = default;
  Routine(Routine&& other) noexcept : frame_(std::exchange(other.frame_, nullptr)) {}
  Routine& operator=(Routine other) noexcept {
    std::swap(frame_, other.frame_);
    return *this;
  }
  ~Routine() {
    if (frame_) frame_.destroy();
  }

  explicit operator bool() const noexcept { return frame_ != nullptr; }
  bool Step();

  Nested operator co_await() && noexcept;

 private:
  friend class RoutineScheduler;
  explicit Routine(std::coroutine_handle<promise_type> frame) noexcept : frame_(frame) {}

  std::coroutine_handle<promise_type> frame_;
};

// The base of what `co_await` takes inside a routine. One can be kept and waited for many times.
class Wait {
 public:
  virtual ~Wait() = default;

  // Asked once a frame, at the earliest in the one after the wait began. `begun` is the game time
  // at which it did.
  virtual bool IsOver(double begun) const = 0;
  bool IsForEndOfFrame() const noexcept { return endOfFrame_; }

  bool await_ready() const noexcept { return false; }
  void await_suspend(std::coroutine_handle<Routine::promise_type> frame) const noexcept;
  void await_resume() const noexcept {}

 protected:
  explicit Wait(bool endOfFrame = false) noexcept : endOfFrame_(endOfFrame) {}

 private:
  bool endOfFrame_;
};

class NextFrame final : public Wait {
 public:
  bool IsOver(double) const override { return true; }
};

class EndOfFrame final : public Wait {
 public:
  EndOfFrame() noexcept : Wait(true) {}
  bool IsOver(double) const override { return true; }
};

class Seconds final : public Wait {
 public:
  explicit Seconds(float seconds) noexcept : seconds_(seconds) {}
  bool IsOver(double begun) const override;

 private:
  float seconds_;
};

template <class Condition>
class Until final : public Wait {
 public:
  template <class C>
  explicit Until(C&& condition) : condition_(std::forward<C>(condition)) {
    static_assert(std::is_lvalue_reference_v<C> || std::is_trivially_destructible_v<C>,
                  "name a condition that owns something before co_await, see Routine");
  }
  bool await_ready() const { return condition_(); }
  bool IsOver(double) const override { return condition_(); }

 private:
  mutable Condition condition_;
};
template <class C>
Until(C&&) -> Until<std::remove_cvref_t<C>>;

class UntilDone final : public Wait {
 public:
  explicit UntilDone(SharedRef<const AsyncOperation> operation);  // throws for an absent one
  bool IsOver(double) const override { return operation_->IsDone(); }

 private:
  SharedRef<const AsyncOperation> operation_;
};

template <class T>
requires std::is_base_of_v<AsyncOperation, T> UntilDone operator co_await(SharedRef<T> operation) {
  return UntilDone(std::move(operation));
}

namespace detail {
// By the compiler's text for the type, as there is no trait.
template <class T>
constexpr bool IsCapturingLambda() noexcept {
  constexpr std::string_view text = __PRETTY_FUNCTION__;
  return !std::is_empty_v<T> && text.find("<lambda(") != text.npos && !text.ends_with("> >]");
}
}  // namespace detail

struct Routine::promise_type {
  promise_type() noexcept = default;
  // Made from the routine's arguments, the object of a method first: its fields are kept readable.
  template <class T, class... A>
  explicit promise_type(T& self, A&...) noexcept {
    using Self = std::remove_cvref_t<T>;  // g++ 12 hands it over as a reference
    static_assert(!detail::IsCapturingLambda<Self>(), "see Routine");
    if constexpr (std::is_convertible_v<Self*, Object*>) {
      owner = Keep<Object>(const_cast<Self*>(&self));
    }
  }

  Routine get_return_object() noexcept {
    return Routine(std::coroutine_handle<promise_type>::from_promise(*this));
  }
  std::suspend_always initial_suspend() const noexcept { return {}; }
  std::suspend_always final_suspend() const noexcept { return {}; }
  void return_void() const noexcept {}
  void unhandled_exception() noexcept { error = std::current_exception(); }

  promise_type& Outermost() noexcept;

  promise_type* waiting = nullptr;  // the routine that waits for this one's end
  std::exception_ptr error;
  Keep<Object> owner;
  // Of the outermost routine: the one that goes on next, and what it waits for.
  promise_type* innermost = this;
  const Wait* wait = nullptr;
};

// The wait of one routine for another.
class Routine::Nested {
 public:
  explicit Nested(Routine routine) noexcept : routine_(std::move(routine)) {}
  bool await_ready() const noexcept { return !routine_ || routine_.frame_.done(); }
  void await_suspend(std::coroutine_handle<promise_type> waiting) const noexcept;
  void await_resume() const;

 private:
  Routine routine_;
};

inline Routine::Nested Routine::operator co_await() && noexcept {
  return Nested(std::move(*this));
}

// A running routine, as its starter sees it. Stays set after the routine's end.
class RoutineHandle {
 public:
  bool IsRunning() const noexcept;
  void Stop() const;  // safe from inside the routine itself, and after its end
  explicit operator bool() const noexcept { return state_ != nullptr; }

 private:
  friend class RoutineScheduler;
  SharedRef<struct RoutineState> state_;
};

// Scripts hold routines, too. One moves over and back: who starts it has it.
class Value;
template <class T>
struct ValueCast;
template <>
struct ValueCast<Routine> {
  static Value To(const Routine& routine);
  static Routine From(const Value& value);
};

}  // namespace scenix
