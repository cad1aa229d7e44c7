/*
 * Plays minigames twice in one run and counts by the beginning of their paths what the client
 * asked the server for, which shows whether the second play reuses what the first one loaded.
 */
#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include <gtest/gtest.h>

#include "client/scenarios/test_scenario.h"

namespace client {
namespace {

// Each play asks for the manifest; the bundles of the first serve the second.
void ExpectTwoPlays(const std::string& story, int bundles) {
  Scenario scenario("minigames");
  EXPECT_TRUE(scenario.Play({{"story", story}}));
  const std::vector<std::string> requests = scenario.TakeRequests();
  const auto count = [&](std::string_view start) {
    return std::ranges::count_if(requests,
                                 [&](const auto& path) { return path.starts_with(start); });
  };
  // Both counts are exact: with 3 bundles, loading them again for the second play would make 6,
  // and a manifest kept from the first play would make 1.
  EXPECT_EQ(count("/minigames/SorvelPreloadEnter_minigame_manifest_1.json"), 2);
  EXPECT_EQ(count("/minigames/AssetBundles/WebGL/"), bundles);
}

TEST(MiniGamesScenario, OneWithItsOwnEnvironmentIsPlayedTwice) {
  ExpectTwoPlays("orchard_story", 3);
}

TEST(MiniGamesScenario, ACasualGameIsPlayedTwice) {
  ExpectTwoPlays("squad_story", 4);
}

TEST(MiniGamesScenario, BothArePlayedInOneProcessAndAfterARestartInTheirMiddle) {
  EXPECT_TRUE(Scenario("minigames").Play({{"story", "arcade_story"}}));
}

}  // namespace
}  // namespace client
