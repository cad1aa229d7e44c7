#include "core/config/game_config.h"
#include "engine/frame/frame_loop.h"
#include "net/dns/ip_host_mapping.h"
#include "net/test_network.h"

namespace Kelvo::Network::DNS {
namespace {

using Druv::FailingAtFirst;
using scenix::TestServer;
using testing::HasSubstr;
using testing::StartsWith;

// Nobody listens at 127.0.0.2.
class Strategies : public Druv::HttpDnsTest {
 protected:
  Strategies() {
    Run(R"(
      DNS = CS.Kelvo.Network.DNS
      api, proxy = DNS.KelvoScenixDNSApi.Instance, DNS.KelvoScenixProxyApi.Instance
      config = DNS.KelvoScenixDNSConfig.GetProductionConfig()
      function fromApi(ok, body, code, headers, error) note(ok, code, body or error) end
      function fromProxy(ok, asked, code, text, error)
        assert(asked == url or asked == "")
        note(ok, code, text or error)
      end
    )");
  }

  void Serve(int failures, const Answer& answer = {.body = "hello"}) {
    server.emplace(FailingAtFirst(failures, answer), "game.localhost");
    Set("url", server->Url("/", "game.localhost"));
  }

  std::optional<TestServer> server;
};

TEST_F(Strategies, NothingIsSentBeforeInitialize) {
  Run("api:SendGetRequest('http://a.test', nil, fromApi) proxy:Get('http://a.test', fromProxy)");
  EXPECT_EQ(Notes(0),
            "false,0,DNS SDK not initialized. Call Initialize() first.; "
            "false,0,KelvoScenixProxyApi not initialized");
}

TEST_F(Strategies, AnErrorStatusIsAnAnswerAndNeedsNoResolver) {
  Serve(0, {.status = 500, .body = "sorry"});
  Run(R"(api:Initialize(config) proxy:Initialize(nil)
         api:SendGetRequest(url, nil, fromApi) proxy:Get(url, fromProxy))");
  EXPECT_EQ(Notes(2), "true,500,sorry; true,500,sorry");
  EXPECT_TRUE(resolver.GetRequests().empty());
}

TEST_F(Strategies, AfterTheNameEachAddressIsTriedUnderThatName) {
  Serve(1);
  Teach("game.localhost", {"127.0.0.2", "127.0.0.1"});
  Run("api:Initialize(config) api:SendPostRequest(url, 'data', {hOsT = 'evil', X = 'y'}, fromApi)");
  EXPECT_EQ(Notes(), "true,200,hello");
  const Request last = server->GetRequests().at(1);
  EXPECT_EQ(last.serverName + last.body, "game.localhostdata");
  EXPECT_THAT(last.head, testing::AllOf(HasSubstr("Host: game.localhost\r\n"), HasSubstr("X: y")));
  EXPECT_THAT(Log(), HasSubstr("DNS fallback IP failed (127.0.0.2)"));
}

TEST_F(Strategies, AfterTheAddressesTheNameIsTried) {
  Serve(0);
  Teach("game.localhost", {"127.0.0.2"});
  Run(R"(api:Initialize(config) proxy:Initialize(config) api:SetStrategy(DNS.DNSStrategy.DNSFixedInterval)
         api:SendGetRequest(url, nil, fromApi) proxy:Get(url, fromProxy))");
  EXPECT_EQ(Notes(2), "true,200,hello; true,200,hello");
  EXPECT_THAT(Log(), testing::AllOf(HasSubstr("Fallback to original URL succeeded"),
                                    HasSubstr("[DNS_FIXED_INTERVAL] IP request failed")));
  EXPECT_EQ(*IpHostMappingManager::Instance().GetAllMappings().Find("127.0.0.2"), "game.localhost");
}

TEST_F(Strategies, WithoutResolvingTheNameIsTriedAgainAfterAPause) {
  Serve(5);
  Run("api:Initialize(config) api:SetStrategy(7) api:SendGetRequest(url, nil, fromApi)");
  EXPECT_THAT(Notes(1, 0.1), StartsWith("false,0,"));
  EXPECT_EQ(server->GetRequests().size(), 2u);
  EXPECT_TRUE(resolver.GetRequests().empty());
}

TEST_F(Strategies, TheProxyMakesOneMoreAttemptAtMost) {
  Serve(2);
  Run("proxy:Initialize(nil) proxy:Get(url, fromProxy)");
  EXPECT_EQ(Notes(), "false,0,DNS resolution failed");
  Teach("game.localhost", {"127.0.0.1"});
  Run("proxy:Post(url, {key = 'a b'}, fromProxy)");
  EXPECT_EQ(Notes(), "true,200,hello");
  EXPECT_EQ(server->GetRequests().at(2).body, "key=a+b");
}

TEST_F(Strategies, TheSelfTestRunsToItsEndAlsoWhenItsObjectWasHiddenBefore) {
  Serve(0, {.body = std::string(250, 'x')});
  Teach("game.localhost", {"127.0.0.1"});
  Run(R"(example = add(DNS.KelvoDNSExample) example._testUrl, example._testPostUrl = url, url)");
  scenix::FrameLoop::Step(0);
  Run(R"(example.sceneObject:SetActive(false) example.sceneObject:SetActive(true)
         example:RunAllTests())");
  std::string lines;
  const auto hasCome = [&](const char* text) {
    return (lines += Log() + '\n').find(text) != lines.npos;
  };
  ASSERT_TRUE(RunUntil([&] { return hasCome("TestGetRequest END"); }, 0.005));
  Run("example:RunAllTests()");
  ASSERT_TRUE(RunUntil([&] { return hasCome("All Tests Completed"); }, 0.005));
  for (const std::string& text :
       {std::string("already running"), "preview: " + std::string(200, 'x') + "...",
        "preview: " + std::string(250, 'x'), std::string("Cached IP for game.localhost: 127.0.0.1"),
        std::string("DNSDisable request: success=True, httpCode=200")}) {
    EXPECT_TRUE(hasCome(text.c_str())) << text;
  }
}

TEST_F(Strategies, TheExamplesCountTheirBatches) {
  const TestServer cdn([](const Request& request) {
    return request.target == "/resource2.dat" ? Answer{.raw = "broken"} : Answer{};
  });
  Druv::Base::GameConfig::GetCfg()->Set("DNS_SAMPLE_CDN_HOST",
                                        scenix::Format("127.0.0.1:{0}", cdn.GetPort()));
  Run("production, steps = add(CS.KelvoDNSProductionExamples), add(CS.KelvoDNSExamplesV2)");
  scenix::FrameLoop::Step(0);
  Run("production:ProductionExample4_BatchDownload() steps:Example10_ChangeLogLevel()");
  std::string lines;
  ASSERT_TRUE(RunUntil([&] { return (lines += Log()).find("Failure: 1/3") != lines.npos; }));
  EXPECT_THAT(lines,
              testing::AllOf(HasSubstr("Success: 2/3 (66.67%)"), HasSubstr("Already initialized"),
                             HasSubstr("\n3. "), testing::Not(HasSubstr("\n4. "))));
}

TEST_F(Strategies, EachExampleTellsOfSuccessAndOfFailure) {
  std::atomic<bool> isBroken = false;
  const auto answer = [&](const Request&) { return isBroken ? Answer{.raw = "broken"} : Answer{}; };
  const TestServer plain(answer), safe(answer, "127.0.0.1");
  Run("production, steps = add(CS.KelvoDNSProductionExamples), add(CS.KelvoDNSExamplesV2)");
  scenix::FrameLoop::Step(0);
  for (const auto& [step, server] : {std::pair("steps:Example1_HttpGet()", &plain),
                                     {"steps:Example2_HttpsGet()", &safe},
                                     {"steps:Example3_PostForm()", &safe},
                                     {"steps:Example4_DNSDisable()", &safe},
                                     {"steps:Example5_DNSFixedInterval()", &plain},
                                     {"steps:Example6_DNSOnFailure()", &safe},
                                     {"production:ProductionExample1_HttpGet()", &plain},
                                     {"production:ProductionExample2_HttpsGet()", &safe},
                                     {"production:ProductionExample3_Post()", &safe}}) {
    for (const char* key : {"DNS_SAMPLE_CDN_HOST", "DNS_SAMPLE_JSON_HOST", "DNS_SAMPLE_API_HOST"}) {
      Druv::Base::GameConfig::GetCfg()->Set(key,
                                            scenix::Format("127.0.0.1:{0}", server->GetPort()));
    }
    for (const bool breaks : {false, true}) {
      isBroken = breaks;
      Log();
      Run(step);
      EXPECT_TRUE(RunUntil([&] { return Log().find(breaks ? "❌" : "✅") != std::string::npos; }))
          << step;
      Run("assert(config.CurrentStrategy == DNS.DNSStrategy.DNSOnFailure)");
    }
  }
}

}  // namespace
}  // namespace Kelvo::Network::DNS
