#include "platform/services/firebase_lua_bridge.h"

#include "engine/object/register.h"

namespace Druv::Script {

void FirebaseLuaBridge::RegisterTokenHandler(const OnTokenReceivedHandler& handler) {
  HandleTokenReceived.Add(handler);
}

void FirebaseLuaBridge::RegisterMessageHandler(const OnMessageReceivedHandler& handler) {
  HandleMessageReceived.Add(handler);
}

void FirebaseLuaBridge::OnTokenReceived(Text token) {
  HandleTokenReceived.RaiseToCaller(token);
}

void FirebaseLuaBridge::OnMessageReceived(Text title, Text body, Text from, Text link, Text data) {
  HandleMessageReceived.RaiseToCaller(title, body, from, link, data);
}

void FirebaseLuaBridge::Start() {
  if (HandleStart) HandleStart();
}

namespace {
const auto kBridge = scenix::Register<FirebaseLuaBridge>()
                         .Field<&FirebaseLuaBridge::HandleTokenReceived>()
                         .Field<&FirebaseLuaBridge::HandleMessageReceived>()
                         .Field<&FirebaseLuaBridge::HandleStart>()
                         .Method<&FirebaseLuaBridge::RegisterTokenHandler>()
                         .Method<&FirebaseLuaBridge::RegisterMessageHandler>()
                         .Method<&FirebaseLuaBridge::OnTokenReceived>()
                         .Method<&FirebaseLuaBridge::OnMessageReceived>()
                         .Method<&FirebaseLuaBridge::Start>();
}  // namespace

}  // namespace Druv::Script
