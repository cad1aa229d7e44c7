#include <algorithm>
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

// A script that is connected twice to the same server: through the bridge, and by a bare socket.
struct Game {
  Game() {
    const scenix::LogRecorder quiet;
    lua.Run("bytes = 0 function take(_, _, _, _, _, body) bytes = bytes + #body end");
    lua.GetGlobals().Set("net", net);
    lua.GetGlobals().Set("body", kBody);
    lua.Run(scenix::Format("net:RegistMessageFunction(take) net:Connect('127.0.0.1', {0}, 1, nil)",
                           server.GetPort()));
    server.Accept();
    toBridge = server.GetDescriptor();
    while (!net->IsConnected()) std::this_thread::yield();
    net->Update();
    while (bare.Connect("127.0.0.1", server.GetPort())) std::this_thread::yield();
    server.Accept();
    toBare = server.GetDescriptor();
    for (int i = 0; i < kMessages; ++i) {
      wire += Frame(ServerMessage(500, LittleEndian(i, 4) + kBody.substr(4)));
    }
  }
  ~Game() {
    const scenix::LogRecorder quiet;
    scenix::DestroyImmediate(net->GetSceneObject());
  }

  std::jthread Serve(int fd) {
    return std::jthread([=, this] { send(fd, wire.data(), wire.size(), MSG_NOSIGNAL); });
  }
  std::jthread Drain(int fd) {
    return std::jthread([=, this] { recv(fd, wire.data(), wire.size(), MSG_WAITALL); });
  }

  void ReceiveThroughBridge() {
    const std::jthread serving = Serve(toBridge);
    for (int left = kMessages; left > 0; left -= net->recvMessageCount) net->Update();
  }

  // No thread, no queue and no check: from the socket's buffer straight into the script.
  void ReceiveBare() {
    const std::jthread serving = Serve(toBare);
    lua_State* state = lua.GetState();
    uint8_t buffer[17408];
    for (int left = kMessages, held = 0, size = 0; left > 0;) {
      if (bare.Receive(buffer + held, sizeof buffer - held, size)) continue;
      const uint8_t* next = buffer;
      for (held += size; held >= std::ssize(kFrame);
           held -= kFrame.size(), next += kFrame.size(), --left) {
        lua_getglobal(state, "take");
        for (int field = 0; field < 5; ++field) lua_pushinteger(state, next[2 + field]);
        lua_pushlstring(state, reinterpret_cast<const char*>(next) + 10, kBody.size());
        lua_pcall(state, 6, 0, 0);
      }
      std::memmove(buffer, next, held);
    }
  }

  void SendThroughBridge() {
    const std::jthread draining = Drain(toBridge);
    for (int i = 0; i < kMessages; ++i) net->SendMessage(1, 2, 7, 500, kBody, 0, 0);
  }

  void SendBare() {
    const std::jthread draining = Drain(toBare);
    const auto* frame = reinterpret_cast<const uint8_t*>(kFrame.data());
    for (size_t done = 0; done < wire.size();) {
      int sent = 0;
      bare.Send(frame + done % kFrame.size(), kFrame.size() - done % kFrame.size(), sent);
      done += sent;
    }
  }

  scenix::LuaEnv lua;
  TestPeer server;
  const scenix::Ref<Net> net = scenix::SceneObject::Create("net")->AddComponent<Net>();
  scenix::TcpSocket bare;
  int toBridge, toBare;
  std::string wire;
};

const scenix::bench::Row kReceiving{"server messages through the bridge into a script",
                                    "a bare socket read by the script's thread", 10, [] {
                                      const auto game = std::make_shared<Game>();
                                      return scenix::bench::Pair{
                                          [=] { game->ReceiveThroughBridge(); },
                                          [=] { game->ReceiveBare(); }};
                                    }};

const scenix::bench::Figure kFrameCost{
    "a frame's delivery of 50 server messages that wait", "us", 25, [] {
      Game game;
      const std::jthread serving = game.Serve(game.toBridge);
      while (game.net->GetWaitingCount() < kMessages) std::this_thread::yield();
      std::vector<double> times;
      while (game.net->GetWaitingCount() > 0) {
        const double begun = scenix::Time::SinceStartup();
        game.net->Update();
        times.push_back((scenix::Time::SinceStartup() - begun) * 1e6);
      }
      std::ranges::sort(times);
      return times[times.size() / 2];
    }};

const scenix::bench::Row kSending{
    "messages through the bridge to a server", "one write each to a bare socket", 2.5, [] {
      const auto game = std::make_shared<Game>();
      return scenix::bench::Pair{[=] { game->SendThroughBridge(); }, [=] { game->SendBare(); }};
    }};

}  // namespace
}  // namespace Druv::Script
