#include "engine/device/device.h"
#include "engine/frame/dispatcher.h"
#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/scene/scene_object.h"
#include "net/dns/dns_api.h"
#include "net/dns/dns_resolver.h"
#include "net/dns/dns_service_manager.h"
#include "net/test_network.h"

namespace Kelvo::Network::DNS {
namespace {

using Druv::Base::DNSResolver;
using scenix::FrameLoop;
using testing::HasSubstr;
using Api = KelvoScenixDNSApi;

using Answers = Druv::NetworkTest;

TEST_F(Answers, OnlyPublicAddressRecordsCount) {
  const auto read = [](const std::string& text) {
    const auto entity = DNSServiceManager("a.test", {}).ParseDNSResponse(text, "");
    return entity ? scenix::Format("{0} {1} {2}", entity->Ip, entity->AlternativeIps.size(),
                                   entity->TTL)
                  : "none";
  };
  EXPECT_EQ(read(R"({"Status":0,"Answer":[{"type":5,"TTL":9,"data":"alias."},
      {"type":1,"TTL":8,"data":"192.168.1.5"}, {"type":1,"TTL":-4,"data":"203.0.113.7"},
      {"name":"a ] } \" b","type":1,"TTL":120,"data":"172.32.0.1"}]})"),
            "203.0.113.7 1 120");
  EXPECT_EQ(read(" \uFEFF{\"Status\":\"x\",\"Answer\":[{\"type\" : 1,\"data\" : \"8.8.4.4\"},]"),
            "8.8.4.4 0 0");
  for (const char* text :
       {"", "<html>", R"({"Status":3,"Answer":[{"type":1,"data":"8.8.4.4"}]})",
        R"({"Answer":[{"type":1,"data":"8.8.4.4")", R"({"Answer":[{"type":1}]})"}) {
    EXPECT_EQ(read(text), "none") << text;
  }
  for (const char* address : {"0.1.2.3", "10.0.0.1", "127.0.0.1", "169.254.0.1", "172.16.0.1",
                              "172.31.0.1", "1.2.3", "1.2.3.256", "1.2.3.4/x"}) {
    EXPECT_FALSE(DNSServiceManager::IsValidPublicIPv4(address)) << address;
  }
}

class Resolving : public Druv::HttpDnsTest {
 protected:
  Resolving() {
    Run(R"(api = CS.Kelvo.Network.DNS.KelvoScenixDNSApi.Instance
           function tell(ok, entity, error) note(ok and entity.Ip or error) end)");
    DNSResolver::Instance()->EnableDNSService(true);
  }

  void Ask(const std::string& url, float timeout = 0.5f) {
    scenix::Dispatcher::StartRoutine(DNSResolver::Instance()->ResolveURL(
        url, timeout, [this](bool, const MaybeText& ip) { notes.push_back(ip.value_or("no")); }));
  }
};

TEST_F(Resolving, AllWhoWaitShareOneQuery) {
  Teach("a.test", {"203.0.113.7"});
  Run(R"(api:ResolveURL("https://a.test:8443/x", tell)
         api:ResolveHostName("a.test", function() error("a waiter fails") end)
         api:ResolveHostName("a.test", tell)
         api:ResolveHostName("a.test", function() note("last") end))");
  EXPECT_EQ(Notes(2), "203.0.113.7; last");
  ASSERT_EQ(resolver.GetRequests().size(), 1u);
  EXPECT_THAT(resolver.GetRequests()[0].head,
              testing::AllOf(HasSubstr("GET /dns-query?type=A&name=a.test "),
                             HasSubstr("KelvoDNSSslClient"), HasSubstr("application/dns-json")));
}

TEST_F(Resolving, AnAnswerIsKeptForItsLifetimeWithinBounds) {
  for (const auto& [ttl, kept] : {std::pair(30, 60), {120, 120}, {86400, 3600}, {0, 600}}) {
    Teach("a.test", {"203.0.113.7"}, ttl);
    Run("api:ResolveHostName('a.test', tell)");
    EXPECT_EQ(Notes(0), "");
    Notes();
    scenix::Time::Advance(kept - 1);
    Run("api:ResolveHostName('a.test', tell)");
    EXPECT_EQ(Notes(0), "203.0.113.7") << ttl;
    scenix::Time::Advance(1);
  }
  EXPECT_EQ(Api::Instance()->GetCachedIP("a.test"), "203.0.113.7");
}

