#include <gtest/gtest.h>

#include "client/scenarios/test_battle_sources.h"

namespace client {
namespace {

TEST(BattleScenario, IsFoughtSkippedReplayedClearedAndFollowedByOthers) {
  Scenario scenario("battle");
  AddBattleSources(scenario);
  // Battles trace these at the level of errors.
  for (const char* trace : {"播放一个战斗中过场动画", "--------->", "找不到对象", "Screen >>>> "}) {
    scenario.allowedErrors.push_back(trace);
  }
  EXPECT_TRUE(scenario.Play());
}

}  // namespace
}  // namespace client
