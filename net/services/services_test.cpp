#include <future>

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "engine/base/base64.h"
#include "engine/base/file.h"
#include "engine/base/test_folder.h"
#include "engine/frame/frame_loop.h"
#include "engine/web/ping.h"
#include "net/services/smtp_class.h"
#include "net/test_network.h"
#include "net/test_peer.h"

namespace Druv::Script {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

using Pings = NetworkTest;

TEST_F(Pings, EachSecondCountsTheLatestTime) {
  std::vector<std::optional<int32_t>> times = {10, 10, -1, std::nullopt, 50, 30};  // from the back
  scenix::Ping::standIn = [&](const std::string&) {
    const auto time = times.back();
    times.pop_back();
    return time;
  };
  Run(R"(check = add(CS.Druv.Script.PingCheck)
         function tell()
           local data = check:GetPingData()
           note(data.ip, data.count, data.minPing, data.maxPing, math.floor(data.avgPing + 0.5))
           assert(check.IPAddress == data.ip and check.countNum == data.count and
                  check.MinPing == data.minPing and check.MaxPing == data.maxPing and
                  check.AvgPing == data.avgPing and check.delayTime <= check.MaxPing)
         end
         check:Active("192.0.2.1"))");
  const auto after = [&](int seconds) {
    for (int i = 0; i < seconds * 4; ++i) scenix::FrameLoop::Step(0.25);
    Run("tell()");
    return Notes();
  };
  EXPECT_EQ(after(2), "192.0.2.1,3,30,50,27");
  EXPECT_EQ(after(2), "192.0.2.1,4,30,50,33");
  Run("check:Dispose()");
  EXPECT_EQ(after(2), "nil,0,0,0,0");
  scenix::Ping::standIn = nullptr;
}

bool MayPing() {
  const auto opens = [](int kind) { return close(socket(AF_INET, kind, IPPROTO_ICMP)) == 0; };
  return opens(SOCK_DGRAM) || opens(SOCK_RAW);
}

TEST_F(Pings, ThisMachineAnswers) {
  EXPECT_EQ(scenix::Ping("a name").GetTime(), scenix::Ping::kFailed);
  if (!MayPing()) GTEST_SKIP() << "this user may open no ICMP socket";
  scenix::Ping ping("127.0.0.1");
  ASSERT_TRUE(RunUntil([&] { return ping.GetTime().has_value(); }));
  EXPECT_GE(ping.GetTime(), 0);
}

class Mail : public NetworkTest {
 protected:
  std::future<bool> Send(const std::string& subject, const TextMap& files = {}) {
    return std::async([=, this] {
      return SmtpClass::SendMail(scenix::Format("127.0.0.1:{0}", server.GetPort()), "me@game.test",
                                 "user", "secret", {"Ann <a@game.test>", "b@game.test"}, subject,
                                 "正文", files);
    });
  }
  // Replies, and gives the client's next line.
  std::string Say(const std::string& reply) {
    server.Send(reply + "\r\n");
    return server.ReadUpTo("\r\n");
  }
  static std::string Encoded(std::string_view text) {
    return scenix::ToBase64(scenix::Bytes(text.begin(), text.end()));
  }

  TestPeer server;
};

TEST_F(Mail, ReachesEachRecipientWithItsAttachments) {
  const scenix::TestFolder folder;
  scenix::WriteFileAtomic(folder / "log.txt", "a log line");
  auto sent = Send("hi\r\nBcc: x@evil.test", {{"today.txt", folder / "log.txt"}});
  server.Accept();
  Say("220 ready");
  EXPECT_EQ(Say("250-hello\r\n250 AUTH PLAIN"), "AUTH PLAIN\r\n");
  EXPECT_EQ(Say("334 "), Encoded({"\0user\0secret", 12}) + "\r\n");
  EXPECT_EQ(Say("235 ok"), "MAIL FROM:<me@game.test>\r\n");
  EXPECT_EQ(Say("250 ok"), "RCPT TO:<a@game.test>\r\n");
  EXPECT_EQ(Say("250 ok"), "RCPT TO:<b@game.test>\r\n");
  EXPECT_EQ(Say("250 ok"), "DATA\r\n");
  server.Send("354 go on\r\n");
  const std::string mail = server.ReadUpTo("\r\n.\r\n");
  EXPECT_THAT(mail, testing::ContainsRegex("\nDate: [A-Z][a-z]{2}, [0-9]{2} [A-Z][a-z]{2} [0-9]{4} "
                                           "[0-9]{2}:[0-9]{2}:[0-9]{2} \\+0000\r\n"));
  EXPECT_THAT(mail,
              testing::AllOf(HasSubstr("To: Ann <a@game.test>"), HasSubstr(Encoded("正文")),
                             HasSubstr("filename=\"today.txt\""), HasSubstr(Encoded("a log line")),
                             testing::Not(HasSubstr("Bcc"))));
  Say("250 taken");
  server.Send("221 bye\r\n");
  EXPECT_TRUE(sent.get());
}

TEST_F(Mail, NoLoginLeavesInTheClearWhenTheServerOffersTls) {
  auto sent = Send("hi");
  server.Accept();
  Say("220 ready");
  EXPECT_EQ(Say("250-hello\r\n250-STARTTLS\r\n250 AUTH PLAIN"), "STARTTLS\r\n");
  server.Send("220 go on\r\n");
  EXPECT_EQ(server.Read(1), "\x16");  // a TLS handshake
  server.Reset();
  EXPECT_FALSE(sent.get());
  EXPECT_THAT(Log(), StartsWith("Error: can't send a mail through 127.0.0.1"));
}

TEST_F(Mail, WhatCannotBeSentIsNoSuccess) {
  EXPECT_FALSE(Send("hi", {{"gone.txt", "/no/such/file"}}).get());
  Run(R"(
    local send = CS.Druv.Script.SmtpClass.SendMail
    assert(send("host", "me@game.test", "u", "p", nil, "s", "c", nil) == false)
    assert(not pcall(send, "host", "me", "u", "p", {"a@game.test"}, "s", "c", nil))
    assert(not pcall(send, "host", "me@game.test", "u", "p", {"a@b>\r\nDATA"}, "s", "c", nil))
  )");
}

}  // namespace
}  // namespace Druv::Script
