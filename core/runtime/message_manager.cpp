#include "core/runtime/message_manager.h"

#include <algorithm>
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

std::vector<MessageManager::Listener>::const_iterator MessageManager::Find(
    const std::vector<Listener>& listeners, const Listener& listener) {
  return std::find_if(listeners.begin(), listeners.end(),
                      [&](const Listener& each) { return each->Equals(*listener); });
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
  if (listeners == nullptr) listeners = std::make_shared<std::vector<Listener>>();
  if (!listeners->empty() && listeners->front()->Type() != listener->Type()) return -11;
  if (Find(*listeners, listener) != listeners->end()) return -12;
  auto longer = std::make_shared<std::vector<Listener>>(*listeners);
  longer->push_back(std::move(listener));
  listeners = std::move(longer);
  return 0;
}

int MessageManager::Remove(const std::string& key, const Listener& listener) {
  if (key.empty() || listener == nullptr) return -1;
  const auto entry = listenerDict().find(key);
  if (entry == listenerDict().end()) return -11;
  const std::vector<Listener>& listeners = *entry->second;
  if (listeners.empty() || listeners.front()->Type() != listener->Type()) return -12;
  const auto found = Find(listeners, listener);
  if (found == listeners.end()) return -13;
  auto shorter = std::make_shared<std::vector<Listener>>(listeners);
  shorter->erase(shorter->begin() + (found - listeners.begin()));
  entry->second = std::move(shorter);
  return 0;
}

void MessageManager::CallEach(const std::string& key, const std::type_info& type, size_t arguments,
                              const std::function<void(const AnyListener&)>& call) {
  const auto entry = listenerDict().find(key);
  if (entry == listenerDict().end()) return;
  const Listeners listeners = entry->second;
  if (listeners->empty()) return;
  const auto warn = [&](const char* message, std::string_view trace) {
    scenix::Log::Warning(fmt::format("[MSG]MessageManager.Broadcast({}) : {}-{}\n{}", arguments,
                                     key, message, trace));
  };
  try {
    if (listeners->front()->Type() != type) {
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
