/*
 * Runs one echo server for each of three transports and passes their ports to the scenario's
 * scripts, which do the talking.
 */
#include "client/scenarios/test_echo_servers.h"
#include "client/scenarios/test_scenario.h"

namespace client {
namespace {

TEST(ServersScenario, TalksOverEachTransportBeforeAndAfterARestart) {
  // The servers are locals of the test, so they keep running until the play, with its restart, is
  // over.
  const EchoServer tcp(EchoServer::Kind::Tcp);
  const EchoServer web(EchoServer::Kind::WebSocket);
  const EchoServer udp(EchoServer::Kind::Udp);
  Scenario scenario("servers");
  for (const char* end : {"ThreadReceive error:", "Send message error:"}) {
    scenario.allowedErrors.push_back(end);  // which thread sees it first is up to them
  }
  EXPECT_TRUE(scenario.Play({{"tcp", std::to_string(tcp.GetPort())},
                             {"web", std::to_string(web.GetPort())},
                             {"udp", std::to_string(udp.GetPort())}}));
}

}  // namespace
}  // namespace client
