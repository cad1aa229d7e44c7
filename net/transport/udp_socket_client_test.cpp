/*
 * Runs a script's UDP client against a real socket on the loopback address, where a KCP peer plays
 * the server. The script's sink turns each report into a note, and the tests compare those notes
 * with what they expect. Step is the motor: it updates the client, empties the server's socket and
 * then updates the server's KCP. Open has to come before messages can pass, and time limits are
 * crossed by advancing the clock instead of waiting.
 */
#include "net/transport/udp_socket_client.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "net/test_network.h"
#include "net/test_peer.h"

namespace Druv::Base {
namespace {

using scenix::Bytes;

const std::string kHandshake(4, 0), kHeartbeat(4, 1), kGoodbye(4, 2);

// A script's client, and a server that the test works.
class UdpConnection : public NetworkTest {
 protected:
  // Port 0 lets the system choose a free one, which getsockname reads back for the script.
  UdpConnection() {
    sockaddr_in address = {AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(fd, reinterpret_cast<sockaddr*>(&address), size), 0);
    getsockname(fd, reinterpret_cast<sockaddr*>(&address), &size);
    lua.GetGlobals().Set("port", int{ntohs(address.sin_port)});
    Run(R"(
      client = CS.Druv.Base.UDPSocketClient()
      client:SetSink{
        OnConnect = function() note("open") end,
        OnConnectError = function(_, id, reason) note("error", reason) end,
        OnReceive = function(_, id, buffer, offset, size) last = buffer note(size) end}
      client:CreateConnection("127.0.0.1", port)
      client:Send("too early", 9)
    )");
    client = *lua.GetGlobals().Get<scenix::SharedRef<UDPSocketClient>>("client");
  }
  ~UdpConnection() override {
    client->Close();
    close(fd);
  }

  // The address is that of the last datagram received, so a test must have heard the client once
  // before it calls this.
  void Send(std::string_view datagram) {
    sendto(fd, datagram.data(), datagram.size(), 0, reinterpret_cast<sockaddr*>(&from),
           sizeof from);
  }

  // One update of both sides. The server loses every third datagram of the conversation.
  void Step() {
    client->Update();
    char buffer[2000];
    socklen_t size = sizeof from;
    for (ssize_t got; (got = recvfrom(fd, buffer, sizeof buffer, MSG_DONTWAIT,
                                      reinterpret_cast<sockaddr*>(&from), &size)) >= 0;) {
      if (got == 4) ++heard[std::string(buffer, got)];
      // The server's output shares this counter, so datagrams 3, 6, 9 and so on are lost,
      // whichever way they go. Those of four bytes are neither counted nor lost.
      if (got > 4 && ++datagrams % 3 != 0) server.Input(Bytes(buffer, buffer + got));
    }
    server.Update(UDPSocketClient::iclock());
  }
  bool StepUntil(const std::function<bool()>& condition, double seconds = 0) {
    // The comma makes each round step first and then test the condition.
    return RunUntil([&] { return Step(), condition(); }, seconds);
  }
  std::string NextNote(double seconds = 0) {
    StepUntil([&] { return !notes.empty(); }, seconds);
    return Notes(0);
  }

  // The wait for a handshake also fills in `from`, without which the answers have no address. The
  // server's KCP is made for conversation 77, so messages can pass only if the client settles on
  // the second number, not on 11.
  void Open() {
    ASSERT_TRUE(StepUntil([&] { return heard[kHandshake] > 0; }));
    Send(LittleEndian(11, 4));
    Send(LittleEndian(77, 4));
    ASSERT_EQ(NextNote(), "open");
  }

