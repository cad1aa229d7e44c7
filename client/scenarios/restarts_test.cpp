// To go further than these tests do:
//   RESTART_ROUNDS=500 END_ROUNDS=300 RESTART_SEED=7 ./test client RestartSc

#include <cmath>
#include <cstdlib>
#include <random>
#include <string>

#include <gtest/gtest.h>

#include "client/scenarios/test_scenario.h"

namespace client {
namespace {

constexpr double kMostLines = 2000;  // of a log: by then the sample has restarted some times

std::string VariableOr(const char* name, const char* usual) {
  const char* text = std::getenv(name);
  return text == nullptr ? usual : text;
}

TEST(RestartScenario, TheSampleStartsOverAtAnyMomentWithoutAnErrorAndWithoutGrowing) {
  Scenario scenario("restarts", {"bundles", "minigames"});
  scenario.allowedErrors.push_back(
      "Dispose find m_AssetBundleRequest un finish");  // a load is cut off
  // What the allocator keeps ready for each thread would count as memory in use.
  setenv("GLIBC_TUNABLES", "glibc.malloc.tcache_count=0", 1);
  EXPECT_TRUE(scenario.Play({{"rounds", VariableOr("RESTART_ROUNDS", "120")},
                             {"seed", VariableOr("RESTART_SEED", "1")}}));
  unsetenv("GLIBC_TUNABLES");
}

TEST(RestartScenario, OneThatIsAskedForInAnyStepOfAnotherEndsInOneGame) {
  Scenario scenario("restarts");
  // A method that has restarted the game goes on, though its object has been stopped.
  scenario.allowedErrors.push_back("a routine of the inactive object AssetsUpdator");
  for (const char* version : {"1", "2"}) {
    scenario.Amend("pack.json", {{"version", std::atoi(version)}});
    scenario.Write("bundles/luascript/edition.lua", std::string("return ") + version);
    scenario.Write("bundles/art/note.txt", std::string("note ") + version);
    scenario.Publish();
  }
  EXPECT_TRUE(scenario.Play({{"story", "steps"}}));
}

TEST(RestartScenario, TheScriptsGoOnInAnotherScene) {
  EXPECT_TRUE(Scenario("restarts").Play({{"story", "travel"}}));
}

// Its threads are at work then, on a new phone with the launcher's and the updater's requests,
// later with loading, saving and restarts.
TEST(RestartScenario, TheSampleEndsAtAnyMomentWithoutAnError) {
  Scenario scenario("restarts", {"bundles", "minigames"});
  scenario.allowedErrors.push_back("Dispose find m_AssetBundleRequest un finish");
  const std::string seed = VariableOr("RESTART_SEED", "1");
  std::minstd_rand random(std::stoul(seed));
  for (int round = std::stoi(VariableOr("END_ROUNDS", "6")); round > 0; --round) {
    // Moments are told by the log, so that they are the same ones on a slow machine.
    const double lines = std::pow(kMostLines, std::uniform_real_distribution()(random));
    ClientRun run = scenario.Start({{"rounds", "1000"}, {"seed", std::to_string(random())}});
    ASSERT_TRUE(run.WaitUntil([&] { return std::ssize(run.GetLog()) >= lines; })) << lines;
    ASSERT_TRUE(run.End()) << "after " << lines << " lines, seed " << seed;
  }
}

}  // namespace
}  // namespace client
