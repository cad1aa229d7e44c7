/*
 * Runs ConnectTest against small test servers and checks the samples, averages and log lines it
 * leaves. The fixture offers one path that answers and one that fails after two requests. Settings
 * are read when the component is built, so each test writes its preferences before that, and most
 * then wait for the worker tasks before looking at results.
 */
#include "platform/device/connection_timing.h"

#include <atomic>
#include <chrono>
#include <future>

#include "core/runtime/worker_tasks.h"
#include "engine/device/preferences.h"
#include "engine/scene/scene_object.h"
#include "platform/test_phone.h"

namespace Druv::Script {
namespace {

using scenix::Preferences;
using scenix::TestServer;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::Ge;
using testing::HasSubstr;
using testing::Lt;
using testing::StartsWith;

constexpr int kTimeOut = 60'000;
// The server waits 2 ms before it answers, so a real sample can't be shorter.
const auto kAnswered = AllOf(Ge(2), Lt(kTimeOut));

struct ConnectionTiming : Phone {
  ConnectionTiming() { Preferences::SetInt("ConnectTest_timeOut", kTimeOut); }

  scenix::Ref<ConnectTest> Send() {
    const auto test = scenix::SceneObject::Create("ConnectTest")->AddComponent<ConnectTest>();
    test->SendRequest(server.Url("/good"), server.Url("/flaky"));
    return test;
  }

  // Declared before the server, whose handler uses it, so that it is destroyed after it.
  std::atomic<int> flaky = 0;  // answers only its first two requests
  TestServer server{[this](const TestServer::Request& request) -> TestServer::Answer {
    // The && keeps requests for other paths out of the count.
    const bool fails = request.target.starts_with("/flaky") && ++flaky > 2;
    return {.status = fails ? 503 : 200, .delay = std::chrono::milliseconds(2)};
  }};
};

TEST_F(ConnectionTiming, ADamagedNumberOfRequestsIsBounded) {
  // The constructor already sizes the samples, so the bound shows without a request.
  Preferences::SetInt("ConnectTest_totalNum", 1'000'000);
  const auto test = scenix::SceneObject::Create("ConnectTest")->AddComponent<ConnectTest>();
  EXPECT_LE(test->GetDirectlyConnectTime().size(), 1000u);
}

TEST_F(ConnectionTiming, AveragesTheMiddleSamplesWithFailuresAsTimeOuts) {
  const auto test = Send();
  Base::WorkerTasks::Wait();
  EXPECT_TRUE(test->GetDirectlyConnectComplete() && test->GetIndirectlyConnectComplete());
  const std::vector<double> direct = test->GetDirectlyConnectTime();
  // Comparing the sorted list with the list itself checks that it is already in ascending order.
  ASSERT_THAT(direct, AllOf(testing::SizeIs(5), testing::Each(kAnswered),
                            testing::WhenSorted(testing::ElementsAreArray(direct))));
  EXPECT_DOUBLE_EQ(test->GetDirectlyAverageConnectTime(), (direct[1] + direct[2] + direct[3]) / 3);

  // Two answers and three failures sort to 0, 0, 0, a, b. Slots 1 to 3 are the middle, so the
  // zeros in 1 and 2 become time-outs and slot 0 keeps its 0.
  EXPECT_THAT(test->GetIndirectlyConnectTime(),
              ElementsAre(0, kTimeOut, kTimeOut, kAnswered, kAnswered));
  const Lines lines = log.Take();
  EXPECT_THAT(lines, Contains(HasSubstr("503 url:" + server.Url("/flaky?t="))).Times(3));
  EXPECT_THAT(lines, Contains("Log: All indirectly complete , average cost : " +
                              scenix::ToText(test->GetIndirectlyAverageConnectTime())));
}

TEST_F(ConnectionTiming, IsNotSpoiledByAQuestionBeforeItsEnd) {
  std::promise<void> asked;
  // The server holds its answers until the promise is set, so the questions below surely come
  // before the end.
  const TestServer slow([gate = asked.get_future().share()](const TestServer::Request&) {
    gate.wait();
    return TestServer::Answer{.status = 503};
  });
  const auto test = scenix::SceneObject::Create("ConnectTest")->AddComponent<ConnectTest>();
  test->SendRequest(slow.Url("/"), server.Url("/good"));
  // No sample has arrived, so the middle three of the settled copy are all time-outs, while the
  // stored slots stay 0.
  EXPECT_EQ(test->GetDirectlyAverageConnectTime(), kTimeOut);
  EXPECT_THAT(test->GetDirectlyConnectTime(), testing::Each(0));
  asked.set_value();
  Base::WorkerTasks::Wait();
  EXPECT_THAT(test->GetDirectlyConnectTime(), ElementsAre(0, kTimeOut, kTimeOut, kTimeOut, 0));
}

TEST_F(ConnectionTiming, RestsForThreeDaysOrWhenSwitchedOff) {
  // With no tasks a series completes at once without a request, and its average is the time-out.
  Preferences::SetInt("ConnectTest_ParallelismNum", 0);
  const auto runs = [&] {
    const auto test = Send();
    // The step lets the destruction of a refused test take effect, after which the reference is
    // false.
    Step();
    return bool(test);
  };
  EXPECT_TRUE(runs());
  // 200 seconds short of the 259,200 of the default cool-down.
  scenix::Time::Advance(259'000);
  EXPECT_FALSE(runs());
  // Now 263,000 seconds in all, 3,800 past the cool-down and so more than an hour's change of the
  // clock. The refused run above stored no new time.
  scenix::Time::Advance(4000);  // enough for a change to winter time, too
  Preferences::SetInt("ConnectTest_switch", 0);
  EXPECT_FALSE(runs());
  Preferences::SetInt("ConnectTest_switch", 1);
  EXPECT_TRUE(runs());
  EXPECT_THAT(log.Take(), Contains("Log: All directly complete , average cost :60000").Times(2));
}

TEST_F(ConnectionTiming, MakesTheBestOfOddSettings) {
  Preferences::SetInt("ConnectTest_coolDown", 0);
  Preferences::SetInt("ConnectTest_ParallelismNum", 2);
  Preferences::SetInt("ConnectTest_validNum", 10);
  const auto shared = Send();
  Preferences::SetInt("ConnectTest_totalNum", 2);
  const auto few = Send();
  Base::WorkerTasks::Wait();
  // Two tasks make two requests each; the fifth slot stays 0 and sorts first.
  EXPECT_THAT(shared->GetDirectlyConnectTime(),
              ElementsAre(0, kAnswered, kAnswered, kAnswered, kAnswered));
  EXPECT_EQ(shared->GetValidDirectlyConnectTime().size(), 3u);
  // Of two samples one is valid, the lower one, as the offset (2 - 1) / 2 is 0.
  EXPECT_THAT(few->GetDirectlyAverageConnectTime(), kAnswered);
}

TEST_F(ConnectionTiming, OutlivesItsComponent) {
  // The tasks hold their series, so both still log an average.
  scenix::DestroyImmediate(Send()->GetSceneObject());
  Step();
  Base::WorkerTasks::Wait();
  EXPECT_THAT(log.Take(), Contains(StartsWith("Log: All ")).Times(2));
}

}  // namespace
}  // namespace Druv::Script
