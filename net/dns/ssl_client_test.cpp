#include "net/dns/ssl_client.h"

#include "engine/frame/dispatcher.h"
#include "net/dns/dns_logger.h"
#include "net/test_network.h"
#include "net/test_peer.h"

namespace Kelvo::Network::DNS {
namespace {

using Client = KelvoDNSSslClient;
using testing::StartsWith;

std::string Describe(const Client::HttpResult& result) {
  return scenix::Format("{0} {1}", result.HttpCode, result.Success ? result.Body : *result.Error);
}

class SslClient : public Druv::NetworkTest {
 protected:
  std::string Get(const std::string& url, const std::string& host, int milliseconds = 0) {
    scenix::Dispatcher::StartRoutine(
        Client::SendRequest(url, host, "", {}, {}, milliseconds,
                            [this](const auto& result) { notes.push_back(Describe(result)); }));
    return Notes();
  }
};

TEST_F(SslClient, TheHeadHasAFixedOrderAndOneLineForEachHeader) {
  EXPECT_EQ(
      Client::BuildHttpRequest(
          "POST", "/a?b", "a.test", 8443,
          {{"X", "1"}, {"HOST", "evil"}, {"content-length", "9"}, {"accept", "x/y"}}, {1, 2}),
      "POST /a?b HTTP/1.1\r\nHost: a.test:8443\r\nUser-Agent: KelvoDNSSslClient/1.0 (Scenix)\r\n"
      "Connection: close\r\nX: 1\r\naccept: x/y\r\nContent-Length: 2\r\n\r\n");
  EXPECT_THROW(Client::BuildHttpRequest("GET", "/", "a.test", 443, {{"X", "1\r\nY: 2"}}, {}),
               scenix::Error);
}

TEST_F(SslClient, OnlyAWholeAnswerIsASuccess) {
  const std::string ok = "HTTP/1.1 200 OK\r\n", chunked = ok + "Transfer-Encoding: chunked\r\n\r\n";
  const std::string cut = "200 Invalid HTTP response: the body is cut off";
  for (const auto& [wire, expected] : std::vector<std::pair<std::string, std::string>>{
           {ok + "\r\nto the end", "200 to the end"},
           {ok + "content-length: 2\r\n\r\nabc", "200 ab"},
           {ok + "Content-Length: 4\r\n\r\nabc", cut},
           {chunked + "2;x\r\nab\r\nA\r\n0123456789\r\n0\r\n\r\n", "200 ab0123456789"},
           {chunked + "2\r\nab\r\n", cut},
           {chunked + "ffffffffffffffff\r\nab", cut},
           {"HTTP/1.1 404 Not Found\r\n\r\n", "404 HTTP 404"},
           {"HTTP/1.1\r\n\r\n", "0 HTTP 0"},
           {ok, "0 Invalid HTTP response: no header/body separator"},
           {"", "0 Empty response"}}) {
    size_t next = 0;
    const auto byteByByte = [&](std::span<uint8_t> buffer) -> size_t {
      if (next == wire.size()) throw scenix::Error("the connection breaks");
      buffer[0] = wire[next++];
      return 1;
    };
    EXPECT_EQ(Describe(Client::ReadHttpResponse(byteByByte)), expected) << wire;
  }
}

TEST_F(SslClient, AnAnswerWithoutEndIsGivenUp) {
  EXPECT_THROW(Client::ReadHttpResponse([](std::span<uint8_t> buffer) {
                 std::ranges::fill(buffer, 'x');
                 return buffer.size();
               }),
               scenix::Error);
}

TEST_F(SslClient, TheLogShowsTheHeadWithoutItsSecrets) {
  const scenix::TestServer server([](const Request&) { return Answer{}; });
  const auto level = KelvoDNSLogger::CurrentLevel.exchange(KelvoDNSLogger::LogLevel::Debug);
  Client::ExecuteRequest(
      server.Url("/"), "", "GET",
      {{"Authorization", "Bearer hunter2"}, {"cookie", "id=hunter2"}, {"X", "1"}}, {},
      std::chrono::seconds(30), {});
  KelvoDNSLogger::CurrentLevel = level;
  EXPECT_THAT(Log(), testing::HasSubstr("Authorization: ***\r\ncookie: ***\r\nX: 1"));
  EXPECT_THAT(server.GetRequests().at(0).head, testing::HasSubstr("Bearer hunter2"));
}

TEST_F(SslClient, TheOriginalHostIsWhomTheServerMustProveToBe) {
  const scenix::TestServer server([](const Request&) { return Answer{.body = "safe"}; }, "a.test");
  EXPECT_EQ(Get(server.Url("/"), "a.test"), "200 safe");
  EXPECT_EQ(server.GetRequests().at(0).serverName, "a.test");
  EXPECT_THAT(Get(server.Url("/"), "b.test"), StartsWith("0 Error: can't open a safe connection"));
  EXPECT_THAT(Get(server.Url("/"), ""), StartsWith("0 Error: can't open a safe connection"));
}

TEST_F(SslClient, AConnectionThatIsNotMadeIsToldApartFromOneRefused) {
  Druv::TestPeer server;
  const std::string url = scenix::Format("http://127.0.0.1:{0}/", server.GetPort());
  server.Clog();
  EXPECT_EQ(Get(url, "", 50), "0 TCP connection timeout");
  server.StopListening();
  EXPECT_THAT(Get(url, ""), StartsWith("0 SocketError: can't connect"));
}

}  // namespace
}  // namespace Kelvo::Network::DNS
