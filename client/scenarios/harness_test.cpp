// The other scenarios are worth what these say: that a run which goes wrong fails its test.

#include <string>
#include <utility>

#include <gmock/gmock.h>

#include "client/scenarios/test_scenario.h"

namespace client {
namespace {

TEST(ScenarioHarness, AStoryHasItsOwnClockAndFingersAndOutlivesRestarts) {
  EXPECT_TRUE(Scenario("harness").Play({{"way", "plays"}}));
}

TEST(ScenarioHarness, ARunThatGoesWrongFailsAndTellsWhy) {
  Scenario scenario("harness");
  for (const auto& [way, reason] :
       {std::pair{"fails_a_check", "failed: the pair is \\{1, 2\\}, not \\{1, 3\\}"},
        {"raises", "failed: [^\n]*story[^\n]*out of luck"},
        {"logs_an_error", "failed: it logged [^\n]*out of luck"},
        {"misses_an_error", "failed: no error was logged with: out of luck"},
        {"quits", "failed: the story hasn't reached its end"},
        {"exits", "failed: the client has ended with "}}) {
    const testing::AssertionResult result = scenario.Play({{"way", way}});
    EXPECT_FALSE(result) << way;
    EXPECT_THAT(result.message(), testing::ContainsRegex(std::string("The run ") + reason));
  }
  EXPECT_TRUE(scenario.Play({{"way", "expects_an_error"}}));
}

TEST(ScenarioHarness, ARunFindsWhatAKilledOneHasSaved) {
  Scenario scenario("harness");
  for (const char* line : {"run 1", "run 2"}) {
    ClientRun run = scenario.Start({{"way", "counts_and_stays"}});
    ASSERT_TRUE(run.WaitForLine(line));
    EXPECT_TRUE(run.Kill());
  }
}

}  // namespace
}  // namespace client
