#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

#include "engine/base/error.h"

namespace scenix {

template <class T>
class Ref;

template <class Signature>
class Delegate;

// A function of a script, as far as those who keep a callback care.
class ScriptTarget {
 public:
  static inline char mark;  // its address tells such callbacks from others

  // Whether the environment or the game that it belongs to has ended. Any thread.
  virtual bool HasEnded() const noexcept { return false; }

 protected:
  ~ScriptTarget() = default;
};

// A callback that can be compared: two delegates are equal when they call the same function on the
// same target. That is what lets a caller take back a listener that it added.
//
//   Delegate<void(int)> a = Bind<&Screen::OnTap>(screen);     // Ref, shared_ptr or plain pointer
//   Delegate<void(int)> b = &OnTap;                            // a function of no object
//   Delegate<void(int)> c = [&](int n) { ... };               // equal only to its own copies
//
// A method's target is held weakly when it is a Ref or a shared_ptr: calling it after the target's
// end throws NullReference. A delegate made from a script function keeps that function, and equals
// every other delegate made from it. Copying and calling allocate nothing. What is called may
// change or drop the delegate through which it is called.
template <class R, class... A>
class Delegate<R(A...)> {
 public:
  using Result = R;
  using Call = R (*)(const Delegate&, A...);

  Delegate() noexcept = default;
  Delegate(std::nullptr_t) noexcept {}

  template <class F>
  requires(!std::is_same_v<std::remove_cvref_t<F>, Delegate> &&
           std::is_invocable_r_v<R, std::remove_cvref_t<F>&, A...>) Delegate(F&& function) {
    using Stored = std::decay_t<F>;
    if constexpr (std::is_function_v<std::remove_pointer_t<Stored>>) {
      call_ = [](const Delegate& self, A... args) -> R {
        return static_cast<R>(reinterpret_cast<Stored>(self.target_)(std::forward<A>(args)...));
      };
      target_ = reinterpret_cast<void*>(static_cast<Stored>(function));
      return;
    }
    call_ = [](const Delegate& self, A... args) -> R {
      const std::shared_ptr<void> alive = self.owner_;
      return static_cast<R>((*static_cast<Stored*>(self.target_))(std::forward<A>(args)...));
    };
    if constexpr (std::is_empty_v<Stored> && std::is_copy_constructible_v<Stored>) {
      static Stored stateless = function;
      target_ = &stateless;
    } else {
      owner_ = std::make_shared<Stored>(std::forward<F>(function));
      target_ = owner_.get();
    }
  }

  // The parts of a delegate, for the few places that make one from something new. Equality compares
  // `call` and `target`; `owner` only keeps the target alive.
  Delegate(Call call, void* target, std::shared_ptr<void> owner = {}) noexcept
      : call_(call), target_(target), owner_(std::move(owner)) {}
  Delegate(Call call, const std::shared_ptr<ScriptTarget>& function) noexcept
      : call_(call), target_(function.get()), owner_(function, &ScriptTarget::mark) {}

  R operator()(A... args) const {
    if (call_ == nullptr) throw NullReference("call of an empty callback");
    return call_(*this, std::forward<A>(args)...);
  }

  explicit operator bool() const noexcept { return call_ != nullptr; }
  // Null when it isn't a script's function.
  ScriptTarget* Script() const noexcept {
    return owner_.get() == &ScriptTarget::mark ? static_cast<ScriptTarget*>(target_) : nullptr;
  }
  // Whether it is a function of an environment or a game that has ended: nobody waits to be called.
  bool HasEnded() const noexcept { return Script() != nullptr && Script()->HasEnded(); }
  void* Target() const noexcept { return target_; }
  const std::shared_ptr<void>& Owner() const noexcept { return owner_; }
  size_t GetHash() const noexcept {
    return std::hash<void*>()(target_) * 31 + reinterpret_cast<size_t>(call_);
  }

  friend bool operator==(const Delegate& a, const Delegate& b) noexcept {
    return a.call_ == b.call_ && a.target_ == b.target_;
  }
  friend bool operator==(const Delegate& a, std::nullptr_t) noexcept { return a.call_ == nullptr; }

 private:
  Call call_ = nullptr;
  void* target_ = nullptr;
  std::shared_ptr<void> owner_;
};

namespace detail {

template <auto M, class T, class R, class... A>
struct MethodDelegate {
  static Delegate<R(A...)> Make(T* target) {
    return {[](const Delegate<R(A...)>& self, A... args) -> R {
              return (static_cast<T*>(self.Target())->*M)(std::forward<A>(args)...);
            },
            target};
  }

  static Delegate<R(A...)> Make(const std::shared_ptr<T>& target) {
    auto weak = std::make_shared<std::weak_ptr<T>>(target);
    return {[](const Delegate<R(A...)>& self, A... args) -> R {
              auto alive = static_cast<std::weak_ptr<T>*>(self.Owner().get())->lock();
              if (!alive) throw NullReference("callback on an object that is gone");
              return (alive.get()->*M)(std::forward<A>(args)...);
            },
            target.get(), std::move(weak)};
  }

  static Delegate<R(A...)> Make(const Ref<T>& target) {
    return {[](const Delegate<R(A...)>& self, A... args) -> R {
              return ((*Ref<T>::FromToken(self.Target())).*M)(std::forward<A>(args)...);
            },
            target.Token()};
  }
};

template <class M>
struct MethodTraits;
template <class T, class R, class... A>
struct MethodTraits<R (T::*)(A...)> {
  using Class = T;
  template <auto M, class Target>
  using Delegates = MethodDelegate<M, Target, R, A...>;
};
template <class T, class R, class... A>
struct MethodTraits<R (T::*)(A...) const> : MethodTraits<R (T::*)(A...)> {};

}  // namespace detail

// A callback to a method of `target`. With a plain pointer the caller sees to it that the target
// outlives the callback.
template <auto M, class T>
auto Bind(T* target) {
  return detail::MethodTraits<decltype(M)>::template Delegates<M, T>::Make(target);
}
template <auto M, class T>
auto Bind(const std::shared_ptr<T>& target) {
  return detail::MethodTraits<decltype(M)>::template Delegates<M, T>::Make(target);
}
template <auto M, class T>
auto Bind(const Ref<T>& target) {
  return detail::MethodTraits<decltype(M)>::template Delegates<M, T>::Make(target);
}

}  // namespace scenix

template <class Signature>
struct std::hash<scenix::Delegate<Signature>> {
  size_t operator()(const scenix::Delegate<Signature>& delegate) const noexcept {
    return delegate.GetHash();
  }
};
