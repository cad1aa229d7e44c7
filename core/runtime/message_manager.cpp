/*
 * Keeps the bus's one table of listeners by key and works only on listeners whose argument types
 * have been erased. The typed calls in the header wrap each callback and end in Add, Remove or
 * CallEach here; the type stored with a key decides whether a callback may be compared or called
 * at all. The last lines offer scripts Clear and the overloads without arguments.
 */
#include "core/runtime/message_manager.h"

#include <exception>
#include <string_view>
#include <unordered_map>
#include <utility>

#include <fmt/core.h>

#include "engine/base/log.h"
#include "engine/object/register.h"

namespace Druv::Base {

// Never destroyed: listeners may belong to scripts, whose environment ends on its own.
std::unordered_map<std::string, MessageManager::Listeners>& MessageManager::listenerDict() {
  static auto* listeners = new std::unordered_map<std::string, Listeners>;
  return *listeners;
}

int MessageManager::AddListener(const std::string& key, const MessageListener<>& listener) {
  return Add(key, Erased(listener));
}

int MessageManager::RemoveListener(const std::string& key, const MessageListener<>& listener) {
  return Remove(key, Erased(listener));
}

void MessageManager::Broadcast(const std::string& key) {
  Send(key);
}

void MessageManager::Clear() {
  listenerDict().clear();
}

int MessageManager::Add(const std::string& key, Listener listener) {
  if (key.empty() || listener == nullptr) return -1;
  Listeners& listeners = listenerDict()[key];
  // A key whose listeners have all gone keeps its entry, so the first one to come again sets the
  // type anew.
  if (listeners.list.IsEmpty()) listeners.type = &listener->Type();
  // Has to come before Contains: Equals casts the other listener to its own type without checking.
  if (*listeners.type != listener->Type()) return -11;
  if (listeners.list.Contains(listener)) return -12;
  listeners.list.Add(std::move(listener));
  return 0;
}

int MessageManager::Remove(const std::string& key, const Listener& listener) {
  if (key.empty() || listener == nullptr) return -1;
  const auto entry = listenerDict().find(key);
  if (entry == listenerDict().end()) return -11;
  Listeners& listeners = entry->second;
  if (listeners.list.IsEmpty() || *listeners.type != listener->Type()) return -12;
  return listeners.list.Remove(listener) ? 0 : -13;
}

void MessageManager::CallEach(const std::string& key, const std::type_info& type, size_t arguments,
                              const std::function<void(const AnyListener&)>& call) {
  const auto entry = listenerDict().find(key);
  if (entry == listenerDict().end()) return;
  // The stored type may be left from listeners that have gone, so an emptied key stays quiet
  // instead of warning of a mismatch.
  if (entry->second.list.IsEmpty()) return;
  // Refers to the type_info itself and not into the entry, which a listener may erase through
  // Clear.
  const std::type_info& known = *entry->second.type;
  const auto listeners = entry->second.list.Get();
  const auto warn = [&](const char* message, std::string_view trace) {
    scenix::Log::Warning(fmt::format("[MSG]MessageManager.Broadcast({}) : {}-{}\n{}", arguments,
                                     key, message, trace));
  };
  try {
    if (known != type) {
      // Thrown inside the try so that a mismatch is reported just as a failing listener is, before
      // any listener is called.
      throw scenix::Error("the arguments are of other types than those of the listeners");
    }
    for (const Listener& listener : *listeners) {
      if (listener->HasEnded())
        Remove(key, listener);
      else
        call(*listener);
    }
  } catch (const scenix::Error& error) {
    warn(error.what(), error.Trace());
  } catch (const std::exception& error) {
    warn(error.what(), {});
  }
}

static const auto kMessageManager =
    scenix::Register<MessageManager>()
        .Method<scenix::Overload<int(const std::string&, const MessageListener<>&)>(
            &MessageManager::AddListener)>()
        .Method<scenix::Overload<int(const std::string&, const MessageListener<>&)>(
            &MessageManager::RemoveListener)>()
        .Method<scenix::Overload<void(const std::string&)>(&MessageManager::Broadcast)>()
        .Method<&MessageManager::Clear>();

}  // namespace Druv::Base
