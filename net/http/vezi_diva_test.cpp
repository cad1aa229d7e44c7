#include "net/http/vezi_diva.h"

#include "assets/bundles/event_recorder.h"
#include "engine/frame/frame_loop.h"
#include "net/dns/dns_resolver.h"
#include "net/test_network.h"

namespace Druv::Base {
namespace {

using scenix::FrameLoop;

class Fetches : public HttpDnsTest {
 protected:
  Fetches() {
    Set("good", good.Url("/"));
    Run(R"(fetch = CS.VeziDiva()
           fetch.callback = function(done)
             note(done.Cache.a and done.Cache.a.text, done.Cache.b and done.Cache.b.text)
           end)");
  }
  ~Fetches() override { Run("fetch:CleanupStaticVariables()"); }

  bool HaveEnded(size_t count) {
    return RunUntil([&] { return events.Count("VeziDivaEnd") == count; });
  }

  const EventRecorder events;
  const scenix::TestServer good{[](const Request&) { return Answer{.body = "good"}; }};
};

TEST_F(Fetches, EightRequestsLeaveEachSecond) {
  const scenix::TestServer bad([](const Request&) { return Answer{.status = 500}; });
  Set("bad", bad.Url("/"));
  Run("fetch:SetUrls('a', {bad, bad, bad, bad, good}) fetch:Start()");
  ASSERT_TRUE(HaveEnded(8));
  FrameLoop::Step(0.9);
  EXPECT_EQ(events.Count("VeziDiva"), 8u);
  FrameLoop::Step(0.2);
  ASSERT_TRUE(HaveEnded(16));
  EXPECT_EQ(Notes(), "good,nil");
  FrameLoop::Step(1.1);
  EXPECT_EQ(events.Count("VeziDiva"), 16u);
  EXPECT_THAT(Log(), testing::HasSubstr("Exist VeziDiva"));
}

TEST_F(Fetches, OnlyWhatFailedIsSentAgain) {
  const scenix::TestServer late(FailingAtFirst(2, {.body = "late"}));
  Set("late", late.Url("/"));
  Run("fetch:SetUrls('a', {good}) fetch:SetUrls('b', {late}) fetch:Start()");
  ASSERT_TRUE(HaveEnded(4));
  EXPECT_EQ(Notes(0), "");
  FrameLoop::Step(1.1);
  EXPECT_EQ(Notes(), "good,late");
  EXPECT_EQ(good.GetRequests().size(), 2u);
}

TEST_F(Fetches, ACallbackThatStartsAgainIsKeptAndOneRoutineSends) {
  const scenix::TestServer bad([](const Request&) { return Answer{.status = 500}; });
  Set("bad", bad.Url("/"));
  Run(R"(
    local tell = fetch.callback
    fetch.callback = function(done)
      tell(done)
      if not done.Cache.b then done:SetUrls("b", {bad, bad, bad, bad, good}) done:Start() end
    end
    fetch:SetUrls("a", {good})
    fetch:Start()
  )");
  ASSERT_TRUE(HaveEnded(10));
  FrameLoop::Step(1.1);
  EXPECT_EQ(events.Count("VeziDiva"), 18u);
  EXPECT_EQ(Notes(2), "good,nil; good,good");
}

TEST_F(Fetches, ARetryResolvesTheNameAgain) {
  DNSResolver::Instance()->EnableDNSService(true);
  Teach("cdn.test", {"127.0.0.2"}, 60);
  Set("url", good.Url("/", "cdn.test"));
  Run("fetch:SetUrls('a', {url}) fetch:Start()");
  ASSERT_TRUE(HaveEnded(2));
  Teach("cdn.test", {"127.0.0.1"});
  FrameLoop::Step(61);
  EXPECT_EQ(Notes(), "good,nil");
  EXPECT_EQ(*scenix::FindHeader(good.GetRequests().at(0).headers, "Host"), "cdn.test");
}

TEST_F(Fetches, AnAnswerThatIsNotAcceptedIsAskedForAgain) {
  const auto fetch = std::make_shared<global::VeziDiva>();
  int judged = 0;
  int told = 0;
  fetch->accept = [&](const global::VeziDiva::Response&) { return ++judged == 3; };
  fetch->callback = [&](const scenix::SharedRef<global::VeziDiva>&) { ++told; };
  fetch->SetUrls("a", {good.Url("/")});
  fetch->Start();
  ASSERT_TRUE(RunUntil([&] { return judged == 2; }));
  EXPECT_FALSE(fetch->finish || *fetch->Cache().Find("a"));
  FrameLoop::Step(1.1);
  ASSERT_TRUE(HaveEnded(4));
  ASSERT_TRUE(RunUntil([&] { return fetch->finish; }));
  EXPECT_EQ(judged, 3);
  EXPECT_EQ(told, 1);
  fetch->CleanupStaticVariables();
}

}  // namespace
}  // namespace Druv::Base