TEST_F(Resolving, EachServiceIsAskedInTurnOnPhonesAndElsewhere) {
  for (const char* platform : {"Linux", "Android"}) {
    scenix::DeviceProfile profile;
    profile.platform = platform;
    scenix::Device::SetProfile(profile);
    Misbehave([asked = 0](const Request&) mutable {
      const Answer answers[] = {
          {.raw = "no HTTP"},
          {.status = 502, .body = "<html>"},
          {.body = R"({"Status":2})"},
          {.body = R"({"Answer":[{"type":1,"data":"8.8.4.4"}]})", .chunked = true}};
      return answers[asked++ % 4];
    });
    Run("api:ClearDNSCache('a.test') api:ResolveHostName('a.test', tell)");
    EXPECT_EQ(Notes(), "8.8.4.4") << platform;
  }
}

TEST_F(Resolving, RefusalsComeInsideTheCall) {
  Run(R"(api:ResolveURL("/relative", tell) api:ResolveHostName(nil, tell) api:ResolveURL(nil, nil)
         api:DisableDNSService() api:EnableDNSService({}) api:ResolveURL("http://a.test", tell))");
  EXPECT_EQ(Notes(0), "Invalid URL; Hostname is empty; DNS service is not enabled");
  EXPECT_EQ(Api::ReplaceHostWithIP("ws://a.test:81/x", "1.2.3.4"), "ws://1.2.3.4:81/x");
  EXPECT_EQ(Api::ReplaceHostWithIP("no address", "1.2.3.4"), "no address");
}

TEST_F(Resolving, AUrlThatNobodyKnowsIsSkippedForFiveSeconds) {
  Ask("http://unknown.test/");
  EXPECT_EQ(Notes(), "no");
  EXPECT_EQ(resolver.GetRequests().size(), 4u);
  Teach("unknown.test", {"203.0.113.7"});
  for (int i = 0; i < 19; ++i) FrameLoop::Step(0.25);
  Ask("http://unknown.test/");
  EXPECT_EQ(Notes(0), "no");
  FrameLoop::Step(0.25);
  Ask("http://unknown.test/");
  EXPECT_EQ(Notes(), "203.0.113.7");
}

TEST_F(Resolving, ASlowResolverIsNotWaitedForAndNotHeldAgainstTheUrl) {
  Misbehave([](const Request&) { return Answer{.body = "{}", .holdAfter = 1}; });
  Ask("http://a.test/");
  FrameLoop::Step(0.4);
  EXPECT_EQ(Notes(0), "");
  FrameLoop::Step(0.2);
  EXPECT_EQ(Notes(0), "no");
  EXPECT_TRUE(DNSResolver::Instance()->GetFailedUrlMap().Empty());
}

TEST_F(Resolving, GoesOnAfterTheKitsObjectHasEnded) {
  Teach("a.test", {"203.0.113.7"});
  DNSResolver::Instance()->PreResolveURL("http://a.test/");
  scenix::DestroyImmediate(Api::Instance()->GetSceneObject());
  Ask("http://a.test/");
  EXPECT_EQ(Notes(), "203.0.113.7");

  const auto second = scenix::SceneObject::Create("second")->AddComponent<Api>();
  FrameLoop::Step(0);
  EXPECT_FALSE(second);
}

TEST_F(Resolving, ALookUpThatEndedWithItsRunnerHoldsUpNoLaterOne) {
  Teach("a.test", {"203.0.113.7"});
  const auto runner = scenix::SceneObject::Create("window")->AddComponent<scenix::Component>();
  Api::Instance()->GetDNSServiceManager("a.test")->RequestDNSService(runner);
  scenix::DestroyImmediate(runner->GetSceneObject());
  Ask("http://a.test/");
  EXPECT_EQ(Notes(), "203.0.113.7");
}

TEST_F(Resolving, ProblemsAreLoggedOnceASecondUnlessMoreIsAskedFor) {
  DNSResolver& adapter = *DNSResolver::Instance();
  scenix::Time::Advance(2);
  Log();
  adapter.Log(0, "first"), adapter.Log(0, "dropped"), adapter.Log(1, "hidden");
  adapter.SetLogLevel(1);
  adapter.Log(0, "second"), adapter.Log(1, "shown"), adapter.Log(2, "hidden");
  EXPECT_EQ(Log(), "Warning: first\nWarning: second\nLog: shown");
  adapter.SetLogLevel(5);
  EXPECT_EQ(KelvoDNSLogger::CurrentLevel, KelvoDNSLogger::LogLevel::Debug);
}

}  // namespace
}  // namespace Kelvo::Network::DNS
