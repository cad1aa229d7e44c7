#include "client/scenarios/test_scenario.h"

namespace client {
namespace {

TEST(ScreensScenario, AWindowOfWidgetsAnswersThePlayerEachTimeThatItIsOpened) {
  Scenario scenario("screens");
  EXPECT_TRUE(scenario.Play());
}

}  // namespace
}  // namespace client