  const int fd = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  sockaddr_in from{};
  std::map<std::string, int> heard;
  int datagrams = 0;
  scenix::Kcp server{77, [this](std::span<const uint8_t> datagram) {
                       if (++datagrams % 3 != 0)
                         Send(std::string(datagram.begin(), datagram.end()));
                     }};
  scenix::SharedRef<UDPSocketClient> client;
};

TEST_F(UdpConnection, MessagesArriveWholeThroughLoss) {
  Open();
  // Exactly the size of the client's receive buffer, so the largest message that can come back.
  Set("body", Pattern(16384));
  Run("client:Send(body, #body)");
  ASSERT_TRUE(StepUntil([&] { return server.PeekSize().has_value(); }, 0.002));
  Bytes message(*server.PeekSize());
  server.Receive(message);
  // Its 40 bytes exceed KCP's header of 24, so length alone doesn't rule it out. Neither this nor
  // the heartbeat may leave a note ahead of the message.
  Send("garbage that is long enough for a header");
  Send(kHeartbeat);
  server.Send(message);
  EXPECT_EQ(NextNote(0.002), "16384");
  Run("assert(last == body)");

  Send(kGoodbye);
  EXPECT_EQ(NextNote(), "error,8");
}

TEST_F(UdpConnection, TheServersGoodbyeEndsItAndTheScriptMayConnectAgainWhenItHearsOfIt) {
  Open();
  // Two goodbyes must give one report: after the first error the notes stay empty.
  Send(kGoodbye);
  Send(kGoodbye);
  EXPECT_EQ(NextNote(), "error,8");
  EXPECT_TRUE(StepUntil([&] { return client->CanClose(); }));
  EXPECT_EQ(Notes(0), "");

  // The new sink connects again from inside OnConnectError, so each goodbye below starts the next
  // round during its own report.
  Run(R"(
    function connect() client:CreateConnection("127.0.0.1", port) end
    client:SetSink{OnConnect = function() note("open") end, OnConnectError = connect}
    connect()
  )");
  for (int i = 0; i < 3; ++i) {
    // Otherwise Open would take the last round's handshake for a new one and answer the old
    // address.
    heard.clear();
    Open();
    Send(kGoodbye);
  }
}

TEST_F(UdpConnection, WhatHasGivenUpAsksForNoConversationWithoutASinkEither) {
  ASSERT_TRUE(StepUntil([&] { return heard[kHandshake] > 0; }));
  const in_port_t port = from.sin_port;
  Run("client:SetSink(nil)");
  // Just past CONNECT_TIMEOUT, so the next update gives up although no sink is there to be told.
  scenix::Time::Advance(5.1);
  Step();
  heard.clear();
  // The next one asks by itself after two seconds, and would be the second to do so.
  Run(R"(
    other = CS.Druv.Base.UDPSocketClient()
    other:CreateConnection("127.0.0.1", port)
  )");
  ASSERT_TRUE(StepUntil([&] { return heard[kHandshake] > 0; }));
  // A different port shows that the new client asked, not the one that gave up.
  EXPECT_NE(from.sin_port, port);
  Run("other:Close()");
}

TEST_F(UdpConnection, AMessageThatIsTooLargeEndsTheConversation) {
  Open();
  // One byte more than the client's buffer of 16384.
  server.Send(Bytes(16385));
  EXPECT_EQ(NextNote(0.002), "error,3");
}

TEST_F(UdpConnection, TheHandshakeIsRepeatedForFiveSeconds) {
  ASSERT_TRUE(StepUntil([&] { return heard[kHandshake] > 0; }));
  // Neither answer opens the conversation. The error leaves through StepUntil, and the loop below
  // shows that the handshake goes on after it.
  Send("unheard");
  Send(kHandshake);
  EXPECT_THROW(StepUntil([] { return false; }), scenix::Error);
  // Each advance passes RESEND_CONNECT. Nine of them make 4.68 seconds, still within the limit of
  // 5, and the 0.4 after the loop makes 5.08.
  for (int sent = 2; sent <= 10; ++sent) {
    scenix::Time::Advance(0.52);
    ASSERT_TRUE(StepUntil([&] { return heard[kHandshake] >= sent; }));
  }
  EXPECT_EQ(Notes(0), "");
  scenix::Time::Advance(0.4);
  EXPECT_EQ(NextNote(), "error,1");
  EXPECT_TRUE(RunUntil([&] { return client->CanClose(); }));
}

TEST_F(UdpConnection, SilenceMustLastBothTenSecondsAndThreeHundredUpdates) {
  Open();
  scenix::Time::Advance(60);  // as after a pause of the game
  // The minute covers the ten seconds, but 290 updates are short of RECEIVE_FRAME_OUT, so nothing
  // may be reported yet.
  for (int i = 0; i < 290; ++i) Step();
  scenix::FrameLoop::Step(0);
  EXPECT_EQ(Notes(0), "");
  EXPECT_EQ(NextNote(), "error,7");
  EXPECT_TRUE(StepUntil([&] { return heard[kGoodbye] == 1; }));
}

TEST_F(UdpConnection, HeartbeatsGoOnWhileTheGameStandsStill) {
  Open();
  // Past the 1000 ms of RESEND_HEART. Heartbeats must leave no note for the script.
  scenix::Time::Advance(1.1);
  EXPECT_TRUE(StepUntil([&] { return heard[kHeartbeat] >= 2; }));
  EXPECT_EQ(Notes(0), "");
}

}  // namespace
}  // namespace Druv::Base
