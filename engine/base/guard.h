#pragma once

#include <exception>
#include <type_traits>

#include "engine/base/event.h"
#include "engine/base/log.h"

namespace scenix {

// The callback boundary: calls `callback`, logs an error that leaves it, and goes on. `context` is
// the object that it belongs to. False when it failed.
template <class F>
bool Guard(const F& callback, const Object* context = nullptr) noexcept {
  try {
    callback();
    return true;
  } catch (const std::exception& error) {
    Log::Exception(error, context);
  } catch (...) {
    Log::WriteLine(LogLevel::Exception, "unknown error", {}, context);
  }
  return false;
}

// Tells the one listener that a field holds, by the rules of an Event: its failure is logged, and a
// function of an environment that has ended is dropped. The field may be empty.
template <class... A>
void Notify(Delegate<void(A...)>& listener, std::type_identity_t<A>... arguments) noexcept {
  if (listener.HasEnded()) listener = nullptr;
  if (listener) Guard([&] { listener(arguments...); });
}

template <class... A>
void RaiseGuarded(const Event<A...>& event, std::type_identity_t<A>... arguments) noexcept {
  event(arguments...);
}

}  // namespace scenix
