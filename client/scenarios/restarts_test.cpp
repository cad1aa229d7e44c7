// To go further than this test does: RESTART_ROUNDS=500 RESTART_SEED=7 ./test client RestartSc

#include <cstdlib>
#include <string>

#include <gtest/gtest.h>

#include "client/scenarios/test_scenario.h"

namespace client {
namespace {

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

}  // namespace
}  // namespace client
