/*
 * Measures what it costs to subscribe many listeners to an Event and to the message bus and to
 * take them off again, at two sizes.
 */
#include "benchmark/compare.h"
#include "core/runtime/message_manager.h"
#include "engine/base/event.h"

namespace Druv::Base {
namespace {

struct Listening {
  void OnMessage() {}
};

// Many come, and go in the order in which they came, as windows do.
std::function<void()> ComeAndGo(size_t count) {
  return [listeners = std::make_shared<std::vector<Listening>>(count)] {
    scenix::Event<> event;
    for (Listening& each : *listeners) {
      event.Add(scenix::Bind<&Listening::OnMessage>(&each));
      MessageManager::AddListener("bench", scenix::Bind<&Listening::OnMessage>(&each));
    }
    event();
    for (Listening& each : *listeners) {
      event.Remove(scenix::Bind<&Listening::OnMessage>(&each));
      // A fresh delegate is enough to remove the earlier one, since the bus compares callbacks by
      // value.
      MessageManager::RemoveListener("bench", scenix::Bind<&Listening::OnMessage>(&each));
    }
  };
}

// The sizes differ by four, so linear work takes about four times as long and quadratic work
// sixteen.
const scenix::bench::Row kListeners{
    "16,000 listeners that come and go", "4,000", 6, [] {
      return scenix::bench::Pair{ComeAndGo(16'000), ComeAndGo(4'000)};
    }};

}  // namespace
}  // namespace Druv::Base
