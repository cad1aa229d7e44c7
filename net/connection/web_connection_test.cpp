/*
 * Runs the bridge over WebSocket against a test server that writes its handshake and frames by
 * hand. Greeting() starts a connection and returns the client's request, Acceptance() turns that
 * into the matching answer, and Connect() does both. Tests that need a bad, late or split answer
 * use Greeting() alone. WebFrame() builds what the server sends, and ReadFrame() brings the
 * client's frames into the same form for comparison.
 */
#include "engine/frame/frame_loop.h"
#include "engine/web/http_head.h"
#include "engine/web/web_socket.h"
#include "net/connection/test_connection.h"

namespace Druv::Script {
namespace {

using scenix::FrameLoop;
using testing::HasSubstr;

// The top bit marks the last frame of a message. So 0x02 further down opens a binary message that
// goes on, and 0x80 ends it.
constexpr uint8_t kBinary = 0x82, kClose = 0x88, kPing = 0x89, kPong = 0x8A;

std::string WebFrame(uint8_t first, const std::string& payload) {
  // Sizes from 126 up use the eight-byte form, written with the highest byte first, hence the
  // reversal: 300 becomes 7F, six zero bytes, 01 2C. The two-byte form isn't used.
  std::string size = LittleEndian(payload.size(), payload.size() < 126 ? 1 : 8);
  if (size.size() > 1) size = '\x7F' + std::string(size.rbegin(), size.rend());
  return static_cast<char>(first) + size + payload;
}

std::string Acceptance(const std::string& head) {
  const auto headers = scenix::HttpHead::Parse(head).headers;
  return "HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nSec-WebSocket-Accept: " +
         scenix::WebSocket::AcceptanceOf(*scenix::FindHeader(headers, "Sec-WebSocket-Key")) +
         "\r\n\r\n";
}

class WebConnection : public ConnectionTest {
 protected:
  std::string Greeting() {
    Run("net:Connect('ws://127.0.0.1', port, 3, note)");
    server.Accept();
    return server.ReadUpTo("\r\n\r\n");
  }

  void Connect() {
    server.Send(Acceptance(Greeting()));
    ASSERT_EQ(Notes(), "0,0");
  }

