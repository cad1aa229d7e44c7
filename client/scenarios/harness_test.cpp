// The other scenarios are worth what these say: that a run which goes wrong fails its test.

#include <filesystem>
#include <string>
#include <utility>

#include <gmock/gmock.h>

#include "client/scenarios/test_scenario.h"

namespace client {
namespace {

namespace fs = std::filesystem;

TEST(ScenarioHarness, AStoryHasItsOwnClockAndFingersAndOutlivesRestarts) {
  EXPECT_TRUE(Scenario("harness").Play({{"way", "plays"}}));
}

// Each way makes the story go wrong differently and is paired with a regular expression for the
// reason, hence the escaped braces. [^\n]* keeps a match within one line, so that parts of two
// messages can't make one up.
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
  // After six failed runs the same scenario still passes, so a failure leaves nothing behind that
  // spoils the next run.
  EXPECT_TRUE(scenario.Play({{"way", "expects_an_error"}}));
}

// Whoever writes a game has only these lines.
TEST(ScenarioHarness, TheClientPrintsWhatScriptsRaiseAndFailsWithoutAGame) {
  Scenario scenario("harness");
  // Started by hand instead of through Play, because the printed lines of a run that succeeds are
  // wanted here.
  ClientRun run = scenario.Start({{"way", "expects_an_error"}});
  ASSERT_TRUE(run.Finish());
  EXPECT_TRUE(run.HasPrinted("script error: story:")) << testing::PrintToString(run.GetLines());

  // The script raises before it reaches its end, so the client's hasCome stays false. Once the
  // loop has quit, main prints "no game came" and returns kNoGame, the status 2 that is looked for
  // below.
  scenario.Write("bundles/luascript/init.lua", "CS.scenix.FrameLoop.Quit() error 'out of luck'");
  fs::remove_all(scenario.Package());
  scenario.allowedErrors.push_back("out of luck");
  const testing::AssertionResult result = scenario.Play();
  for (const char* line : {"  script error: init:1: out of luck", "  no game came: ", "status 2"}) {
    EXPECT_THAT(result.message(), testing::HasSubstr(line));
  }
}

TEST(ScenarioHarness, ARunFindsWhatAKilledOneHasSaved) {
  Scenario scenario("harness");
  // Both runs share the scenario's data. The second can print "run 2" only if the count of the
  // first was saved by the time its line appeared, since Kill follows at once.
  for (const char* line : {"run 1", "run 2"}) {
    ClientRun run = scenario.Start({{"way", "counts_and_stays"}});
    ASSERT_TRUE(run.WaitForLine(line));
    EXPECT_TRUE(run.Kill());
  }
}

}  // namespace
}  // namespace client
