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

// Calls each listener inside a boundary of its own: they belong to parties that don't know of each
// other.
template <class... A>
void RaiseGuarded(const Event<A...>& event, std::type_identity_t<A>... arguments) noexcept {
  const auto listeners = event.Listeners();
  if (!listeners) return;
  for (const auto& listener : *listeners) Guard([&] { listener(arguments...); });
}

}  // namespace scenix