  // A short frame of the client, without its mask.
  std::string ReadFrame() {
    // Two bytes of header and four of mask, which holds only for payloads below 126 bytes.
    const std::string head = server.Read(6);
    EXPECT_TRUE(head.at(1) & 0x80);
    std::string payload = server.Read(head[1] & 0x7F);
    for (size_t i = 0; i < payload.size(); ++i) payload[i] ^= head[2 + i % 4];
    return WebFrame(head[0], payload);
  }
};

TEST(WebSocketKey, IsAnsweredAsTheStandardShows) {
  EXPECT_EQ(scenix::WebSocket::AcceptanceOf("dGhlIHNhbXBsZSBub25jZQ=="),
            "s3pPLMBiTxaQ9kYGzzhZRbK+xOo=");
}

TEST_F(WebConnection, OneMessageLeavesInEachFrame) {
  const std::string greeting = Greeting();
  // Sent before the handshake is done, so it must be dropped: the first frame read below is "1".
  Run("net:SendMessage(1, 2, 7, 400, 'too early', 0, 0)");
  server.Send(Acceptance(greeting));
  ASSERT_EQ(Notes(), "0,0");
  // Three messages but two frames, so "3" is still waiting at the Disconnect and never leaves. The
  // close frame carries 0x03E8, which is 1000, the code of a normal end.
  Run("for i = 1, 3 do net:SendMessage(1, 2, 7, 400, i, 0, 0) end");
  FrameLoop::Step(0);
  FrameLoop::Step(0);
  Run("net:Disconnect()");
  EXPECT_EQ(ReadFrame(), WebFrame(kBinary, ServerMessage(400, "1")));
  EXPECT_EQ(ReadFrame(), WebFrame(kBinary, ServerMessage(400, "2")));
  EXPECT_EQ(ReadFrame(), WebFrame(kClose, "\x03\xE8"));
  EXPECT_TRUE(AreRetiredClientsClosed());
  FrameLoop::Step(3);  // the goodbye isn't answered
  EXPECT_EQ(server.Read(1), "");
}

TEST_F(WebConnection, MessagesArriveHoweverTheyAreSplit) {
  const std::string message = ServerMessage(400, "in pieces");
  // The ping stands between the two halves of a message, where control frames are allowed. It must
  // be answered without disturbing the message.
  const std::string wire = Acceptance(Greeting()) + WebFrame(0x02, message.substr(0, 3)) +
                           WebFrame(kPing, "there?") + WebFrame(0x80, message.substr(3));
  for (const char byte : wire) {
    server.Send({&byte, 1});
    FrameLoop::Step(0);
  }
  server.Send(WebFrame(kBinary, ServerMessage(401, Pattern(3'000'000))));
  EXPECT_EQ(Notes(3), "0,0; 400:0:in pieces; 401:0:3000000");
  EXPECT_EQ(ReadFrame(), WebFrame(kPong, "there?"));
}

TEST_F(WebConnection, NothingIsReadWhileTooMuchWaits) {
  Run("handler = net.m_MessageFunc net:RegistMessageFunction(nil)");
  Connect();
  // One body as large as the whole room fills it alone, so the second message must stay unread for
  // the ten frames below.
  server.Send(WebFrame(kBinary, ServerMessage(400, Pattern(Inbox::kRoom))));
  ASSERT_TRUE(RunUntil([&] { return !net->HasRoom(); }));
  server.Send(WebFrame(kBinary, ServerMessage(401, "later")));
  for (int frame = 0; frame < 10; ++frame) FrameLoop::Step(0);
  EXPECT_EQ(net->GetWaitingCount(), 1);
  Run("net:RegistMessageFunction(handler)");
  EXPECT_EQ(Notes(2), "400:0:8388608; 401:0:later");
}

TEST_F(WebConnection, AServerThatTakesNothingIsGivenUp) {
  Connect();
  // 80,000,000 bytes that the server never reads. Unlike over TCP, the connection is ended and
  // reported.
  Run("for i = 1, 20 do net:SendMessage(1, 2, 7, 400, ('x'):rep(4000000), 0, 0) end");
  EXPECT_EQ(Notes(), "1,3");
}

TEST_F(WebConnection, EveryEndIsReported) {
  // Code 1000 and an empty message count as an orderly end. Code 1011 (0x03F3), a message too
  // short, reserved bits and an impossible length of 2^63 - 1 count as errors.
  for (const auto& [wire, result] : std::vector<std::pair<std::string, std::string>>{
           {WebFrame(kClose, "\x03\xE8"), "2,2"},
           {WebFrame(kBinary, ""), "2,2"},
           {WebFrame(kClose, "\x03\xF3maintenance"), "1,3"},
           {WebFrame(kBinary, "short"), "1,3"},
           {WebFrame(0xF3, "reserved"), "1,3"},
           {std::string("\x82\x7F\x7F\xFF\xFF\xFF\xFF\xFF\xFF\xFFhuge"), "1,3"}}) {
    Connect();
    server.Send(wire);
    EXPECT_EQ(Notes(), result) << wire;
  }
  EXPECT_THAT(Log(), HasSubstr("statusCode:1011, reason:maintenance"));
  Connect();
  // Stops inside the message and hangs up without a close frame, which is logged as 1006.
  server.Send(WebFrame(kBinary, ServerMessage(400, "cut")).substr(0, 6));
  server.HangUp();
  EXPECT_EQ(Notes(), "1,3");
  EXPECT_THAT(Log(), HasSubstr("statusCode:1006"));
}

TEST_F(WebConnection, WhatDoesNotOpenIsAFailureToConnect) {
  // A plain HTTP answer, an acceptance computed for another key, and a head that never ends.
  for (const std::string& answer :
       {std::string("HTTP/1.1 200 OK\r\n\r\n"), Acceptance("GET\r\nSec-WebSocket-Key: other"),
        std::string(100'000, 'x')}) {
    Greeting();
    server.Send(answer);
    EXPECT_EQ(Notes(), "1,1");
  }
  Run("net:Connect('127.0.0.1', port, 3, note)");
  EXPECT_EQ(Notes(), "1,1");

  Greeting();
  // The handshake may take 14 seconds, but not 14 + 2 = 16.
  FrameLoop::Step(14);
  EXPECT_EQ(Notes(0), "");
  FrameLoop::Step(2);
  EXPECT_EQ(Notes(0), "1,1");
}

TEST_F(WebConnection, OverTlsTheServerMustBeTheOneThatWasAskedFor) {
  const auto greet = [](const Request& request) {
    // The first message follows the handshake in the same answer, so bytes after the head must not
    // be lost.
    return Answer{.raw = Acceptance(request.head) + WebFrame(kBinary, ServerMessage(400, "safe"))};
  };
  const scenix::TestServer impostor(greet, "other.test"), real(greet, "127.0.0.1");
  Run(scenix::Format("net:Connect('wss://127.0.0.1', {0}, 3, note)", impostor.GetPort()));
  EXPECT_EQ(Notes(), "1,1");
  // With -1 as the port, the one in the address is used, and its path and query reach the server.
  // No callback is given, so the message is the first note.
  Run(scenix::Format("net:Connect('wss://127.0.0.1:{0}/play?v=1', -1, 3, nil)", real.GetPort()));
  EXPECT_EQ(Notes(), "400:0:safe");
  EXPECT_EQ(real.GetRequests().at(0).target, "/play?v=1");
}

}  // namespace
}  // namespace Druv::Script
