/*
 * Runs coroutines that wait for one another. Step resumes the innermost routine of a nest until
 * one of them records a wait in the outermost promise or the outermost ends. The await hooks keep
 * the links for this: Nested puts an inner routine in front, Wait stores itself. An error stays in
 * the promise of the routine it left until it is rethrown in the waiting one or out of Step.
 */
#include "engine/frame/routine.h"

#include <exception>

#include "engine/base/error.h"
#include "engine/frame/time.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

// A routine that is inside its step. What that calls can neither step it again nor take it away.
class Stepping {
 public:
  explicit Stepping(const Routine* routine) noexcept : routine_(routine), outer_(innermost_) {
    innermost_ = this;
  }
  ~Stepping() { innermost_ = outer_; }

  static void RequireAtRest(const Routine* routine) {
    for (const Stepping* step = innermost_; step != nullptr; step = step->outer_) {
      if (step->routine_ == routine) throw Error("a routine is used from inside its own step");
    }
  }

 private:
  static inline thread_local const Stepping* innermost_ = nullptr;

  const Routine* routine_;
  const Stepping* outer_;
};

}  // namespace

bool Routine::Step() {
  Stepping::RequireAtRest(this);
  // Resuming a finished coroutine is undefined, so stepping past the end just answers false again.
  if (!frame_ || frame_.done()) return false;
  const Stepping stepping(this);
  promise_type& outermost = frame_.promise();
  outermost.wait = nullptr;
  // A started or ended inner routine goes on here, not on top of the one before it: a loop over
  // many short ones must not use up the stack.
  while (outermost.wait == nullptr) {
    promise_type& running = *outermost.innermost;
    const auto frame = std::coroutine_handle<promise_type>::from_promise(running);
    frame.resume();
    // Not done means that it now waits, which ends the loop, or has put an inner routine in front.
    if (!frame.done()) continue;
    if (&running == &outermost) {
      if (outermost.error) std::rethrow_exception(std::exchange(outermost.error, nullptr));
      return false;
    }
    outermost.innermost = running.waiting;
  }
  return true;
}

Routine::promise_type& Routine::promise_type::Outermost() noexcept {
  promise_type* outermost = this;
  while (outermost->waiting != nullptr) outermost = outermost->waiting;
  return *outermost;
}

void Routine::Nested::await_suspend(std::coroutine_handle<promise_type> waiting) const noexcept {
  promise_type& inner = routine_.frame_.promise();
  inner.waiting = &waiting.promise();
  // Not the inner promise itself: a routine stepped by hand before may already stand in a nested
  // one of its own.
  waiting.promise().Outermost().innermost = inner.innermost;
}

void Routine::Nested::await_resume() const {
  if (routine_ && routine_.frame_.promise().error) {
    std::rethrow_exception(routine_.frame_.promise().error);
  }
}

void Wait::await_suspend(std::coroutine_handle<Routine::promise_type> frame) const noexcept {
  // The pointer stays good while the routine is suspended, as a temporary in a co_await expression
  // lives in the coroutine's frame.
  frame.promise().Outermost().wait = this;
}

bool Seconds::IsOver(double begun) const {
  return Time::Now() - begun >= seconds_;
}

UntilDone::UntilDone(SharedRef<const AsyncOperation> operation) : operation_(std::move(operation)) {
  if (!operation_) throw NullReference("a routine waits for an operation that is absent");
}

Value ValueCast<Routine>::To(const Routine& routine) {
  // Moves out of the const argument, which is left empty.
  return ToValue(std::make_shared<Routine>(std::move(const_cast<Routine&>(routine))));
}

Routine ValueCast<Routine>::From(const Value& value) {
  const auto routine = FromValue<SharedRef<Routine>>(value);
  // The move below would take the frame away from a running Step. Afterwards the script's value
  // holds an empty routine, so a second use gets nothing to run.
  Stepping::RequireAtRest(routine.get());
  return routine == nullptr ? Routine() : std::move(*routine);
}

const auto kRoutine = Register<Routine>().Method<&Routine::Step>();
const auto kRoutineHandle = Register<RoutineHandle>()
                                .Property<&RoutineHandle::IsRunning>("isRunning")
                                .Method<&RoutineHandle::Stop>();
const auto kAsyncOperation = Register<AsyncOperation>().Property<&AsyncOperation::IsDone>("isDone");

}  // namespace scenix
