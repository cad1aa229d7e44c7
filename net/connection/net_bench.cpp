/*
 * Compares the bridge with the least code that does the same work by hand, partly over a bare
 * socket. A Game connects both to one TestPeer and prepares wire, 20,000 framed messages; helper
 * threads feed or drain the peer's side while the calling thread receives or sends. The rows hand
 * over a pair of such runs, while the figures compute one number themselves. Both connections and
 * the Lua function stand before the first run, and later runs on the same Game reuse them.
 */
#include <algorithm>
#include <cmath>
#include <cstring>
#include <lua.hpp>
#include <thread>

#include <sys/socket.h>

#include "benchmark/compare.h"
#include "engine/base/log_recorder.h"
#include "engine/frame/time.h"
#include "engine/lua/lua_env.h"
#include "engine/scene/scene_object.h"
#include "engine/web/tcp_socket.h"
#include "net/connection/net.h"
#include "net/test_peer.h"

namespace Druv::Script {
namespace {

constexpr int kMessages = 20'000;
const std::string kBody = Pattern(100);
const std::string kFrame = Frame(ServerMessage(500, kBody));

// Packed, the head takes 10 bytes; with padding, action would move from offset 6 to 8 and the head
// would no longer match the frame.
struct [[gnu::packed]] FrameHead {
  uint16_t size;  // of all that follows it
  uint8_t source, destination;
  uint16_t module;
  uint32_t action;
};

double SecondsOf(const std::function<void()>& work) {
  const double begun = scenix::Time::SinceStartup();
  work();
  return scenix::Time::SinceStartup() - begun;
}

// A script that is connected twice to the same server: through the bridge, and by a bare socket.
struct Game {
  Game() {
    const scenix::LogRecorder quiet;
    lua.Run("bytes = 0 function take(_, _, _, _, _, body) bytes = bytes + #body end");
    lua.GetGlobals().Set("net", net);
    lua_getglobal(lua.GetState(), "take");
    take = luaL_ref(lua.GetState(), LUA_REGISTRYINDEX);
    lua.Run(scenix::Format("net:RegistMessageFunction(take) net:Connect('127.0.0.1', {0}, 1, nil)",
                           server.GetPort()));
    server.Accept();
    toBridge = server.GetDescriptor();
    while (!net->IsConnected()) std::this_thread::yield();
    // Takes the connection's waiting result here, so that its log line falls to the recorder and
    // not into a measured run.
    net->Update();
    while (bare.Connect("127.0.0.1", server.GetPort())) std::this_thread::yield();
    server.Accept();
    toBare = server.GetDescriptor();
    // Each body starts with its own number but keeps its 100 bytes, so the frames stay equally
    // long.
    for (int i = 0; i < kMessages; ++i) {
      wire += Frame(ServerMessage(500, LittleEndian(i, 4) + kBody.substr(4)));
    }
  }
  ~Game() {
    const scenix::LogRecorder quiet;
    // Destroyed while the member lua still exists, because the component holds a function of that
    // script.
    scenix::DestroyImmediate(net->GetSceneObject());
  }

  std::jthread Serve(int fd) {
    // Needs its own thread, because send blocks once the socket's buffers are full. The jthread
    // joins when the caller's run ends.
    return std::jthread([=, this] { send(fd, wire.data(), wire.size(), MSG_NOSIGNAL); });
  }
  std::jthread Drain(int fd) {
    return std::jthread([=, this] { recv(fd, wire.data(), wire.size(), MSG_WAITALL); });
  }

  void ReceiveThroughBridge() {
    const std::jthread serving = Serve(toBridge);
    for (int left = kMessages; left > 0; left -= net->recvMessageCount) {
      net->Update();
      if (net->recvMessageCount == 0) std::this_thread::yield();
    }
  }

  // No thread and no queue: from the socket's buffer straight into the script.
  void ReceiveBare() {
    const std::jthread serving = Serve(toBare);
    char buffer[17408];
    int left = kMessages;
    for (std::string_view rest(buffer, 0); left > 0;) {
      // Moves an unfinished frame to the front; the two ranges may overlap. Of 110-byte frames the
      // buffer holds 158, and 28 bytes of another.
      std::memmove(buffer, rest.data(), rest.size());
      int size = 0;
      auto* room = reinterpret_cast<uint8_t*>(buffer) + rest.size();
      if (bare.Receive(room, sizeof buffer - rest.size(), size)) std::this_thread::yield();
      rest = {buffer, rest.size() + size};
      while (CallByHand(rest)) --left;
    }
  }

