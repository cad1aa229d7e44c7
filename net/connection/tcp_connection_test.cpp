/*
 * Runs the bridge over TCP against a test server on the local machine, driving it mostly from Lua
 * and comparing what the callbacks note. Connect() gives a test an established connection;
 * AwaitQueued() then lets messages pile up undelivered, so that a test can decide what happens in
 * the frame that delivers them. The later tests cover the ways a connection ends, results that
 * arrive too late, and teardown from inside a callback. Some tests step the frame clock by whole
 * seconds instead of waiting.
 */
#include <thread>

#include <sys/socket.h>

#include "engine/frame/frame_loop.h"
#include "net/connection/server_info.h"
#include "net/connection/test_connection.h"

namespace Druv::Script {
namespace {

using scenix::FrameLoop;
using testing::HasSubstr;

class TcpConnection : public ConnectionTest {
 protected:
  // The third argument, 1, asks for TCP. The same `note` callback later receives the end of the
  // connection, and "0,0" is the result of a successful start.
  void Connect() {
    Run("net:Connect('127.0.0.1', port, 1, note)");
    server.Accept();
    ASSERT_EQ(Notes(), "0,0");
  }

  // Without frames, so that nothing is delivered meanwhile.
  void AwaitQueued(int count) {
    // Polls for at least 30 seconds, 30,000 times a millisecond, before the check below fails.
    for (int i = 0; i < 30'000 && net->GetWaitingCount() < count; ++i) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    ASSERT_EQ(net->GetWaitingCount(), count);
  }
};

TEST_F(TcpConnection, MessagesTravelBothWays) {
  Connect();
  Run(R"(assert(net.isConnected)
         net:SendMessage(1, 2, 7, 500, "a\0b", 0, 0)
         net:SendMessage(1, 2, 7, 501, nil, 0, 0))");
  // The explicit length 3 keeps the zero byte, at which a plain C string would end. A nil body
  // must leave as an empty one.
  const std::string sent = Frame(ServerMessage(500, {"a\0b", 3})) + Frame(ServerMessage(501, ""));
  EXPECT_EQ(server.Read(sent.size()), sent);

  // The body of action 399 starts with its four-byte sid, while 400 carries none and is noted with
  // 0. The sid 4,000,000,000 is above the largest signed 32-bit number, so it must stay unsigned
  // on its way to Lua.
  const std::string wire = Frame(ServerMessage(399, LittleEndian(4'000'000'000, 4) + "one")) +
                           CompressedFrame(ServerMessage(400, std::string(500, 'x')));
  // Sending single bytes makes the client put together headers and bodies that arrive in pieces.
  for (const char byte : wire) server.Send({&byte, 1});
  EXPECT_EQ(Notes(2), "399:4000000000:one; 400:0:500");
}

TEST_F(TcpConnection, ScriptsReplaceTheStepsOfADelivery) {
  Connect();
  server.Send(Frame(ServerMessage(500, "one")));
  // The message is already waiting when the hotfix is installed, and the replacement must still
  // receive it.
  AwaitQueued(1);
  Run(R"(assert(net.m_oRecieveQueue:Size() == 1 and net.m_oRecieveMemPool)
         hotfix(CS.Druv.Script.Net, "executePacket", function(self, _, _, _, _, action, _, body)
           assert(self == net and not self.executePacket)
           note(action, body)
         end))");
  EXPECT_EQ(Notes(), "500,one");
}

TEST_F(TcpConnection, AnOverrideThatBothClientsShareIsReplacedForOne) {
  // Each pair of classes has a method replaced in one class only, and the other must keep its own
  // behaviour. The 7 marks the replaced Unpack; the untouched one returns 0 for empty input.
  Run(R"(local Base = CS.Druv.Base
         hotfix(Base.TCPSocketClientNew, "CanClose", function() return false end)
         assert(Base.TCPSocketClient():CanClose() and not Base.TCPSocketClientNew():CanClose())
         hotfix(Base.TcpPacker, "Unpack", function() return 7 end)
         local pool = Base.MemPool()
         pool:Create()
         assert(Base.TcpPacker():Unpack("", 0, pool) == 7)
         assert(Base.TcpPackerNew():Unpack("", 0, pool) == 0))");
}

TEST_F(TcpConnection, LongMessagesComeBackWholeWithEitherFraming) {
  // 16383 * 3 - 8 is 49141, the length noted below. Bodies of 20 bytes or more are noted by
  // length, so the content is compared through `last`.
  Set("body", Pattern(16383 * 3 - 8));
  // The same message takes 49161 bytes on the wire with type 1 and 49157 with type 2. The server
  // reads exactly that many and sends them back, so the client has to unpack what it packed
  // itself.
  for (const auto& [type, wireSize] : {std::pair(1, 16385 * 3 + 6), {2, 16384 * 3 + 5}}) {
    Run("net:Disconnect() net.TCP_UNPACK_TYPE = " + std::to_string(type));
    Connect();
    Run("net:SendMessage(1, 2, 7, 500, body, 0, 0)");
    server.Send(server.Read(wireSize));
    EXPECT_EQ(Notes(), "500:0:49141");
    Run("assert(last == body)");
  }
}

TEST_F(TcpConnection, ABurstIsSpreadOverFrames) {
  Connect();
  for (int i = 0; i < 122; ++i) server.Send(Frame(ServerMessage(400 + i, "")));
  AwaitQueued(122);
  std::vector<int> counts;
  // The limit applies per frame, but one message is delivered even at 0 or -3. So 122 messages go
  // as 50, 50, 1, 1 and 20, and the sixth frame finds none. The last action is 400 + 121 = 521.
  for (const int limit : {50, 50, 0, -3, 50, 50}) {
    Net::STATIC_MAX_LOOP = limit;
    FrameLoop::Step(0);
    counts.push_back(net->recvMessageCount);
  }
  EXPECT_THAT(counts, testing::ElementsAre(50, 50, 1, 1, 20, 0));
  EXPECT_EQ(notes.back(), "521:0:");
}

TEST_F(TcpConnection, AFloodWaitsAtTheServerAndArrivesInItsOrder) {
  constexpr int kCount = 3000;
  const std::string filling(16000, 'x');
  // Without a message function the messages stay queued although frames run, which lets the queue
  // fill up.
  Run("net:RegistMessageFunction(nil)");
  Connect();
  // A thread of its own, because send blocks once the client stops reading. MSG_NOSIGNAL turns a
  // closed connection into an error instead of a signal that would end the process.
  const std::jthread flooding([&] {
    for (int i = 0; i < kCount; ++i) {
      const std::string frame = CompressedFrame(ServerMessage(400 + i, filling));
      send(server.GetDescriptor(), frame.data(), frame.size(), MSG_NOSIGNAL);
    }
  });
  ASSERT_TRUE(RunUntil([&] { return !net->HasRoom(); }));
  // Leaves time for the queue to grow on if reading had not stopped. The unpacked bodies come to
  // 48,000,000 bytes, well above Inbox::kRoom.
  std::this_thread::sleep_for(std::chrono::milliseconds(100));
  EXPECT_LT(net->GetWaitingCount(), kCount / 2);

  uint32_t next = 400;
  net->RegistMessageFunction([&](auto, auto, auto, uint32_t action, auto, std::string_view body) {
    // Advances only for the expected action with an intact body, so reaching 3400 proves that
    // nothing was lost, doubled or swapped.
    if (action == next && body == filling) ++next;
  });
  EXPECT_TRUE(RunUntil([&] { return next == 400 + kCount; }));
}

TEST_F(TcpConnection, DisconnectingInTheMessageFunctionDropsTheRest) {
  Connect();
  server.Send(Frame(ServerMessage(400, "kick")) + Frame(ServerMessage(401, "unread")));
  AwaitQueued(2);
  // The old handler runs after the Disconnect and still has to see the body, so the body must
  // outlive the connection. The second message, already queued, must not be delivered.
  Run(R"(handler = net.m_MessageFunc
         net:RegistMessageFunction(function(...) net:Disconnect() handler(...) end))");
  EXPECT_EQ(Notes(), "400:0:kick");
  EXPECT_EQ(net->GetWaitingCount(), 0);
  Connect();
  server.Send(Frame(ServerMessage(402, "new")));
  EXPECT_EQ(Notes(), "402:0:new");
}

TEST_F(TcpConnection, AFailingScriptCostsOnlyItsMessage) {
  Connect();
  // Empties the log, so that the check below sees only what these messages cause.
  Log();
  // In "sid!fail" the first four bytes are the sid of action 9, leaving "fail" as the body on
  // which the handler's assert fails.
  server.Send(Frame(ServerMessage(400, "fail")) + Frame(ServerMessage(9, "sid!fail")) +
              Frame(ServerMessage(401, "next")));
  EXPECT_EQ(Notes(), "401:0:next");
  EXPECT_THAT(Log(),
              testing::MatchesRegex("Error: .*the script fails.*Warning: 协议.*Module=7, ID=9"));
}

TEST_F(TcpConnection, EveryEndIsReportedOnceAndTheScriptsMayConnectAgain) {
  // An orderly end gives "2,2", even in the middle of a frame. A reset gives "1,3", and so do a
  // message too short to be one and a frame that can't be unpacked.
  const std::pair<std::function<void()>, const char*> ends[] = {
      {[&] { server.HangUp(); }, "2,2"},
      {[&] { server.Send(Frame(ServerMessage(400, "cut")).substr(0, 7)), server.HangUp(); }, "2,2"},
      {[&] { server.Reset(); }, "1,3"},
      {[&] { server.Send(Frame("short")); }, "1,3"},
      {[&] { server.Send(LittleEndian(0x8003, 2) + "bad"); }, "1,3"}};
  for (const auto& [end, result] : ends) {
    Connect();
    end();
    EXPECT_EQ(Notes(), result);
    EXPECT_FALSE(net->IsConnected());
  }
  // The connection has already ended, so this must not add another report.
  Run("net:Disconnect()");
  EXPECT_TRUE(AreRetiredClientsClosed());
  EXPECT_EQ(Notes(0), "");
}

TEST_F(TcpConnection, WhatCannotConnectIsReportedInALaterFrame) {
  // With nobody listening, the valid address in the second row is refused. The other rows fail on
  // the type, on port 0, on a port above 65535 and on a missing address.
  server.StopListening();
  for (const auto& [arguments, result] : {std::pair("'127.0.0.1', port, 0", "2,0"),
                                          {"'127.0.0.1', port, 1", "1,1"},
                                          {"'127.0.0.1', 0, 1", "2,1"},
                                          {"'127.0.0.1', 70000, 1", "1,0"},
                                          {"nil, port, 1", "1,0"}}) {
    Run(scenix::Format("net:Connect({0}, note)", arguments));
    // Nothing may be noted yet: the callback must not run inside Connect, only in a later frame.
    EXPECT_EQ(Notes(0), "");
    EXPECT_EQ(Notes(), result) << arguments;
  }
}

TEST_F(TcpConnection, ConnectingEndsAfterAMinute) {
  server.Clog();
  Run("net:Connect('127.0.0.1', port, 1, note)");
  // 59 seconds are still within the limit, and 59 + 2 = 61 are past it.
  FrameLoop::Step(59);
  EXPECT_EQ(Notes(0), "");
  FrameLoop::Step(2);
  EXPECT_EQ(Notes(0), "1,3");
  std::string lines;
  // The attempt that was given up still finishes later, and its callback must be ignored. The
  // lines are gathered because each Log() call takes away what it returns.
  EXPECT_TRUE(RunUntil(
      [&] { return (lines += Log()).find("callback ignored, current state: 3") != lines.npos; }));
}

TEST_F(TcpConnection, NothingOfAnEarlierConnectionReachesTheScripts) {
  // Without a handler, "old" stays queued past the end of its connection.
  Run("handler = net.m_MessageFunc net:RegistMessageFunction(nil)");
  Connect();
  server.Send(Frame(ServerMessage(400, "old")));
  server.HangUp();
  EXPECT_EQ(Notes(), "2,2");
  Connect();
  Log();
  // Plays late events of the first client, whose id is 1, while 2 is current. Neither may end the
  // new connection or reach the scripts.
  net->OnConnectError(1, Base::SOCKET_ERROR::SOCKET_ERROR_CONNECT_FAIL);
  net->OnClose(1);
  Run("net:RegistMessageFunction(handler)");
  server.Send(Frame(ServerMessage(400, "new")));
  EXPECT_EQ(Notes(), "400:0:new");
  EXPECT_THAT(Log(), testing::AllOf(HasSubstr("current socket id:2, error occur socket id:1"),
                                    HasSubstr("executePacket: Ignore the old connection data")));
}

TEST_F(TcpConnection, ReConnectReplacesTheConnectionWithoutAReportOfItsEnd) {
  Run("net:ReConnect('127.0.0.1', port) net:SendMessage(1, 2, 7, 400, 'lost', 0, 0)");
  Connect();
  // The five bytes of the second message belong to the old connection and must not be mixed into
  // the stream of the next one.
  server.Send(Frame(ServerMessage(400, "whole")) + Frame(ServerMessage(400, "half")).substr(0, 5));
  EXPECT_EQ(Notes(), "400:0:whole");
  Run("net:Connect('127.0.0.1', port, 1, error) net:ReConnect('127.0.0.1', port)");
  server.Accept();
  server.Send(Frame(ServerMessage(401, "again")));
  EXPECT_EQ(Notes(2), "0,0; 401:0:again");
}

TEST_F(TcpConnection, AServerThatReadsNothingHoldsNobodyUp) {
  Connect();
  // 40,000,000 bytes are far more than the server takes, as it never reads. Receiving must go on
  // meanwhile, and Disconnect must not wait for the rest to leave.
  Run("for i = 1, 40 do net:SendMessage(1, 2, 7, 400, ('x'):rep(1000000), 0, 0) end");
  server.Send(Frame(ServerMessage(400, "heard")));
  EXPECT_EQ(Notes(), "400:0:heard");
  Run("net:Disconnect()");
  EXPECT_TRUE(AreRetiredClientsClosed());
}

TEST_F(TcpConnection, ConnectingAndEndingAtAnyMomentLeavesNoStaleResult) {
  for (int round = 0; round < 50; ++round) {
    Run("net:Connect('127.0.0.1', port, 1, note) net:SendMessage(1, 2, 7, 400, 'x', 0, 0)");
    // The pause grows from 0 to 490 microseconds, so the Disconnect meets the attempt at different
    // stages.
    std::this_thread::sleep_for(std::chrono::microseconds(round * 10));
    Run("net:Disconnect()");
  }
  // A second server, since the first may still have connections of the earlier rounds waiting to
  // be accepted.
  TestPeer other;
  Run(scenix::Format("net:Connect('127.0.0.1', {0}, 1, note)", other.GetPort()));
  other.Accept();
  EXPECT_TRUE(AreRetiredClientsClosed());
  EXPECT_EQ(Notes(), "0,0");
}

TEST_F(TcpConnection, TheMessageFunctionMayEndTheBridge) {
  Connect();
  net->RegistMessageFunction([&](auto...) {
    notes.push_back("ended");
    // Destroys the bridge while it is calling this function. The second message must then be
    // dropped and the connection closed, which the empty read shows.
    scenix::DestroyImmediate(net->GetSceneObject());
  });
  server.Send(Frame(ServerMessage(400, "1")) + Frame(ServerMessage(400, "2")));
  EXPECT_EQ(Notes(), "ended");
  EXPECT_EQ(server.Read(1), "");
}

TEST_F(TcpConnection, ScriptsMayRunAClientOfTheirOwn) {
  // The script is the client's sink here: OnConnect sends, OnFinishSendData notes the action and
  // disconnects, and OnClose notes the id 5 and closes. The IP checks show that digits are counted
  // but not their value: 999 passes, 4567 doesn't.
  Run(R"(
    client = CS.Druv.Base.TCPSocketClient()
    client:SetSocketID(5)
    client:SetSink{
      OnConnect = function()
        local message = CS.Druv.Base.NetData()
        message:BuildMessage(1, 2, 7, 400, "hi")
        client:Send(CS.Druv.Base.NetDataNode(message))
      end,
      OnFinishSendData = function(_, node) note(node.item.m_keyAction) client:Disconnect() end,
      OnClose = function(_, id) note("closed", id) client:Close() end}
    client:CreateConnection("127.0.0.1", port)

    local IP = CS.Druv.Base.IP
    assert(IP.IsIPAdress("999.1.1.1") and IP.IsIPAdress("tcp://x.1.2.3.4:80"))
    assert(not (IP.IsIPAdress("a1.2.3.4") or IP.IsIPAdress("1.2.3.4567") or IP.IsIPAdress("1.2-3.4")))
  )");
  server.Accept();
  // Asks for more than the frame holds, so the read goes on until the client closes.
  EXPECT_EQ(server.Read(100), Frame(ServerMessage(400, "hi")));
  EXPECT_EQ(Notes(2), "400; closed,5");
}

TEST_F(TcpConnection, TheServerListLeavesOutWhatIsNoAddress) {
  Run(R"(
    local servers = CS.Druv.Script.ServerInfo.Instance
    assert(not pcall(servers.AddTcpIpPort, servers, {"a:1"}, {"b:x"}, 1, "bad", false, false, 1))
    assert(not servers:IsValid())
    servers:AddTcpIpPort({"", ":1", "::1:80", "plain", "a: 8001"}, {"b:2"}, 7, "one", true, false, 3)
    servers:AddUdpIpPort({"none"}, 7, "one", true, false, 3)
    local tcp, udp = servers:GetTcpServerInfo()[1], servers:GetUdpServerInfo()[1]
    note(#tcp.ipList, tcp.ipList[1], tcp.portList[1], tcp.realPortList[1], #udp.ipList, udp.realIpList)
    servers:Clear()
    assert(not servers:IsValid())
  )");
  EXPECT_EQ(Notes(), "1,a,8001,2,0,nil");
  // One line each for ":1", "::1:80", "plain" and "none"; the empty text is skipped silently.
  EXPECT_EQ(log.Take().size(), 4u);
}

}  // namespace
}  // namespace Druv::Script
