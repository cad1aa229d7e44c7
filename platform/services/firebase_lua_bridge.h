#pragma once

#include <optional>
#include <string>

#include "engine/base/event.h"

namespace Druv::Script {

// Hands push messages to the scripts. Whoever receives them calls it on the main thread, and gets
// the errors of the handlers. A handler stays for the life of the process.
class FirebaseLuaBridge {
 public:
  using Text = const std::optional<std::string>&;
  using OnTokenReceivedHandler = scenix::Delegate<void(Text token)>;
  using OnMessageReceivedHandler =
      scenix::Delegate<void(Text title, Text body, Text from, Text link, Text data)>;
  using StartHandler = scenix::Delegate<void()>;

  static void RegisterTokenHandler(const OnTokenReceivedHandler& handler);
  static void RegisterMessageHandler(const OnMessageReceivedHandler& handler);

  static void OnTokenReceived(Text token);
  static void OnMessageReceived(Text title, Text body, Text from, Text link, Text data);
  static void Start();

  static inline scenix::EventOf<OnTokenReceivedHandler> HandleTokenReceived;
  static inline scenix::EventOf<OnMessageReceivedHandler> HandleMessageReceived;
  static inline StartHandler HandleStart;  // scripts set it
};

}  // namespace Druv::Script