  // The least that hands the first frame's message to the script; false when it isn't whole.
  bool CallByHand(std::string_view& frames) {
    if (frames.size() < sizeof(FrameHead)) return false;
    FrameHead head;
    std::memcpy(&head, frames.data(), sizeof head);
    // The size field doesn't count itself: with 100 bytes of body it says 108, the frame takes
    // 110, and the body begins at 10.
    const size_t size = sizeof head.size + head.size;
    if (frames.size() < size) return false;
    lua_State* state = lua.GetState();
    lua_rawgeti(state, LUA_REGISTRYINDEX, take);
    lua_pushinteger(state, head.source);
    lua_pushinteger(state, head.destination);
    lua_pushinteger(state, head.module);
    lua_pushinteger(state, head.action);
    lua_pushinteger(state, 0);
    lua_pushlstring(state, frames.data() + sizeof head, size - sizeof head);
    lua_pcall(state, 6, 0, 0);
    frames.remove_prefix(size);
    return true;
  }

  // What the messages cost the frames when they have all arrived, and the same calls by hand.
  double MeasureDelivery() {
    // Everything has to wait in the inbox at once: 20,000 messages of 120 bytes are 2.4 million,
    // below kRoom. Beyond that the connection would no longer be read, and the wait below wouldn't
    // end.
    const std::jthread serving = Serve(toBridge);
    while (net->GetWaitingCount() < kMessages) std::this_thread::yield();
    return SecondsOf([&] {
      for (int left = kMessages; left > 0; left -= net->recvMessageCount) net->Update();
    });
  }
  double MeasureCallsByHand() {
    return SecondsOf([&] {
      for (std::string_view rest = wire; CallByHand(rest);) {
      }
    });
  }

  void SendThroughBridge() {
    // Joined at the end, so the run lasts until the server's side has read wire.size() bytes. The
    // frames the bridge builds must therefore be as long as those in wire.
    const std::jthread draining = Drain(toBridge);
    for (int i = 0; i < kMessages; ++i) net->SendMessage(1, 2, 7, 500, kBody, 0, 0);
  }

  void SendBare() {
    const std::jthread draining = Drain(toBare);
    const auto* frame = reinterpret_cast<const uint8_t*>(kFrame.data());
    for (size_t done = 0; done < wire.size();) {
      int sent = 0;
      // A write may be partial: after 250 bytes of 110-byte frames, the next one starts at offset
      // 30 with 80 bytes to go.
      bare.Send(frame + done % kFrame.size(), kFrame.size() - done % kFrame.size(), sent);
      done += sent;
    }
  }

  scenix::LuaEnv lua;
  TestPeer server;
  const scenix::Ref<Net> net = scenix::SceneObject::Create("net")->AddComponent<Net>();
  scenix::TcpSocket bare;
  int toBridge, toBare;
  int take;  // the script's function
  std::string wire;
};

const scenix::bench::Row kReceiving{
    "server messages through the bridge into a script",
    "the script's thread reading a bare socket and calling it by hand", 2, [] {
      // Both functions share this Game, which lives as long as either does.
      const auto game = std::make_shared<Game>();
      return scenix::bench::Pair{[=] { game->ReceiveThroughBridge(); },
                                 [=] { game->ReceiveBare(); }};
    }};

const scenix::bench::Figure kDelivery{"the main thread's share of server messages",
                                      "x calling the script by hand", 2, [] {
                                        Game game;
                                        double ours = INFINITY, theirs = INFINITY;
                                        for (int round = 0; round < 50; ++round) {
                                          ours = std::min(ours, game.MeasureDelivery());
                                          theirs = std::min(theirs, game.MeasureCallsByHand());
                                        }
                                        return ours / theirs;
                                      }};

const scenix::bench::Figure kAllocations{
    "a burst of server messages", "allocations for each", 0.01, [] {
      Game game;
      // This run lets blocks and buffers reach their size, so that the second shows the lasting
      // cost; 200 allocations there would give 0.01.
      game.ReceiveThroughBridge();
      const uint64_t before = scenix::bench::Allocations();
      game.ReceiveThroughBridge();
      return static_cast<double>(scenix::bench::Allocations() - before) / kMessages;
    }};

const scenix::bench::Row kSending{
    "messages through the bridge to a server", "one write each to a bare socket", 2.5, [] {
      const auto game = std::make_shared<Game>();
      return scenix::bench::Pair{[=] { game->SendThroughBridge(); }, [=] { game->SendBare(); }};
    }};

}  // namespace
}  // namespace Druv::Script
